/**
 * Entries that are put into a cash book count in its balance: what went on from the entry before them goes on from the last
 * of them. So do running numbers.
 */
import { isDay } from "../../../../main/workbook/cells/shown.ts";
import { translateFormula } from "../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../main/workbook/references/shift.ts";
import {
  cellAt,
  changedFormulas,
  formulaCells,
  type PlacedCell,
  valueAt,
  withCells,
} from "./cells.ts";
import { formatValue } from "./input.ts";
import { type Book, type CellPosition, type Sheet, withSheet } from "./model.ts";
import { numbers } from "./ranges.ts";
import { areAlike, formulaAt } from "./removed-rows.ts";
import { readingRows, readsOf } from "./rows-read.ts";
import { sheetIn } from "./showings.ts";
import { styleOf } from "./styles.ts";

/** "Tháng 9", "Quý I", "HK2" */
const period =
  /(?<!\p{L})(?:tháng|quý|kỳ|hk|tuần|năm|t|month|quarter|term|week|year|q)[\s.]*(?:\d|[IVX]+(?!\p{L}))/iu;

/** The columns in which new rows go on from the row above them; `old`: the sheet in which they did not yet. */
export function columnsGoingOn(sheet: Sheet, { start, end }: Span, old?: Sheet): number[] {
  const goesOn = (row: number, column: number) =>
    !(old && formulaAt(old, row, column)) &&
    readsOf(formulaAt(sheet, row, column) ?? "", sheet, sheet).some(
      read => read.row.index === row - 1 && !read.row.fixed && read.columns === `${column}`,
    );
  return numbers(0, sheet.extent.columns - 1).filter(column =>
    numbers(start, end).every(row => goesOn(row, column)),
  );
}

/**
 * The workbook with a running column of the sheet `id` going on over new rows, to the next entry or to all that shows its
 * closing balance.
 */
export function withEntriesCounted(
  book: Book,
  id: string,
  { start, end }: Span,
  column: number,
): Book {
  const sheet = sheetIn(book, id);
  const above = start - 1;
  const readersIn = (home: Sheet): PlacedCell[] => {
    const all = new Set(formulaCells(home).map(([, { formula }]) => formula));
    return changedFormulas(home, (formula, place) => {
      const isEntry = home === sheet && place.row >= above && place.row <= end;
      const reading = (entry: number) =>
        readingRows(formula, home, sheet, ({ row, columns }) =>
          row.index === above && columns === `${column}` && (row.fixed || !isEntry)
            ? entry
            : undefined,
        );
      const next = reading(end);
      const isNext = home === sheet && place.row === end + 1 && place.column === column;
      // A list may show the balance of each entry.
      return next === formula || isNext || !all.has(reading(above - 1)) ? next : formula;
    });
  };
  const own = readersIn(sheet);
  const like = translateFormula(formulaAt(sheet, end, column) ?? "", 1, 0);
  const entry = own.filter(
    ([place, { formula }]) => place.row === end + 1 && place.column === column && formula === like,
  );
  if (entry.length || !areAlike(sheet, column, above, start))
    return withSheet(book, withCells(sheet, entry));
  // What is typed below the last entry of a month may be of the next one.
  const isSame = own.some(([{ row }]) => row > end) || areOfOneMonth(book, sheet, above, end);
  return book.sheets.reduce((now, home) => {
    const readers = home === sheet ? own : readersIn(home);
    const meant = readers.filter(([place]) => isSame || !period.test(captionOf(home, place)));
    return withSheet(now, withCells(home, meant));
  }, book);
}

function areOfOneMonth(book: Book, sheet: Sheet, above: number, below: number): boolean {
  const monthIn = (row: number, column: number) => {
    const cell = cellAt(sheet, { row, column });
    const isDated = !!cell && isDay(styleOf(book, cell).numberFormat ?? "");
    return isDated ? formatValue(book, cell.value, "yyyy-mm") : "";
  };
  return numbers(0, sheet.extent.columns - 1).some(column => {
    const month = monthIn(above, column);
    return month !== "" && month === monthIn(below, column);
  });
}

/** The words nearest to a cell, before it and above it. */
function captionOf(sheet: Sheet, { row, column }: CellPosition): string {
  const before = numbers(0, column - 1).map(at => valueAt(sheet, { row, column: at }));
  const over = numbers(0, row - 1).map(at => valueAt(sheet, { row: at, column }));
  return [before, over]
    .map(values => values.findLast(value => typeof value === "string" && value !== "") ?? "")
    .join("\n");
}
