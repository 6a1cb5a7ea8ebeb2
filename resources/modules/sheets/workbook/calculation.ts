/** Keeps the results of formulas up to date. */
import type {
  RecalcCell,
  RecalcEdit,
  RecalcRead,
  RecalcRequest,
} from "../../../../main/workbook/records/index.ts";
import { tavri } from "../tavri.ts";
import type { Area } from "./areas.ts";
import { CalculationInput } from "./calculation-input.ts";
import { arraysOf, cellAt, formulaCells, loadCells, type PlacedCell, withCells } from "./cells.ts";
import { loadFormulas } from "./formulas.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  type CellValue,
  layoutOf,
  type Sheet,
} from "./model.ts";
import { contains, placesIn, rangeBetween, sizeOf } from "./ranges.ts";
import type { WorkbookStore } from "./store.ts";
import { refusal } from "./texts.ts";

/** What the host takes and gives in one request. */
export const MOST_EDITS = 10_000;
const MOST_READS = 200;
const MOST_HIDDEN = 100_000;
/** Fewer than it would give: a typed mark waits for the request before it. */
const CELLS_PER_REQUEST = 2000;

/** "behind": so much has changed that only a save brings the results up to date. */
export type Calculated = "done" | "behind";

/**
 * Ends when the store's workbook holds the results of all its formulas, those in sight first. Begins anew when the
 * workbook changes meanwhile.
 */
export async function calculate(
  store: WorkbookStore,
  inSight: () => Area | undefined,
): Promise<Calculated> {
  for (;;) {
    const outcome = await calculateOnce(store, inSight());
    if (outcome) return outcome;
  }
}

async function calculateOnce(store: WorkbookStore, sight?: Area): Promise<Calculated | undefined> {
  let { book } = store;
  if (book.isCalculated) return "done";
  await loadFormulas(book);
  const formulas = await Promise.all(book.sheets.map(computedPlaces));
  if (formulas.every(cells => !cells.length)) return store.book === book ? "done" : undefined;
  const input = new CalculationInput(book);
  const edits = input.edits();
  if (edits.length > MOST_EDITS) return "behind";

  const readsOf = (wanted: (sheet: Sheet, place: CellPosition) => boolean) =>
    book.sheets.flatMap((sheet, i) => {
      const { sheetId, offset } = input.lodgingOf(sheet);
      const places = (formulas[i] ?? []).filter(place => wanted(sheet, place));
      return strips(places, offset).map(range => ({ sheetId, range }));
    });
  const isSeen = (sheet: Sheet, place: CellPosition) =>
    sheet.id === sight?.sheet.id && contains(sight.range, place);
  const requests = [
    ...batches(readsOf(isSeen)),
    ...batches(readsOf((sheet, place) => !isSeen(sheet, place))),
  ];
  for (const [i, reads] of requests.entries()) {
    const cells = await recalculate(book, edits, reads);
    const next = { ...withResults(book, input, cells), isCalculated: i === requests.length - 1 };
    if (!store.settle(book, next)) return undefined;
    book = next;
  }
  return "done";
}

/** The cells with a formula, and those that an array formula fills. */
async function computedPlaces(sheet: Sheet): Promise<CellPosition[]> {
  const arrays = arraysOf(sheet).filter(range => sizeOf(range) > 1 && sizeOf(range) <= MOST_EDITS);
  for (const range of arrays) await loadCells(sheet, range);
  return formulaCells(sheet)
    .map(([place]) => place)
    .concat(arrays.flatMap(range => [...placesIn(range).drop(1)]));
}

/** Subtotals depend on them. A new sheet is a guest in another, and has no rows of its own. */
function hiddenRowsOf({ sheets }: Book): RecalcRequest["hidden"] {
  return sheets
    .filter(sheet => sheet.own.rows && !sheet.isNew)
    .map(sheet => {
      const { rows, filter, tables } = layoutOf(sheet);
      return {
        sheetId: sheet.file.meta.id,
        rows: [...rows].flatMap(([row, { hidden }]) => (hidden ? row : [])).slice(0, MOST_HIDDEN),
        filtered: !!filter?.columns.length || tables.length > 0,
      };
    });
}

export async function recalculate(
  book: Book,
  edits: RecalcEdit[],
  reads: RecalcRead[],
): Promise<RecalcCell[]> {
  const { sessionId } = book.file;
  if (!sessionId) throw refusal("noFile");
  const hidden = hiddenRowsOf(book);
  return (await tavri.workbook.recalc({ sessionId, edits, reads, hidden })).cells;
}

/** Ranges of one column each that hold the places, and few other cells. */
function strips(places: readonly CellPosition[], offset: number): CellRange[] {
  const found: CellRange[] = [];
  for (const { row, column } of places.toSorted((a, b) => a.column - b.column || a.row - b.row)) {
    const last = found.at(-1);
    const joins =
      last?.startColumn === column + offset &&
      row - last.endRow < 10 &&
      sizeOf(last) < CELLS_PER_REQUEST;
    if (joins) last.endRow = row;
    else found.push(rangeBetween({ row, column: column + offset }));
  }
  return found;
}

function* batches(reads: readonly RecalcRead[]): Generator<RecalcRead[]> {
  let [batch, cells] = [[] as RecalcRead[], 0];
  for (const read of reads) {
    batch.push(read);
    cells += sizeOf(read.range);
    if (batch.length < MOST_READS && cells < CELLS_PER_REQUEST) continue;
    yield batch;
    [batch, cells] = [[], 0];
  }
  if (batch.length) yield batch;
}

export function resultOf({ number, formatted }: RecalcCell): CellValue {
  return (
    number ?? (formatted === "TRUE" || formatted === "FALSE" ? formatted === "TRUE" : formatted)
  );
}

function withResults(book: Book, input: CalculationInput, results: readonly RecalcCell[]): Book {
  const sheets = book.sheets.map(sheet => {
    const { sheetId, offset } = input.lodgingOf(sheet);
    const changes = results.flatMap((result): PlacedCell[] => {
      const place = { row: result.row, column: result.column - offset };
      const cell = result.sheetId === sheetId ? cellAt(sheet, place) : undefined;
      const value = resultOf(result);
      const isComputed = cell && (cell.formula || (result.isFormula && !cell.written));
      const stays = !isComputed || value === (cell.value ?? "");
      return stays ? [] : [[place, { ...cell, value, computed: true }]];
    });
    return withCells(sheet, changes);
  });
  return { ...book, sheets };
}

/** A workbook whose formulas have no results, which has whoever opens its file work them out. */
export function withoutResults(book: Book): Book {
  const emptied = ([place, cell]: PlacedCell): PlacedCell => [
    place,
    { ...cell, value: null, computed: true },
  ];
  return {
    ...book,
    sheets: book.sheets.map(sheet => withCells(sheet, formulaCells(sheet).map(emptied))),
  };
}
