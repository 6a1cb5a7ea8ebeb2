/**
 * Which rows that are typed, pasted or filled beside a list join it, and with it all that reads it: those right below a
 * table, those between the last row and the total below, and those that get the next number.
 */
import { lastColumn, rangesOverlap } from "../../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import { worksWith } from "../areas-read.ts";
import { formulaCells, isFilled, valueAt } from "../cells.ts";
import { type Book, type CellRange, type Joining, layoutOf, type Sheet } from "../model.ts";
import { heightOf, isWholeColumns, numbers, rangeBetween, widthOf } from "../ranges.ts";
import { referencesTo } from "../references-in.ts";
import { readingRows } from "../rows-read.ts";
import { isRunningNumber, listAt } from "./list.ts";
import { isPutIn } from "./list-lines.ts";
import { covers, readRows } from "./list-readers.ts";
import { areAlike, formulaAt } from "./removed-rows.ts";

/** A sheet before and after a step, and rows one below the other in which that has filled cells. */
export interface Typed extends Span {
  readonly old: Sheet;
  readonly sheet: Sheet;
}

/** The rows of a list, and the last typed one that may join below them. */
interface Above {
  readonly list: CellRange;
  readonly last: number;
}

export const isNew = ({ old, sheet }: Typed, row: number, column: number) =>
  !isFilled(old, { row, column }) && isFilled(sheet, { row, column });

/** What joins a list after a step, or leaves it again. */
export function joiningRows(book: Book, typed: Typed): Joining[] {
  const { old, sheet } = typed;
  const leaving = leavingAgain(book, typed);
  if (leaving) return [leaving];
  const tables = tablesAbove(typed);
  const lists = tables.length ? tables : [listSummedUp(book, typed) ?? listNumbered(book, typed)];
  const below = lists.flatMap(above => {
    if (!above) return [];
    const { list, last } = above;
    const index = list.endRow + 1;
    const stop = numbers(index, last).find(row => !mayJoin(book, sheet, list, row)) ?? last + 1;
    const read = readRows(book, old, list, "endRow") ?? (tables.length ? list : undefined);
    return read && stop > index ? taking(old, index, stop - index, read) : [];
  });
  return below.length ? below : aboveFirst(book, typed);
}

/** A row that was taken in leaves its list when a formula typed there works with that. */
function leavingAgain(book: Book, { old, sheet, start, end }: Typed): Joining | undefined {
  const last = old.operations.findLast(one => "index" in one);
  if (last?.kind !== "take-rows" || last.index < last.first) return undefined;
  const { first, columns } = last;
  const row = last.index + last.count - 1;
  const list = { startRow: first, startColumn: columns.start, endRow: row - 1 };
  return row >= start &&
    row <= end &&
    isTotal(book, sheet, { ...list, endColumn: columns.end }, row)
    ? { kind: "give-rows", index: row, count: 1, first, columns }
    : undefined;
}

function tablesAbove(typed: Typed): Above[] {
  const { old, sheet, start, end } = typed;
  const { tables, pivots, filter } = layoutOf(sheet);
  const others = [...tables, ...pivots, ...(filter ? [filter] : [])];
  return tables.flatMap(({ range, headerRowCount, totalsRowCount }) => {
    const columns = numbers(range.startColumn, range.endColumn);
    const isFree = (row: number) =>
      columns.some(column => isNew(typed, row, column)) &&
      columns.every(column => !isFilled(old, { row, column })) &&
      !others.some(other => rangesOverlap(other.range, { ...range, startRow: row, endRow: row }));
    const next = range.endRow + 1;
    const rows = totalsRowCount || next < start ? [] : numbers(next, end);
    const last = (rows.find(row => !isFree(row)) ?? end + 1) - 1;
    const list = { ...range, startRow: range.startRow + headerRowCount };
    return rows.length && last >= next ? { list, last } : [];
  });
}

/** Something is typed between the last row and a formula below that reads it, in a column that this reads. */
function listSummedUp(book: Book, typed: Typed): Above | undefined {
  const { old, sheet, start, end } = typed;
  const found = formulaCells(sheet).flatMap(([{ row: total }, { formula = "" }]) =>
    (total > start ? referencesTo(sheet, formula) : []).flatMap(({ text, range: list }) => {
      const isList = text.includes(":") && (heightOf(list) > 1 || widthOf(list) === 1);
      if (!isList || isWholeColumns(list)) return [];
      const columns = numbers(list.startColumn, list.endColumn);
      const last = numbers(start, Math.min(end, total - 1)).findLast(row =>
        columns.some(column => isNew(typed, row, column)),
      );
      // A year already sums up the months to come.
      const hasPlace = list.endRow >= start;
      const isRightAbove = () =>
        numbers(list.endRow + 1, total - 1).every(row =>
          columns.every(column => !isFilled(old, { row, column })),
        );
      const isAbove = last !== undefined && list.startRow <= last;
      return isAbove && (hasPlace || isRightAbove()) ? [{ list, last }] : [];
    }),
  );
  const [nearest] = found.sort(
    (a, b) => b.list.endRow - a.list.endRow || a.list.startRow - b.list.startRow,
  );
  if (!nearest || nearest.list.endRow >= start) return undefined;
  const { list, last } = nearest;
  const { startColumn, endColumn } = listOf(book, old, list.endRow, list.startColumn);
  return { list: { ...list, startColumn, endColumn }, last };
}

/** The next number is typed right below the last row of a list that numbers its rows in its first column. */
function listNumbered(book: Book, typed: Typed): Above | undefined {
  const { sheet, start, end } = typed;
  const list = listBeside(book, typed, start, start - 1);
  if (list?.endRow !== start - 1) return undefined;
  const isNext = (row: number) => hasNextNumber(sheet, { ...list, endRow: row - 1 }, row);
  const last = (numbers(start, end).find(row => !isNext(row)) ?? end + 1) - 1;
  const hasPlace = formulaCells(sheet).some(
    ([{ row }, { formula = "" }]) =>
      (row < list.startRow || row > start) &&
      referencesTo(sheet, formula).some(
        ({ range }) =>
          !isWholeColumns(range) && [start - 1, start].every(row => covers(range, row, list)),
      ),
  );
  return hasPlace ? undefined : { list, last };
}

/** A number is typed in a row that was put in above the first one of such a list. */
function aboveFirst(book: Book, typed: Typed): Joining[] {
  const { old, sheet, start, end } = typed;
  const list = listBeside(book, typed, end, end + 1);
  const read = list?.startRow === end + 1 && readRows(book, old, list, "startRow");
  if (!read || !numbersRows(old, read)) return [];
  const rows = numbers(start, end);
  const isMeant = rows.every(
    row =>
      isPutIn(sheet, row) &&
      typeof valueAt(sheet, { row, column: read.startColumn }) === "number" &&
      mayJoin(book, sheet, read, row),
  );
  return isMeant ? [taking(old, start, rows.length, read)] : [];
}

const listOf = (book: Book, sheet: Sheet, row: number, column: number) =>
  listAt(book, sheet, rangeBetween({ row, column })).rows;

/** The list that ends or begins beside a typed row, if something was typed in its first column. */
function listBeside(book: Book, typed: Typed, row: number, beside: number) {
  const column = numbers(0, typed.sheet.extent.columns - 1).find(
    column => isNew(typed, row, column) && !isFilled(typed.sheet, { row, column: column - 1 }),
  );
  if (column === undefined || beside < 0) return undefined;
  const isBetween = [typed.start - 1, typed.end + 1].every(
    row => typeof valueAt(typed.old, { row, column }) === "number",
  );
  if (isBetween) return undefined;
  const list = listOf(book, typed.old, beside, column);
  return list.startColumn === column ? list : undefined;
}

/** Whether the first column of a list numbers its rows: a year or a day is higher than the place of its row. */
export function numbersRows(
  sheet: Sheet,
  { startRow, endRow, startColumn: column }: CellRange,
): boolean {
  const found = numbers(startRow, endRow)
    .filter(row => !isRunningNumber(sheet, { row, column }))
    .flatMap(row => valueAt(sheet, { row, column }) ?? []);
  const isRising = found.every((value, i) => Number(value) > Number(found[i - 1] ?? 0));
  return found.length > 0 && isRising && Number(found.at(-1)) <= endRow + 1;
}

/** Whether the row right below such a list has the next number. */
export function hasNextNumber(sheet: Sheet, list: CellRange, row: number): boolean {
  const column = list.startColumn;
  const last = numbers(list.startRow, list.endRow).findLast(row =>
    isFilled(sheet, { row, column }),
  );
  const next = Number(valueAt(sheet, { row: last ?? 0, column })) + 1;
  const isNext =
    valueAt(sheet, { row, column }) === next || isRunningNumber(sheet, { row, column });
  return isNext && numbersRows(sheet, list);
}

/** Colours and limits may reach over the empty columns beside a list. */
function taking(sheet: Sheet, index: number, count: number, list: CellRange): Joining {
  const { columns } = sheet.extent;
  const isFree = (column: number) =>
    numbers(list.startRow, list.endRow).every(row => !isFilled(sheet, { row, column }));
  let [start, end] = [list.startColumn, list.endColumn];
  while (start > 0 && isFree(start - 1)) start--;
  while (end < columns && isFree(end + 1)) end++;
  const span = { start, end: end < columns ? end : lastColumn };
  return { kind: "take-rows", index, count, first: list.startRow, columns: span };
}

/** A row beside a list joins only if it does not work with the list itself, and nothing else reads it without the list. */
function mayJoin(book: Book, sheet: Sheet, list: CellRange, row: number): boolean {
  const next = row > list.endRow ? list.endRow : list.startRow;
  const isReadAlone = book.sheets.some(home =>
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
  return !isReadAlone && !isTotal(book, sheet, list, row);
}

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
