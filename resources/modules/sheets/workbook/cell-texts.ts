/** The text of a place in a sheet: as its number format writes it, for Pirro, and in the formula bar. */
import { toldPieces } from "../../../../main/common/told/pieces.ts";
import { toldCell } from "../../../../main/workbook/cells/told.ts";
import { cellAt } from "./cells.ts";
import { formatValue, inputOf } from "./input.ts";
import type { Book, CellPosition, CellRange, Sheet } from "./model.ts";
import { numbers } from "./ranges.ts";
import { styleOf } from "./styles.ts";

export function textAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const cell = cellAt(sheet, place);
  return cell ? formatValue(book, cell.value, styleOf(book, cell).numberFormat) : "";
}

/** The text of a place for Pirro. */
export function toldAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const cell = cellAt(sheet, place);
  return cell ? toldCell(cell, styleOf(book, cell), book.file.date1904) : "";
}

/** The texts of a row for other programs: 10⁸ is not 108. */
export function rowTexts(book: Book, sheet: Sheet, range: CellRange, row: number): string[] {
  return numbers(range.startColumn, range.endColumn).map(column => {
    const { rich } = cellAt(sheet, { row, column }) ?? {};
    return rich?.some(({ vertAlign }) => vertAlign)
      ? toldPieces(rich.map(({ text, vertAlign }) => ({ text, height: vertAlign })))
      : textAt(book, sheet, { row, column });
  });
}

/** What stands in the formula bar for a place. */
export function inputAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const cell = cellAt(sheet, place);
  return cell ? inputOf(book, cell, styleOf(book, cell)) : "";
}
