/** Putting the rows of a list in order. */
import { rangesOverlap } from "../../../../main/workbook/references/index.ts";
import { wordsOf } from "./cell-texts.ts";
import { cellAt } from "./cells.ts";
import { runningColumns } from "./list.ts";
import {
  type Book,
  type CellRange,
  type CellValue,
  layoutOf,
  type Sheet,
  withSheet,
} from "./model.ts";
import { withMarksFollowing } from "./own-marks.ts";
import { contains, numbers, placesIn } from "./ranges.ts";
import { withRowsMoved } from "./row-moves.ts";
import { refusal } from "./texts.ts";
import { requireWritable } from "./writing.ts";

/** "givenName": by the last word first, as class lists stand. */
export type SortOrder = "rising" | "falling" | "givenName";

const collator = new Intl.Collator("vi", { numeric: true });

/**
 * Each row takes its formulas, formats, notes and links along, and what was typed beside its name in other lists. Hidden
 * rows stay where they are, and so do running numbers.
 */
export function sortRows(
  book: Book,
  sheet: Sheet,
  range: CellRange,
  column: number,
  order: SortOrder,
): Book {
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
  const moved = withSheet(book, withRowsMoved(book, sheet, range, moves, running));
  return withMarksFollowing(book, moved, sheet.id, place => {
    const isMoved = contains(range, place) && !running.includes(place.column);
    return { ...place, row: (isMoved && moves.get(place.row)) || place.row };
  });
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
