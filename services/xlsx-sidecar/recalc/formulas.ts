import { setImmediate as nextTurn } from "node:timers/promises";
import { sizeOf } from "../../../main/workbook/references/ranges.ts";
import type { Book } from "../book/book.ts";
import { rangeOf } from "../package/xml.ts";
import { type Area, holds, type Key, keyOf, keysOf } from "./places.ts";
import { prepare } from "./prepare.ts";
import { AreaIndex } from "./readers.ts";
import type { Scope } from "./scope.ts";

export interface Formula {
  readonly key: Key;
  /** The cells that an array formula fills. */
  readonly fills: Area | undefined;
  /** In the engine's terms; absent when it cannot compute it. */
  readonly text: string | undefined;
  readonly functions: readonly string[];
  readonly reads: Area[];
}

export const cellsOf = ({ key, fills }: Formula) => (fills ? keysOf(fills) : [key]);

export const isSubtotal = (formula: Formula | undefined) => formula?.functions.includes("SUBTOTAL");

export const largestArray = 100_000;

/** How many formulas are prepared before others get their turn. */
const atOnce = 250;

/** Formulas, to be found by their cells and by the cells that they read. */
export class Formulas {
  readonly scope: Scope;
  readonly byCell = new Map<Key, Formula>();
  readonly readers = new AreaIndex<Formula>();

  constructor(scope: Scope) {
    this.scope = scope;
  }

  add(key: Key, source: string, fills?: Area): Formula {
    const { text, areas, functions } = prepare(source, key, fills !== undefined, this.scope);
    const formula: Formula = { key, fills, text, functions, reads: [] };
    for (const area of areas) formula.reads.push(this.readers.add(area, formula));
    for (const cell of cellsOf(formula)) this.byCell.set(cell, formula);
    return formula;
  }
}

/** The formulas that stand in the file. */
export async function readFormulas(book: Book, scope: Scope): Promise<Formulas> {
  const formulas = new Formulas(scope);
  for (const [sheet, { cells }] of book.sheets.entries()) {
    await cells.whole();
    for (const [i, { row, column, formula = "", arrayRef }] of cells.formulas.entries()) {
      if (i % atOnce === 0) await nextTurn();
      const key = keyOf(sheet, row, column);
      const range = arrayRef ? rangeOf(arrayRef) : undefined;
      const fills = range && { ...range, sheet };
      if (!fills || (holds(fills, key) && sizeOf(fills) <= largestArray))
        formulas.add(key, formula, fills);
    }
  }
  return formulas;
}
