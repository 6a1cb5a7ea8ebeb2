/** Which rows of an area are the headings, the pupils and the totals of a list. */
import {
  isSameSheet,
  mapReferences,
  rangesOverlap,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import { cellAt, isFilled, mergeAt, valueAt } from "./cells.ts";
import { type CellPosition, type CellRange, layoutOf, type Sheet } from "./model.ts";
import { endOf, numbers, parseArea, widthOf } from "./ranges.ts";

export interface List {
  /** The last row of its headings, with a name for each column; absent where the list begins with its first pupil. */
  readonly headings?: number | undefined;
  /** The pupils: without headings and a title above them, without totals and notes below. */
  readonly rows: CellRange;
}

/** The list that fills an area, but for a title above it, and totals and notes below. */
export function listIn(sheet: Sheet, area: CellRange): List {
  const isTitle = (row: number) =>
    filledIn(sheet, area, row).length < 2 || isAboveHeadings(sheet, area, row);
  const top = numbers(area.startRow, area.endRow).find(row => !isTitle(row)) ?? area.startRow;
  const headings = lastHeading(sheet, { ...area, startRow: top });
  const startRow = Math.min(area.endRow, headings === undefined ? top : headings + 1);
  const totals = numbers(startRow + 1, area.endRow).find(row =>
    filledIn(sheet, area, row).some(place => sumsUp(sheet, place, startRow)),
  );
  const last = totals === undefined ? area.endRow : totals - 1;
  const endRow = lastPupil(sheet, { ...area, startRow, endRow: last });
  return { headings, rows: { ...area, startRow, endRow } };
}

const filledIn = (sheet: Sheet, { startColumn, endColumn }: CellRange, row: number) =>
  numbers(startColumn, endColumn)
    .map(column => ({ row, column }))
    .filter(place => isFilled(sheet, place));

/** Whether a row says something of the whole class, as "Sĩ số: | 35" does, right above the headings. */
function isAboveHeadings(sheet: Sheet, area: CellRange, row: number): boolean {
  const isNumber = (column: number) => typeof valueAt(sheet, { row, column }) === "number";
  return (
    row + 1 < area.endRow &&
    !mayHead(sheet, area, row) &&
    mayHead(sheet, area, row + 1) &&
    filledIn(sheet, area, row + 1).some(
      place => !isNumber(place.column) && isAboveNumber(sheet, place),
    )
  );
}

/** The last row of the headings with which an area begins. */
function lastHeading(sheet: Sheet, area: CellRange): number | undefined {
  if (!mayHead(sheet, area, area.startRow)) return undefined;
  const { merges } = layoutOf(sheet);
  for (let row = area.startRow; ; ) {
    const line = { ...area, startRow: row, endRow: row };
    const merged = merges.filter(merge => rangesOverlap(merge, line)).map(merge => merge.endRow);
    const last = Math.min(area.endRow, Math.max(row, ...merged));
    const goesOn = groupsNames(sheet, area, last) || countsColumns(sheet, area, last + 1);
    const next = last + Number(last < area.endRow && goesOn);
    if (next === row) return row;
    row = next;
  }
}

/** Headings are texts. Days or weeks may head columns too, behind a text that is above a number, or where they count on. */
function mayHead(sheet: Sheet, area: CellRange, row: number): boolean {
  const filled = filledIn(sheet, area, row);
  const isTyped = (place: CellPosition) => !cellAt(sheet, place)?.formula;
  const values = filled.map(place => valueAt(sheet, place));
  const found = values.filter(value => typeof value === "number");
  const [first] = filled;
  return (
    (!found.length && filled.every(isTyped)) ||
    (!!first &&
      typeof values[0] === "string" &&
      isTyped(first) &&
      (isAboveNumber(sheet, first) || countsOn(found)))
  );
}

/** Whether the row below names the columns of groups, "TX1" and "TX2" under "Thường xuyên", or the days of a week. */
function groupsNames(sheet: Sheet, area: CellRange, row: number): boolean {
  const namesOne = (column: number) => {
    const merge = mergeAt(sheet, { row, column });
    return merge ? widthOf(merge) === 1 : isFilled(sheet, { row, column });
  };
  const below = filledIn(sheet, area, row + 1);
  const [, { column: second } = endOf(area)] = filledIn(sheet, area, area.startRow);
  const lacksName = (place: CellPosition) =>
    place.column > second && !cellAt(sheet, place)?.formula;
  return (
    // No pupil lacks both number and name.
    (below.length > 1 && below.every(lacksName)) ||
    (mayHead(sheet, area, row + 1) &&
      below.some(place => !namesOne(place.column) && isAboveNumber(sheet, place)))
  );
}

/** Whether a row only numbers the columns, as forms do below their headings: "(1)", "(2)" or "A", "1", "2", "3 = 1 + 2". */
function countsColumns(sheet: Sheet, area: CellRange, row: number): boolean {
  const filled = filledIn(sheet, area, row);
  const labels = filled.map(place => {
    const text = String(valueAt(sheet, place)).trim();
    return /^\(?(\d+|[A-Z])\)?(?:\s*=.*)?$/i.exec(text)?.[1];
  });
  const counted = labels.map(Number).filter(Number.isFinite);
  const isUnlikeBelow = (place: CellPosition) =>
    (typeof valueAt(sheet, place) === "number") !== isAboveNumber(sheet, place);
  return (
    labels.every(label => label) &&
    counted[0] === 1 &&
    countsOn(counted) &&
    filled.some(isUnlikeBelow)
  );
}

/** The row that names the columns of a list, given the last of its headings. */
export const namesOf = (sheet: Sheet, area: CellRange, headings: number) =>
  countsColumns(sheet, area, headings) ? headings - 1 : headings;

/** Whether numbers go on from left to right as days, weeks, years or columns do, and no marks. */
const countsOn = (found: readonly number[]) =>
  found.length > 2 &&
  found.every((number, i) => number === (found[0] ?? 0) + i) &&
  (found[0] === 1 || (found.at(-1) ?? 0) > 10);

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
    const isOwn = !name || isSameSheet(name, sheet.name);
    const range = isOwn ? parseArea(reference)?.range : undefined;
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
  /^(?:(?:tổng|cộng|(?:điểm )?(?:trung bình|tb) (?:lớp|cả lớp|chung)|total|grand total)\s*:?$|(?:tổng số|tổng cộng|sĩ số|số (?:em|hs|học sinh))(?!\p{L}))/iu;

/** The last row of an area that is no note, and no totals that were typed: it holds what most rows hold there. */
export function lastPupil(sheet: Sheet, area: CellRange): number {
  const rows = numbers(area.startRow, area.endRow)
    .map(row => filledIn(sheet, area, row))
    .filter(filled => filled.length);
  const kindOf = (place: CellPosition) => `${place.column} ${typeof valueAt(sheet, place)}`;
  const kinds = Map.groupBy(rows.flat(), kindOf);
  const isUsual = (place: CellPosition) =>
    2 * (kinds.get(kindOf(place))?.length ?? 0) >= rows.length;
  const saysTotal = (place: CellPosition) =>
    totalsInWords.test(String(valueAt(sheet, place)).normalize().trim());
  // A list may be one of counts: "Số học sinh nam", "Số học sinh nữ".
  const mayTotal = !rows[0]?.some(saysTotal);
  const isTotal = (filled: CellPosition[]) => mayTotal && filled.some(saysTotal);
  const last = rows.findLast(
    filled => filled.some(isUsual) && !isTotal(filled) && !isWideNote(sheet, filled),
  );
  return last?.[0]?.row ?? area.startRow;
}

function isWideNote(sheet: Sheet, [only, second]: readonly CellPosition[]): boolean {
  const merge = only && !second && mergeAt(sheet, only);
  return !!merge && widthOf(merge) > 1;
}
