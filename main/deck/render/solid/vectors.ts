/*
 * Provides the vector arithmetic that shading builds on. A turn is a function that has its sine
 * and cosine worked out beforehand, so one turn can serve many vectors.
 */
import { cosDeg, sinDeg } from "../numbers.ts";

/** x to the right, y downward, z toward the viewer. */
export type Vector = readonly [x: number, y: number, z: number];
export type Turn = (vector: Vector) => Vector;

export const dot = (a: Vector, b: Vector): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];

export function unit([x, y, z]: Vector): Vector {
  // A zero vector stays zero instead of becoming NaN. Shading meets one when a light shines from
  // straight behind.
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}

export function aboutX(degrees: number): Turn {
  const [cos, sin] = [cosDeg(degrees), sinDeg(degrees)];
  return ([x, y, z]) => [x, cos * y + sin * z, cos * z - sin * y];
}

export function aboutY(degrees: number): Turn {
  const [cos, sin] = [cosDeg(degrees), sinDeg(degrees)];
  return ([x, y, z]) => [cos * x - sin * z, y, sin * x + cos * z];
}

/**
 * 90 degrees takes [1, 0, 0] to [0, -1, 0], from right to up.
 */
export function aboutZ(degrees: number): Turn {
  const [cos, sin] = [cosDeg(degrees), sinDeg(degrees)];
  return ([x, y, z]) => [cos * x + sin * y, cos * y - sin * x, z];
}

/** One turn after the other. */
export const inTurn =
  (...turns: Turn[]): Turn =>
  vector =>
    turns.reduce((v, turn) => turn(v), vector);
