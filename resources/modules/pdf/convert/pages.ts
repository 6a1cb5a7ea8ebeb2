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
import { sum } from "../../../../main/common/values.ts";
import { type OpenPage, withDocument, withPage } from "../../../../main/pdf/engine/documents.ts";
import { engine } from "../../../../main/pdf/engine/pdfium.ts";
import { drawWholePage, pngOfPixels } from "../../../../main/pdf/engine/pixels.ts";
import { drawComments, drawFields } from "../../../../main/pdf/objects/looks.ts";
import { type Block, blocksOf, type Table } from "./blocks.ts";
import { charactersOf, countCharacters } from "./characters.ts";
import { drawnOn } from "./strokes.ts";

export interface ReadPage {
  /** In points, as it is shown. */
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
const forDisplay = 0;
/** Anything smaller is an ornament, unless there are many: these are a drawing together. */
const leastSide = 12;
const mostOrnaments = 50;

export async function readPages(bytes: Uint8Array, { password, allAsPictures, onPage }: Reading) {
  const read = async (document: number) => {
    const count = engine.FPDF_GetPageCount(document);
    const pages: ReadPage[] = [];
    while (pages.length < count) {
      const own = await withPage(document, pages.length, ({ page }) => flatten(page));
      const next = await withPage(document, pages.length, open =>
        readPage(
          open,
          own ?? 0,
          allAsPictures,
          pages.at(-1)?.blocks.findLast(block => block.kind === "table"),
        ),
      );
      if (!next) throw new Error(`could not load page ${pages.length + 1}`);
      onPage(pages.push(next), count);
    }
    if (!count) throw new Error("pdf: the file has no pages");
    return pages;
  };
  return withDocument(await withTypedDrawn(bytes), read, password);
}

/** Many files leave it to their readers to draw what was typed into fields and comments. */
async function withTypedDrawn(bytes: Uint8Array): Promise<Uint8Array> {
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

/** Makes what was typed into fields and comments a part of the page. Gives how many letters it had before. */
async function flatten(page: number): Promise<number> {
  const own = await countCharacters(page);
  engine.FPDFPage_Flatten(page, forDisplay);
  return own;
}

async function readPage(
  { page }: OpenPage,
  own: number,
  asPicture: boolean,
  above?: Table,
): Promise<ReadPage> {
  const [width, height] = [engine.FPDF_GetPageWidthF(page), engine.FPDF_GetPageHeightF(page)];
  const characters = await charactersOf(page);
  const drawn = drawnOn(page);
  const areaOf = ([x0, y0, x1, y1]: PdfRect) =>
    Math.min(x1 - x0, width) * Math.min(y1 - y0, height);
  const isScan = sum(drawn.pictures.map(areaOf)) > 0.5 * width * height;
  const isPicture = asPicture || isScan || !characters.length;
  const isLarge = ([x0, y0, x1, y1]: PdfRect) => Math.min(x1 - x0, y1 - y0) >= leastSide;
  const hasFigures =
    [...drawn.pictures, ...drawn.figures].some(isLarge) || drawn.figures.length > mostOrnaments;
  return {
    width,
    height,
    blocks: blocksOf(characters, characters.length - own, drawn, above),
    png: isPicture ? pngOfPixels(drawWholePage(page, pictureSide, true)) : undefined,
    losesFigures: !isPicture && hasFigures,
  };
}
