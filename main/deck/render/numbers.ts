export { clamp } from "../reader/values.ts";

export const radians = (degrees: number): number => (degrees * Math.PI) / 180;
export const sinDeg = (degrees: number): number => Math.sin(radians(degrees));
export const cosDeg = (degrees: number): number => Math.cos(radians(degrees));

/** An angle brought into 0 to 360. */
export const wrapDeg = (degrees: number): number => ((degrees % 360) + 360) % 360;

/** 0, 1, … up to but without `count`. */
export const upTo = (count: number): number[] => Array.from({ length: count }, (_, i) => i);

// Not by spreading: a chart can hold more values than a call takes arguments.
export const largest = (values: readonly number[], atLeast = 0): number =>
  values.reduce((a, b) => Math.max(a, b), atLeast);
export const smallest = (values: readonly number[], atMost = 0): number =>
  values.reduce((a, b) => Math.min(a, b), atMost);

export type Pair = readonly [x: number, y: number];

/** The points of a list that holds x and y in turn. */
export function pairs(flat: readonly number[]): Pair[] {
  return upTo(flat.length >> 1).map(i => [flat[2 * i] ?? 0, flat[2 * i + 1] ?? 0]);
}
