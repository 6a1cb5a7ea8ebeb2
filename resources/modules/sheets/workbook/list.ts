/**
 * A list as a person sees it: its headings, its pupils, its totals, each once. Whatever works on a list asks here, so
 * that all commands mean the same rows.
 */
import {
  cellRef,
  mapReferences,
  rangesOverlap,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import { parseReference } from "../../../../main/workbook/references/reference.ts";
import {
  blockAround,
  boundedPart,
  cellAt,
  formulaCells,
  isFilled,
  mergeAt,
  usedPart,
  valueAt,
} from "./cells.ts";
import { textAt } from "./look.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  type Table,
} from "./model.ts";
import {
  around,
  heightOf,
  isWholeColumns,
  numbers,
  parseArea,
  placesIn,
  rangeBetween,
  startOf,
  widthOf,
} from "./ranges.ts";

export interface List {
  /** The last row of its headings, with a name for each column; absent where the list begins with its first pupil. */
  readonly headings?: number | undefined;
  /** The pupils: without headings and a title above them, without totals and notes below. */
  readonly rows: CellRange;
}

/** What a filter, a table or a pivot covers: the names of the columns, and the pupils. */
export const headed = ({ headings, rows }: List): CellRange => ({
  ...rows,
  startRow: headings ?? rows.startRow,
});

/**
 * The list that a selection means. One cell or one column stands for all of the list around it. Of several columns only
 * those are meant, and no row below the selected ones, if the headings are among these.
 */
export function listAt(sheet: Sheet, selection: CellRange): List {
  const area = boundedPart(sheet, selection);
  if (isWholeColumns(selection)) return listIn(sheet, area);
  const { headings, rows } = listAround(sheet, area);
  if (widthOf(area) === 1) return { headings, rows };
  const { startColumn, endColumn } = area;
  const hasHeadings = area.startRow <= (headings ?? rows.startRow) && area.endRow >= rows.startRow;
  const endRow = hasHeadings ? Math.min(rows.endRow, area.endRow) : rows.endRow;
  return { headings, rows: { ...rows, startColumn, endColumn, endRow } };
}

function listAround(sheet: Sheet, area: CellRange): List {
  const table = layoutOf(sheet).tables.find(({ range }) => rangesOverlap(range, area));
  if (table) return listOfTable(table);
  const filled = [...placesIn(usedPart(sheet, area)).filter(place => isFilled(sheet, place))];
  const block = blockOfList(sheet, filled[filled.length >> 1] ?? startOf(area));
  return listIn(sheet, widthOf(area) === 1 ? block : around(block, area));
}

/** A row without content, as of a pupil who left, parts no list where the totals right below read across it. */
function blockOfList(sheet: Sheet, place: CellPosition): CellRange {
  const block = blockAround(sheet, rangeBetween(place));
  let whole = block;
  // In a reference, the row above has the number that this one has here.
  for (const [{ row }, { formula = "" }] of formulaCells(sheet))
    if (formula.includes(`${row}`))
      mapReferences(formula, (reference, name) => {
        const range = name ? undefined : parseArea(reference)?.range;
        const isSum = range?.endRow === row - 1 && heightOf(range) > 1 && widthOf(range) === 1;
        if (isSum && rangesOverlap(range, block)) whole = around(whole, range);
        return reference;
      });
  return whole === block ? block : blockAround(sheet, whole);
}

/** A table says itself which of its rows are what. */
function listOfTable({ range, headerRowCount, totalsRowCount = 0 }: Table): List {
  const startRow = range.startRow + headerRowCount;
  return {
    headings: headerRowCount ? startRow - 1 : undefined,
    rows: { ...range, startRow, endRow: range.endRow - totalsRowCount },
  };
}

/** What a column of a list is called in the last row of its headings. */
export function headingAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const merge = mergeAt(sheet, place);
  return textAt(book, sheet, merge ? startOf(merge) : place);
}

/** To which list the rows belong that are put in at a place: to one that ends right above it, or begins right below. */
export function listJoinedAt(sheet: Sheet, row: number): "above" | "below" | undefined {
  const columns = numbers(0, sheet.extent.columns - 1);
  if (columns.some(column => sumsUp(sheet, { row, column }, row - 1))) return "above";
  for (let column = 0; column < sheet.extent.columns; column++) {
    const place = { row: row - 1, column };
    if (!isFilled(sheet, place)) continue;
    const { headings, rows } = listAt(sheet, rangeBetween(place));
    if (headings === place.row) return "below";
    column = Math.max(column, rows.endColumn);
  }
  return undefined;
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

/** The list that fills an area, but for a title above it, and totals and notes below. */
function listIn(sheet: Sheet, area: CellRange): List {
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
function sumsUp(sheet: Sheet, place: CellPosition, first: number): boolean {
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
