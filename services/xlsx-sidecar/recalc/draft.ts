import type { CellValue, Uncomputed } from "../../../main/workbook/records/index.ts";
import { lastRow } from "../../../main/workbook/references/a1.ts";
import { heightOf, sizeOf, widthOf } from "../../../main/workbook/references/ranges.ts";
import type { Book } from "../book/book.ts";
import { cellsOf, type Formula, Formulas, followsClock } from "./formulas.ts";
import { isFormulaInput, readInput, type TypedValue } from "./input.ts";
import { type Area, areaOfCell, holds, type Key, keyOf, placeOf } from "./places.ts";
import type { Scope } from "./scope.ts";
import { Grid, type Scalar, scalarOf } from "./values.ts";

/** What was typed into a cell. */
interface Edit extends TypedValue {
  readonly input: string;
  readonly formula?: Formula;
}

interface HiddenRows {
  readonly rows: ReadonlySet<number>;
  /** Whether a filter may be what hides them. */
  readonly filtered: boolean;
}

/** A workbook with what was typed into it. It knows which formulas are out of date, and computes none. */
export class Draft {
  readonly book: Book;
  readonly scope: Scope;
  readonly edits = new Map<Key, Edit>();
  /** The values of formulas that were computed, where they are not those of the file. */
  readonly results = new Map<Key, CellValue>();
  /** The cells that show an old result, which could not be computed anew. */
  readonly uncomputed = new Map<Key, Uncomputed>();
  readonly stale = new Set<Formula>();
  readonly #stored: Formulas;
  readonly #typed: Formulas;
  readonly #isOutdated: boolean;
  /** The values of the columns that were read, by the key of their first cell. */
  readonly #columns = new Map<Key, Scalar[]>();
  #minute = 0;
  /** The last column that was typed into, on any sheet. */
  #lastTyped = 0;
  readonly #hidden = new Map<number, HiddenRows>();

  /** `isOutdated`: the results of the file are only for want of better ones. */
  constructor(book: Book, stored: Formulas, isOutdated = false) {
    this.book = book;
    this.scope = stored.scope;
    this.#stored = stored;
    this.#typed = new Formulas(stored.scope);
    this.#isOutdated = isOutdated;
    if (isOutdated) for (const formula of stored.byCell.values()) this.stale.add(formula);
  }

  type(key: Key, input: string): void {
    if (this.edits.get(key)?.input === input) return;
    const replaced = this.formulaAt(key);
    if (replaced?.key === key) this.stale.delete(replaced);
    this.results.delete(key);
    this.uncomputed.delete(key);
    const formula = isFormulaInput(input) ? this.#typed.add(key, input) : undefined;
    const typed = formula ? { value: null } : readInput(input, this.book);
    this.edits.set(key, { input, formula, ...typed });
    this.#lastTyped = Math.max(this.#lastTyped, placeOf(key).column);
    this.#show(key, typed.value);
    this.outdate([key]);
  }

  /** What asks for the day or the time is out of date a minute later, also since the file was saved. */
  passTime(): void {
    const minute = Math.floor(Date.now() / 60_000);
    if (minute === this.#minute) return;
    this.#minute = minute;
    const all = [...this.#stored.byCell.values(), ...this.#typed.byCell.values()];
    this.outdate(all.filter(followsClock).map(({ key }) => key));
  }

  hiddenIn(sheet: number): HiddenRows {
    return this.#hidden.getOrInsertComputed(sheet, () => {
      const settings = this.book.sheets[sheet]?.cells.rowSettings.values() ?? [];
      const rows = [...settings].flatMap(({ row, hidden }) => (hidden ? row : []));
      return { rows: new Set(rows), filtered: !!this.scope.filtered[sheet] };
    });
  }

  /** Forgets an edit. False where it has reached others, whose results in the file are to come back. */
  takeBack(key: Key): boolean {
    const isRead = [this.#stored, this.#typed].some(
      ({ readers }) => readers.around(key).length > 0,
    );
    if (!this.#isOutdated && (isRead || this.#stored.byCell.has(key))) return false;
    this.type(key, "");
    this.edits.delete(key);
    this.#show(key, this.storedAt(key)?.value ?? null);
    this.outdate([key]);
    return true;
  }

  /** Marks the formulas in some cells as out of date, and all that those cells lead to. */
  outdate(keys: readonly Key[]): void {
    const changed = new Set(keys);
    const seen = new Set<Area>();
    const mark = (formula: Formula | undefined) => {
      if (!formula || this.stale.has(formula) || this.formulaAt(formula.key) !== formula) return;
      this.stale.add(formula);
      for (const key of cellsOf(formula)) changed.add(key);
    };
    for (const key of keys) mark(this.formulaAt(key));
    for (const key of changed)
      for (const { readers } of [this.#stored, this.#typed])
        for (const area of readers.around(key)) {
          if (seen.has(area)) continue;
          seen.add(area);
          for (const reader of area.readers) mark(reader);
        }
  }

  formulaAt(key: Key): Formula | undefined {
    const edit = this.edits.get(key);
    return edit ? edit.formula : this.#stored.byCell.get(key);
  }

  /** What a cell holds in the file. */
  storedAt(key: Key) {
    const { sheet, row, column } = placeOf(key);
    return this.book.sheets[sheet]?.cells.at(row, column);
  }

  /** The result that a formula keeps where it cannot be computed; nothing for one that never had any. */
  keptAt(key: Key): CellValue | undefined {
    return this.edits.has(key) ? undefined : (this.storedAt(key)?.value ?? undefined);
  }

  formatAt(key: Key): string {
    const own = this.book.styles[this.storedAt(key)?.styleIndex ?? 0]?.numberFormat;
    return own ?? this.edits.get(key)?.format ?? "General";
  }

  /** Gives a cell the result of its formula, or what the file has for it. */
  settle(key: Key, result?: CellValue): void {
    if (result === undefined) this.results.delete(key);
    else this.results.set(key, result);
    this.#show(key, result ?? this.keptAt(key) ?? null);
  }

  #show(key: Key, value: CellValue): void {
    const { sheet, row, column } = placeOf(key);
    const values = this.#columns.get(keyOf(sheet, 0, column));
    if (values) values[row] = scalarOf(value);
  }

  /** The values of an area, which stay up to date. */
  grid(area: Area): Grid {
    const { sheet, startColumn, startRow } = area;
    const inUse = Math.max(this.book.sheets[sheet]?.cells.lastColumn ?? 0, this.#lastTyped);
    const last = Math.min(area.endColumn, inUse);
    const columns = Array.from({ length: Math.max(0, last - startColumn + 1) }, (_, i) =>
      this.#columns.getOrInsertComputed(keyOf(sheet, 0, startColumn + i), first =>
        this.#readColumn(first),
      ),
    );
    return new Grid(columns, heightOf(area), widthOf(area), startRow);
  }

  #readColumn(first: Key): Scalar[] {
    const column: Scalar[] = [];
    const values = new Map<Key, CellValue>();
    this.collect({ ...areaOfCell(first), endRow: lastRow }, values);
    for (const [key, value] of values) column[placeOf(key).row] = scalarOf(value);
    return column;
  }

  /** Adds the cells of an area that hold something, or once did, to a map. */
  collect(area: Area, values: Map<Key, CellValue>): void {
    const put = (key: Key, own: CellValue) => values.set(key, this.results.get(key) ?? own);
    for (const cell of this.book.sheets[area.sheet]?.cells.within(area) ?? [])
      if (cell.value !== null || cell.formula)
        put(keyOf(area.sheet, cell.row, cell.column), cell.value);
    for (const key of keysWithin(area, this.edits)) put(key, this.edits.get(key)?.value ?? null);
  }
}

/** The keys of a map that lie in an area, found by going through whichever is smaller. */
export function keysWithin(area: Area, map: ReadonlyMap<Key, unknown>): Key[] {
  const found: Key[] = [];
  if (map.size <= sizeOf(area)) {
    for (const key of map.keys()) if (holds(area, key)) found.push(key);
    return found;
  }
  for (let row = area.startRow; row <= area.endRow; row++)
    for (let column = area.startColumn; column <= area.endColumn; column++) {
      const key = keyOf(area.sheet, row, column);
      if (map.has(key)) found.push(key);
    }
  return found;
}
