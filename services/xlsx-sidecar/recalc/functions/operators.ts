/*
 * Holds the workings of formula operators, looked up by sign: `binary` for signs between two
 * operands, `unary` for signs with one. An entry pairs a function with a signature string that
 * tells `define` which arguments to hand over, and a leading "@" there puts the surroundings
 * first. Failures are thrown as members of `errors`, not returned. The reference operators combine
 * areas without reading cells.
 */
import { around } from "../../../../main/workbook/references/ranges.ts";
import { compare, textOf } from "../conversions.ts";
import { type Definition, define } from "../definition.ts";
import { type Area, keyOf } from "../places.ts";
import { singleOf } from "../taking.ts";
import { errors, Reference } from "../values.ts";

/** What is left of a difference in its last binary digits is nothing. */
function added(a: number, b: number): number {
  const sum = a + b;
  // The tolerance is relative to `a`: 0.1+0.2 less 0.3 leaves about 5.6e-17, which is under 3e-16
  // and becomes 0.
  return Math.abs(sum) < 1e-15 * Math.abs(a) ? 0 : sum;
}

function divided(a: number, b: number): number {
  if (b === 0) throw errors.division;
  return a / b;
}

export function power(base: number, exponent: number): number {
  // JavaScript would answer 1 here and Infinity for a negative exponent, so both cases must be
  // caught before `**`.
  if (base === 0 && exponent === 0) throw errors.number;
  if (base === 0 && exponent < 0) throw errors.division;
  return base ** exponent;
}

function common(a: Area, b: Area): Area[] {
  const area = {
    sheet: a.sheet,
    startRow: Math.max(a.startRow, b.startRow),
    endRow: Math.min(a.endRow, b.endRow),
    startColumn: Math.max(a.startColumn, b.startColumn),
    endColumn: Math.min(a.endColumn, b.endColumn),
  };
  // Areas that do not meet come out inverted: rows 1 to 3 against rows 5 to 8 give start 5 and end
  // 3.
  const isEmpty = area.startRow > area.endRow || area.startColumn > area.endColumn;
  return a.sheet !== b.sheet || isEmpty ? [] : [area];
}

export const binary: Readonly<Record<string, Definition>> = {
  "+": define("nn", added),
  "-": define("nn", (a, b) => added(a, -b)),
  "*": define("nn", (a, b) => a * b),
  "/": define("nn", divided),
  "^": define("nn", power),
  "&": define("tt", (a, b) => a + b),
  "=": define("vv", (a, b) => compare(a, b) === 0),
  "<>": define("vv", (a, b) => compare(a, b) !== 0),
  "<": define("vv", (a, b) => compare(a, b) < 0),
  ">": define("vv", (a, b) => compare(a, b) > 0),
  "<=": define("vv", (a, b) => compare(a, b) <= 0),
  ">=": define("vv", (a, b) => compare(a, b) >= 0),
  ",": define("rr", (a, b) => new Reference([...a.areas, ...b.areas])),
  " ": define("rr", (a, b) => {
    // Pairs that do not overlap give an empty list, which `flatMap` drops.
    const areas = a.areas.flatMap(one => b.areas.flatMap(other => common(one, other)));
    if (areas.length === 0) throw errors.none;
    return new Reference(areas);
  }),
  ":": define("rr", ({ area: a }, { area: b }) => {
    if (a.sheet !== b.sheet) throw errors.value;
    return new Reference([{ ...around(a, b), sheet: a.sheet }]);
  }),
};

/** Joins the parts of a condition such as ">"&A1, where the number is written as it is read again. */
export const joinedCondition = define("tv", (sign, value) =>
  typeof value === "number" && /^[<>=]+$/.test(sign)
    ? sign + String(value).replace(".", ",")
    : sign + textOf(value),
);

export const unary: Readonly<Record<string, Definition>> = {
  "+": define("v", value => value),
  "-": define("n", number => -number),
  "%": define("n", number => number / 100),
  "@": define("@w", (surroundings, value) => singleOf(value, surroundings)),
  "#": define("@r", (surroundings, { area }) => {
    // The top left cell of the operand alone decides which array is meant.
    const filled = surroundings.arrayAt(keyOf(area.sheet, area.startRow, area.startColumn));
    if (!filled) throw errors.reference;
    return new Reference([filled]);
  }),
};
