import { setImmediate as nextTurn } from "node:timers/promises";
import { sizeOf } from "../../../main/workbook/references/ranges.ts";
import type { Book } from "../book/book.ts";
import { rangeOf } from "../package/xml.ts";
import type { Expression } from "./definition.ts";
import { compile } from "./expression.ts";
import { type Area, holds, type Key, keyOf, keysOf, wholeSheet } from "./places.ts";
import { AreaIndex } from "./readers.ts";
import type { Scope } from "./scope.ts";

export interface Formula {
  readonly key: Key;
  /** The cells that an array formula fills. */
  readonly fills: Area | undefined;
  /** Absent when it cannot be computed here. */
  readonly evaluate: Expression | undefined;
  readonly functions: ReadonlySet<string>;
  /** The ranges that it names. */
  readonly reads: readonly Area[];
}

export const cellsOf = ({ key, fills }: Formula) => (fills ? keysOf(fills) : [key]);

const calls = (...names: string[]) => {
  const wanted = new Set(names);
  return (formula: Formula | undefined) => !!formula && !formula.functions.isDisjointFrom(wanted);
};

/** It leaves out others of its kind. */
export const isSubtotal = calls("AGGREGATE", "SUBTOTAL");

/** Its result is another one each day, though nothing is edited. */
export const followsClock = calls("NOW", "TODAY");

const largestArray = 100_000;

/** How many formulas are read before others get their turn. */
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
    const areas = new Set<Area>();
    const read = (area: Area) => {
      const filed = this.readers.file(area);
      areas.add(filed);
      return filed;
    };
    const compiled = compile(source, key, fills !== undefined, this.scope, read);
    const formula: Formula = { key, fills, reads: [...areas], ...compiled };
    for (const area of this.#reach(formula)) this.readers.file(area).readers.push(formula);
    for (const cell of cellsOf(formula)) this.byCell.set(cell, formula);
    return formula;
  }

  /** Where a formula works out its own ranges, it may read any cell of their sheets. */
  #reach({ functions, reads }: Formula): readonly Area[] {
    if (functions.has("INDIRECT")) return this.scope.sheetNames.map((_, i) => wholeSheet(i));
    const worksOut = functions.has("OFFSET") || functions.has(":");
    return worksOut ? [...new Set(reads.map(({ sheet }) => sheet))].map(wholeSheet) : reads;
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
