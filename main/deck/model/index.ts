/**
 * The records of an open deck. Lengths are EMU, angles 60000ths of a degree except in fields
 * that end in Deg, font sizes points, shares of a whole fractions. Optional fields are absent rather than empty,
 * and flags that can be absent are only ever true.
 */
export * from "./chart.ts";
export type * from "./deck.ts";
export type * from "./element.ts";
export { newElementId, setElementIdsAside, useElementIds } from "./element-id.ts";
export * from "./grid-keys.ts";
export * from "./paint.ts";
export type * from "./text.ts";
