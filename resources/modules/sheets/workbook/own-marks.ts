/**
 * Lists that show the pupils of another one, and have marks of their own beside them. Where a step gives the pupils other
 * lines there, their marks go along; where they cannot, the user is asked first.
 */
import { rangesOverlap } from "../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../main/workbook/references/shift.ts";
import {
  cellAt,
  formulaCells,
  holding,
  isFilled,
  type PlacedCell,
  valueAt,
  withCells,
} from "./cells.ts";
import { requireConsent } from "./consent.ts";
import { type Found, finderIn } from "./found-rows.ts";
import { listAt, runningColumns } from "./list.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  withSheet,
} from "./model.ts";
import { heightOf, numbers, rangeBetween } from "./ranges.ts";
import { keysOf, type RowMoves, withRowsMoved } from "./row-moves.ts";
import { readingRows } from "./rows-read.ts";
import { requireWritable } from "./writing.ts";

/** Where a cell of the changed sheet stands after a step; null when it is gone. */
export type Moved = (place: CellPosition) => CellPosition | null;

/** Cells of a list that show those of another. */
interface Showing {
  readonly home: Sheet;
  readonly columns: Span;
  readonly cells: { readonly place: CellPosition; readonly found: Found }[];
}

interface Lines {
  readonly moves: RowMoves;
  /** Those that would show another pupil. */
  readonly rows: readonly number[];
  /** Whether each pupil has a line after the step too, and none has two. */
  readonly isWhole: boolean;
}

const isIn = ({ start, end }: Span, index: number) => index >= start && index <= end;
const sheetIn = (book: Book, id: string) => book.sheets.find(sheet => sheet.id === id) as Sheet;

/** The workbook `after` a step on the sheet `id`. Needs the formulas of all sheets loaded. */
export function withMarksFollowing(
  before: Book,
  after: Book,
  id: string,
  moved: Moved,
  /** Sheets whose pupils have their new lines. */
  done: readonly string[] = [],
): Book {
  const lists = showingsOf(before, sheetIn(before, id)).filter(
    ({ home }) => !done.includes(home.id),
  );
  const listsNow = lists.length ? showingsOf(after, sheetIn(after, id)) : [];
  let book = after;
  for (const list of lists) {
    const { home, columns } = list;
    const now = listsNow.find(one => one.home.id === home.id && isIn(one.columns, columns.start));
    const lines = linesAfter(before, id, list, now?.cells ?? [], moved);
    if (!lines) continue;
    const next = withMarksMoved(book, list, now?.cells ?? [], lines);
    if (!next) {
      requireConsent(book, "partsMarks", home.name);
      continue;
    }
    book = next;
    if (home.id === id) continue;
    const follows: Moved = place => {
      const row = isIn(columns, place.column) ? lines.moves.get(place.row) : undefined;
      return row === null ? null : { ...place, row: row ?? place.row };
    };
    const read = withReadersFollowing(book, id, home, lines.moves);
    book = withMarksFollowing(book, read, home.id, follows, [...done, id]);
  }
  return book;
}

/** The lists that show cells of a sheet. */
function showingsOf(book: Book, sheet: Sheet): Showing[] {
  const find = finderIn(book, sheet);
  const showings: Showing[] = [];
  for (const home of book.sheets)
    for (const [place, { formula = "" }] of formulaCells(home)) {
      const found = find(formula, home, place);
      if (!found) continue;
      let own = showings.find(
        ({ home: { id }, columns }) => id === home.id && isIn(columns, place.column),
      );
      if (!own) {
        own = { home, columns: columnsAt(book, home, place, home.id === sheet.id), cells: [] };
        showings.push(own);
      }
      const isOfOther = home.id !== sheet.id || !isIn(own.columns, found.column);
      if (isOfOther) own.cells.push({ place, found });
    }
  return showings.filter(({ cells }) => cells.length > 0);
}

/** The columns of a list, and of what stands behind empty ones for the same lines: on the pupils' own sheet that is theirs. */
function columnsAt(book: Book, home: Sheet, place: CellPosition, isOfPupils: boolean): Span {
  const { startRow, startColumn, endRow, endColumn } = listAt(
    book,
    home,
    rangeBetween(place),
  ).groups;
  const columns = { start: startColumn, end: endColumn };
  if (isOfPupils) return columns;
  for (const by of [-1, 1])
    for (let column = by < 0 ? startColumn - 1 : endColumn + 1; ; column += by) {
      if (column < 0 || column >= home.extent.columns) break;
      const row = numbers(startRow, endRow).find(row => isFilled(home, { row, column }));
      if (row === undefined) continue;
      const { groups } = listAt(book, home, rangeBetween({ row, column }));
      if (groups.startRow !== startRow || groups.endRow !== endRow) break;
      columns.start = Math.min(columns.start, groups.startColumn);
      columns.end = Math.max(columns.end, groups.endColumn);
      column = by < 0 ? groups.startColumn : groups.endColumn;
    }
  return columns;
}

/** Which lines of a list the pupils leave, and for which others; nothing where it is none of pupils, but one of places. */
function linesAfter(
  before: Book,
  id: string,
  { home, cells }: Showing,
  now: Showing["cells"],
  moved: Moved,
): Lines | undefined {
  const shown = new Map(now.map(({ place, found }) => [`${place.row}:${place.column}`, found.row]));
  const all = cells.flatMap(({ place, found }) => {
    const at = home.id === id ? moved(place) : place;
    const to = moved(found);
    const isStill = !!at && !!to && shown.get(`${at.row}:${at.column}`) === to.row;
    return at ? [{ row: at.row, column: at.column, found, to, isStill }] : [];
  });
  const leaving = all.find(({ isStill }) => !isStill);
  if (!leaving) return undefined;
  const { groups } = listAt(before, sheetIn(before, id), rangeBetween(leaving.found));
  const lines = all.filter(({ found: { row } }) => row >= groups.startRow && row <= groups.endRow);
  const pupils = new Set(lines.map(({ found }) => found.row));
  // "Nhất | =HK1!B3 | 500.000" tells of whoever is the first.
  const isOfPlaces =
    Math.max(...pupils) === groups.startRow + pupils.size - 1 &&
    2 * pupils.size <= heightOf(groups);
  // A slip shows one pupil after the other.
  if (isOfPlaces || (pupils.size === 1 && leaving.found.by !== "reference")) return undefined;
  const goals = new Map<number, number>();
  for (const { place, found } of now) if (!goals.has(found.row)) goals.set(found.row, place.row);
  const moves = new Map<number, number | null>();
  let isWhole = true;
  for (const { row, found, to, isStill } of lines) {
    // What is found by a pupil's own code says nothing of her line.
    if (isStill && found.by === "key") continue;
    const next = isStill ? row : to ? goals.get(to.row) : null;
    const known = moves.get(row);
    if (next === undefined || (known !== undefined && known !== next)) isWhole = false;
    else if (next !== null || found.by === "count") moves.set(row, next);
  }
  for (const [from, to] of moves) if (from === to) moves.delete(from);
  const rows = lines.filter(({ isStill }) => !isStill).map(({ row }) => row);
  return { moves, rows, isWhole };
}

/** Nothing where marks would be lost, or cannot be moved. */
function withMarksMoved(
  book: Book,
  { home, columns, cells }: Showing,
  now: Showing["cells"],
  { moves, rows: leaving, isWhole }: Lines,
): Book | undefined {
  const sheet = sheetIn(book, home.id);
  const goals = [...moves.values()].filter(row => row !== null);
  const rows = [...new Set([...leaving, ...goals])];
  const range = {
    ...{ startRow: Math.min(...rows), startColumn: columns.start },
    ...{ endRow: Math.max(...rows), endColumn: columns.end },
  };
  const showing = [...cells, ...now].flatMap(({ place }) => [
    place.column,
    ...keysOf(cellAt(sheet, place)?.formula ?? "", place.row),
  ]);
  const staying = new Set([
    ...showing,
    ...runningColumns(sheet, range),
    ...numbers(columns.start, columns.end).filter(column => countsDown(sheet, column, rows)),
  ]);
  const ofMarks = numbers(columns.start, columns.end).filter(column => !staying.has(column));
  const hasMarks = (row: number) =>
    ofMarks.some(column => {
      const { formula, value = null } = cellAt(sheet, { row, column }) ?? {};
      return !formula && value !== null && value !== "";
    });
  if (!rows.some(hasMarks)) return book;
  const isMerged = ({ startRow, endRow }: CellRange) =>
    rows.some(row => row >= startRow && row <= endRow);
  const { merges } = layoutOf(sheet);
  if (!isWhole || merges.some(merge => rangesOverlap(merge, range) && isMerged(merge)))
    return undefined;
  if (rows.some(row => !moves.has(row) && hasMarks(row))) return undefined;
  try {
    for (const column of ofMarks)
      requireWritable(book, sheet, { ...range, startColumn: column, endColumn: column });
    return withSheet(book, withRowsMoved(book, sheet, range, moves, [...staying]));
  } catch {
    // Whatever forbids it, the user decides.
    return undefined;
  }
}

/** Whether the typed numbers of a column are those of its lines. */
function countsDown(sheet: Sheet, column: number, rows: readonly number[]): boolean {
  const offsets = rows.map(row => Number(valueAt(sheet, { row, column }) ?? Number.NaN) - row);
  return offsets.every(offset => offset === offsets[0]);
}

/** What the sheet of the pupils reads of their marks elsewhere, it goes on reading. */
function withReadersFollowing(book: Book, id: string, home: Sheet, moves: RowMoves): Book {
  const sheet = sheetIn(book, id);
  const cells = formulaCells(sheet).flatMap(([place, cell]): PlacedCell[] => {
    const { formula = "", value, arraySize } = cell;
    if (arraySize || !formula.includes("!")) return [];
    const next = readingRows(formula, sheet, home, ({ row }) => moves.get(row.index) ?? undefined);
    return next === formula ? [] : [[place, holding(cell, { value, formula: next })]];
  });
  return withSheet(book, withCells(sheet, cells));
}
