/** Reading the cells of a sheet, and writing them. */
import { lastColumn, lastRow, rangesOverlap } from "../../../../main/workbook/references/index.ts";
import {
  type Cell,
  type CellPosition,
  type CellRange,
  type Content,
  type Formatted,
  layoutOf,
  type Row,
  type Sheet,
} from "./model.ts";
import {
  contains,
  numbers,
  placesIn,
  rangeAt,
  rangeBetween,
  samePlace,
  sizeOf,
  startOf,
} from "./ranges.ts";
import { refusal } from "./texts.ts";

const MOST_CELLS_AT_ONCE = 2_000_000;

export function cellAt(sheet: Sheet, { row, column }: CellPosition): Cell | undefined {
  const own = sheet.cells.get(row)?.[column];
  return own ?? (sheet.shifted ? undefined : sheet.file.cells.get(row)?.[column]);
}

export const valueAt = (sheet: Sheet, place: CellPosition) => cellAt(sheet, place)?.value ?? null;

export function isFilled(sheet: Sheet, place: CellPosition): boolean {
  const cell = cellAt(sheet, place);
  return !!cell && (cell.value !== null || !!cell.formula);
}

/** Rows of the file with the cells that the user has changed, by the latter. */
const joined = new WeakMap<Row, { readonly stored: Row; readonly row: Row }>();

/** The cells of a row by their columns; the same list while none of them changes. */
export function rowOf(sheet: Sheet, row: number): Row {
  const own = sheet.cells.get(row);
  const stored = sheet.shifted ? undefined : sheet.file.cells.get(row);
  if (!own || !stored) return own ?? stored ?? [];
  const known = joined.get(own);
  if (known?.stored === stored) return known.row;
  const both = Object.assign(stored.slice(), own);
  joined.set(own, { stored, row: both });
  return both;
}

/** The numbers of the rows that have cells, in no order. */
export function rowsInUse(sheet: Sheet): Iterable<number> {
  return sheet.shifted
    ? sheet.cells.keys()
    : new Set([...sheet.file.cells.keys(), ...sheet.cells.keys()]);
}

/** A place without a cell has the format of its row, or else of its column. */
export function formatAt(sheet: Sheet, place: CellPosition): Formatted {
  const cell = cellAt(sheet, place);
  if (cell) return cell;
  const row = (sheet.own.rows ?? sheet.file.layout.rows).get(place.row);
  const column = (sheet.own.columns ?? sheet.file.layout.columns).get(place.column);
  const { styleIndex, delta } = (row?.styleIndex ? row : column) ?? {};
  return { styleIndex, delta };
}

/** The cell at a place, or the empty one that would be made there. */
export function cellOrBlank(sheet: Sheet, place: CellPosition): Cell {
  return cellAt(sheet, place) ?? { value: null, ...formatAt(sheet, place) };
}

export type PlacedCell = readonly [CellPosition, Cell];

export function withCells(sheet: Sheet, changes: Iterable<PlacedCell>): Sheet {
  const rows = new Map<number, (Cell | undefined)[]>();
  const extent = { ...sheet.extent };
  for (const [{ row, column }, cell] of changes) {
    if (row > lastRow || column > lastColumn) throw refusal("tooLarge");
    const line = rows.get(row) ?? sheet.cells.get(row)?.slice() ?? [];
    line[column] = cell;
    rows.set(row, line);
    extent.rows = Math.max(extent.rows, row + 1);
    extent.columns = Math.max(extent.columns, column + 1);
  }
  if (!rows.size) return sheet;
  const cells = new Map(sheet.cells);
  for (const [row, line] of rows) cells.set(row, line);
  return { ...sheet, cells, extent };
}

/** A sheet with each cell of a range replaced; one for which `change` gives nothing stays. */
export function mapCells(
  sheet: Sheet,
  range: CellRange,
  change: (cell: Cell, place: CellPosition) => Cell | undefined,
): Sheet {
  if (sizeOf(range) > MOST_CELLS_AT_ONCE) throw refusal("tooLarge");
  return withCells(
    sheet,
    placesIn(range).flatMap((place): PlacedCell[] => {
      const cell = change(cellOrBlank(sheet, place), place);
      return cell ? [[place, cell]] : [];
    }),
  );
}

/** Replaces the cells in those rows of a range that a filter shows; `line` counts these rows. */
export function mapShown(
  sheet: Sheet,
  range: CellRange,
  change: (cell: Cell, place: CellPosition, line: number) => Cell | undefined,
): Sheet {
  const shown = numbers(range.startRow, range.endRow).filter(row => !isFilteredOut(sheet, row));
  const lines = new Map(shown.map((row, line) => [row, line]));
  return mapCells(sheet, range, (cell, place) => {
    const line = lines.get(place.row);
    return line === undefined ? undefined : change(cell, place, line);
  });
}

/** A cell with other content, in the same format. */
export function holding(cell: Cell, { value, formula, rich }: Content): Cell {
  const { computed, uncomputed, arraySize, ...rest } = cell;
  return { ...rest, value, formula, rich, written: true };
}

/** Whether a filter hides a row. What is copied, pasted and formatted passes over it. */
export function isFilteredOut(sheet: Sheet, row: number): boolean {
  const { rows, filter, tables } = layoutOf(sheet);
  const filters = (area: { range: CellRange } | null) =>
    !!area && row > area.range.startRow && row <= area.range.endRow;
  return !!rows.get(row)?.hidden && (filters(filter) || tables.some(filters));
}

/** Whether the row or the column of a cell is hidden, by a filter or by hand. */
export function isHidden(sheet: Sheet, { row, column }: CellPosition): boolean {
  const { rows, columns } = layoutOf(sheet);
  return !!(rows.get(row)?.hidden || columns.get(column)?.hidden);
}

/** Tells for the cells of a range which merged area covers them: nobody sees what such a cell holds. */
export function coversIn(
  sheet: Sheet,
  range: CellRange,
): (place: CellPosition) => CellRange | undefined {
  const merges = layoutOf(sheet).merges.filter(merge => rangesOverlap(merge, range));
  return place => merges.find(merge => contains(merge, place) && !samePlace(startOf(merge), place));
}

/** Empties the cells that the user sees. */
export function clearContents(sheet: Sheet, range: CellRange): Sheet {
  return mapCells(sheet, usedPart(sheet, range), (cell, place) =>
    isFilled(sheet, place) && !isHidden(sheet, place) ? holding(cell, { value: null }) : undefined,
  );
}

/** A range without what lies beyond the last row and column in use; never less than its first cell. */
export function usedPart({ extent }: Sheet, range: CellRange): CellRange {
  return {
    ...range,
    endRow: Math.max(range.startRow, Math.min(range.endRow, extent.rows - 1)),
    endColumn: Math.max(range.startColumn, Math.min(range.endColumn, extent.columns - 1)),
  };
}

/** A selection that reaches to the end of the sheet, as whole rows and columns do, cut to what is in use. */
export function boundedPart(sheet: Sheet, range: CellRange): CellRange {
  const used = usedPart(sheet, range);
  return {
    ...range,
    endRow: range.endRow >= lastRow ? used.endRow : range.endRow,
    endColumn: range.endColumn >= lastColumn ? used.endColumn : range.endColumn,
  };
}

/** From A1 to the last row and the last column that have a cell which counts. */
export function occupiedRange(sheet: Sheet, counts: (cell: Cell) => boolean): CellRange {
  const end = { row: 0, column: 0 };
  for (const row of rowsInUse(sheet)) {
    const column = rowOf(sheet, row).findLastIndex(cell => !!cell && counts(cell));
    if (column >= 0)
      Object.assign(end, { row: Math.max(end.row, row), column: Math.max(end.column, column) });
  }
  return rangeBetween({ row: 0, column: 0 }, end);
}

/** The block of filled cells around a range, up to the empty rows and columns that enclose it. */
export function blockAround(sheet: Sheet, range: CellRange): CellRange {
  const block = { ...range };
  // Cells that meet at a corner are neighbours too: nobody may have been absent on the first day of a list.
  const inRow = (row: number) =>
    numbers(block.startColumn - 1, block.endColumn + 1).some(column =>
      isFilled(sheet, { row, column }),
    );
  const inColumn = (column: number) =>
    numbers(block.startRow - 1, block.endRow + 1).some(row => isFilled(sheet, { row, column }));
  for (let size = 0; size !== sizeOf(block); ) {
    size = sizeOf(block);
    while (inColumn(block.startColumn - 1)) block.startColumn--;
    while (inColumn(block.endColumn + 1)) block.endColumn++;
    while (inRow(block.startRow - 1)) block.startRow--;
    while (inRow(block.endRow + 1)) block.endRow++;
  }
  return block;
}

export function mergeAt(sheet: Sheet, place: CellPosition): CellRange | undefined {
  return layoutOf(sheet).merges.find(merge => contains(merge, place));
}

/** The cells with a formula. The file's are known once `loadFormulas` has ended. */
export function formulaCells(sheet: Sheet): PlacedCell[] {
  const found: PlacedCell[] = [];
  for (const place of sheet.shifted ? [] : sheet.file.formulas) {
    const cell = sheet.cells.get(place.row)?.[place.column] ? undefined : cellAt(sheet, place);
    if (cell) found.push([place, cell]);
  }
  return found.concat(ownCells(sheet, cell => !!cell.formula));
}

/** The cells whose formulas `change` makes others, as the user's own change. Array formulas stay as they are. */
export const changedFormulas = (
  sheet: Sheet,
  change: (formula: string, place: CellPosition) => string,
): PlacedCell[] =>
  formulaCells(sheet).flatMap(([place, cell]): PlacedCell[] => {
    const { formula = "", value, arraySize } = cell;
    const next = arraySize ? formula : change(formula, place);
    return next === formula ? [] : [[place, holding(cell, { value, formula: next })]];
  });

/** The areas that array formulas fill. */
export function arraysOf(sheet: Sheet): CellRange[] {
  return (sheet.file.hasArrays ? formulaCells(sheet) : []).flatMap(([place, { arraySize }]) =>
    arraySize ? rangeAt(place, arraySize.rows, arraySize.columns) : [],
  );
}

/** Of the cells that differ from the file's, those that pass a test. */
export function ownCells(sheet: Sheet, test: (cell: Cell) => boolean): PlacedCell[] {
  const found: PlacedCell[] = [];
  for (const [row, line] of sheet.cells) {
    line.forEach((cell, column) => {
      if (cell && test(cell)) found.push([{ row, column }, cell]);
    });
  }
  return found;
}

/** Ends when the cells of a range can be read. */
export async function loadCells(sheet: Sheet, range: CellRange): Promise<void> {
  if (!sheet.shifted) await sheet.file.load(range);
}
