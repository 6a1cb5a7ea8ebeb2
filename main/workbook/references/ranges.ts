/** The measures of ranges, in cells. */
import type { CellRange } from "../records/shared.ts";

export const heightOf = (range: CellRange) => range.endRow - range.startRow + 1;
export const widthOf = (range: CellRange) => range.endColumn - range.startColumn + 1;
export const sizeOf = (range: CellRange) => heightOf(range) * widthOf(range);

/** The least range that holds both. */
export function around(a: CellRange, b: CellRange): CellRange {
  return {
    startRow: Math.min(a.startRow, b.startRow),
    startColumn: Math.min(a.startColumn, b.startColumn),
    endRow: Math.max(a.endRow, b.endRow),
    endColumn: Math.max(a.endColumn, b.endColumn),
  };
}
