/** How a function of formulas says what it takes. */
import type { Area, Key } from "./places.ts";
import type { Failure, Grid, Reference, Scalar, Value } from "./values.ts";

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
