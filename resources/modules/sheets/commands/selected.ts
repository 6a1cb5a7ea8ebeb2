import type { Session } from "../session.ts";
import { blockAround, boundedPart, isFilled, mergeAt } from "../workbook/cells.ts";
import type { CellRange, Sheet } from "../workbook/model.ts";
import { numbers, placesIn, rangeBetween, sizeOf, startOf } from "../workbook/ranges.ts";

/** The data that a command means: what is selected, or the list around a single cell. */
export async function selectedData({ sheet, selection }: Session): Promise<CellRange> {
  await sheet.file.loadAll();
  const range = boundedPart(sheet, selection.range);
  const isOneCell =
    sizeOf(selection.range) ===
    sizeOf(mergeAt(sheet, selection.active) ?? rangeBetween(selection.active));
  return isOneCell ? listAround(sheet, range) : range;
}

/** The list in which some cells lie, from its headings down: a title above them is no part of it. */
export function listAround(sheet: Sheet, cells: CellRange): CellRange {
  const filled = [...placesIn(cells).filter(place => isFilled(sheet, place))];
  const block = blockAround(sheet, filled[filled.length >> 1] ?? startOf(cells));
  const columns = numbers(block.startColumn, block.endColumn);
  const startRow = numbers(block.startRow, block.endRow).find(
    row => columns.filter(column => isFilled(sheet, { row, column })).length > 1,
  );
  return { ...block, startRow: startRow ?? block.startRow };
}
