/**
 * A list as a person sees it: its headings, its pupils, its totals, each once. Whatever works on a list asks here, so
 * that all commands mean the same rows.
 */
import {
  cellRef,
  isSameSheet,
  mapReferences,
  rangesOverlap,
} from "../../../../main/workbook/references/index.ts";
import { parseReference } from "../../../../main/workbook/references/reference.ts";
import { textAt } from "./cell-texts.ts";
import {
  blockAround,
  boundedPart,
  cellAt,
  formulaCells,
  isFilled,
  mergeAt,
  usedPart,
} from "./cells.ts";
import { type List, listIn, sumsUp } from "./list-rows.ts";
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
  contains,
  heightOf,
  isWholeColumns,
  numbers,
  parseArea,
  placesIn,
  rangeBetween,
  startOf,
  widthOf,
} from "./ranges.ts";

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

/** Whether an area has a list with its headings, even if it lacks some pupils or columns. */
export function holdsClass(sheet: Sheet, area: CellRange): boolean {
  const { headings } = listAt(sheet, area);
  return headings !== undefined && area.startRow <= headings && area.endRow > headings;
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
export function listJoinedAt(book: Book, sheet: Sheet, row: number): "above" | "below" | undefined {
  const columns = numbers(0, sheet.extent.columns - 1);
  if (columns.some(column => sumsUp(sheet, { row, column }, row - 1))) return "above";
  for (let column = 0; column < sheet.extent.columns; column++) {
    const place = { row: row - 1, column };
    if (!isFilled(sheet, place)) continue;
    const { headings, rows } = listAt(sheet, rangeBetween(place));
    if (headings === place.row) return "below";
    column = Math.max(column, rows.endColumn);
  }
  if (isReadTo(book, sheet, "endRow", row - 1)) return "above";
  return isReadTo(book, sheet, "startRow", row) ? "below" : undefined;
}

/**
 * Whether a formula apart from a list reads it as far as a row at which it begins or ends: nothing was typed in the row
 * beyond. There may be an empty row, the name of a group or the totals of another.
 */
function isReadTo(book: Book, sheet: Sheet, end: "startRow" | "endRow", row: number): boolean {
  const beyond = end === "endRow" ? row + 1 : row - 1;
  const isTyped = (place: CellPosition) => isFilled(sheet, place) && !cellAt(sheet, place)?.formula;
  const endsAt = (range: CellRange) =>
    range[end] === row &&
    heightOf(range) > 1 &&
    !numbers(range.startColumn, range.endColumn).some(column => isTyped({ row: beyond, column }));
  return book.sheets.some(home =>
    formulaCells(home).some(([place, { formula = "" }]) => {
      let found = false;
      if (formula.includes(`${row + 1}`))
        mapReferences(formula, (reference, name = home.name) => {
          const range = isSameSheet(name, sheet.name) ? parseArea(reference)?.range : undefined;
          const isWithin =
            home.id === sheet.id &&
            !!range &&
            contains(range, { ...place, column: range.startColumn });
          found ||= !!range && !isWithin && endsAt(range);
          return reference;
        });
      return found;
    }),
  );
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
