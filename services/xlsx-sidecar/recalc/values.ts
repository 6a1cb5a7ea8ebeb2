/** What formulas compute with. */
import type { CellValue } from "../../../main/workbook/records/index.ts";
import type { Area } from "./places.ts";

/** An error value. There is one object for each code: functions throw it, and formulas hold it like any other value. */
export class Failure extends Error {
  readonly code: string;

  constructor(code: string) {
    super(code);
    this.code = code;
  }
}

const failures = new Map<string, Failure>();

export const failure = (code: string): Failure =>
  failures.getOrInsertComputed(code, () => new Failure(code));

export const errors = {
  division: failure("#DIV/0!"),
  missing: failure("#N/A"),
  name: failure("#NAME?"),
  none: failure("#NULL!"),
  number: failure("#NUM!"),
  reference: failure("#REF!"),
  value: failure("#VALUE!"),
};

const errorCode = /^#(?:NULL!|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|N\/A|SPILL!|CALC!|FIELD!)$/;

/** One value; null is that of an empty cell. */
export type Scalar = CellValue | Failure;

/** A cell holds an error as its text. */
export const scalarOf = (value: CellValue): Scalar =>
  typeof value === "string" && value.startsWith("#") && errorCode.test(value)
    ? failure(value)
    : value;

export const cellValueOf = (value: Scalar): CellValue =>
  value instanceof Failure ? value.code : value;

/** Values in rows and columns. Those of a range are the sheet's own, so they follow it and cost nothing to take. */
export class Grid {
  readonly height: number;
  readonly width: number;
  /** Each may end before the grid does; the rest of it is empty. */
  readonly #columns: readonly (readonly Scalar[])[];
  readonly #top: number;

  constructor(columns: readonly (readonly Scalar[])[], height: number, width?: number, top = 0) {
    this.#columns = columns;
    this.height = height;
    this.width = width ?? columns.length;
    this.#top = top;
  }

  at(row: number, column: number): Scalar {
    return this.#columns[column]?.[this.#top + row] ?? null;
  }

  /** How many rows may hold something. */
  get filled(): number {
    let longest = 0;
    for (const { length } of this.#columns) if (length > longest) longest = length;
    return Math.max(0, Math.min(this.height, longest - this.#top));
  }

  /** How many columns may hold something. */
  get reach(): number {
    return Math.min(this.width, this.#columns.length);
  }

  /** How many rows are worth working out one by one: of whole columns, those in use. */
  get extent(): number {
    return this.height < 2 ** 19 ? this.height : Math.max(1, this.filled);
  }

  /** All that may hold something, row by row. */
  *[Symbol.iterator](): Generator<Scalar> {
    const { filled, reach } = this;
    for (let row = 0; row < filled; row++)
      for (let column = 0; column < reach; column++) yield this.at(row, column);
  }

  rows(): Scalar[][] {
    return Array.from({ length: this.extent }, (_, row) => this.row(row));
  }

  row(row: number): Scalar[] {
    return Array.from({ length: this.width }, (_, column) => this.at(row, column));
  }
}

const mostCells = 5_000_000;

/** A grid made cell by cell. */
export function gridFrom(
  height: number,
  width: number,
  valueAt: (row: number, column: number) => Scalar,
): Grid {
  if (height < 1 || width < 1 || height * width > mostCells) throw errors.number;
  const columns = Array.from({ length: width }, () => new Array<Scalar>(height));
  for (let row = 0; row < height; row++)
    for (let column = 0; column < width; column++)
      (columns[column] as Scalar[])[row] = valueAt(row, column);
  return new Grid(columns, height);
}

export const gridOfRows = (rows: readonly (readonly Scalar[])[]): Grid =>
  gridFrom(
    rows.length,
    Math.max(0, ...rows.map(row => row.length)),
    (row, column) => rows[row]?.[column] ?? null,
  );

/** Cells by their place: there are several areas in a union, and across sheets. */
export class Reference {
  readonly areas: readonly Area[];

  constructor(areas: readonly Area[]) {
    this.areas = areas;
  }

  /** The only area, where a function takes no union. */
  get area(): Area {
    const [area] = this.areas;
    if (!area || this.areas.length > 1) throw errors.value;
    return area;
  }
}

/** A function that a formula makes. */
export class Lambda {
  readonly call: (...args: Value[]) => Value;

  constructor(call: (...args: Value[]) => Value) {
    this.call = call;
  }
}

export type Value = Scalar | Grid | Reference | Lambda;

export const isScalar = (value: Value): value is Scalar =>
  typeof value !== "object" || value === null || value instanceof Failure;
