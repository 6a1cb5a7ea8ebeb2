/** Which rows the formulas, limits, colours and charts of a sheet already read as one list, and which row all pupils read. */
import { isSameSheet } from "../../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import { formulaCells, isFilled } from "../cells.ts";
import { type Book, type CellPosition, type CellRange, layoutOf, type Sheet } from "../model.ts";
import { heightOf, isWholeColumns, numbers, parseArea, widthOf } from "../ranges.ts";
import { referencesIn, referencesTo } from "../references-in.ts";
import type { Columns } from "./list-lines.ts";

/** Rows that are read as one list. */
export interface ReadList extends Span {
  /** By formulas, names or charts: limits and colours may reach further down than the list. */
  readonly isExact?: boolean;
}

export interface Reader extends CellRange {
  count: number;
  /** It counts or ranks those who stand there. */
  readonly counts: boolean;
  /** A formula, a name or a chart: limits and colours may reach further down than the list. */
  readonly isExact: boolean;
}

/** What reads a sheet. */
export interface Readers {
  /** Its rows, several or one column of one. */
  readonly lists: readonly Reader[];
  /** One of its rows at a fixed place, by the number of that row. */
  readonly fixed: ReadonlyMap<number, readonly FixedReader[]>;
}

export const readersIn = (book: Book, sheet: Sheet): Readers => ({
  lists: readersOf(book, sheet),
  fixed: fixedReaders(book, sheet),
});

const knownReaders = new WeakMap<
  Sheet,
  { version: number; readers: Map<string, readonly Reader[]> }
>();

/** The rows around one that most of what reads it reads as one list; nothing where each reads others. */
export function rowsReadWith(
  book: Book,
  sheet: Sheet,
  row: number,
  columns: Columns,
): ReadList | undefined {
  const votes = new Map<string, ReadList & { count: number }>();
  let total = 0;
  for (const reader of readersOf(book, sheet)) {
    if (!covers(reader, row, columns)) continue;
    const { startRow: start, endRow: end } = reader;
    const key = `${start}:${end}`;
    const { count = 0, isExact = false } = votes.get(key) ?? {};
    votes.set(key, {
      ...{ start, end, count: count + reader.count },
      isExact: isExact || reader.isExact,
    });
    total += reader.count;
  }
  const most = [...votes.values()].sort((a, b) => b.count - a.count)[0];
  if (!most || 2 * most.count < total) return undefined;
  const isFree = (at: number) =>
    numbers(columns.startColumn, columns.endColumn).every(
      column => !isFilled(sheet, { row: at, column }),
    );
  if (!isFree(most.end)) return most;
  // Who reads on to empty rows leaves room for more, and does not say where the list ends.
  let end = row;
  while (end < most.end && !isFree(end + 1)) end++;
  return { ...most, end };
}

/** A cell whose formula reads cells of one row alone, by "$" or by a name. */
export interface FixedReader extends CellPosition {
  readonly reads: CellRange;
}

const fixed = new WeakMap<
  Sheet,
  { version: number; names: Book["names"]; found: Readers["fixed"] }
>();

function fixedReaders({ names }: Book, sheet: Sheet): Readers["fixed"] {
  const { version } = sheet.file;
  const before = fixed.get(sheet);
  if (before?.version === version && before.names === names) return before.found;
  const named = new Map<string, CellRange>();
  for (const { name, formula } of names) {
    const area = parseArea(formula);
    if (area && isSameSheet(area.sheetName ?? "", sheet.name) && heightOf(area.range) === 1)
      named.set(name.toUpperCase(), area.range);
  }
  const found = new Map<number, FixedReader[]>();
  for (const [place, { formula = "" }] of formulaCells(sheet))
    for (const reads of [...fixedRows(formula, sheet), ...namedRows(formula, named)]) {
      const readers = found.get(reads.startRow) ?? [];
      readers.push({ ...place, reads });
      found.set(reads.startRow, readers);
    }
  fixed.set(sheet, { version, names, found });
  return found;
}

function fixedRows(formula: string, sheet: Sheet): CellRange[] {
  if (!/\$\d/.test(formula)) return [];
  return referencesTo(sheet, formula).flatMap(({ corners, range }) =>
    corners.every(({ row }) => row?.fixed) && heightOf(range) === 1 ? range : [],
  );
}

function namedRows(formula: string, named: ReadonlyMap<string, CellRange>): CellRange[] {
  const words = named.size ? formula.toUpperCase().match(/[\p{L}\p{N}_.]+/gu) : undefined;
  return words?.flatMap(word => named.get(word) ?? []) ?? [];
}

/** The rows of a list that anything in a workbook reads all of, and none beyond: where nothing stands in the first of them, from there on. */
export function readRows(
  book: Book,
  sheet: Sheet,
  rows: CellRange,
  end: "startRow" | "endRow",
): CellRange | undefined {
  const hasNothingAbove = ({ startRow, startColumn, endColumn }: CellRange) =>
    numbers(rows.startRow, startRow - 1).every(row =>
      numbers(startColumn, endColumn).every(column => !isFilled(sheet, { row, column })),
    );
  const found = readersOf(book, sheet).filter(
    read =>
      read.endRow >= rows.endRow &&
      read.startRow <= rows.endRow &&
      read[end] === rows[end] &&
      read.startColumn <= rows.endColumn &&
      read.endColumn >= rows.startColumn &&
      hasNothingAbove(read),
  );
  const starts = found.map(read => Math.max(read.startRow, rows.startRow));
  return found.length ? { ...rows, startRow: Math.max(...starts) } : undefined;
}

/** Whether a range reaches over a row, and over some of the columns. */
export const covers = (range: CellRange, row: number, { startColumn, endColumn }: Columns) =>
  range.startRow <= row &&
  range.endRow >= row &&
  range.startColumn <= endColumn &&
  range.endColumn >= startColumn;

function readersOf(book: Book, { name }: Sheet): Reader[] {
  const named = book.names.flatMap(({ formula }) => {
    const area = parseArea(formula);
    const isMeant = area && isSameSheet(area.sheetName ?? "", name) && !isWholeColumns(area.range);
    return isMeant ? [{ ...area.range, count: 1, isExact: true, counts: false }] : [];
  });
  return named.concat(book.sheets.flatMap(home => readersFrom(home, name)));
}

/** What a sheet reads of another, or of itself. */
function readersFrom(home: Sheet, name: string): readonly Reader[] {
  const { version } = home.file;
  const before = knownReaders.get(home);
  const now = before?.version === version ? before : { version, readers: new Map() };
  const found = now.readers.get(name) ?? gather(home, name);
  now.readers.set(name, found);
  knownReaders.set(home, now);
  return found;
}

function gather(home: Sheet, name: string): readonly Reader[] {
  const found = new Map<string, Reader>();
  const add = (range: CellRange | undefined, isExact: boolean, counts = false) => {
    if (!range || isWholeColumns(range)) return;
    const { startRow, endRow, startColumn, endColumn } = range;
    const key = [startRow, endRow, startColumn, endColumn, isExact, counts].join(":");
    const read = found.get(key);
    if (read) read.count++;
    else found.set(key, { ...range, count: 1, isExact, counts });
  };
  const addFormula = (formula = "") => {
    if (!formula.includes(":")) return;
    const counts = /COUNT|RANK/i.test(formula);
    for (const { text, sheetName = home.name, range } of referencesIn(formula)) {
      // "AVERAGE(C5:C5)" reads a class of one, "AVERAGE(C5:F5)" the marks of a pupil.
      const isList = text.includes(":") && (heightOf(range) > 1 || widthOf(range) === 1);
      if (isList && isSameSheet(sheetName, name)) add(range, true, counts);
    }
  };
  for (const [, { formula }] of formulaCells(home)) addFormula(formula);
  const { rules, validations, visuals } = layoutOf(home);
  for (const { chart } of visuals)
    for (const { valuesRef } of chart?.series ?? []) addFormula(valuesRef);
  if (isSameSheet(home.name, name))
    for (const { ranges } of [...rules, ...validations])
      for (const range of ranges) add(range, false);
  return [...found.values()];
}
