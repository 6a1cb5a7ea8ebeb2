/** Lists that show the pupils of another one, by references or lookups. */
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import { formulaCells, isFilled } from "../cells.ts";
import type { Book, CellPosition, Sheet } from "../model.ts";
import { numbers, rangeBetween } from "../ranges.ts";
import { type Found, finderIn } from "./found-rows.ts";
import { listAt } from "./list.ts";

/** Where a cell of the changed sheet stands after a step; null when it is gone. */
export type Moved = (place: CellPosition) => CellPosition | null;

/** Cells of a list that show those of another. */
export interface Showing {
  readonly home: Sheet;
  readonly columns: Span;
  readonly cells: { readonly place: CellPosition; readonly found: Found }[];
}

export const isIn = ({ start, end }: Span, index: number) => index >= start && index <= end;

export const sheetIn = (book: Book, id: string) =>
  book.sheets.find(sheet => sheet.id === id) as Sheet;

/** The lists that show cells of a sheet. */
export function showingsOf(book: Book, sheet: Sheet): Showing[] {
  const find = finderIn(book, sheet);
  const showings: Showing[] = [];
  for (const home of book.sheets)
    for (const [place, { formula = "" }] of formulaCells(home)) {
      const found = find(formula, home, place);
      if (!found) continue;
      let own = showings.find(
        ({ home: { id }, columns }) => id === home.id && isIn(columns, place.column),
      );
      if (!own) {
        own = { home, columns: columnsAt(book, home, place, home.id === sheet.id), cells: [] };
        showings.push(own);
      }
      const isOfOther = home.id !== sheet.id || !isIn(own.columns, found.column);
      if (isOfOther) own.cells.push({ place, found });
    }
  return showings.filter(({ cells }) => cells.length > 0);
}

/** The columns of a list, and of what stands behind empty ones for the same lines: on the pupils' own sheet that is theirs. */
function columnsAt(book: Book, home: Sheet, place: CellPosition, isOfPupils: boolean): Span {
  const { startRow, startColumn, endRow, endColumn } = listAt(
    book,
    home,
    rangeBetween(place),
  ).groups;
  const columns = { start: startColumn, end: endColumn };
  if (isOfPupils) return columns;
  for (const by of [-1, 1])
    for (let column = by < 0 ? startColumn - 1 : endColumn + 1; ; column += by) {
      if (column < 0 || column >= home.extent.columns) break;
      const row = numbers(startRow, endRow).find(row => isFilled(home, { row, column }));
      if (row === undefined) continue;
      const { groups } = listAt(book, home, rangeBetween({ row, column }));
      if (groups.startRow !== startRow || groups.endRow !== endRow) break;
      columns.start = Math.min(columns.start, groups.startColumn);
      columns.end = Math.max(columns.end, groups.endColumn);
      column = by < 0 ? groups.startColumn : groups.endColumn;
    }
  return columns;
}
