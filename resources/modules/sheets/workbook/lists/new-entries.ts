/** Columns that go on from row to row, each cell from the one right above: running numbers, and the balance of a cash book. */
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import { cellAt, holding, withCells } from "../cells.ts";
import { type Book, type Sheet, withSheet } from "../model.ts";
import { numbers } from "../ranges.ts";
import { readingRows } from "../rows-read.ts";
import { isRunningNumber } from "./list.ts";
import { filledFrom, goesOn, isOneColumn } from "./removed-rows.ts";
import { sheetIn } from "./showings.ts";

/** The columns in which all of some rows go on from the row above them. */
export const columnsGoingOn = (sheet: Sheet, { start, end }: Span): number[] =>
  numbers(0, sheet.extent.columns - 1).filter(column =>
    numbers(start, end).every(row => goesOn(sheet, row, column)),
  );

/**
 * The workbook with a column of the sheet `id` going on below new rows: the cell there read the row above them. They have
 * the column's formula, or its number.
 */
export function withEntriesCounted(book: Book, id: string, rows: Span, column: number): Book {
  const sheet = sheetIn(book, id);
  const above = filledFrom(sheet, { row: rows.start, column }, -1);
  let last = rows.end;
  // Of several rows that were put in, a lower one may have been filled in first, or none yet.
  while (goesOn(sheet, last + 1, column)) last++;
  const next = filledFrom(sheet, { row: last, column }, 1);
  const cell = cellAt(sheet, { row: next, column });
  if (!cell?.formula || cell.arraySize) return book;
  const formula = readingRows(cell.formula, sheet, sheet, ({ row, columns }) =>
    row.index === above && !row.fixed && columns === `${column}` ? last : undefined,
  );
  if (formula === cell.formula) return book;
  const place = { row: next, column };
  const joined = withCells(sheet, [[place, holding(cell, { value: cell.value, formula })]]);
  const isRunning = isOneColumn(joined, column, { start: above - 1, end: next + 1 });
  return isRunning || isRunningNumber(joined, place) ? withSheet(book, joined) : book;
}
