/**
 * Lists that show the pupils of another one, and have marks of their own beside them. Where a step gives the pupils other
 * lines there, their marks go along; where they cannot, the user is asked first.
 */
import { rangesOverlap } from "../../../../../main/workbook/references/index.ts";
import { cellAt, changedFormulas, valueAt, withCells } from "../cells.ts";
import { requireConsent } from "../consent.ts";
import { type Book, type CellRange, layoutOf, type Sheet, withSheet } from "../model.ts";
import { numbers, rangeBetween } from "../ranges.ts";
import { readingRows, rowReadsOf } from "../rows-read.ts";
import { requireWritable } from "../writing.ts";
import { listAt, runningColumns } from "./list.ts";
import { keysOf, type RowMoves, withRowsMoved } from "./row-moves.ts";
import { isIn, type Moved, type Showing, sheetIn, showingsOf } from "./showings.ts";

interface LinesAfter {
  readonly moves: RowMoves;
  /** Those that would show another pupil. */
  readonly rows: readonly number[];
  /** Whether each pupil has a line after the step too, and none has two. */
  readonly isWhole: boolean;
}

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
  const leaving = lists.flatMap(list => {
    const { home, columns } = list;
    const now = listsNow.find(one => one.home.id === home.id && isIn(one.columns, columns.start));
    const lines = linesAfter(before, id, list, now?.cells ?? [], moved);
    return lines ? [{ list, now: now?.cells ?? [], lines }] : [];
  });
  const along = [...done, id, ...leaving.map(({ list }) => list.home.id)];
  for (const { list, now, lines } of leaving) {
    const { home, columns } = list;
    const next = withMarksMoved(book, list, now, lines, along);
    if (!next) {
      requireConsent(book, "partsMarks", home.name);
      continue;
    }
    const unmoved = book;
    book = next;
    if (home.id === id) continue;
    const follows: Moved = place => {
      const row = isIn(columns, place.column) ? lines.moves.get(place.row) : undefined;
      return row === null ? null : { ...place, row: row ?? place.row };
    };
    const read = withReadersFollowing(book, id, home, lines.moves);
    book = withMarksFollowing(unmoved, read, home.id, follows, along);
  }
  return book;
}

/** Which lines of a list the pupils leave, and for which others. */
function linesAfter(
  before: Book,
  id: string,
  { home, cells }: Showing,
  now: Showing["cells"],
  moved: Moved,
): LinesAfter | undefined {
  const shown = new Map(now.map(({ place, found }) => [`${place.row}:${place.column}`, found.row]));
  const all = cells.flatMap(({ place, found }) => {
    const at = home.id === id ? moved(place) : place;
    const to = moved(found);
    const next = at && shown.get(`${at.row}:${at.column}`);
    // What is looked up in vain stands beside nobody else.
    const isLost = found.by === "key" && !to && next === undefined;
    const isStill = !!to && next === to.row;
    return at && !isLost ? [{ row: at.row, column: at.column, found, to, isStill }] : [];
  });
  const leaving = all.find(({ isStill }) => !isStill);
  if (!leaving) return undefined;
  const { groups } = listAt(before, sheetIn(before, id), rangeBetween(leaving.found));
  const lines = all.filter(({ found: { row } }) => row >= groups.startRow && row <= groups.endRow);
  const pupils = new Set(lines.map(({ found }) => found.row));
  // A slip shows one pupil after the other.
  if (pupils.size === 1 && leaving.found.by !== "reference") return undefined;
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

/** Nothing where marks would be lost, or cannot be moved. `along`: the sheets whose lines change in the same way. */
function withMarksMoved(
  book: Book,
  { home, columns, cells }: Showing,
  now: Showing["cells"],
  { moves, rows: leaving, isWhole }: LinesAfter,
  along: readonly string[],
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
  const others = book.sheets.filter(({ id }) => id !== home.id && !along.includes(id));
  const readsOthers = (formula: string) =>
    formula.includes("!") &&
    others.some(other => rowReadsOf(formula, sheet, other).some(({ row }) => !row.fixed));
  const names = new Set(cells.map(({ place }) => place.column));
  const all = [...new Set(cells.map(({ place }) => place.row))];
  const findsNext = (column: number) => {
    const found = rows.flatMap(row => {
      const { formula = "" } = cellAt(sheet, { row, column }) ?? {};
      const keys = keysOf(formula, row);
      const isFound = keys.length ? keys.every(key => names.has(key)) : !readsOthers(formula);
      return formula.includes("!") ? [isFound] : [];
    });
    return found.length > 0 && found.every(Boolean);
  };
  const staying = new Set([
    ...showing,
    // What looks up the names, or reads lines that change alike, has the marks of the pupil who comes.
    ...numbers(columns.start, columns.end).filter(findsNext),
    ...runningColumns(sheet, range),
    ...numbers(columns.start, columns.end).filter(column => countsDown(sheet, column, all)),
  ]);
  const ofMarks = numbers(columns.start, columns.end).filter(column => !staying.has(column));
  const hasMarks = (row: number) =>
    ofMarks.some(column => {
      const { formula, value = null } = cellAt(sheet, { row, column }) ?? {};
      return formula ? readsOthers(formula) : value !== null && value !== "";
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
export function countsDown(sheet: Sheet, column: number, rows: readonly number[]): boolean {
  const offsets = rows.map(row => Number(valueAt(sheet, { row, column }) ?? Number.NaN) - row);
  return offsets.every(offset => offset === offsets[0]);
}

/** What the sheet of the pupils reads of their marks elsewhere, it goes on reading. */
function withReadersFollowing(book: Book, id: string, home: Sheet, moves: RowMoves): Book {
  const sheet = sheetIn(book, id);
  const cells = changedFormulas(sheet, formula =>
    formula.includes("!")
      ? readingRows(formula, sheet, home, ({ row }) => moves.get(row.index) ?? undefined)
      : formula,
  );
  return withSheet(book, withCells(sheet, cells));
}
