/**
 * Balances and running numbers go on from row to row: they belong to the places of the rows, whatever entries or pupils
 * stand there.
 */
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import {
  cellOrBlank,
  changedFormulas,
  holding,
  isFilled,
  type PlacedCell,
  valueAt,
  withCells,
} from "../cells.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  withSheet,
} from "../model.ts";
import { numbers } from "../ranges.ts";
import { readingRows, rowReadsOf } from "../rows-read.ts";
import { isRunningNumber, runningColumns } from "./list.ts";
import { columnsGoingOn } from "./new-entries.ts";
import { areAlike, formulaAt, isOneColumn } from "./removed-rows.ts";
import type { RowMoves } from "./row-moves.ts";
import { sheetIn } from "./showings.ts";

/** The rows of a list without the opening balance above its first entry, which is none itself. */
export function withoutOpening(sheet: Sheet, rows: CellRange): CellRange {
  const { startRow: first } = rows;
  const hasNumber = (row: number, column: number) =>
    typeof valueAt(sheet, { row, column }) === "number";
  const opens = (column: number) => {
    // What the balance of the next row adds up: an entry would have some of that too.
    const added = rowReadsOf(formulaAt(sheet, first + 1, column) ?? "", sheet, sheet)
      .filter(({ row }) => row.index === first + 1)
      .map(({ columns }) => Number.parseInt(columns, 10));
    return (
      !areAlike(sheet, column, first, first + 1) &&
      added.some(at => hasNumber(first + 1, at)) &&
      !added.some(at => hasNumber(first, at))
    );
  };
  return first < rows.endRow && runningColumns(sheet, rows).some(opens)
    ? { ...rows, startRow: first + 1 }
    : rows;
}

/** The columns that belong to the places of some rows: they go on from row to row, or one merged cell has them all. */
export function columnsOfPlaces(sheet: Sheet, { start, end }: Span): number[] {
  const isFirst = (column: number) =>
    !formulaAt(sheet, start, column) && isRunningNumber(sheet, { row: start + 1, column });
  const below = columnsGoingOn(sheet, { start: start + 1, end });
  const all = columnsGoingOn(sheet, { start, end });
  const running = below.filter(column =>
    all.includes(column)
      ? isOneColumn(sheet, column, { start: start - 1, end: end + 1 })
      : isFirst(column),
  );
  const merged = layoutOf(sheet)
    .merges.filter(({ startRow, endRow }) => startRow <= start && endRow >= end)
    .flatMap(({ startColumn, endColumn }) => numbers(startColumn, endColumn));
  return [...running, ...merged];
}

/**
 * The workbook `after` rows of the sheet `id` have changed their places, with some columns as they were there, and with
 * all that reads these. `moves`: from which row to which.
 */
export function withRunningKept(
  before: Book,
  after: Book,
  id: string,
  moves: RowMoves,
  columns: readonly number[],
): Book {
  const [was, is] = [sheetIn(before, id), sheetIn(after, id)];
  const origins = new Map([...moves].map(([from, to]) => [to, from]));
  const isKept = (home: Sheet, { row, column }: CellPosition) =>
    home === is && moves.has(row) && columns.includes(column);
  const kept = [...moves.keys()].flatMap(row =>
    columns.flatMap((column): PlacedCell[] => {
      const place = { row, column };
      const isEmpty = !isFilled(was, place) && !isFilled(is, place);
      return isEmpty ? [] : [[place, holding(cellOrBlank(is, place), cellOrBlank(was, place))]];
    }),
  );
  return after.sheets.reduce((now, home) => {
    const readers = changedFormulas(home, (formula, place) =>
      isKept(home, place)
        ? formula
        : readingRows(formula, home, is, read => {
            const isOwn = home === is && read.row.index === place.row;
            return isOwn || !columns.includes(Number(read.columns))
              ? undefined
              : origins.get(read.row.index);
          }),
    );
    return withSheet(now, withCells(home, home === is ? [...readers, ...kept] : readers));
  }, after);
}
