/** What of a page is in sight: the rest was cropped off, or clipped away, and stays in the file. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { FPDF_PAGEOBJ_TEXT, matrixOf } from "../engine/objects.ts";
import { engine, readNumbers } from "../engine/pdfium.ts";
import { after, boundsOf, boxThrough, common, type Matrix } from "../geometry.ts";

interface Visited {
  readonly object: number;
  readonly kind: number;
  /** From the place of the object's matrix to the page. */
  readonly outer: Matrix;
  /** Where on the page it may show; undefined when nowhere. */
  readonly part: PdfRect | undefined;
}

const formObject = 5;
const deepest = 8;

/** The part of the page that shows, as the file has it. */
export function shownArea(page: number): PdfRect {
  return boundsOf(readNumbers("float", 4, at => engine.FPDF_GetPageBoundingBox(page, at(0))) ?? []);
}

/** All that a page is drawn of, with what stands in its forms. */
export function visitObjects(
  page: number,
  area: PdfRect,
  use: (visited: Visited) => unknown,
): void {
  const visit = (object: number, outer: Matrix, around: PdfRect | undefined, depth: number) => {
    const kind = engine.FPDFPageObj_GetType(object);
    const part = around && clipped(object, outer, around);
    use({ object, kind, outer, part });
    if (kind !== formObject || depth === deepest) return;
    const inner = after(outer, matrixOf(object));
    for (let index = 0; index < engine.FPDFFormObj_CountObjects(object); index++)
      visit(engine.FPDFFormObj_GetObject(object, index), inner, part, depth + 1);
  };
  for (let index = 0; index < engine.FPDFPage_CountObjects(page); index++)
    visit(engine.FPDFPage_GetObject(page, index), [1, 0, 0, 1, 0, 0], area, 0);
}

function clipped(object: number, outer: Matrix, around: PdfRect): PdfRect | undefined {
  const clip = engine.FPDFPageObj_GetClipPath(object);
  let part: PdfRect | undefined = around;
  for (let path = clip ? engine.FPDFClipPath_CountPaths(clip) - 1 : -1; path >= 0 && part; path--) {
    const length = engine.FPDFClipPath_CountPathSegments(clip, path);
    const points = Array.from({ length }, (_, index) => {
      const segment = engine.FPDFClipPath_GetPathSegment(clip, path, index);
      return readNumbers("float", 2, at => engine.FPDFPathSegment_GetPoint(segment, at(0), at(1)));
    });
    if (length)
      part = common(part, boxThrough(outer, boundsOf(points.flatMap(point => point ?? []))));
  }
  return part;
}

/** Tells for each text object of a page where its letters may show. */
export function partsOfTexts(
  page: number,
  area: PdfRect,
): (textObject: number) => PdfRect | undefined {
  const parts = new Map<number, PdfRect | undefined>();
  visitObjects(page, area, ({ object, kind, part }) => {
    if (kind === FPDF_PAGEOBJ_TEXT && part !== area) parts.set(object, part);
  });
  return object => (parts.has(object) ? parts.get(object) : area);
}

/** Whether the middle of a box shows: what is cut through is read as long as the half of it is there. */
export function isSeen(box: PdfRect, part: PdfRect | undefined): boolean {
  return part !== undefined && isPointIn((box[0] + box[2]) / 2, (box[1] + box[3]) / 2, part);
}

export function isPointIn(x: number, y: number, part: PdfRect): boolean {
  return x >= part[0] && x <= part[2] && y >= part[1] && y <= part[3];
}
