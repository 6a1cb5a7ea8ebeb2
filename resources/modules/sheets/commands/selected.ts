import type { Session } from "../session.ts";
import { blockAround, boundedPart, mergeAt } from "../workbook/cells.ts";
import type { CellRange } from "../workbook/model.ts";
import { rangeBetween, sizeOf } from "../workbook/ranges.ts";

/** The data that a command means: what is selected, or the list around a single cell. */
export async function selectedData({ sheet, selection }: Session): Promise<CellRange> {
  await sheet.file.loadAll();
  const isOneCell =
    sizeOf(selection.range) ===
    sizeOf(mergeAt(sheet, selection.active) ?? rangeBetween(selection.active));
  return isOneCell ? blockAround(sheet, selection.active) : boundedPart(sheet, selection.range);
}
