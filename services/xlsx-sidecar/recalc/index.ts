/** Recalculation. Only the formulas that the edits reach and somebody looks at are computed. */
import { format, isDateFormat } from "numfmt";
import { takingTurns } from "../../../main/common/turns.ts";
import { firstChild } from "../../../main/common/xml/tree.ts";
import type {
  RecalcCellsRequest,
  RecalcCellsResult,
} from "../../../main/sheets/sidecar/protocol.ts";
import type { CellData, CellValue } from "../../../main/workbook/records/index.ts";
import { daysTo1904 } from "../../../main/workbook/worksheet/serial-dates.ts";
import type { Book } from "../book/book.ts";
import { on } from "../package/xml.ts";
import { compute, tryOut } from "./compute.ts";
import { Draft } from "./draft.ts";
import { type Formulas, readFormulas } from "./formulas.ts";
import { type Key, keyOf, placeOf, wholeSheet } from "./places.ts";
import { readScope } from "./scope.ts";

/** Up to this size of its sheets, in bytes, all of a workbook is read within a second. */
const smallBook = 16 * 1024 ** 2;

/** Recalculates one workbook. What it computed for one request serves the next. */
export class Recalculator {
  readonly #book: Book;
  readonly #isSmall: boolean;
  readonly #distrustsZero: boolean;
  /** Its results are older than its cells, as in a copy that is written only to be computed. */
  readonly #isOutdated: boolean;
  #formulas: Promise<Formulas> | undefined;
  #supplied: Promise<void> | undefined;
  #draft: Draft | undefined;
  readonly #inTurn = takingTurns();

  /** While a workbook is shown, its own results stand until an edit reaches them, even if it asks for new ones. */
  constructor(book: Book, isShown: boolean) {
    this.#book = book;
    this.#isSmall = book.sheets.reduce((sum, { size }) => sum + size, 0) <= smallBook;
    const asksForResults = on(firstChild(book.workbook, "calcPr"), "fullCalcOnLoad");
    this.#distrustsZero = this.#isSmall && asksForResults;
    this.#isOutdated = !isShown && asksForResults;
  }

  /** Does ahead what the first typed value would wait for. */
  async warmUp(): Promise<void> {
    if (!this.#isSmall || this.#formulas) return;
    const { byCell } = await this.#readFormulas();
    await this.#inTurn(async () => {
      if (this.#draft) return;
      const draft = await this.#draftWith(new Map());
      // The first to be computed would wait for their code to be compiled, and for their ranges to be read.
      for (const formula of byCell.values().take(50)) await tryOut(draft, formula);
    });
  }

  /** Programs that do not compute store formulas without a value, or with 0. If one of these cells is such, all get theirs. */
  async supplyValues(cells: readonly CellData[]): Promise<void> {
    if (cells.some(cell => this.#lacksValue(cell))) await this.#supplyAll();
  }

  /** The cells of the reads after the edits. */
  recalculate({ edits, reads }: Omit<RecalcCellsRequest, "path">) {
    return this.#inTurn(async (): Promise<RecalcCellsResult["cells"]> => {
      const areas = reads.map(({ sheet, range }) => ({ ...range, sheet: this.#indexOf(sheet) }));
      const draft = await this.#draftWith(
        new Map(
          edits.map(({ sheet, row, column, input }) => [
            keyOf(this.#indexOf(sheet), row, column),
            input,
          ]),
        ),
      );
      await compute(draft, areas);
      const values = new Map<Key, CellValue>();
      for (const area of areas) draft.collect(area, values);
      return Array.from(values, ([key, value]) => describeCell(draft, key, value));
    });
  }

  #indexOf(name: string): number {
    const index = this.#book.sheets.findIndex(sheet => sheet.name === name);
    if (index < 0) throw new Error(`Unknown sheet for recalculation: ${name}`);
    return index;
  }

  #lacksValue({ formula, value }: CellData): boolean {
    return formula !== undefined && (value === null || (value === 0 && this.#distrustsZero));
  }

  #readFormulas(): Promise<Formulas> {
    this.#formulas ??= readScope(this.#book).then(scope => readFormulas(this.#book, scope));
    return this.#formulas;
  }

  #supplyAll(): Promise<void> {
    this.#supplied ??= this.#readFormulas().then(async formulas => {
      const { sheets } = this.#book;
      const draft = new Draft(this.#book, formulas);
      const lacking = sheets.flatMap(({ cells }, sheet) =>
        cells.formulas.filter(c => this.#lacksValue(c)).map(c => keyOf(sheet, c.row, c.column)),
      );
      draft.outdate(lacking);
      const everywhere = sheets.map((_, sheet) => wholeSheet(sheet));
      // Where the engine fails, the workbook still shows all that the file holds.
      await compute(draft, everywhere).catch(console.error);
      for (const [key, value] of draft.results) {
        const cell = draft.storedAt(key);
        if (cell) cell.value = value;
      }
    });
    return this.#supplied;
  }

  /** When an edit that reached other cells is taken back, all begins anew, so that they show the file's own values again. */
  async #draftWith(inputs: ReadonlyMap<Key, string>): Promise<Draft> {
    if (!this.#isOutdated) await this.#supplyAll();
    const kept = this.#draft;
    const goesOn = kept?.edits.keys().every(key => inputs.has(key) || kept.takeBack(key));
    const draft =
      kept && goesOn ? kept : new Draft(this.#book, await this.#readFormulas(), this.#isOutdated);
    draft.passTime();
    for (const [key, input] of inputs) draft.type(key, input);
    this.#draft = draft;
    return draft;
  }
}

function describeCell(draft: Draft, key: Key, value: CellValue) {
  const { sheet, row, column } = placeOf(key);
  return {
    sheet: draft.book.sheets[sheet]?.name ?? "",
    row,
    column,
    formatted: displayed(value, draft.formatAt(key), draft.book.date1904),
    number: typeof value === "number" ? value : undefined,
    isText: typeof value === "string",
    isFormula: draft.formulaAt(key) !== undefined,
    uncomputed: draft.uncomputed.get(key),
  };
}

/** A text stays as it is, whatever its format: it is saved as the formula's value. */
function displayed(value: CellValue, code: string, date1904: boolean): string {
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  if (typeof value !== "number") return value ?? "";
  const isDay = date1904 && isDateFormat(code) && !/\[[hms]/i.test(code);
  return format(code, isDay ? value + daysTo1904 : value, { throws: false });
}
