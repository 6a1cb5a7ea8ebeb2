/** The page tools that change how much of a page shows, and how large. */

import type { PageFractions } from "../../../bridge/records/pdf.ts";
import { Failure } from "../../common/failures.ts";
import {
  clip,
  endPath,
  nameOf,
  numbersAt,
  type PDFDocument,
  type PDFOperator,
  type PDFPage,
  pagesOf,
  popGraphicsState,
  pushGraphicsState,
  rectangle,
  scale,
  separateContent,
} from "../../common/pdf/index.ts";
import { clamp } from "../../common/values.ts";
import { boundsOf, common } from "../geometry.ts";
import { rotationOf } from "../objects/annotations.ts";
import { documentOf } from "./arrange.ts";
import { cutAnnotations } from "./cut-annotations.ts";

export type Box = [x: number, y: number, width: number, height: number];

/** A box may name its corners in any order. Of a crop box, only what lies on the sheet shows. */
export function boxOf({ node }: PDFPage, name: "MediaBox" | "CropBox"): Box {
  const sheet = boundsOf(numbersAt(node, "MediaBox"));
  const corners = numbersAt(node, name);
  const shown = corners.length === 4 ? common(boundsOf(corners), sheet) : undefined;
  const [x0, y0, x1, y1] = shown ?? sheet;
  return [x0, y0, x1 - x0, y1 - y0];
}

export function nUpGrid(count: number): { cols: number; rows: number } {
  const cols = Math.ceil(Math.sqrt(count));
  return { cols, rows: Math.ceil(count / cols) };
}

/** The part of a page's crop box that shows as these shares of it. */
function splitGridCell(page: PDFPage, { l, t, r, b }: PageFractions): Box {
  const [x, y, width, height] = boxOf(page, "CropBox");
  const turned: Record<number, Box> = {
    90: [t, l, b - t, r - l],
    180: [1 - r, t, r - l, b - t],
    270: [1 - b, 1 - r, b - t, r - l],
  };
  const [left, bottom, across, up] = turned[rotationOf(page)] ?? [l, 1 - b, r - l, b - t];
  return [x + left * width, y + bottom * height, across * width, up * height];
}

/** A second crop cuts from what the first has left. */
export function cropPdfPages(
  document: PDFDocument,
  indices: readonly number[],
  rect: PageFractions,
): void {
  const [l, t] = [clamp(rect.l, 0, 1), clamp(rect.t, 0, 1)];
  const [r, b] = [clamp(rect.r, l, 1), clamp(rect.b, t, 1)];
  if (!(r > l && b > t)) throw new Failure("NOTHING_LEFT", "cropPages: empty crop rect");
  for (const [index, page] of pagesOf(document).entries()) {
    if (indices.includes(index)) page.setCropBox(...splitGridCell(page, { l, t, r, b }));
  }
}

/** The pages of which a part is out of sight. */
export function croppedPages(document: PDFDocument): number[] {
  return pagesOf(document).flatMap((page, index) =>
    String(boxOf(page, "CropBox")) === String(boxOf(page, "MediaBox")) ? [] : index,
  );
}

/** A new document in which every page is cut into so many, row by row. */
export async function splitPagesGrid(source: PDFDocument, count: number): Promise<PDFDocument> {
  const { cols, rows } = nUpGrid(count);
  const document = await documentOf(pagesOf(source).flatMap(page => new Array(count).fill(page)));
  for (const [index, page] of pagesOf(document).entries()) {
    const [col, row] = [index % cols, Math.floor((index % count) / cols)];
    const cell = { l: col / cols, t: row / rows, r: (col + 1) / cols, b: (row + 1) / rows };
    setSize(page, splitGridCell(page, cell));
  }
  return document;
}

/** Every page shows at this size, with what it showed before scaled to fit and centred, and nothing else. */
export function resizePdfPages(
  document: PDFDocument,
  shownWidth: number,
  shownHeight: number,
): void {
  for (const page of pagesOf(document)) {
    const [width, height] =
      rotationOf(page) % 180 ? [shownHeight, shownWidth] : [shownWidth, shownHeight];
    const shown = boxOf(page, "CropBox");
    const [x, y, oldWidth, oldHeight] = shown;
    if (oldWidth === width && oldHeight === height) continue;
    const s = Math.min(width / oldWidth, height / oldHeight);
    scaleContent(page, s, shown);
    cutAnnotations(page, [x, y, x + oldWidth, y + oldHeight]);
    page.scaleAnnotations(s, s);
    setSize(page, [
      x * s - (width - oldWidth * s) / 2,
      y * s - (height - oldHeight * s) / 2,
      width,
      height,
    ]);
  }
}

/** What lies outside the box stays out of sight, as the other half of a page that was split does. */
function scaleContent(page: PDFPage, factor: number, box: Box): void {
  const { node } = page;
  const { context } = node;
  const streamOf = (...operators: PDFOperator[]) =>
    context.register(context.contentStream(operators));
  node.normalize();
  separateContent(page);
  node.wrapContentStreams(
    streamOf(pushGraphicsState(), scale(factor, factor), rectangle(...box), clip(), endPath()),
    streamOf(popGraphicsState()),
  );
}

function setSize(page: PDFPage, box: Box): void {
  page.setMediaBox(...box);
  page.setCropBox(...box);
  for (const stale of ["BleedBox", "TrimBox", "ArtBox"]) page.node.delete(nameOf(stale));
}
