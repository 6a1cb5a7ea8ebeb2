/*
 * Turns drawings into page annotations that carry their own appearance stream, so the look is
 * fixed here as PDF operators. Stroked shapes pass through one path: their geometry becomes
 * operator lines, the points that bound them and the entries of their subtype, and from these come
 * the box and the annotation. Pictures go a separate way, as stamps.
 */
import type { PdfDrawing, PdfRect } from "../../../bridge/records/pdf.ts";
import type { PDFImage, PDFPage } from "../../common/pdf/index.ts";
import { toHundredths } from "../../common/values.ts";
import { arrowHead, boundsOf, grown, pictureMatrix } from "../geometry.ts";
import {
  appearance,
  appendPageAnnotation,
  operators,
  rotationOf,
  signatureField,
} from "./annotations.ts";

type Stroked = Extract<PdfDrawing, { width: number }>;

/** Stands upright on the page as it is turned. */
export function addImageStampAnnotation(
  page: PDFPage,
  { rect, formFieldName }: Extract<PdfDrawing, { kind: "image" }>,
  picture: PDFImage,
): void {
  // The picture is drawn in a space of its own that starts at 0, and Rect places it: [10, 20, 110,
  // 70] gives [0, 0, 100, 50].
  const box: PdfRect = [0, 0, rect[2] - rect[0], rect[3] - rect[1]];
  const content = operators("q", ...pictureMatrix(box, rotationOf(page)), "cm /Im0 Do Q");
  appendPageAnnotation(page, {
    Subtype: "Stamp",
    Rect: rect.map(toHundredths),
    AP: appearance(page, [content], {
      BBox: box.map(toHundredths),
      Resources: { XObject: { Im0: picture.ref } },
    }),
    ...signatureField(formFieldName),
  });
}

export function addDrawingAnnotation(page: PDFPage, drawing: Stroked): void {
  const { color, width } = drawing;
  const { lines, points, entries } = shapeOf(drawing);
  if (!points.length) return;
  // A stroke reaches half its width beyond its points, and BBox clips, so a box through the points
  // alone would cut the edges off.
  const box = grown(boundsOf(points), width + 2);
  const pen = operators(width, "w 1 J 1 j", color.join(" "), "RG");
  const AP = appearance(page, [pen, ...lines], { BBox: box });
  appendPageAnnotation(page, { Rect: box, C: color, BS: { W: width }, AP, ...entries });
}

function shapeOf(drawing: Stroked) {
  if ("paths" in drawing) {
    // A path needs two points, four numbers, to be drawn. Shorter ones stay in InkList but add no
    // points; if no other is left, no annotation is made.
    const drawn = drawing.paths.filter(path => path.length >= 4);
    const entries = {
      Subtype: "Ink",
      InkList: drawing.paths,
      ...signatureField(drawing.formFieldName),
    };
    return { lines: drawn.flatMap(pathOps), points: drawn.flat(), entries };
  }
  if ("rect" in drawing) {
    const points = drawing.rect;
    const [x0, y0, x1, y1] = points;
    if (drawing.kind === "ellipse") {
      return { lines: ellipsePathOps(points), points, entries: { Subtype: "Circle" } };
    }
    return {
      lines: [operators(x0, y0, x1 - x0, y1 - y0, "re S")],
      points,
      entries: { Subtype: "Square" },
    };
  }
  const L: PdfRect = [...drawing.from, ...drawing.to];
  // The head's strokes count towards the box too, while L keeps only the shaft.
  const strokes = drawing.kind === "arrow" ? [L, ...arrowHead(L, drawing.width)] : [L];
  const lines = strokes.map(([x0, y0, x1, y1]) => operators(x0, y0, "m", x1, y1, "l S"));
  return { lines, points: strokes.flat(), entries: { Subtype: "Line", L } };
}

function pathOps(path: readonly number[]): string[] {
  // [1, 2, 3, 4] gives "1 2 m", "3 4 l"; an odd last number is dropped.
  const steps = Array.from({ length: path.length >> 1 }, (_, i) =>
    operators(...path.slice(2 * i, 2 * i + 2), i ? "l" : "m"),
  );
  return [...steps, "S"];
}

/** Four curves, counter-clockwise from the right. */
function ellipsePathOps([x0, y0, x1, y1]: PdfRect): string[] {
  const k = 0.5522847;
  // Takes offsets from the centre in half widths and half heights: in [0, 0, 10, 20], at(1, 0) is
  // 10 10, the middle of the right side.
  const at = (across: number, up: number) =>
    operators((x0 + x1 + across * Math.abs(x1 - x0)) / 2, (y0 + y1 + up * Math.abs(y1 - y0)) / 2);
  return [
    `${at(1, 0)} m`,
    `${at(1, k)} ${at(k, 1)} ${at(0, 1)} c`,
    `${at(-k, 1)} ${at(-1, k)} ${at(-1, 0)} c`,
    `${at(-1, -k)} ${at(-k, -1)} ${at(0, -1)} c`,
    `${at(k, -1)} ${at(1, -k)} ${at(1, 0)} c`,
    "S",
  ];
}
