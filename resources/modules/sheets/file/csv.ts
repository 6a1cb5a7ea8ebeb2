/*
 * Turns the shown sheet into delimited text and hands it over to be written as a file. `exportCsv`
 * loads the formulas and then has `csvOf` load and calculate the sheet and word each cell through
 * `fieldOf`. Book and sheet are taken from the session only after those waits, so that they hold
 * what was loaded and calculated. The reply then decides what the user is told.
 */
import { isDateFormat } from "numfmt";
import { fieldOfNumber } from "../../../../main/common/csv-numbers.ts";
import { joinDelimited } from "../../../../main/common/delimited.ts";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import { commonTexts, filled, notices, titleOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { wordsOf } from "../workbook/cell-texts.ts";
import { cellAt, formulaCells, occupiedRange, ownCells } from "../workbook/cells.ts";
import { formatValue } from "../workbook/input.ts";
import type { Book, Cell } from "../workbook/model.ts";
import { numbers } from "../workbook/ranges.ts";
import { styleOf } from "../workbook/styles.ts";

/** The shown sheet as CSV text. */
export async function csvOf(session: Session): Promise<string> {
  await session.sheet.file.loadAll();
  await session.calculated();
  const { book, sheet } = session;
  // Cells without a value do not widen the range. Rows and columns are counted from 0, so empty
  // ones before the first value keep their place in the text.
  const { endRow, endColumn } = occupiedRange(sheet, cell => cell.value !== null);
  const columns = numbers(0, endColumn);
  const rows = numbers(0, endRow).map(row =>
    columns.map(column => fieldOf(book, cellAt(sheet, { row, column }))),
  );
  return joinDelimited(rows, book.file.csvSeparator ?? ",");
}

/** Programs read these files: a number has all its digits, in the notation of its file, and only dates keep their format. */
function fieldOf(book: Book, cell: Cell | undefined): string {
  if (!cell) return "";
  const { numberFormat = "General" } = styleOf(book, cell);
  if (typeof cell.value !== "number") return formatValue(book, wordsOf(book, cell));
  // A format of zeros alone is kept as well: under "00000" the number 1234 is written 01234, with
  // a zero that the bare number would lose.
  if (isDateFormat(numberFormat) || /^0+$/.test(numberFormat))
    return formatValue(book, cell.value, numberFormat);
  // Fifteen significant digits drop the noise of binary arithmetic: 0.1 + 0.2 gives 0.3 and not
  // 0.30000000000000004. A number without a formula stays as it is.
  const value = cell.formula ? Number(cell.value.toPrecision(15)) : cell.value;
  return fieldOfNumber(value, numberFormat);
}

/** "workbook": the user would rather save one after all. */
export async function exportCsv(
  session: Session,
  targetPath?: string,
): Promise<"done" | "canceled" | "workbook"> {
  // Comes first because both the rounding in `fieldOf` and `hasFormulas` below ask whether a cell
  // has a formula.
  await session.sheet.file.loadFormulas();
  const content = await csvOf(session);
  const { book, sheet } = session;
  const reply = await tavri.exports.csv({
    fileName: `${titleOf(session.fileName)}.csv`,
    content,
    hasFormulas: !targetPath && formulaCells(sheet).some(([, cell]) => cell.formula),
    ...(book.sheets.length > 1 && { activeSheetName: sheet.name }),
    ...(targetPath && { targetPath }),
  });
  if (reply.canceled) return reply.saveAsXlsxInstead ? "workbook" : "canceled";
  const exported = filled(commonTexts.exported, reply.path);
  // Only the first cell that could not be computed is named. The defaults leave `place` undefined
  // when there is none.
  const [[place, { uncomputed = undefined } = {}] = []] = ownCells(sheet, c => !!c.uncomputed);
  if (place && uncomputed)
    notices.problem(`${exported}. ${filled(texts[uncomputed], cellRef(place.row, place.column))}`);
  else notices.done(exported);
  return "done";
}
