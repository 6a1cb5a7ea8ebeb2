/** What a conversion takes from a PDF: lines of text, or a page's picture. */
import type { PdfRect } from "../../../../bridge/records/pdf.ts";
import { withDocument, withPage, withTextPage } from "../../../../main/pdf/engine/documents.ts";
import { engine, readNumbers } from "../../../../main/pdf/engine/pdfium.ts";
import { drawWholePage, pngOfPixels } from "../../../../main/pdf/engine/pixels.ts";
import { boundsOf } from "../../../../main/pdf/geometry.ts";

export interface Line {
  /** Its stretches between wide gaps. */
  readonly cells: string[];
  box: PdfRect;
}

export interface ReadPage {
  /** In points, as it is shown. */
  readonly width: number;
  readonly height: number;
  readonly lines: readonly Line[];
  readonly png?: Uint8Array | undefined;
}

interface Reading {
  readonly password: string | undefined;
  /** Otherwise only pages without text get a picture. */
  readonly allAsPictures: boolean;
  onPage(done: number, count: number): void;
}

const pictureSide = 1800;

export function readPages(bytes: Uint8Array, { password, allAsPictures, onPage }: Reading) {
  const read = async (document: number) => {
    const count = engine.FPDF_GetPageCount(document);
    const pages: ReadPage[] = [];
    while (pages.length < count) {
      const next = await withPage(document, pages.length, async ({ page }) => {
        const lines = await withTextPage(page, linesOf);
        const isPicture = allAsPictures || !lines.length;
        return {
          width: engine.FPDF_GetPageWidthF(page),
          height: engine.FPDF_GetPageHeightF(page),
          lines,
          png: isPicture ? pngOfPixels(drawWholePage(page, pictureSide, true)) : undefined,
        };
      });
      if (!next) throw new Error(`could not load page ${pages.length + 1}`);
      onPage(pages.push(next), count);
    }
    if (!count) throw new Error("pdf: the file has no pages");
    return pages;
  };
  return withDocument(bytes, read, password);
}

function linesOf(textPage: number): Line[] {
  const lines: Line[] = [];
  let line: Line | undefined;
  let space = "";
  for (let index = 0; index < engine.FPDFText_CountChars(textPage); index++) {
    const code = engine.FPDFText_GetUnicode(textPage, index);
    // The engine marks a hyphen at the end of a line with this code, and leaves out the line's end.
    const isHyphen = code === 2;
    const character = isHyphen ? "-" : String.fromCodePoint(Math.min(code, 0x10ffff));
    if (character === "\n") line = undefined;
    else if (/[\s\p{Cc}]/u.test(character)) space = " ";
    else {
      const box = boxOf(textPage, index);
      if (line) extend(line, space, character, box);
      else {
        line = { cells: [character], box };
        lines.push(line);
      }
      space = "";
      if (isHyphen) line = undefined;
    }
  }
  return lines;
}

function boxOf(textPage: number, index: number): PdfRect {
  const read = (at: (index: number) => number) =>
    engine.FPDFText_GetLooseCharBox(textPage, index, at(0));
  return boundsOf(readNumbers<PdfRect>("float", 4, read) ?? [0, 0, 0, 0]);
}

function extend(line: Line, space: string, character: string, box: PdfRect): void {
  const isApart = box[0] - line.box[2] > 0.55 * (box[3] - box[1]);
  line.cells.push(isApart ? character : `${line.cells.pop()}${space}${character}`);
  line.box = boundsOf([...line.box, ...box]);
}
