import { lookup } from "../values.ts";

/** A named value of a custom geometry and the formula that gives it. */
export interface GeometryGuide {
  readonly name: string;
  readonly fmla: string;
}

/** What a number, or the name of a guide, stands for; 0 for an unknown name. */
export type GuideValues = (operand: string | undefined) => number;

const perDegree = 60_000;
const toRadians = (angle: number) => (angle / perDegree / 180) * Math.PI;

/** Angles are 60000ths of a degree. */
const operators: Readonly<Record<string, (x: number, y: number, z: number) => number>> = {
  val: x => x,
  "*/": (x, y, z) => (x * y) / z,
  "+-": (x, y, z) => x + y - z,
  "+/": (x, y, z) => (x + y) / z,
  "?:": (x, y, z) => (x > 0 ? y : z),
  abs: x => Math.abs(x),
  min: (x, y) => Math.min(x, y),
  max: (x, y) => Math.max(x, y),
  pin: (x, y, z) => Math.min(z, Math.max(y, x)),
  mod: (x, y, z) => Math.hypot(x, y, z),
  sqrt: x => Math.sqrt(x),
  at2: (x, y) => (Math.atan2(y, x) / Math.PI) * 180 * perDegree,
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
  cos: (x, y) => x * Math.cos(toRadians(y)),
  sin: (x, y) => x * Math.sin(toRadians(y)),
  tan: (x, y) => x * Math.tan(toRadians(y)),
};

/** Names every geometry may use, for a box of a size. */
function builtInValues(w: number, h: number): Map<string, number> {
  const ss = Math.min(w, h);
  const values = new Map<string, number>([
    ["w", w],
    ["h", h],
    ["ss", ss],
    ["ls", Math.max(w, h)],
    ["hc", w / 2],
    ["vc", h / 2],
    ["l", 0],
    ["t", 0],
    ["r", w],
    ["b", h],
    ["cd2", 180 * perDegree],
    ["cd4", 90 * perDegree],
    ["cd8", 45 * perDegree],
    ["3cd4", 270 * perDegree],
    ["3cd8", 135 * perDegree],
    ["5cd8", 225 * perDegree],
    ["7cd8", 315 * perDegree],
  ]);
  for (const part of [2, 3, 4, 5, 6, 8, 10, 12, 32]) values.set(`wd${part}`, w / part);
  for (const part of [2, 3, 4, 5, 6, 8, 10, 12]) values.set(`hd${part}`, h / part);
  for (const part of [2, 4, 6, 8, 16, 32]) values.set(`ssd${part}`, ss / part);
  return values;
}

/** Works out the guides in their order: each sees those before it, and may take over a built-in name. */
export function evaluateGeometryGuides(
  guides: readonly GeometryGuide[],
  width: number,
  height: number,
): GuideValues {
  const values = builtInValues(width, height);
  const valueFor: GuideValues = (operand = "0") => {
    const number = Number(operand);
    return Number.isFinite(number) ? number : (values.get(operand) ?? 0);
  };
  for (const { name, fmla } of guides) {
    const [operator, x, y, z] = fmla.trim().split(/\s+/);
    const result = lookup(operators, operator)?.(valueFor(x), valueFor(y), valueFor(z)) ?? 0;
    // A division by zero, a root of less than zero: such a guide counts as 0.
    if (name && fmla) values.set(name, Number.isFinite(result) ? result : 0);
  }
  return valueFor;
}
