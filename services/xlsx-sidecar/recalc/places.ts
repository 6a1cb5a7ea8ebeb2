/*
 * Packs the sheet, row and column of a cell, counted from 0, into one number that can serve as a
 * map key, and unpacks it again. Keys ascend by sheet, then row, then column, and the test for an
 * area relies on that order.
 */
import type { CellRange } from "../../../main/workbook/records/index.ts";

/** A cell of a workbook as one number. */
export type Key = number;

/** A range of the sheet at some place in the workbook's list. */
export interface Area extends CellRange {
  readonly sheet: number;
}

const [rows, columns] = [2 ** 20, 2 ** 14];

export const keyOf = (sheet: number, row: number, column: number): Key =>
  (sheet * rows + row) * columns + column;

/**
 * Divides instead of shifting bits, since one sheet alone takes 2 ** 34 keys, more than a 32-bit
 * shift can handle.
 */
export const placeOf = (key: Key) => ({
  sheet: Math.floor(key / (rows * columns)),
  row: Math.floor(key / columns) % rows,
  column: key % columns,
});

export function areaOfCell(key: Key): Area {
  const { sheet, row, column } = placeOf(key);
  return { sheet, startRow: row, endRow: row, startColumn: column, endColumn: column };
}

export const wholeSheet = (sheet: number): Area => ({
  sheet,
  startRow: 0,
  startColumn: 0,
  endRow: rows - 1,
  endColumn: columns - 1,
});

export function keysOf({ sheet, startRow, endRow, startColumn, endColumn }: Area): Key[] {
  const keys: Key[] = [];
  for (let row = startRow; row <= endRow; row++)
    for (let column = startColumn; column <= endColumn; column++)
      keys.push(keyOf(sheet, row, column));
  return keys;
}

/**
 * For a sheet's last row, `endRow + 1` gives the next sheet's first key, so the upper bound still
 * holds.
 */
export function holds(area: Area, key: Key): boolean {
  const column = key % columns;
  return (
    column >= area.startColumn &&
    column <= area.endColumn &&
    key >= keyOf(area.sheet, area.startRow, 0) &&
    key < keyOf(area.sheet, area.endRow + 1, 0)
  );
}
