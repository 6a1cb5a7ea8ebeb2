/** What stands in the same rows as a list, and is none of it: a line of statistics, or a row of another list. */
import { compactRangeRef, rangesOverlap } from "../../../../../main/workbook/references/index.ts";
import { isFilled, mergeAt, valueAt } from "../cells.ts";
import { requireConsent } from "../consent.ts";
import type { Book, CellRange, Sheet } from "../model.ts";
import { heightOf, isWholeRows, numbers, placesIn, rangeBetween, widthOf } from "../ranges.ts";
import { referencesTo } from "../references-in.ts";
import { rowReadsOf } from "../rows-read.ts";
import { sumsUp } from "./alike.ts";
import { type List, listAt } from "./list.ts";
import { type Entry, kindOf, type Lines, linesOf } from "./list-lines.ts";

const MOST_NAMED = 40;

/** A list, and its cells in the rows or columns in question. */
export interface Part {
  readonly list: List;
  readonly cells: CellRange;
}

/**
 * Asks the user before a step on rows that hold more than she means. `selection`: by its columns she means one of several
 * lists there.
 */
export function requireRowsAlone(
  book: Book,
  sheet: Sheet,
  rows: readonly number[],
  selection: CellRange,
  question: "takesBeside" | "movesBeside" = "takesBeside",
): void {
  const parts = partsInRows(book, sheet, rows);
  const meant = partsMeantInRows(book, sheet, parts, selection);
  const lines = linesOf(sheet, { startColumn: 0, endColumn: sheet.extent.columns - 1 });
  const others = parts.filter(
    part => !meant.includes(part) && !meant.some(({ list }) => tellsMore(lines, list, part)),
  );
  const names = others.flatMap(({ cells }) => nameOf(sheet, cells) ?? []);
  if (names.length) requireConsent(book, question, names.join(", "));
}

function partsMeantInRows(book: Book, sheet: Sheet, parts: Part[], selection: CellRange): Part[] {
  // Whoever selects whole rows means the longest list in them.
  const longest = (a: Part, b: Part) => heightOf(b.list.groups) - heightOf(a.list.groups);
  if (isWholeRows(selection)) return parts.toSorted(longest).slice(0, 1);
  const isIn = ({ startColumn, endColumn }: CellRange) =>
    startColumn <= selection.endColumn && endColumn >= selection.startColumn;
  const found = parts.filter(({ list }) => isIn(list.groups));
  if (found.length) return found;
  // In an empty row below a list nothing is meant; beside the only list, that one is.
  const column = selection.startColumn;
  let row = selection.startRow;
  while (row >= 0 && !isFilled(sheet, { row, column })) row--;
  const isBelow =
    row >= 0 && listAt(book, sheet, rangeBetween({ row, column })).names !== undefined;
  return isBelow ? [] : parts.slice(0, 1);
}

/** The lists that have something in some rows. A remark on one pupil is none. */
function partsInRows(book: Book, sheet: Sheet, rows: readonly number[]): Part[] {
  const parts: { list: List; cells: CellRange }[] = [];
  for (const row of rows)
    for (let column = 0; column < sheet.extent.columns; column++) {
      const place = { row, column };
      if (!isFilled(sheet, place)) continue;
      const cell = mergeAt(sheet, place) ?? rangeBetween(place);
      const known = parts.find(
        ({ list: { groups } }) => groups.startColumn <= column && groups.endColumn >= column,
      );
      if (known) {
        const { cells } = known;
        known.cells = {
          startRow: Math.min(cells.startRow, row),
          startColumn: Math.min(cells.startColumn, column),
          endRow: Math.max(cells.endRow, row),
          endColumn: Math.max(cells.endColumn, cell.endColumn),
        };
      } else parts.push({ list: listAt(book, sheet, rangeBetween(place)), cells: { ...cell } });
    }
  return parts.filter(({ list: { headings, groups }, cells }) => {
    const isTitle = cells.endRow < (headings ?? groups.startRow);
    return !isTitle && (widthOf(groups) > 1 || heightOf(groups) > 2);
  });
}

/** Whether a part only tells more of the pupils of a list: it has as many rows, or reads theirs. */
function tellsMore(lines: Lines, { groups, names }: List, { list, cells }: Part): boolean {
  const { sheet } = lines;
  const entriesIn = (row: number, { startColumn, endColumn }: CellRange) =>
    lines.at(row).entries.filter(({ column }) => column >= startColumn && column <= endColumn);
  const rows = numbers(cells.startRow, cells.endRow);
  const next = [cells.startRow - 1, cells.endRow + 1].map(lines.at);
  const isStatistic = rows.some(row =>
    entriesIn(row, cells).some(entry => sumsUp(lines, next, lines.at(row), entry)),
  );
  if (isStatistic) return false;
  const readsIts = (row: number, { formula = "" }: Entry) =>
    rowReadsOf(formula, sheet, sheet).some(
      ({ row: { index }, columns }) =>
        index === row &&
        Number.parseInt(columns, 10) >= groups.startColumn &&
        Number.parseInt(columns, 10) <= groups.endColumn,
    );
  if (rows.some(row => entriesIn(row, cells).some(entry => readsIts(row, entry)))) return true;
  // "Toán | =COUNTIF($C$4:$H$13,J4)" tells of all rows, be there as many subjects as lessons.
  const readsAll = ({ formula = "" }: Entry) => readsRange(formula, sheet, groups);
  if (rows.some(row => entriesIn(row, cells).some(readsAll))) return false;
  const areAsLong =
    groups.startRow === list.groups.startRow && groups.endRow === list.groups.endRow;
  const wordsIn = (row: number | undefined, range: CellRange) =>
    row === undefined
      ? []
      : entriesIn(row, range).flatMap(entry => (kindOf(entry) === "text" ? [entry.value] : []));
  const own = wordsIn(names, groups);
  return areAsLong && !wordsIn(list.names, list.groups).some(word => own.includes(word));
}

const readsRange = (formula: string, sheet: Sheet, list: CellRange) =>
  referencesTo(sheet, formula).some(
    ({ range }) => heightOf(range) > 1 && rangesOverlap(range, list),
  );

/**
 * By its first words and its place; nothing for numbers alone, as no pupil and no total goes without a name. `around`: what
 * names cells that have no words themselves.
 */
export function nameOf(sheet: Sheet, cells: CellRange, around = cells): string | undefined {
  const words = [cells, around]
    .flatMap(range => [...placesIn(range)])
    .map(place => valueAt(sheet, place))
    .find(value => typeof value === "string" && /\p{L}/u.test(value));
  return words
    ? `“${String(words).trim().slice(0, MOST_NAMED)}” (${compactRangeRef(cells)})`
    : undefined;
}
