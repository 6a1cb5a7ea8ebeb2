/** What the engine is asked, and what it answers. */
import type { CellValue } from "../../../main/workbook/records/index.ts";
import type { Area, Key } from "./places.ts";

export interface JobFormula {
  readonly key: Key;
  readonly text: string;
  /** The cells that an array formula fills. */
  readonly fills?: Area;
}

/** A small workbook: some formulas, and all that they read. */
export interface Job {
  /** The engine keeps the constants of earlier jobs of the same draft. */
  readonly draftId: string;
  readonly sheetNames: readonly string[];
  /** With null for each cell that has become empty. */
  readonly constants: ReadonlyMap<Key, CellValue>;
  /** Each behind those that it reads. */
  readonly formulas: readonly JobFormula[];
  /** Each by its first cell. */
  readonly hiddenRows: readonly Key[];
}

/** The engine's thread: the values of a job's formulas, and which of some functions it lacks. */
export interface EngineCalls {
  evaluate(job: Job): Map<Key, CellValue>;
  unknownFunctions(names: readonly string[]): string[];
}

/** A cell holds an error as its text. */
export const isError = (value: CellValue | undefined) =>
  typeof value === "string" &&
  /^#(?:NULL!|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|N\/A|SPILL!|CALC!)$/.test(value);

/** The errors that only the engine has, and what a user who typed such a formula is shown. */
export const engineErrors: ReadonlyMap<CellValue | undefined, string> = new Map([
  ["#ERROR!", "#NAME?"],
  ["#N/IMPL!", "#NAME?"],
  ["#N/IMPL", "#NAME?"],
  ["#CIRC!", "#REF!"],
]);
