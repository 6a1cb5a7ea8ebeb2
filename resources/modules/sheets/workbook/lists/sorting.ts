/** Putting the rows of a list in order. */
import { compactRangeRef, rangesOverlap } from "../../../../../main/workbook/references/index.ts";
import { wordsOf } from "../cell-texts.ts";
import { cellAt, isFilled } from "../cells.ts";
import { requireConsent } from "../consent.ts";
import {
  type Book,
  type CellRange,
  type CellValue,
  layoutOf,
  type Sheet,
  withSheet,
} from "../model.ts";
import { contains, numbers, placesIn, rangeBetween, startOf } from "../ranges.ts";
import { refusal } from "../texts.ts";
import { requireWritable } from "../writing.ts";
import { listAt, runningColumns } from "./list.ts";
import { countsDown, withMarksFollowing } from "./own-marks.ts";
import { isOfItsRow } from "./removed-rows.ts";
import { type RowMoves, withRowsMoved } from "./row-moves.ts";
import { withoutOpening } from "./running.ts";

/** "givenName": by the last word first, as class lists stand. */
export type SortOrder = "rising" | "falling" | "givenName";

const collator = new Intl.Collator("vi", { numeric: true });

/**
 * Each row takes its formulas, formats, notes and links along, and what was typed beside its name in other lists. Hidden
 * rows stay where they are, and so do running numbers, balances and what these begin with.
 */
export function sortRows(
  book: Book,
  sheet: Sheet,
  asked: CellRange,
  column: number,
  order: SortOrder,
): Book {
  const range = withoutOpening(sheet, asked);
  requireWritable(book, sheet, range);
  const { merges, rows: lines } = layoutOf(sheet);
  if (merges.some(merge => rangesOverlap(merge, range))) throw refusal("sortsMerged");
  if (placesIn(range).some(place => cellAt(sheet, place)?.arraySize)) throw refusal("holdsArray");
  const running = runningColumns(sheet, range);
  const rows = numbers(range.startRow, range.endRow).filter(row => !lines.get(row)?.hidden);
  const sorted = rows
    .map(row => ({ row, value: wordsOf(book, cellAt(sheet, { row, column })) }))
    .sort((a, b) => compare(a.value, b.value, order));
  const moves = new Map(
    rows.map((to, i) => [sorted[i]?.row ?? to, to] as const).filter(([from, to]) => from !== to),
  );
  requireAllMarks(book, sheet, range, moves);
  const moved = withSheet(book, withRowsMoved(book, sheet, range, moves, running));
  return withMarksFollowing(book, moved, sheet.id, place => {
    const isMoved = contains(range, place) && !running.includes(place.column);
    return { ...place, row: (isMoved ? moves.get(place.row) : undefined) ?? place.row };
  });
}

/** The rows of a list with all that stands right beside them, up to an empty column or another table. */
export function wholeRows(sheet: Sheet, rows: CellRange, headings = rows.startRow): CellRange {
  const { tables } = layoutOf(sheet);
  const goesOn = (column: number) => {
    const beside = { ...rows, startRow: headings, startColumn: column, endColumn: column };
    return (
      placesIn(beside).some(place => isFilled(sheet, place)) &&
      !tables.some(({ range }) => rangesOverlap(range, beside))
    );
  };
  let { startColumn, endColumn } = rows;
  while (startColumn > 0 && goesOn(startColumn - 1)) startColumn--;
  while (goesOn(endColumn + 1)) endColumn++;
  return { ...rows, startColumn, endColumn };
}

/** Asks the user before names are sorted without the marks that were typed beside them, or entries without their days. */
function requireAllMarks(book: Book, sheet: Sheet, range: CellRange, moves: RowMoves): void {
  const list = listAt(book, sheet, rangeBetween(startOf(range)));
  const groups = wholeRows(sheet, list.groups, list.names);
  const rows = numbers(list.rows.startRow, list.rows.endRow);
  const typedAt = (row: number, column: number) => {
    const { formula, value } = cellAt(sheet, { row, column }) ?? {};
    return formula ? undefined : (value ?? undefined);
  };
  const isParted = (column: number) =>
    column < range.startColumn || column > range.endColumn
      ? !countsDown(sheet, column, rows) &&
        [...moves].some(([from, to]) => typedAt(from, column) !== typedAt(to ?? from, column))
      : moves.size > 0 && isOfItsRow(sheet, { row: range.endRow, column });
  const parted = numbers(groups.startColumn, groups.endColumn).filter(isParted);
  const [first, last] = [parted[0], parted.at(-1)];
  if (first === undefined || last === undefined) return;
  const others = { ...range, startColumn: first, endColumn: last };
  requireConsent(book, "sortsPart", compactRangeRef(range), compactRangeRef(others));
}

/** Numbers come before texts, and empty cells last in every order. */
function compare(a: CellValue, b: CellValue, order: SortOrder): number {
  const [lacksA, lacksB] = [a === null || a === "", b === null || b === ""];
  if (lacksA || lacksB) return Number(lacksA) - Number(lacksB);
  if (order === "falling") return compare(b, a, "rising");
  if (typeof a === "number") return typeof b === "number" ? a - b : -1;
  if (typeof b === "number") return 1;
  const lastWord = (name: CellValue) => String(name).trim().split(/\s+/).at(-1) ?? "";
  const byGivenName = order === "givenName" && collator.compare(lastWord(a), lastWord(b));
  return byGivenName || collator.compare(String(a), String(b));
}
