import type { CellRange } from "../records/shared.ts";

export const lastRow = 1_048_575;
export const lastColumn = 16_383;

/** A cell by its 0-based row and column. */
export interface CellPosition {
  readonly row: number;
  readonly column: number;
}

/** 0 is A, 25 is Z, 26 is AA. */
export function columnLetters(column: number): string {
  let letters = "";
  for (let rest = column + 1; rest > 0; rest = Math.floor((rest - 1) / 26))
    letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters;
  return letters;
}

/** The column that capital letters name. */
export function columnIndex(letters: string): number {
  let number = 0;
  for (let at = 0; at < letters.length; at++) number = number * 26 + letters.charCodeAt(at) - 64;
  return number - 1;
}

/** Row 0, column 0 is A1. */
export function cellRef(row: number, column: number): string {
  if (!Number.isInteger(row) || !Number.isInteger(column) || row < 0 || column < 0)
    throw new Error(`Invalid cell coordinates: ${row},${column}`);
  return columnLetters(column) + (row + 1);
}

/** Both corners, also for one cell: B3:B3. */
export function rangeRef(range: CellRange): string {
  return `${cellRef(range.startRow, range.startColumn)}:${cellRef(range.endRow, range.endColumn)}`;
}

/** Like `rangeRef`, but one cell is written once: B3. */
export function compactRangeRef(range: CellRange): string {
  const single = range.startRow === range.endRow && range.startColumn === range.endColumn;
  return single ? cellRef(range.startRow, range.startColumn) : rangeRef(range);
}

/** The cell of a text such as B3 or $B$3. */
export function parseCellRef(text: string): CellPosition | undefined {
  const [, letters, digits] = /^\$?([A-Z]{1,3})\$?(\d+)$/.exec(text) ?? [];
  return letters ? { row: Number(digits) - 1, column: columnIndex(letters) } : undefined;
}

/** The range of a text such as B3:D9, or of a single cell. */
export function parseRangeRef(text: string): CellRange | undefined {
  const corners = text.split(":").map(parseCellRef);
  const [start, end] = [corners[0], corners.at(-1)];
  if (!start || !end || corners.length > 2) return undefined;
  return { startRow: start.row, startColumn: start.column, endRow: end.row, endColumn: end.column };
}

/** The ranges of a list that is parted by blanks. */
export const parseRangeList = (text = "") =>
  text.split(/\s+/).flatMap(ref => parseRangeRef(ref) ?? []);

/** Whether two ranges have a cell in common. */
export function rangesOverlap(a: CellRange, b: CellRange): boolean {
  return (
    a.startRow <= b.endRow &&
    b.startRow <= a.endRow &&
    a.startColumn <= b.endColumn &&
    b.startColumn <= a.endColumn
  );
}

export function rangeHolds(range: CellRange, { row, column }: CellPosition): boolean {
  return (
    row >= range.startRow &&
    row <= range.endRow &&
    column >= range.startColumn &&
    column <= range.endColumn
  );
}
