/** Which rows of an area are the headings, the pupils and the totals of a list. */
import {
  mapReferences,
  rangesOverlap,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import { cellAt, isFilled, mergeAt, valueAt } from "./cells.ts";
import { type CellPosition, type CellRange, layoutOf, type Sheet } from "./model.ts";
import { numbers, parseArea, widthOf } from "./ranges.ts";

export interface List {
  /** The last row of its headings, with a name for each column; absent where the list begins with its first pupil. */
  readonly headings?: number | undefined;
  /** The pupils: without headings and a title above them, without totals and notes below. */
  readonly rows: CellRange;
}

/** The list that fills an area, but for a title above it, and totals and notes below. */
export function listIn(sheet: Sheet, area: CellRange): List {
  const columns = numbers(area.startColumn, area.endColumn);
  const filledIn = (row: number) =>
    columns.map(column => ({ row, column })).filter(place => isFilled(sheet, place));
  const isTitle = (row: number) => filledIn(row).length < 2;
  const top = numbers(area.startRow, area.endRow).find(row => !isTitle(row)) ?? area.startRow;
  const headings = lastHeading(sheet, { ...area, startRow: top });
  const startRow = Math.min(area.endRow, headings === undefined ? top : headings + 1);
  const totals = numbers(startRow + 1, area.endRow).find(row =>
    filledIn(row).some(place => sumsUp(sheet, place, startRow)),
  );
  let endRow = totals === undefined ? area.endRow : totals - 1;
  while (endRow > startRow && !isPupil(sheet, filledIn(endRow), startRow)) endRow--;
  return { headings, rows: { ...area, startRow, endRow } };
}

/** The last row of the headings with which an area begins. */
function lastHeading(sheet: Sheet, area: CellRange): number | undefined {
  if (!mayHead(sheet, area, area.startRow)) return undefined;
  const { merges } = layoutOf(sheet);
  for (let row = area.startRow; ; ) {
    const line = { ...area, startRow: row, endRow: row };
    const merged = merges.filter(merge => rangesOverlap(merge, line)).map(merge => merge.endRow);
    const last = Math.min(area.endRow, Math.max(row, ...merged));
    const next = last + Number(last < area.endRow && groupsNames(sheet, area, last));
    if (next === row) return row;
    row = next;
  }
}

/** Headings are texts. Days or weeks may head columns too: then the first is a text, above a number. */
function mayHead(sheet: Sheet, area: CellRange, row: number): boolean {
  const places = numbers(area.startColumn, area.endColumn).map(column => ({ row, column }));
  const filled = places.filter(place => isFilled(sheet, place));
  const isText = (place: CellPosition) => typeof valueAt(sheet, place) === "string";
  const isTyped = (place: CellPosition) => !cellAt(sheet, place)?.formula;
  const [first] = filled;
  return (
    filled.every(place => isTyped(place) && typeof valueAt(sheet, place) !== "number") ||
    (!!first && isText(first) && isTyped(first) && isAboveNumber(sheet, first))
  );
}

/** Whether the row below names the columns of groups: "TX1" and "TX2" under "Thường xuyên". */
function groupsNames(sheet: Sheet, area: CellRange, row: number): boolean {
  const namesOne = (column: number) => {
    const merge = mergeAt(sheet, { row, column });
    return merge ? widthOf(merge) === 1 : isFilled(sheet, { row, column });
  };
  return (
    mayHead(sheet, area, row + 1) &&
    numbers(area.startColumn, area.endColumn).some(column => {
      const below = { row: row + 1, column };
      return !namesOne(column) && isFilled(sheet, below) && isAboveNumber(sheet, below);
    })
  );
}

/** How many pupils may lack what the others have in a column. */
const MOST_LACKING = 50;

/** Whether the next cell with content below holds a number. A pupil who has just been put in has none yet. */
function isAboveNumber(sheet: Sheet, { row, column }: CellPosition): boolean {
  const next = numbers(row + 1, row + MOST_LACKING).find(below =>
    isFilled(sheet, { row: below, column }),
  );
  return next !== undefined && typeof valueAt(sheet, { row: next, column }) === "number";
}

/** Whether a cell reads several rows above it, from a list that begins at `first`. One in a column of its like does not sum up. */
export function sumsUp(sheet: Sheet, place: CellPosition, first: number): boolean {
  const { formula } = cellAt(sheet, place) ?? {};
  if (!formula) return false;
  const read = new Set<number>();
  mapReferences(formula, (reference, name) => {
    const range = name ? undefined : parseArea(reference)?.range;
    if (!range || range.endRow < first || range.endRow >= place.row) return reference;
    read.add(range.startRow).add(range.endRow);
    // "AVERAGE(C5:C5)" sums up a class of one.
    if (reference.includes(":") && widthOf(range) === 1) read.add(place.row);
    return reference;
  });
  const isLike = (by: number) => {
    const other = cellAt(sheet, { ...place, row: place.row + by })?.formula;
    return !!other && translateFormula(other, -by, 0) === formula;
  };
  return read.size > 1 && !isLike(-1) && !isLike(1);
}

const totalsInWords =
  /^(?:tổng|tổng cộng|tổng số|cộng|(?:điểm )?(?:trung bình|tb) (?:lớp|cả lớp|chung)|total|grand total)\s*:?$/i;

/** Whether a row at the foot of a list belongs to it: in a note, or in totals that were typed, nothing is like the cells above. */
function isPupil(sheet: Sheet, filled: readonly CellPosition[], first: number): boolean {
  const [only, second] = filled;
  const merge = only && !second && mergeAt(sheet, only);
  if (merge && widthOf(merge) > 1) return false;
  const kindOf = (place: CellPosition) => typeof valueAt(sheet, place);
  if (filled.some(place => totalsInWords.test(String(valueAt(sheet, place)).normalize().trim())))
    return false;
  return filled.some(({ row, column }) => {
    const above = numbers(first, row - 1).findLast(other =>
      isFilled(sheet, { row: other, column }),
    );
    return above !== undefined && kindOf({ row, column }) === kindOf({ row: above, column });
  });
}
