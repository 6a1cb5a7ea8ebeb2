import type { AdjustValues } from "../../model/index.ts";
import { clamp, cosDeg, type Pair, sinDeg } from "../numbers.ts";

/** The box of a preset shape and its adjust values, as the constructions read them. */
export interface OutlineBox {
  w: number;
  h: number;
  /** The shorter side. */
  ss: number;
  cx: number;
  cy: number;
  /** An adjust value as written, or the usual one. */
  raw(name: string, usual: number): number;
  /** The same as a fraction from 0 to 1. */
  a(name: string, usual: number): number;
  /** The same as a fraction from -2 to 2. */
  signed(name: string, usual: number): number;
  /** The same in degrees. */
  angle(name: string, usual: number): number;
}

/** Constructions by the name of their preset. */
export type Presets<T> = Readonly<Record<string, (box: OutlineBox) => T>>;

/** Half the length of the bars of mathematical signs, as a share of the box. */
export const HALF_SIGN = 73_490 / 200_000;

function outlineBox(w: number, h: number, adjust: AdjustValues = {}): OutlineBox {
  const raw = (name: string, usual: number) => adjust[name] ?? usual;
  return {
    w,
    h,
    ss: Math.min(w, h),
    cx: w / 2,
    cy: h / 2,
    raw,
    a: (name, usual) => clamp(raw(name, usual) / 100_000, 0, 1),
    signed: (name, usual) => clamp(raw(name, usual) / 100_000, -2, 2),
    angle: (name, usual) => raw(name, usual) / 60_000,
  };
}

/** Null for a name that the table lacks, and for a box without an area. */
export function construct<T>(
  presets: Presets<T>,
  name: string,
  w: number,
  h: number,
  adjust?: AdjustValues,
): T | null {
  const build = Object.hasOwn(presets, name) ? presets[name] : undefined;
  return build && w > 0 && h > 0 ? build(outlineBox(w, h, adjust)) : null;
}

/** The point at an angle of an ellipse about the middle of the box. */
export function around({ cx, cy }: OutlineBox, degrees: number, rx = cx, ry = cy): Pair {
  return [cx + rx * cosDeg(degrees), cy + ry * sinDeg(degrees)];
}

export function calloutTip({ w, h, cx, cy, signed }: OutlineBox): Pair {
  return [cx + w * signed("adj1", -20833), cy + h * signed("adj2", 62500)];
}

/** The edge from which a callout points, and its wedge from left to right or downward. */
export function calloutWedge(box: OutlineBox): {
  edge: "t" | "r" | "b" | "l";
  wedge: [Pair, Pair, Pair];
} {
  const { w, h, cx, cy, ss } = box;
  const tip = calloutTip(box);
  const [dx, dy, e] = [(tip[0] - cx) / w, (tip[1] - cy) / h, 0.1 * ss];
  if (Math.abs(dy) >= Math.abs(dx)) {
    const [c, y] = [clamp(tip[0], 2 * e, w - 2 * e), dy >= 0 ? h : 0];
    return { edge: dy >= 0 ? "b" : "t", wedge: [[c - e, y], tip, [c + e, y]] };
  }
  const [c, x] = [clamp(tip[1], 2 * e, h - 2 * e), dx >= 0 ? w : 0];
  return { edge: dx >= 0 ? "r" : "l", wedge: [[x, c - e], tip, [x, c + e]] };
}
