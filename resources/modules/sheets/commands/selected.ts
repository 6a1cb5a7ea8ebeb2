import type { Session } from "../session.ts";
import { boundedPart, mergeAt } from "../workbook/cells.ts";
import { loadFormulas } from "../workbook/formulas.ts";
import { headed, type List, listAt } from "../workbook/lists/list.ts";
import type { CellRange } from "../workbook/model.ts";
import { isWholeColumns, rangeBetween, sizeOf } from "../workbook/ranges.ts";

/** The list that a command means. */
export async function selectedList({ book, sheet, selection }: Session): Promise<List> {
  await Promise.all([sheet.file.loadAll(), loadFormulas(book)]);
  const cell = rangeBetween(selection.active);
  const isOneCell = sizeOf(selection.range) === sizeOf(mergeAt(sheet, selection.active) ?? cell);
  return listAt(book, sheet, isOneCell ? cell : selection.range);
}

/** What is selected, cell by cell; the list, or the group with subtotals, where that is only one cell or whole columns. */
export async function selectedData(session: Session): Promise<CellRange> {
  const list = await selectedList(session);
  const { sheet, selection } = session;
  const isExact = sizeOf(selection.range) > 1 && !isWholeColumns(selection.range);
  if (isExact) return boundedPart(sheet, selection.range);
  return list.subtotal === undefined ? headed(list) : list.rows;
}
