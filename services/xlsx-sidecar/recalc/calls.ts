/** How a function says what it takes, and how it is called with what a formula gives it. */

import { daysTo1904 } from "../../../main/workbook/worksheet/serial-dates.ts";
import { numberOf, textOf, truthOf } from "./conversions.ts";
import type { Area, Key } from "./places.ts";
import {
  errors,
  Failure,
  failure,
  Grid,
  gridFrom,
  isScalar,
  Lambda,
  Reference,
  type Scalar,
  type Value,
} from "./values.ts";

/** The workbook as a formula sees it. */
export interface Surroundings {
  /** The cell in which the formula stands. */
  readonly at: Key;
  readonly date1904: boolean;
  /** The moment of the calculation, as the number of a day and its part. */
  readonly now: number;
  readonly sheetNames: readonly string[];
  read(area: Area): Grid;
  /** The cells that a text names. */
  refer(text: string): Reference | undefined;
  /** The cells that an array formula fills. */
  arrayAt(key: Key): Area | undefined;
  hasFormula(key: Key): boolean;
  isSubtotal(key: Key): boolean;
  /** What takes long calls this now and then, and is broken off when it takes too long. */
  checkTime(): void;
  /** The hidden rows, and whether a filter hides them. */
  hidingOf(sheet: number): { readonly rows: ReadonlySet<number>; readonly filtered: boolean };
}

/** What a function may ask for, by the letter that stands for it. */
export interface Kinds {
  /** A number, a text, a truth value, or any value but an error. Given several, the function is called for each. */
  n: number;
  t: string;
  b: boolean;
  v: Exclude<Scalar, Failure>;
  /** The number of a day, counted from 1900. */
  d: number;
  /** A value that may be an error. */
  e: Scalar;
  /** Like `e`, but the function takes several at once. */
  s: Scalar | Grid;
  /** A value or the cells of a range: functions that add up take texts only from the first. */
  a: Scalar | Grid;
  /** The cells of a range or an array. */
  g: Grid;
  r: Reference;
  /** Whatever it is. */
  w: Value;
  /** Worked out only when it is called. */
  x: () => Value;
  /** What stands around the formula; no argument of it. */
  "@": Surroundings;
}

type Each<Letters extends string> =
  Letters extends `${infer Letter extends keyof Kinds}${infer Rest}`
    ? [Kinds[Letter], ...Each<Rest>]
    : [];
type Repeated<Letters extends string> = Letters extends keyof Kinds
  ? Kinds[Letters]
  : Each<Letters>;
type Parameters<Takes extends string> = Takes extends `${infer First}*${infer Group}`
  ? [...Each<First>, Repeated<Group>[]]
  : Takes extends `${infer First}?${infer Rest}`
    ? [...Each<First>, ...Partial<Each<Rest>>]
    : Each<Takes>;

export interface Definition {
  readonly takes: string;
  /** Its result is the number of a day, counted from 1900. */
  readonly givesDay?: boolean;
  readonly run: (...args: never[]) => Value;
}

/**
 * A function of formulas. `takes` has a letter for each argument; those after "?" may be absent, and those after "*"
 * come again and again, in one list.
 */
export const define = <Takes extends string>(
  takes: Takes,
  run: (...args: Parameters<Takes>) => Value,
): Definition => ({ takes, run: run as Definition["run"] });

/** A part of a formula, ready to be worked out. */
export type Expression = (around: Surroundings) => Value;

/** The kind of each argument when there are so many; nothing when the function does not take so many. */
export function kindsOf({ takes }: Definition, count: number): string | undefined {
  const [first = "", group] = takes.replaceAll("@", "").split("*");
  if (group) {
    const repeats = (count - first.length) / group.length;
    return repeats >= 1 && Number.isInteger(repeats) ? first + group.repeat(repeats) : undefined;
  }
  const [needed = "", optional = ""] = first.split("?");
  const isFitting = count >= needed.length && count <= needed.length + optional.length;
  return isFitting ? (needed + optional).slice(0, count) : undefined;
}

const ofOneValue = /[ntbvde]/;

/** Whether a formula that is no array takes, for this argument, one cell of a range: that of its own row or column. */
export const takesOneCell = (kind = "") => /[ntbvdesx]/.test(kind);

/** `isSingle`: a range stands for its cell in the formula's own row or column. */
export function callOf(
  definition: Definition,
  kinds: string,
  args: readonly (Expression | undefined)[],
  isSingle: boolean,
): Expression {
  const places = [...kinds];
  const spreads = places.map(kind => ofOneValue.test(kind));
  const run = runnerOf(definition, places);
  return around => {
    try {
      const values = places.map((kind, i) => argumentFor(kind, args[i], around, isSingle));
      const isSpread = values.some((value, i) => spreads[i] && value instanceof Grid);
      return isSpread ? forEach(values, spreads, run, around) : run(values, around);
    } catch (error) {
      if (error instanceof Failure) return error;
      throw error;
    }
  };
}

type Prepared = Value | (() => Value);

function argumentFor(
  kind: string,
  arg: Expression | undefined,
  around: Surroundings,
  isSingle: boolean,
): Prepared {
  if (kind === "x") return () => arg?.(around) ?? null;
  const value = arg?.(around) ?? null;
  if (kind === "w") return value;
  if (kind === "r") {
    if (value instanceof Failure) throw value;
    if (!(value instanceof Reference)) throw errors.value;
    return value;
  }
  if (kind === "g") return gridOf(value, around);
  if (kind === "a") return value instanceof Reference ? gridOf(value, around) : value;
  return isSingle ? oneOrArray(value, around) : unwrapped(value, around);
}

/** The values of cells; those of a union below each other. */
export function gridOf(value: Value, around: Surroundings): Grid {
  if (value instanceof Grid) return value;
  if (!(value instanceof Reference)) return new Grid([[scalarIn(value)]], 1);
  const [first, ...others] = value.areas;
  if (!first) throw errors.reference;
  if (others.length === 0) return around.read(first);
  return new Grid([value.areas.flatMap(area => [...around.read(area)])], 2 ** 20);
}

function scalarIn(value: Value): Scalar {
  if (isScalar(value)) return value;
  throw errors.value;
}

function unwrapped(value: Value, around: Surroundings): Value {
  const grid = value instanceof Reference ? gridOf(value, around) : value;
  return grid instanceof Grid && grid.height === 1 && grid.width === 1 ? grid.at(0, 0) : grid;
}

function oneOrArray(value: Value, around: Surroundings): Value {
  return value instanceof Reference ? intersection(value, around) : unwrapped(value, around);
}

/** The cell of a range that stands in the row or the column of the formula. */
export function intersection(reference: Reference, around: Surroundings): Scalar {
  const { sheet, startRow, endRow, startColumn, endColumn } = reference.area;
  const [row, column] = [Math.floor(around.at / 2 ** 14) % 2 ** 20, around.at % 2 ** 14];
  const [isRow, isColumn] = [startRow === endRow, startColumn === endColumn];
  if (!isRow && (row < startRow || row > endRow)) return errors.value;
  if (!isColumn && (column < startColumn || column > endColumn)) return errors.value;
  const [y, x] = [isRow ? startRow : row, isColumn ? startColumn : column];
  return around.read({ sheet, startRow: y, endRow: y, startColumn: x, endColumn: x }).at(0, 0);
}

/** The one value that a result stands for. */
export function singleOf(value: Value, around: Surroundings): Scalar {
  if (isScalar(value)) return value;
  if (value instanceof Grid) return value.at(0, 0);
  if (value instanceof Lambda) return failure("#CALC!");
  return intersection(value, around);
}

/** `args` is only room for what the function is given, to be used again. */
type Runner = (values: readonly Prepared[], around: Surroundings, args?: unknown[]) => Value;

function runnerOf({ takes, run, givesDay }: Definition, places: readonly string[]): Runner {
  const [first = "", group = ""] = takes.replace("?", "").split("*");
  const fixed = group ? first.replaceAll("@", "").length : places.length;
  const wantsAround = takes.startsWith("@");
  return (values, around, args = []) => {
    let count = 0;
    if (wantsAround) args[count++] = around;
    for (let i = 0; i < fixed; i++)
      args[count++] = converted(places[i] as string, values[i] as Prepared, around);
    if (group) args[count] = groupsOf(group, values.slice(fixed), around);
    const result = run(...(args as never[]));
    if (typeof result !== "number") return result;
    if (!Number.isFinite(result)) throw errors.number;
    return givesDay && around.date1904 ? result - daysTo1904 : result;
  };
}

/** The arguments that come again and again; where several belong together, each time as a list. */
function groupsOf(kinds: string, values: readonly Prepared[], around: Surroundings): unknown[] {
  const all = values.map((value, i) => converted(kinds[i % kinds.length] as string, value, around));
  if (kinds.length === 1) return all;
  return Array.from({ length: all.length / kinds.length }, (_, i) =>
    all.slice(i * kinds.length, (i + 1) * kinds.length),
  );
}

function converted(kind: string, value: Prepared, around: Surroundings): unknown {
  switch (kind) {
    case "n":
      return numberOf(value as Scalar);
    case "d":
      return numberOf(value as Scalar) + (around.date1904 ? daysTo1904 : 0);
    case "t":
      return textOf(value as Scalar);
    case "b":
      return truthOf(value as Scalar);
    case "v":
      if (value instanceof Failure) throw value;
      return value;
    default:
      return value;
  }
}

/** Calls a function for each place of its arrays; one row or column of them goes with all the others. */
function forEach(
  values: readonly Prepared[],
  spreads: readonly boolean[],
  run: Runner,
  around: Surroundings,
): Grid {
  const grids = values.flatMap((grid, place) =>
    spreads[place] && grid instanceof Grid ? { place, grid } : [],
  );
  const rows = Math.max(...grids.map(({ grid }) => grid.extent));
  const width = Math.max(...grids.map(({ grid }) => grid.width));
  const [own, args] = [[...values], [] as unknown[]];
  return gridFrom(rows, width, (row, column) => {
    if (row % 64 === 0) around.checkTime();
    for (const { place, grid } of grids) own[place] = elementOf(grid, row, column);
    try {
      return singleOf(run(own, around, args), around);
    } catch (error) {
      if (error instanceof Failure) return error;
      throw error;
    }
  });
}

export function elementOf(grid: Grid, row: number, column: number): Scalar {
  const [y, x] = [grid.height === 1 ? 0 : row, grid.width === 1 ? 0 : column];
  return y < grid.height && x < grid.width ? grid.at(y, x) : errors.missing;
}
