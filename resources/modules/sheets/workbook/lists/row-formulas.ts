/** An empty row that joins a list gets the formulas that the three rows above it have alike. */
import { translateFormula } from "../../../../../main/workbook/references/index.ts";
import {
  cellAt,
  cellOrBlank,
  holding,
  isFilled,
  type PlacedCell,
  rowOf,
  withCells,
} from "../cells.ts";
import {
  type Book,
  type CellRange,
  type Joining,
  layoutOf,
  type Sheet,
  withSheet,
} from "../model.ts";
import { contains, numbers, rangeBetween } from "../ranges.ts";
import { readingRows, rowReadsOf } from "../rows-read.ts";
import { inFormatIfPlain } from "../styles.ts";
import { hasNextNumber, isNew, isTotal, numbersRows, type Typed } from "./joining-rows.ts";
import { listAt } from "./list.ts";
import { covers, readersIn } from "./list-readers.ts";
import { filledFrom, formulaAt, nextRow } from "./removed-rows.ts";
import { sheetIn } from "./showings.ts";

/** The formulas that an entry and the two above it have alike. */
interface AlikeFormulas {
  readonly above: number;
  readonly columns: readonly number[];
  /** As they read in another row, with an entry right above that. */
  readonly formulaIn: (row: number, column: number) => string;
}

/**
 * Each comes once: with the first cell of its own row that it reads, or with the first thing typed. Tables fill in theirs.
 * `joining`: the rows that have just joined at an end of the list, or left it.
 */
export function withRowFormulas(book: Book, typed: Typed, joining: readonly Joining[]): Book {
  const { old, start, end } = typed;
  const sheet = sheetIn(book, old.id);
  const usual = usualAbove(sheet, start);
  const { above, formulaIn } = usual;
  const rows = numbers(start, end).filter(row =>
    usual.columns.some(column => !isFilled(sheet, { row, column })),
  );
  const column = numbers(0, sheet.extent.columns - 1).find(column => isNew(typed, start, column));
  const isBetween = goesOnBelow(sheet, usual, end);
  const mayJoin = isBetween || above === start - 1 || joining.length > 0;
  if (!rows.length || column === undefined || !mayJoin) return book;

  const list = listAt(book, sheet, rangeBetween({ row: above, column })).rows;
  const columns = numbers(list.startColumn, list.endColumn);
  const isEntry = entriesBelow(book, sheet, list, usual);
  /** By column, the last new row that has something there. */
  const last = new Map<number, number>();
  const changes = rows.flatMap((row): PlacedCell[] => {
    const isTaken = joining.some(({ index, count }) => row >= index && row < index + count);
    const isOfList = isTaken || isBetween || isEntry(sheet, row);
    if (!isOfList || isTotal(book, sheet, { ...list, endRow: above }, row)) return [];
    const joins = isTaken || (!isBetween && !isEntry(old, row));
    const found = new Set(columns.filter(column => isFilled(sheet, { row, column })));
    const isDue = (column: number) => {
      const ofRow = columnsRead(sheet, formulaIn(row, column), row);
      const read = ofRow.length ? ofRow : columns;
      const isFirst = joins || !read.some(column => isFilled(old, { row, column }));
      return !found.has(column) && isFirst && read.some(column => found.has(column));
    };
    const due = usual.columns.filter(column => columns.includes(column));
    const filled: PlacedCell[] = [];
    // The rank reads the average.
    for (let next = due.find(isDue); next !== undefined; next = due.find(isDue)) {
      found.add(next);
      const place = { row, column: next };
      const formula = readingRow(sheet, formulaIn(row, next), row - 1, last.get(next) ?? above);
      const cell = holding(cellOrBlank(sheet, place), { value: null, formula });
      filled.push([place, inFormatIfPlain(book, cell, cellAt(sheet, { ...place, row: above }))]);
    }
    for (const column of found) last.set(column, row);
    return filled;
  });
  return changes.length ? withSheet(book, withCells(sheet, changes)) : book;
}

function usualAbove(sheet: Sheet, start: number): AlikeFormulas {
  const above = entryAbove(sheet, start);
  const { tables } = layoutOf(sheet);
  const isUsual = (column: number) =>
    !tables.some(({ range }) => contains(range, { row: above, column })) &&
    !cellAt(sheet, { row: above, column })?.arraySize &&
    [above, entryAbove(sheet, above)].every(row => {
      const next = entryAbove(sheet, row);
      const formula = formulaOf(sheet, next, column);
      return formula && translateFormula(formula, row - next, 0) === formulaOf(sheet, row, column);
    });
  return {
    above,
    columns: numbers(0, sheet.extent.columns - 1).filter(isUsual),
    formulaIn: (row, column) => translateFormula(formulaOf(sheet, above, column), row - above, 0),
  };
}

/** Whether new rows, of which `end` is the last, stand between entries: a balance below still reads the one above them. */
const goesOnBelow = (sheet: Sheet, { above, columns, formulaIn }: AlikeFormulas, end: number) =>
  columns.some(column => {
    const next = filledFrom(sheet, { row: end, column }, 1);
    return formulaOf(sheet, next, column, above) === formulaIn(next, column);
  });

/**
 * Tells whether a row below a list is an entry: by the next number, or in a list without them by a date or a name, and an
 * amount.
 */
function entriesBelow(
  book: Book,
  sheet: Sheet,
  list: CellRange,
  { above, columns, formulaIn }: AlikeFormulas,
): (home: Sheet, row: number) => boolean {
  const rows = { ...list, endRow: above };
  const isNumbered = numbersRows(sheet, rows);
  const read = columns.flatMap(column => columnsRead(sheet, formulaIn(above, column), above));
  const readers = readersIn(book, sheet).lists.filter(
    one => one.isExact && covers(one, above, list),
  );
  const hasAmount = (home: Sheet, row: number) =>
    read.some(column => {
      const { formula, value } = cellAt(home, { row, column }) ?? {};
      return formula || typeof value === "number";
    });
  return (home, row) =>
    readers.some(({ endRow }) => endRow === row) ||
    (isNumbered
      ? hasNextNumber(home, { ...rows, endRow: row - 1 }, row)
      : row <= list.endRow &&
        isFilled(home, { row, column: list.startColumn }) &&
        hasAmount(home, row));
}

/** The row above one, but for those that were put in and wait for their entries. */
const entryAbove = (sheet: Sheet, row: number) =>
  nextRow(sheet, row, -1, above =>
    rowOf(sheet, above).some(cell => cell?.formula || cell?.value != null),
  );

/** The formula of an entry as it reads with the one above, `from`, right above it. */
const formulaOf = (sheet: Sheet, row: number, column: number, from = entryAbove(sheet, row)) =>
  readingRow(sheet, formulaAt(sheet, row, column) ?? "", from, row - 1);

/** A formula that reads the row `next` in place of another. */
const readingRow = (sheet: Sheet, formula: string, old: number, next: number) =>
  old === next
    ? formula
    : readingRows(formula, sheet, sheet, ({ row }) =>
        row.index === old && !row.fixed ? next : undefined,
      );

/** The columns of its own row that a formula reads. */
const columnsRead = (sheet: Sheet, formula: string, row: number) =>
  rowReadsOf(formula, sheet, sheet)
    .filter(read => read.row.index === row)
    .flatMap(({ columns }) => {
      const [start = 0, end = start] = columns.split(":").map(Number);
      return numbers(start, end);
    });
