/** The page tools that take pages out of a document, or put others in. */
import { Failure } from "../../common/failures.ts";
import {
  copyPages,
  createPdf,
  type PDFDocument,
  PDFPage,
  pagesOf,
  setPages,
} from "../../common/pdf/index.ts";
import { clamp } from "../../common/values.ts";
import { readStaticFormFills, storeStaticFormFills } from "../objects/static-fills.ts";

/** A new document with copies of these pages, which are some of `all`. */
export async function documentOf(pages: readonly PDFPage[], all = pages): Promise<PDFDocument> {
  const document = await createPdf();
  setPages(document, copyPages(document, pages, all));
  return document;
}

/** In the order named; a page may be named twice. */
export function extractPdfPages(source: PDFDocument, indices: readonly number[]) {
  const all = pagesOf(source);
  return documentOf(
    indices.flatMap(index => all[index] ?? []),
    all,
  );
}

/** One part after the other, so that they are never all in memory. */
export async function* splitPdfChunks(source: PDFDocument, chunkSize: number) {
  const all = pagesOf(source);
  const size = Math.max(1, Math.floor(chunkSize) || 1);
  for (let start = 0; start < all.length; start += size) {
    yield await documentOf(all.slice(start, start + size), all);
  }
}

/** Tells how many pages came in. After -1 is before the first. */
export function insertPdfPages(document: PDFDocument, other: PDFDocument, after: number): number {
  const copies = copyPages(document, pagesOf(other));
  rearrange(document, pages => pages.toSpliced(placeAfter(after, pages), 0, ...copies));
  return copies.length;
}

/** As large as its neighbour, and turned like it. */
export function insertBlankPdfPage(document: PDFDocument, after: number): void {
  rearrange(document, pages => {
    const place = placeAfter(after, pages);
    const model = pages[Math.max(0, place - 1)];
    if (!model) throw new Failure("DAMAGED", "pdf: the file has no pages");
    const blank = PDFPage.create(document);
    blank.setMediaBox(0, 0, model.getWidth(), model.getHeight());
    blank.setRotation(model.getRotation());
    return pages.toSpliced(place, 0, blank);
  });
}

/** The other document's pages go where the first of the named ones stood. */
export function replacePdfPages(
  document: PDFDocument,
  other: PDFDocument,
  indices: readonly number[],
) {
  const named = new Set(indices).intersection(new Set(pagesOf(document).keys()));
  if (!named.size) throw new Error("replacePages: no valid pages to replace");
  const copies = copyPages(document, pagesOf(other));
  rearrange(document, pages =>
    pages.filter((_, index) => !named.has(index)).toSpliced(Math.min(...named), 0, ...copies),
  );
  return { removed: named.size, inserted: copies.length };
}

function placeAfter(after: number, pages: readonly PDFPage[]): number {
  return clamp(Math.floor(after) + 1 || 0, 0, pages.length);
}

/** What was written on flat forms stays with its pages. */
function rearrange(document: PDFDocument, change: (pages: PDFPage[]) => PDFPage[]): void {
  const before = pagesOf(document);
  const after = change(before);
  setPages(document, after);
  const fills = readStaticFormFills(document);
  if (fills.length)
    storeStaticFormFills(
      document,
      fills,
      after.map(page => before.indexOf(page)),
    );
}
