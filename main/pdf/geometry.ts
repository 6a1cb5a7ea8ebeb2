/** Measures of boxes on a page. The PDF page uses them too. */
import type { PdfRect } from "../../bridge/records/pdf.ts";

export type Matrix = [a: number, b: number, c: number, d: number, x: number, y: number];

const areaOf = ([x0, y0, x1, y1]: PdfRect) => Math.max((x1 - x0) * (y1 - y0), 0.000001);

export function overlapArea(a: PdfRect, b: PdfRect): number {
  const width = Math.min(a[2], b[2]) - Math.max(a[0], b[0]);
  const height = Math.min(a[3], b[3]) - Math.max(a[1], b[1]);
  return width > 0 && height > 0 ? width * height : 0;
}

/** What two boxes have in common; undefined when that is nothing. */
export function common(a: PdfRect, b: PdfRect): PdfRect | undefined {
  const [x0, y0] = [Math.max(a[0], b[0]), Math.max(a[1], b[1])];
  const [x1, y1] = [Math.min(a[2], b[2]), Math.min(a[3], b[3])];
  return x1 > x0 && y1 > y0 ? [x0, y0, x1, y1] : undefined;
}

/** How much of `a` lies inside `b`. */
export function insideShare(a: PdfRect, b: PdfRect): number {
  return overlapArea(a, b) / areaOf(a);
}

/** How much of `b` is covered by `a`. */
export function coverShare(a: PdfRect, b: PdfRect): number {
  return insideShare(b, a);
}

/** The smallest box around points, given as x, y, x, y and so on. */
export function boundsOf(points: readonly number[]): PdfRect {
  const box: PdfRect = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [index, value] of points.entries()) {
    const [least, greatest] = index % 2 ? ([1, 3] as const) : ([0, 2] as const);
    box[least] = Math.min(box[least], value);
    box[greatest] = Math.max(box[greatest], value);
  }
  return box;
}

/** The smallest box around two. */
export function joined(a: PdfRect, b: PdfRect): PdfRect {
  return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[2], b[2]), Math.max(a[3], b[3])];
}

export function grown([x0, y0, x1, y1]: PdfRect, margin: number): PdfRect {
  return [x0 - margin, y0 - margin, x1 + margin, y1 + margin];
}

/** The largest difference between the same edges of two boxes. */
export function edgeDistance(a: PdfRect, b: PdfRect): number {
  return Math.max(...a.map((edge, index) => Math.abs(edge - (b[index] ?? 0))));
}

/** Whether two programs mean the same box: they round its edges in their own ways. */
export const isSameRect = (a: PdfRect, b: PdfRect) => edgeDistance(a, b) < 0.01;

/** The matrix that does what `first` does, and then what `then` does. */
export function after(then: Matrix, first: Matrix): Matrix {
  const [a, b, c, d, x, y] = first;
  const [p, q, r, s, u, v] = then;
  return [
    a * p + b * r,
    a * q + b * s,
    c * p + d * r,
    c * q + d * s,
    x * p + y * r + u,
    x * q + y * s + v,
  ];
}

/** The way back. */
export function inverse([a, b, c, d, x, y]: Matrix): Matrix {
  const size = a * d - b * c;
  const [p, q, r, s] = [d / size, -b / size, -c / size, a / size];
  return [p, q, r, s, -(x * p + y * r), -(x * q + y * s)];
}

/** The smallest box around what a matrix makes of one. */
export function boxThrough([a, b, c, d, x, y]: Matrix, [x0, y0, x1, y1]: PdfRect): PdfRect {
  const corner = (px: number, py: number) => [a * px + c * py + x, b * px + d * py + y];
  return boundsOf([x0, x1].flatMap(px => [y0, y1].flatMap(py => corner(px, py))));
}

/** An angle in degrees, from 0 to below 360. */
export function normalAngle(degrees: number): number {
  return ((degrees % 360) + 360) % 360;
}

/** Puts a picture into a box, turned counter-clockwise by a multiple of 90 degrees. */
export function pictureMatrix([x0, y0, x1, y1]: PdfRect, degrees: number): Matrix {
  const [w, h] = [x1 - x0, y1 - y0];
  const turned: Record<number, Matrix> = {
    90: [0, h, -w, 0, x1, y0],
    180: [-w, 0, 0, -h, x1, y1],
    270: [0, -h, w, 0, x0, y1],
  };
  return turned[normalAngle(degrees)] ?? [w, 0, 0, h, x0, y0];
}

/** The directions of text that is turned counter-clockwise by a multiple of 90 degrees. */
export function textInsertAxes(degrees = 0): [number, number, number, number] {
  const turned: Record<number, [number, number, number, number]> = {
    90: [0, 1, -1, 0],
    180: [-1, 0, 0, -1],
    270: [0, -1, 1, 0],
  };
  return turned[normalAngle(degrees)] ?? [1, 0, 0, 1];
}

/** The line that underlines or strikes out the text in a box, on a page that is turned by so many degrees. */
export function markupStroke(
  [x0, y0, x1, y1]: PdfRect,
  type: "underline" | "strikeout",
  rotation: number,
): { line: PdfRect; width: number } {
  const height = rotation % 180 ? x1 - x0 : y1 - y0;
  const rise = height * (type === "underline" ? 0.08 : 0.46);
  const turned: Record<number, PdfRect> = {
    90: [x1 - rise, y0, x1 - rise, y1],
    180: [x0, y1 - rise, x1, y1 - rise],
    270: [x0 + rise, y0, x0 + rise, y1],
  };
  const line = turned[rotation] ?? [x0, y0 + rise, x1, y0 + rise];
  return { line, width: Math.max(0.8, height * 0.06) };
}

/** The two short lines at an arrow's tip. */
export function arrowHead([fx, fy, tx, ty]: PdfRect, width: number): PdfRect[] {
  const angle = Math.atan2(ty - fy, tx - fx);
  const length = Math.max(9, 4.5 * width);
  return [angle - 0.45, angle + 0.45].map(side => [
    tx,
    ty,
    tx - length * Math.cos(side),
    ty - length * Math.sin(side),
  ]);
}
