/**
 * A list as a person sees it: its headings, its pupils, its totals, each once. Whatever works on a list asks here, so
 * that all commands mean the same rows.
 */
import {
  cellRef,
  lastRow,
  mapReferences,
  rangesOverlap,
} from "../../../../../main/workbook/references/index.ts";
import { parseReference } from "../../../../../main/workbook/references/reference.ts";
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import { textAt } from "../cell-texts.ts";
import { blockAround, boundedPart, cellAt, isFilled, mergeAt, usedPart } from "../cells.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  type Table,
} from "../model.ts";
import {
  contains,
  isWholeColumns,
  numbers,
  placesIn,
  rangeBetween,
  sizeOf,
  startOf,
  widthOf,
} from "../ranges.ts";
import { type Columns, type Lines, linesOf } from "./list-lines.ts";
import { readersIn, rowsReadWith } from "./list-readers.ts";
import { listRows } from "./list-rows.ts";

export interface List {
  /** The last row of its headings; absent where the list begins with its first pupil. */
  readonly headings?: number | undefined;
  /** The row that names the columns: a form may number them below that. */
  readonly names?: number | undefined;
  /** The last row of its headings, where the formulas of the pupils work with it: it has their weights, or prices. */
  readonly given?: number | undefined;
  /** The pupils, in a list with subtotals those of one group: without headings and a title, without totals and notes. */
  readonly rows: CellRange;
  /** From the first pupil of the first group to the last of the last. */
  readonly groups: CellRange;
  /** The first row between them that sums up a group. */
  readonly subtotal?: number | undefined;
}

/** What a filter, a table or a pivot covers: the names of the columns, and the pupils. */
export const headed = ({ headings, groups }: List): CellRange => ({
  ...groups,
  startRow: headings ?? groups.startRow,
});

/**
 * The list that a selection means. One cell or one column stands for all of the list around it. Of several columns only
 * those are meant, and no row below the selected ones, if the headings are among these.
 */
export function listAt(book: Book, sheet: Sheet, selection: CellRange): List {
  const area = boundedPart(sheet, selection);
  const list = listAround(book, sheet, area);
  if (widthOf(area) === 1) return list;
  const { startColumn, endColumn } = area;
  const top = list.headings ?? list.rows.startRow;
  const hasHeadings = area.startRow <= top && area.endRow >= list.rows.startRow;
  const last = hasHeadings && !isWholeColumns(selection) ? area.endRow : lastRow;
  const cut = (range: CellRange): CellRange => ({
    ...{ startRow: range.startRow, startColumn, endColumn },
    endRow: Math.min(range.endRow, last),
  });
  return { ...list, rows: cut(list.rows), groups: cut(list.groups) };
}

/** Whether an area has a list with its headings, even if it lacks some pupils or columns. */
export function holdsClass(book: Book, sheet: Sheet, area: CellRange): boolean {
  const { headings } = listAt(book, sheet, area);
  return headings !== undefined && area.startRow <= headings && area.endRow > headings;
}

function listAround(book: Book, sheet: Sheet, area: CellRange): List {
  const { tables, filter } = layoutOf(sheet);
  const table = tables.find(({ range }) => rangesOverlap(range, area));
  if (table) return listOfTable(table);
  const filled = [...placesIn(usedPart(sheet, area)).filter(place => isFilled(sheet, place))];
  const place = filled[filled.length >> 1] ?? startOf(area);
  return filter && contains(filter.range, place)
    ? listOfFilter(book, sheet, place.row, filter.range)
    : listOfCell(book, sheet, place);
}

/** A table says itself which of its rows are what. */
function listOfTable({ range, headerRowCount, totalsRowCount = 0 }: Table): List {
  const startRow = range.startRow + headerRowCount;
  const rows = { ...range, startRow, endRow: range.endRow - totalsRowCount };
  const headings = headerRowCount ? startRow - 1 : undefined;
  return { headings, names: headings, rows, groups: rows };
}

/** A filter says where the headings are. What was added below belongs to it, and the totals at its foot do not. */
function listOfFilter(book: Book, sheet: Sheet, row: number, range: CellRange): List {
  const first = range.startRow + 1;
  const read = { start: first, end: range.endRow, isExact: true };
  const lines = linesOf(sheet, range);
  const found = listRows({ lines, read, readers: readersIn(book, sheet) }, Math.max(row, first));
  const spanOf = ({ start, end }: Span) => ({
    ...{ ...range, startRow: Math.max(start, first) },
    endRow: Math.max(end, first),
  });
  const names = found.headings === range.startRow ? found.names : range.startRow;
  const { given, subtotal } = found;
  const [rows, groups] = [spanOf(found), spanOf(found.all)];
  return { headings: range.startRow, names, given, rows, groups, subtotal };
}

function listOfCell(book: Book, sheet: Sheet, place: CellPosition): List {
  const readers = readersIn(book, sheet);
  let columns: Columns = blockHolding(sheet, place);
  for (;;) {
    const read = rowsReadWith(book, sheet, place.row, columns);
    const lines = linesOf(sheet, columns);
    const { all, ...group } = listRows({ lines, read, readers }, place.row);
    const { headings, names, given, subtotal } = group;
    const top = Math.min(headings ?? all.start, all.start);
    const { own, isAlone } = columnsAround(lines, place.column, { start: top, end: all.end });
    const rangeOf = ({ start, end }: Span) => ({ ...own, startRow: start, endRow: end });
    // Each turn looks at fewer columns than the one before, or is the last.
    if (isAlone || isSame(own, columns))
      return { headings, names, given, rows: rangeOf(group), groups: rangeOf(all), subtotal };
    columns = own;
  }
}

const isSame = (one: Columns, other: Columns) =>
  one.startColumn === other.startColumn && one.endColumn === other.endColumn;

/** What stands together with a cell: a remark behind empty columns belongs to the block that its row or its heading is in. */
function blockHolding(sheet: Sheet, place: CellPosition): CellRange {
  const next = (by: Partial<CellPosition>) => {
    let [row, column] = [place.row, place.column];
    do {
      row += by.row ?? 0;
      column += by.column ?? 0;
      if (row < 0 || column < 0 || column >= sheet.extent.columns) return undefined;
    } while (!isFilled(sheet, { row, column }));
    return blockAround(sheet, rangeBetween({ row, column }));
  };
  const own = blockAround(sheet, rangeBetween(place));
  for (const by of [{ column: -1 }, { column: 1 }, { row: -1 }]) {
    const block = next(by);
    if (block && contains(block, place) && sizeOf(block) > sizeOf(own)) return block;
  }
  return own;
}

/** Of some rows, the columns around one up to the empty ones on both sides, beyond which another list may stand. */
function columnsAround(lines: Lines, column: number, { start, end }: Span) {
  const { columns } = lines;
  const filled = new Set<number>([column]);
  for (let row = start; row <= end; row++) {
    const { entries, merges } = lines.at(row);
    for (const entry of entries) filled.add(entry.column);
    // A merged cell may reach further than the columns that are looked at.
    for (const { startColumn, endColumn } of merges)
      for (const one of numbers(
        Math.max(startColumn, columns.startColumn),
        Math.min(endColumn, columns.endColumn),
      ))
        filled.add(one);
  }
  const own = { startColumn: column, endColumn: column };
  while (own.startColumn > columns.startColumn && filled.has(own.startColumn - 1))
    own.startColumn--;
  while (own.endColumn < columns.endColumn && filled.has(own.endColumn + 1)) own.endColumn++;
  return { own, isAlone: filled.size <= widthOf({ startRow: 0, endRow: 0, ...own }) };
}

/** What a column of a list is called in the last row of its headings. */
export function headingAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const merge = mergeAt(sheet, place);
  return textAt(book, sheet, merge ? startOf(merge) : place);
}

/** To which rows of a table those belong that are put in at its edge: to the last above its totals, or to the first. */
export function tableJoinedAt(sheet: Sheet, row: number): "above" | "below" | undefined {
  const lists = layoutOf(sheet).tables.map(table => ({ table, ...listOfTable(table) }));
  if (lists.some(({ table, rows }) => table.totalsRowCount && rows.endRow === row - 1))
    return "above";
  return lists.some(({ headings }) => headings === row - 1) ? "below" : undefined;
}

/** Whether the first pupil of a list stands in a row, right below the headings. */
export function beginsList(book: Book, sheet: Sheet, row: number): boolean {
  for (let column = 0; column < sheet.extent.columns; column++) {
    const place = { row, column };
    if (!isFilled(sheet, place)) continue;
    const { headings, rows } = listAt(book, sheet, rangeBetween(place));
    if (headings === row - 1 && rows.startRow === row) return true;
    column = Math.max(column, rows.endColumn);
  }
  return false;
}

/** Whether a cell only counts on from the one above it. */
export function isRunningNumber(sheet: Sheet, { row, column }: CellPosition): boolean {
  return row > 0 && cellAt(sheet, { row, column })?.formula === `${cellRef(row - 1, column)}+1`;
}

/** The columns that go on from row to row, as running numbers and balances do: they belong to the rows, not to pupils. */
export function runningColumns(sheet: Sheet, rows: CellRange): number[] {
  return numbers(rows.startColumn, rows.endColumn).filter(column => {
    const filled = numbers(rows.startRow, rows.endRow)
      .map(row => ({ row, column }))
      .filter(place => isFilled(sheet, place));
    const running = filled.slice(1).filter(place => readsItsColumnAbove(sheet, place));
    return running.length > 0 && 2 * running.length > filled.length - 1;
  });
}

function readsItsColumnAbove(sheet: Sheet, { row, column }: CellPosition): boolean {
  let found = false;
  mapReferences(cellAt(sheet, { row, column })?.formula ?? "", (reference, name) => {
    const corners = name ? undefined : parseReference(reference);
    found ||= !!corners?.some(
      corner =>
        corner.column?.index === column &&
        corner.row &&
        !corner.row.fixed &&
        corner.row.index < row,
    );
    return reference;
  });
  return found;
}
