/** Keeps the results of formulas up to date. */
import type { RecalcCell, RecalcRead } from "../../../../main/workbook/records/index.ts";
import { tavri } from "../tavri.ts";
import type { Area } from "./areas.ts";
import {
  arraysOf,
  cellAt,
  formulaCells,
  loadCells,
  ownCells,
  type PlacedCell,
  withCells,
} from "./cells.ts";
import { asksForTime, loadFormulas } from "./formulas.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  type CellValue,
  hostIdOf,
  type Sheet,
} from "./model.ts";
import { contains, placesIn, rangeBetween, sizeOf } from "./ranges.ts";
import type { WorkbookStore } from "./store.ts";
import { inputFor } from "./working-copy.ts";

const MOST_READS = 200;
/** Fewer than the host would give: a typed mark waits for the request before it. */
const CELLS_PER_REQUEST = 2000;
const LARGEST_ARRAY = 10_000;

export interface Onlooker {
  inSight(): Area;
  /** Called with cells that keep an old result. */
  onUncomputed(cell: RecalcCell): void;
}

/**
 * Ends when the store's workbook holds the results of all its formulas, those in sight first. Begins anew when the
 * workbook changes meanwhile. Fails when the results cannot be had.
 */
export async function calculate(store: WorkbookStore, onlooker: Onlooker): Promise<void> {
  while (!store.book.isCalculated) await calculateOnce(store, onlooker);
}

async function calculateOnce(store: WorkbookStore, onlooker: Onlooker): Promise<void> {
  let { book } = store;
  const sight = onlooker.inSight();
  const isSeen = (sheet: Sheet, place: CellPosition) =>
    sheet.id === sight.sheet.id && contains(sight.range, place);
  try {
    await loadFormulas(book);
    const formulas = await Promise.all(book.sheets.map(computedPlaces));
    const readsOf = (seen: boolean) =>
      book.sheets.flatMap((sheet, i) => {
        const places = (formulas[i] ?? []).filter(place => isSeen(sheet, place) === seen);
        return strips(places).map(range => ({ sheetId: hostIdOf(sheet), range }));
      });
    const requests = [...batches(readsOf(true)), ...batches(readsOf(false))];
    // Without a file behind it nothing can be computed, which the user knows from the start.
    if (!requests.length || !book.file.sessionId) {
      store.settle(book, { ...book, isCalculated: true });
      return;
    }
    const input = await inputFor(book);
    for (const [i, reads] of requests.entries()) {
      const { cells } = await tavri.workbook.recalc({ ...input, reads });
      const next = { ...withResults(book, cells), isCalculated: i === requests.length - 1 };
      if (!store.settle(book, next)) return;
      book = next;
      const old = cells.find(cell => cell.uncomputed);
      if (old) onlooker.onUncomputed(old);
    }
  } catch (error) {
    // What a step has overtaken may fail: its copy is gone.
    if (store.book === book) throw error;
  }
}

/** The cells with a formula, and those that an array formula fills. */
async function computedPlaces(sheet: Sheet): Promise<CellPosition[]> {
  const arrays = arraysOf(sheet).filter(
    range => sizeOf(range) > 1 && sizeOf(range) <= LARGEST_ARRAY,
  );
  for (const range of arrays) await loadCells(sheet, range);
  return formulaCells(sheet)
    .map(([place]) => place)
    .concat(arrays.flatMap(range => [...placesIn(range).drop(1)]));
}

/** Ranges of one column each that hold the places, and few other cells. */
function strips(places: readonly CellPosition[]): CellRange[] {
  const found: CellRange[] = [];
  for (const { row, column } of places.toSorted((a, b) => a.column - b.column || a.row - b.row)) {
    const last = found.at(-1);
    const joins =
      last?.startColumn === column && row - last.endRow < 10 && sizeOf(last) < CELLS_PER_REQUEST;
    if (joins) last.endRow = row;
    else found.push(rangeBetween({ row, column }));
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

export function resultOf({ number, formatted, isText }: RecalcCell): CellValue {
  const isTruth = !isText && (formatted === "TRUE" || formatted === "FALSE");
  return number ?? (isTruth ? formatted === "TRUE" : formatted);
}

function withResults(book: Book, results: readonly RecalcCell[]): Book {
  const sheets = book.sheets.map(sheet => {
    const changes = results.flatMap((result): PlacedCell[] => {
      const cell = result.sheetId === hostIdOf(sheet) ? cellAt(sheet, result) : undefined;
      const isComputed = cell && (cell.formula || (result.isFormula && !cell.written));
      if (!isComputed) return [];
      const [value, { uncomputed }] = [resultOf(result), result];
      if (value !== (cell.value ?? ""))
        return [[result, { ...cell, value, uncomputed, computed: true }]];
      return uncomputed === cell.uncomputed ? [] : [[result, { ...cell, uncomputed }]];
    });
    return withCells(sheet, changes);
  });
  return { ...book, sheets };
}

/** A saved workbook, read anew, with the old results marked as they were before: its file does not say which they are. */
export async function withOldResultsMarked(before: Book, reopened: Book): Promise<Book> {
  const marked = before.sheets.map(sheet => ownCells(sheet, cell => !!cell.uncomputed));
  if (marked.every(cells => !cells.length)) return reopened;
  await loadFormulas(reopened);
  const sheets = reopened.sheets.map((sheet, i) =>
    withCells(
      sheet,
      (marked[i] ?? []).flatMap(([place, { uncomputed }]): PlacedCell[] => {
        const cell = cellAt(sheet, place);
        return cell?.formula ? [[place, { ...cell, uncomputed }]] : [];
      }),
    ),
  );
  return { ...reopened, sheets };
}

/** Whether results change with the day, without an edit. */
export const followsClock = ({ names, sheets }: Book) =>
  names.some(({ formula }) => asksForTime(formula)) ||
  sheets.some(sheet =>
    (sheet.file.asksForTime ? formulaCells(sheet) : ownCells(sheet, cell => !!cell.formula)).some(
      ([, { formula }]) => asksForTime(formula),
    ),
  );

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
