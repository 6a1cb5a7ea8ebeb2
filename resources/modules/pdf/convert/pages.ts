/** What a conversion takes from a PDF: what each page says, or the page's picture. */
import type { PdfRect } from "../../../../bridge/records/pdf.ts";
import {
  entriesAt,
  loadPdf,
  nameOf,
  PDFDict,
  type PDFObject,
  pagesOf,
  savePdf,
} from "../../../../main/common/pdf/index.ts";
import { withDocument, withPage } from "../../../../main/pdf/engine/documents.ts";
import type { PdfFile } from "../../../../main/pdf/engine/pdf-file.ts";
import { drawWholePage, pngOfPixels } from "../../../../main/pdf/engine/pixels.ts";
import { drawComments, drawFields } from "../../../../main/pdf/objects/looks.ts";
import { type Block, blocksOf } from "../../../../main/pdf/reading/blocks.ts";
import { isScan, type PageContent, withPages } from "../../../../main/pdf/reading/page.ts";

export interface ReadPage {
  /** In points, as it is read; of a picture, as it is shown. */
  readonly width: number;
  readonly height: number;
  readonly blocks: readonly Block[];
  readonly png?: Uint8Array | undefined;
  /** It has pictures or drawings, and no picture of its own. */
  readonly losesFigures: boolean;
}

interface Reading {
  readonly password: string | undefined;
  /** Otherwise only pages without text, and those that are mostly a picture, get one. */
  readonly allAsPictures: boolean;
  onPage(done: number, count: number): void;
}

const pictureSide = 1800;
/** Anything smaller is an ornament, unless there are many: these are a drawing together. */
const leastSide = 12;
const mostOrnaments = 50;

/** `onPage` hears of every page that is done. */
export async function readPages(
  bytes: Uint8Array,
  { password, allAsPictures, onPage }: Reading,
): Promise<ReadPage[]> {
  const pages: ReadPage[] = [];
  const undrawn = new Set<number>();
  await withPages(bytes, password, async ({ count, read }) => {
    while (pages.length < count) {
      const content = await read(pages.length);
      if (!content) throw new Error(`could not load page ${pages.length + 1}`);
      const { characters, typed, drawn } = content;
      const above = pages.at(-1)?.blocks.findLast(block => block.kind === "table");
      const isPicture = allAsPictures || !characters.length || isScan(content);
      if (isPicture) undrawn.add(pages.length);
      const isOnSide = isPicture && content.turned % 2 === 1;
      const [width, height] = isOnSide
        ? [content.height, content.width]
        : [content.width, content.height];
      const losesFigures = !isPicture && hasFigures(content);
      pages.push({
        width,
        height,
        blocks: blocksOf(characters, typed, drawn, above),
        losesFigures,
      });
      if (!isPicture) onPage(pages.length - undrawn.size, count);
    }
    if (!count) throw new Error("pdf: the file has no pages");
  });
  if (!undrawn.size) return pages;
  return withDocument(
    await withTypedDrawn(bytes),
    async document => {
      for (const index of undrawn) {
        const png = await withPage(document, index, ({ page }) =>
          pngOfPixels(drawWholePage(page, pictureSide, true)),
        );
        pages[index] = { ...(pages[index] as ReadPage), png };
        undrawn.delete(index);
        onPage(pages.length - undrawn.size, pages.length);
      }
      return pages;
    },
    password,
  );
}

function hasFigures({ drawn: { pictures, figures } }: PageContent): boolean {
  const isLarge = ([x0, y0, x1, y1]: PdfRect) => Math.min(x1 - x0, y1 - y0) >= leastSide;
  return [...pictures, ...figures].some(isLarge) || figures.length > mostOrnaments;
}

/** Many files leave it to their readers to draw what was typed into fields and comments. */
async function withTypedDrawn(bytes: Uint8Array): Promise<PdfFile> {
  const document = await loadPdf(bytes).catch(() => undefined);
  const annotations =
    document && pagesOf(document).flatMap(({ node }) => entriesAt(node, "Annots"));
  const isTyped = (annotation: PDFObject) => {
    const dict = document?.context.lookup(annotation);
    const subtype = dict instanceof PDFDict && dict.lookup(nameOf("Subtype"));
    return subtype === nameOf("Widget") || subtype === nameOf("FreeText");
  };
  if (!document || !annotations?.some(isTyped)) return bytes;
  await drawFields(document);
  await drawComments(document);
  return savePdf(document);
}
