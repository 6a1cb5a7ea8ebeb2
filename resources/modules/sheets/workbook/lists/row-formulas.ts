/** An empty row that joins a list gets the formulas that the three rows above it have alike. */
import { translateFormula } from "../../../../../main/workbook/references/index.ts";
import { cellAt, cellOrBlank, holding, isFilled, type PlacedCell, withCells } from "../cells.ts";
import { type Book, type Joining, layoutOf, type Sheet, withSheet } from "../model.ts";
import { contains, numbers, rangeBetween } from "../ranges.ts";
import { readingRows, rowReadsOf } from "../rows-read.ts";
import { hasNextNumber, isNew, isTotal, type Typed } from "./joining-rows.ts";
import { listAt } from "./list.ts";
import { covers, readersIn } from "./list-readers.ts";
import { areAlike, formulaAt } from "./removed-rows.ts";
import { sheetIn } from "./showings.ts";

/**
 * Each comes once: with the first cell of its own row that it reads, or with the first thing typed. Tables fill in theirs.
 * `joining`: the rows that have just joined at an end of the list, or left it.
 */
export function withRowFormulas(book: Book, typed: Typed, joining: readonly Joining[]): Book {
  const { old, start, end } = typed;
  const sheet = sheetIn(book, old.id);
  const above = start - 1;
  const all = numbers(0, sheet.extent.columns - 1);
  const usual = all.filter(column => {
    const place = { row: above, column };
    const isUsual = [above - 1, above].every(row => areAlike(sheet, column, row - 1, row));
    const isOfTable = layoutOf(sheet).tables.some(({ range }) => contains(range, place));
    return isUsual && !isOfTable && !cellAt(sheet, place)?.arraySize;
  });
  const rows = numbers(start, end).filter(row =>
    usual.some(column => !isFilled(sheet, { row, column })),
  );
  const column = all.find(column => isNew(typed, start, column));
  if (!rows.length || column === undefined) return book;

  const { rows: own } = listAt(book, sheet, rangeBetween({ row: above, column }));
  const list = { ...own, endRow: above };
  const columns = numbers(list.startColumn, list.endColumn);
  const formulaIn = (row: number, column: number) =>
    translateFormula(formulaAt(sheet, above, column) ?? "", row - above, 0);
  const isBetween = usual.some(column => {
    // A balance there still goes on from the row above the new ones.
    const below = readingRows(formulaAt(sheet, end + 1, column) ?? "", sheet, sheet, ({ row }) =>
      row.index === above && !row.fixed ? end : undefined,
    );
    return below === formulaIn(end + 1, column);
  });
  const isAtEnd = (row: number) =>
    hasNextNumber(sheet, { ...list, endRow: row - 1 }, row) ||
    readersIn(book, sheet).lists.some(
      one => one.isExact && one.endRow === row && covers(one, above, list),
    );
  const changes = rows.flatMap((row): PlacedCell[] => {
    const isTaken = joining.some(({ index, count }) => row >= index && row < index + count);
    const isOfList = isTaken || isBetween || isAtEnd(row);
    if (!isOfList || isTotal(book, sheet, list, row)) return [];
    const found = new Set(columns.filter(column => isFilled(sheet, { row, column })));
    const isDue = (column: number) => {
      const ofRow = columnsRead(sheet, formulaIn(row, column), row);
      const read = ofRow.length ? ofRow : columns;
      const isFirst = isTaken || !read.some(column => isFilled(old, { row, column }));
      return !found.has(column) && isFirst && read.some(column => found.has(column));
    };
    const due = usual.filter(column => columns.includes(column));
    const filled: PlacedCell[] = [];
    // The rank reads the average.
    for (let next = due.find(isDue); next !== undefined; next = due.find(isDue)) {
      found.add(next);
      const place = { row, column: next };
      const content = { value: null, formula: formulaIn(row, next) };
      filled.push([place, holding(cellOrBlank(sheet, place), content)]);
    }
    return filled;
  });
  return withSheet(book, withCells(sheet, changes));
}

/** The columns of its own row that a formula reads. */
const columnsRead = (sheet: Sheet, formula: string, row: number) =>
  rowReadsOf(formula, sheet, sheet)
    .filter(read => read.row.index === row)
    .flatMap(({ columns }) => {
      const [start = 0, end = start] = columns.split(":").map(Number);
      return numbers(start, end);
    });
