import type { Fields } from "./fields.ts";

export type Point = readonly [x: number, y: number];
/** Its width and height may be negative. */
export type Rectangle = readonly [x: number, y: number, width: number, height: number];
/** Maps (x, y) to (a·x + c·y + e, b·x + d·y + f). */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

export const identity: Matrix = [1, 0, 0, 1, 0, 0];

/** First `p`, then `q`. */
export function multiplyMatrix(p: Matrix, q: Matrix): Matrix {
  return [
    ...transformVector(q, [p[0], p[1]]),
    ...transformVector(q, [p[2], p[3]]),
    ...transformPoint(q, [p[4], p[5]]),
  ];
}

export function transformPoint([a, b, c, d, e, f]: Matrix, [x, y]: Point): Point {
  return [a * x + c * y + e, b * x + d * y + f];
}

/** A distance has no place: the matrix does not move it. */
export function transformVector([a, b, c, d]: Matrix, [x, y]: Point): Point {
  return [a * x + c * y, b * x + d * y];
}

/** It scales, mirrors and moves, and neither turns nor shears. */
export function isUpright(matrix: Matrix): boolean {
  return matrix[1] === 0 && matrix[2] === 0;
}

export function cornersOf([x, y, width, height]: Rectangle): Point[] {
  return [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ];
}

export function centreOf([x, y, width, height]: Rectangle): Point {
  return [x + width / 2, y + height / 2];
}

export function between([left, top]: Point, [right, bottom]: Point): Rectangle {
  return [left, top, right - left, bottom - top];
}

export function readMatrix(data: Fields, at: number): Matrix {
  const float = (index: number) => data.f32(at + 4 * index);
  return [float(0), float(1), float(2), float(3), float(4), float(5)];
}

/** How a record writes its coordinates. */
export type Coordinates = "i16" | "i32" | "f32";

export function pointSize(form: Coordinates): number {
  return form === "i16" ? 4 : 8;
}

export function readPoint(data: Fields, at: number, form: Coordinates): Point {
  return [data[form](at), data[form](at + pointSize(form) / 2)];
}

/** As many of the points as the data holds. */
export function readPoints(data: Fields, at: number, count: number, form: Coordinates): Point[] {
  const size = pointSize(form);
  const length = Math.min(count, Math.floor((data.size - at) / size));
  return Array.from({ length }, (_, index) => readPoint(data, at + index * size, form));
}
