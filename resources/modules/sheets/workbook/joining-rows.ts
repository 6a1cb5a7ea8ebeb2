/**
 * Which rows that are typed, pasted or filled beside a list join it, and with it all that reads it: those right below a
 * table, those between the last row and the total below, and those that get the next number.
 */
import { lastColumn, rangesOverlap } from "../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../main/workbook/references/shift.ts";
import { worksWith } from "./areas-read.ts";
import { formulaCells, isFilled, valueAt } from "./cells.ts";
import { isRunningNumber, listAt } from "./list.ts";
import { isPutIn } from "./list-lines.ts";
import { covers, readRows } from "./list-readers.ts";
import {
  type Book,
  type CellRange,
  type CellValue,
  type Joining,
  layoutOf,
  type Sheet,
} from "./model.ts";
import { heightOf, isWholeColumns, numbers, rangeBetween, widthOf } from "./ranges.ts";
import { referencesTo } from "./references-in.ts";
import { areAlike, formulaAt } from "./removed-rows.ts";
import { readingRows } from "./rows-read.ts";

/** A sheet before and after a step, and rows one below the other in which that has filled cells. */
export interface Typed extends Span {
  readonly old: Sheet;
  readonly sheet: Sheet;
}

/** What joins a list after a step, or leaves it again. */
export function joiningRows(book: Book, typed: Typed): Joining[] {
  const ofTables = [...leavingAgain(book, typed), ...belowTables(book, typed)];
  if (ofTables.length) return ofTables;
  const joining = aboveTotal(book, typed) ?? withNextNumber(book, typed) ?? aboveFirst(book, typed);
  return joining ? [joining] : [];
}

export const isNew = ({ old, sheet }: Typed, row: number, column: number) =>
  !isFilled(old, { row, column }) && isFilled(sheet, { row, column });

/** A row that was taken in leaves its list when a formula typed there works with that. */
function leavingAgain(book: Book, { old, sheet, start, end }: Typed): Joining[] {
  const last = old.operations.findLast(one => "index" in one);
  if (last?.kind !== "take-rows" || last.index < last.first) return [];
  const { first, columns } = last;
  const row = last.index + last.count - 1;
  const list = { startRow: first, startColumn: columns.start, endRow: row - 1 };
  const isLeaving = isTotal(book, sheet, { ...list, endColumn: columns.end }, row);
  return row >= start && row <= end && isLeaving
    ? [{ kind: "give-rows", index: row, count: 1, first, columns }]
    : [];
}

function belowTables(book: Book, typed: Typed): Joining[] {
  const { old, sheet, start, end } = typed;
  const { tables, pivots, filter } = layoutOf(sheet);
  const others = [...tables, ...pivots, ...(filter ? [filter] : [])].map(({ range }) => range);
  return tables.flatMap(({ range, headerRowCount, totalsRowCount }) => {
    const next = range.endRow + 1;
    const columns = numbers(range.startColumn, range.endColumn);
    const list = { ...range, startRow: range.startRow + headerRowCount };
    const count = countWhile(
      totalsRowCount || next < start ? [] : numbers(next, end),
      row =>
        columns.some(column => isNew(typed, row, column)) &&
        columns.every(column => !isFilled(old, { row, column })) &&
        mayJoin(book, sheet, list, row),
    );
    const taken = { ...range, startRow: next, endRow: range.endRow + count };
    if (!count || others.some(other => rangesOverlap(other, taken))) return [];
    const { startRow: first } = readRows(book, old, list, "endRow") ?? list;
    const span = { start: range.startColumn, end: range.endColumn };
    return { kind: "take-rows", index: next, count, first, columns: span } as const;
  });
}

/** Something is typed between the last row and a formula below that reads it, in a column that this reads. */
function aboveTotal(book: Book, typed: Typed): Joining | undefined {
  const { old, sheet, start, end } = typed;
  const found = formulaCells(sheet).flatMap(([{ row: total }, { formula = "" }]) =>
    (total > start ? referencesTo(sheet, formula) : []).flatMap(({ text, range }) => {
      const isList = text.includes(":") && (heightOf(range) > 1 || widthOf(range) === 1);
      if (!isList || range.endRow >= start) return [];
      const columns = numbers(range.startColumn, range.endColumn);
      const hasOthers = numbers(range.endRow + 1, total - 1).some(row =>
        columns.some(column => isFilled(old, { row, column })),
      );
      const last = numbers(start, Math.min(end, total - 1)).findLast(row =>
        columns.some(column => isNew(typed, row, column)),
      );
      return hasOthers || last === undefined ? [] : { range, last };
    }),
  );
  const [nearest] = found.sort(
    (a, b) => b.range.endRow - a.range.endRow || a.range.startRow - b.range.startRow,
  );
  return nearest && joiningBelow(book, typed, nearest.range, nearest.last);
}

/** The next number is typed right below the last row of a list that numbers its rows in its first column. */
function withNextNumber(book: Book, typed: Typed): Joining | undefined {
  const { sheet, start, end } = typed;
  const above = listNumbered(book, typed, start, start - 1);
  if (!above) return undefined;
  const list = { ...above, endRow: start - 1 };
  const count = countWhile(numbers(start, end), row =>
    hasNextNumber(sheet, { ...list, endRow: row - 1 }, row),
  );
  return joiningBelow(book, typed, list, start + count - 1);
}

/** A number is typed in a row that was put in above the first one of such a list. */
function aboveFirst(book: Book, typed: Typed): Joining | undefined {
  const { old, sheet, start, end } = typed;
  const list = listNumbered(book, typed, end, end + 1);
  const read = list?.startRow === end + 1 && readRows(book, old, list, "startRow");
  if (!read || !numbersRows(old, read)) return undefined;
  const isFirst = (row: number) =>
    isPutIn(sheet, row) &&
    typeof valueAt(sheet, { row, column: read.startColumn }) === "number" &&
    mayJoin(book, sheet, read, row);
  return numbers(start, end).every(isFirst) ? taking(old, start, end, read) : undefined;
}

/** The list of the row beside a typed one, if something was typed in its first column. */
function listNumbered(book: Book, typed: Typed, row: number, beside: number) {
  const column = numbers(0, typed.sheet.extent.columns - 1).find(
    column => isNew(typed, row, column) && !isFilled(typed.sheet, { row, column: column - 1 }),
  );
  if (column === undefined || beside < 0) return undefined;
  const { rows } = listAt(book, typed.old, rangeBetween({ row: beside, column }));
  return rows.startColumn === column ? rows : undefined;
}

/** Whether the first column of a list numbers its rows: a year or a day is higher than the place of its row. */
function numbersRows(sheet: Sheet, { startRow, endRow, startColumn: column }: CellRange): boolean {
  const found = numbers(startRow, endRow)
    .filter(row => !isRunningNumber(sheet, { row, column }))
    .flatMap(row => valueAt(sheet, { row, column }) ?? []);
  const isNext = (value: CellValue, i: number) =>
    typeof value === "number" && value > Number(found[i - 1] ?? 0);
  return found.length > 0 && found.every(isNext) && Number(found.at(-1)) <= endRow + 1;
}

/** Whether the row right below such a list has the next number. */
export function hasNextNumber(sheet: Sheet, list: CellRange, row: number): boolean {
  const column = list.startColumn;
  const last = numbers(list.startRow, list.endRow).findLast(row =>
    isFilled(sheet, { row, column }),
  );
  const isNext =
    isRunningNumber(sheet, { row, column }) ||
    valueAt(sheet, { row, column }) === Number(valueAt(sheet, { row: last ?? 0, column })) + 1;
  return isNext && numbersRows(sheet, list);
}

/** `read`: the rows of the list, in the columns that tell of it. */
function joiningBelow(
  book: Book,
  { old, sheet }: Typed,
  read: CellRange,
  last: number,
): Joining | undefined {
  const { startRow, endRow } = read;
  const place = { row: endRow, column: read.startColumn };
  const { startColumn, endColumn } = listAt(book, old, rangeBetween(place)).groups;
  const list = readRows(book, old, { startRow, startColumn, endRow, endColumn }, "endRow");
  const count = countWhile(
    list ? numbers(endRow + 1, last) : [],
    row => !hasPlace(sheet, read, row) && mayJoin(book, sheet, list ?? read, row),
  );
  return list && count ? taking(old, endRow + 1, endRow + count, list) : undefined;
}

/** Colours and limits may reach over the empty columns beside a list. */
function taking(sheet: Sheet, index: number, last: number, list: CellRange): Joining {
  const { columns } = sheet.extent;
  const isFree = (column: number) =>
    numbers(list.startRow, list.endRow).every(row => !isFilled(sheet, { row, column }));
  let [start, end] = [list.startColumn, list.endColumn];
  while (start > 0 && isFree(start - 1)) start--;
  while (end < columns && isFree(end + 1)) end++;
  return {
    ...{ kind: "take-rows", index, count: last - index + 1, first: list.startRow },
    columns: { start, end: end < columns ? end : lastColumn },
  };
}

/** A row beside a list joins only if it does not work with the list itself, and nothing else reads it without the list. */
const mayJoin = (book: Book, sheet: Sheet, list: CellRange, row: number) =>
  !isTotal(book, sheet, list, row) && !isOfOthers(book, sheet, list, row);

/** Whether a formula of a row works with a list, as the columns of the list do not. */
export function isTotal(book: Book, sheet: Sheet, list: CellRange, row: number): boolean {
  const columns = numbers(list.startColumn, Math.min(list.endColumn, sheet.extent.columns));
  const own = columns.map(column => `${sheet.id} ${row} ${column}`);
  return columns.some(column => {
    const formula = formulaAt(sheet, row, column);
    if (!formula || areAlike(sheet, column, row - 1, row)) return false;
    // A balance goes on from the row right above.
    const rest = readingRows(formula, sheet, sheet, read =>
      read.row.index === row - 1 && read.columns === `${column}` ? row : undefined,
    );
    return worksWith(book, sheet, rest, sheet, list, new Set(own));
  });
}

function isOfOthers(book: Book, sheet: Sheet, list: CellRange, row: number): boolean {
  const next = row > list.endRow ? list.endRow : list.startRow;
  return book.sheets.some(home =>
    formulaCells(home).some(([place, { formula = "" }]) => {
      const isOther = referencesTo(sheet, formula, home).some(
        ({ range }) => covers(range, row, list) && !covers(range, next, list),
      );
      // Each line of another sheet may show one row.
      const isOneOfMany = () =>
        [-1, 1].some(by => areAlike(home, place.column, place.row, place.row + by));
      return isOther && !(home === sheet && place.row === row) && !isOneOfMany();
    }),
  );
}

/** Whether something outside a list already sums up a row below together with it, as a year does with its months. */
const hasPlace = (sheet: Sheet, list: CellRange, row: number) =>
  formulaCells(sheet).some(
    ([place, { formula = "" }]) =>
      (place.row < list.startRow || place.row > row) &&
      referencesTo(sheet, formula).some(
        ({ range }) =>
          !isWholeColumns(range) && covers(range, row, list) && covers(range, list.endRow, list),
      ),
  );

function countWhile(rows: readonly number[], test: (row: number) => boolean): number {
  const first = rows.findIndex(row => !test(row));
  return first < 0 ? rows.length : first;
}
