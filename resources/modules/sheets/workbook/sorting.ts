/** Putting the rows of a list in order. */
import {
  cellRef,
  mapReferences,
  rangesOverlap,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import { cellAt, cellOrBlank, holding, mapCells, mergeAt, valueAt } from "./cells.ts";
import { textAt } from "./look.ts";
import {
  type Book,
  type Cell,
  type CellPosition,
  type CellRange,
  type CellValue,
  layoutOf,
  type Sheet,
  withLayout,
} from "./model.ts";
import { contains, heightOf, numbers, parseArea, placesIn, samePlace, startOf } from "./ranges.ts";
import { inFormatWithinBorders } from "./styles.ts";
import { refusal } from "./texts.ts";
import { formulaCopied, requireWritable } from "./writing.ts";

/** "givenName": by the last word first, as class lists stand. */
export type SortOrder = "rising" | "falling" | "givenName";

const collator = new Intl.Collator("vi", { numeric: true });

/** Each row takes its formulas, formats, notes and links along. Hidden rows stay where they are. */
export function sortRows(
  book: Book,
  sheet: Sheet,
  range: CellRange,
  column: number,
  order: SortOrder,
): Sheet {
  requireWritable(book, sheet, range);
  const { merges, rows: lines } = layoutOf(sheet);
  if (merges.some(merge => rangesOverlap(merge, range))) throw refusal("sortsMerged");
  if (placesIn(range).some(place => cellAt(sheet, place)?.arraySize)) throw refusal("holdsArray");
  const rows = numbers(range.startRow, range.endRow).filter(row => !lines.get(row)?.hidden);
  const sorted = rows
    .map(row => ({ row, value: valueAt(sheet, { row, column }) }))
    .sort((a, b) => compare(a.value, b.value, order));
  const moves = rows
    .map((to, i) => [sorted[i]?.row ?? to, to] as const)
    .filter(([from, to]) => from !== to);
  const origins = new Map(moves.map(([from, to]) => [to, from]));
  const moved = mapCells(sheet, range, (old, { row, column }) => {
    const from = origins.get(row);
    if (from === undefined) return undefined;
    const source = cellOrBlank(sheet, { row: from, column });
    const formula = source.formula && formulaMoved(source.formula, sheet, row - from);
    return inFormatWithinBorders(book, holding(old, { ...source, formula }), source);
  });
  return withAnnotationsMoved(moved, range, new Map(moves));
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

/** What a formula reads in other sheets has not moved with it. */
function formulaMoved(formula: string, home: Sheet, down: number): string {
  return mapReferences(formula, (reference, name = home.name) =>
    name === home.name ? formulaCopied(reference, down, 0) : reference,
  );
}

function withAnnotationsMoved(
  sheet: Sheet,
  range: CellRange,
  moves: ReadonlyMap<number, number>,
): Sheet {
  const { notes, links } = layoutOf(sheet);
  const isMoved = (place: CellPosition) => contains(range, place) && moves.has(place.row);
  const follow = <T extends CellPosition>(entry: T): T =>
    isMoved(entry) ? { ...entry, row: moves.get(entry.row) } : entry;
  const leaving = links.filter(isMoved).map(link => ({ ...link, changed: true as const }));
  const arriving = leaving.map(follow);
  const removed = leaving
    .filter(link => !arriving.some(other => samePlace(other, link)))
    .map(link => ({ ...link, target: null }));
  return withLayout(sheet, {
    ...(notes.some(isMoved) && { notes: notes.map(follow) }),
    ...(leaving.length > 0 && {
      links: [...links.filter(link => !isMoved(link)), ...arriving, ...removed],
    }),
  });
}

/** The rows of a list without its headings, and without the totals at its foot and all that stands below those. */
export function rowsOfList(sheet: Sheet, list: CellRange): CellRange {
  const cellsOf = (row: number) =>
    numbers(list.startColumn, list.endColumn).flatMap(
      column => cellAt(sheet, { row, column }) ?? [],
    );
  const isHeading = ({ formula, value }: Cell) => !formula && typeof value !== "number";
  const [corner] = cellsOf(list.startRow);
  // Days or weeks may head the columns: then only the first heading is a text, above a number.
  const headsNumbers =
    typeof corner?.value === "string" &&
    typeof valueAt(sheet, { row: list.startRow + 1, column: list.startColumn }) === "number";
  const hasHeadings = headsNumbers || cellsOf(list.startRow).every(isHeading);
  const startRow = Math.min(
    list.endRow,
    hasHeadings ? endOfHeadings(sheet, list) + 1 : list.startRow,
  );
  const columns = numbers(list.startColumn, list.endColumn);
  const totals = numbers(startRow + 1, list.endRow).find(row =>
    columns.some(column => sumsUp(sheet, { row, column }, startRow)),
  );
  return { ...list, startRow, endRow: totals === undefined ? list.endRow : totals - 1 };
}

/** Headings take several rows where some of them are merged downwards. */
export function endOfHeadings(sheet: Sheet, list: CellRange): number {
  const first = { ...list, endRow: list.startRow };
  const merges = layoutOf(sheet).merges.filter(merge => rangesOverlap(merge, first));
  return Math.max(list.startRow, ...merges.map(merge => merge.endRow));
}

/** What a column of a list is called in the last row of its headings. */
export function headingAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const merge = mergeAt(sheet, place);
  return textAt(book, sheet, merge ? startOf(merge) : place);
}

/** Whether a cell only counts on from the one above it. */
export function isRunningNumber(sheet: Sheet, { row, column }: CellPosition): boolean {
  return row > 0 && cellAt(sheet, { row, column })?.formula === `${cellRef(row - 1, column)}+1`;
}

/** Whether a cell reads several rows above it, from a list that begins at `first`. One in a column of its like does not sum up. */
export function sumsUp(sheet: Sheet, place: CellPosition, first: number): boolean {
  const { formula } = cellAt(sheet, place) ?? {};
  if (!formula) return false;
  let found = false;
  mapReferences(formula, (reference, name) => {
    const range = name ? undefined : parseArea(reference)?.range;
    found ||= !!range && heightOf(range) > 1 && range.endRow >= first && range.endRow < place.row;
    return reference;
  });
  const above = cellAt(sheet, { ...place, row: place.row - 1 })?.formula;
  return found && (!above || translateFormula(above, 1, 0) !== formula);
}
