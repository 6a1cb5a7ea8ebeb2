import type { Session } from "../session.ts";
import { blockAround, boundedPart, isFilled, mergeAt } from "../workbook/cells.ts";
import type { CellRange, Sheet } from "../workbook/model.ts";
import {
  isWholeColumns,
  numbers,
  placesIn,
  rangeBetween,
  sizeOf,
  startOf,
} from "../workbook/ranges.ts";

/** The data that a command means: what is selected, or the list around a single cell. */
export async function selectedData({ sheet, selection }: Session): Promise<CellRange> {
  await sheet.file.loadAll();
  const isOneCell =
    sizeOf(selection.range) ===
    sizeOf(mergeAt(sheet, selection.active) ?? rangeBetween(selection.active));
  return isOneCell ? listAround(sheet, selection.range) : dataIn(sheet, selection.range);
}

/** Of whole columns, the part with data. */
export function dataIn(sheet: Sheet, range: CellRange): CellRange {
  const bounded = boundedPart(sheet, range);
  return isWholeColumns(range) ? withoutTitle(sheet, bounded) : bounded;
}

/** The list in which some cells lie, from its headings down: a title above them is no part of it. */
export function listAround(sheet: Sheet, cells: CellRange): CellRange {
  const filled = [...placesIn(cells).filter(place => isFilled(sheet, place))];
  return withoutTitle(sheet, blockAround(sheet, filled[filled.length >> 1] ?? startOf(cells)));
}

function withoutTitle(sheet: Sheet, range: CellRange): CellRange {
  const columns = numbers(range.startColumn, range.endColumn);
  const startRow = numbers(range.startRow, range.endRow).find(
    row => columns.filter(column => isFilled(sheet, { row, column })).length > 1,
  );
  return { ...range, startRow: startRow ?? range.startRow };
}
