/** Beside the texts of copied cells, another spreadsheet program writes their numbers, with all digits, and their formats. */
import { isValidFormat } from "numfmt";
import { typedNumber } from "../../../../main/common/typed-numbers.ts";
import type { CopiedTable } from "../../common/copied-table.ts";
import { formatFromInput, inputOfNumber, mayBeClass } from "../workbook/input.ts";

type Exact = [input: string, numberFormat?: string] | null;

/** As the other program's region writes its usual date. Here that has the day first. */
const isMonthFirst = /^m+\/d/i;

/** By row and column, what gives a cell's number when it is typed, and its format; null where the text has to do. */
export const exactNumbersIn = (table: CopiedTable): Exact[][] =>
  table.map(row => Array.from(row, cell => (cell ? exactOf(cell) : null)));

/** Its decimals begin with the mark of that program's language, and no thousands are parted. */
function exactOf(cell: Element): Exact {
  const value = typedNumber(cell.getAttribute("sdval") ?? "", ",.");
  const [, typed] = /^[^;]*;[^;]*;(.+)/s.exec(cell.getAttribute("sdnum") ?? "") ?? [];
  if (value === undefined) {
    const text = cell.textContent.trim();
    // Programs that tell no numbers put those, and days, to the right.
    return mayBeClass(text) && cell.getAttribute("align") === "right" ? [text] : null;
  }
  if (!typed) return [inputOfNumber(value)];
  if (!isValidFormat(typed)) return null;
  const numberFormat = formatFromInput(typed);
  const input = inputOfNumber(value, numberFormat);
  return isMonthFirst.test(numberFormat) ? [input] : [input, numberFormat];
}
