/**
 * A slide as it is drawn: plain records in CSS pixels, angles in degrees clockwise. Optional fields are absent
 * rather than empty, and flags that can be absent are only ever true. Nothing of Node is imported: pages use them too.
 */
export * from "./chart.ts";
export type * from "./nodes.ts";
export type * from "./paint.ts";
export * from "./text.ts";
