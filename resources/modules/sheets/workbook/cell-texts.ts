/** The text of a place in a sheet: as its number format writes it, for Pirro, and in the formula bar. */
import { shownText } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { toldPieces } from "../../../../main/common/told/pieces.ts";
import { toldCell } from "../../../../main/workbook/cells/told.ts";
import { cellAt } from "./cells.ts";
import { formatValue, inputOf } from "./input.ts";
import type { Book, Cell, CellPosition, CellRange, CellValue, Sheet } from "./model.ts";
import { numbers } from "./ranges.ts";
import { styleOf } from "./styles.ts";

export function textAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const cell = cellAt(sheet, place);
  return cell ? shownText(storedTextAt(book, sheet, place), styleOf(book, cell).fontFamily) : "";
}

/** The same as the file has it, and its filters: a font from before Unicode may show other letters. */
export function storedTextAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const cell = cellAt(sheet, place);
  return cell ? formatValue(book, cell.value, styleOf(book, cell).numberFormat) : "";
}

/** What a cell holds, its words in letters of today. */
export function wordsOf(book: Book, cell: Cell | undefined): CellValue {
  if (typeof cell?.value !== "string") return cell?.value ?? null;
  return shownText(cell.value, styleOf(book, cell).fontFamily);
}

/** The text of a place for Pirro. */
export function toldAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const cell = cellAt(sheet, place);
  return cell ? toldCell(cell, styleOf(book, cell), book.file.date1904) : "";
}

/** The texts of a row for other programs: 10⁸ is not 108. */
export function rowTexts(book: Book, sheet: Sheet, range: CellRange, row: number): string[] {
  return numbers(range.startColumn, range.endColumn).map(column => {
    const cell = cellAt(sheet, { row, column });
    const family = cell && styleOf(book, cell).fontFamily;
    const shown = cell?.rich?.map(run => ({
      text: shownText(run.text, run.family ?? family),
      height: run.vertAlign,
    }));
    return shown?.some(({ height }) => height)
      ? toldPieces(shown)
      : textAt(book, sheet, { row, column });
  });
}

/** What stands in the formula bar for a place. */
export function inputAt(book: Book, sheet: Sheet, place: CellPosition): string {
  const cell = cellAt(sheet, place);
  return cell ? inputOf(book, { ...cell, value: wordsOf(book, cell) }, styleOf(book, cell)) : "";
}
