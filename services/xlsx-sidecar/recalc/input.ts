import { parseValue } from "numfmt";
import type { CellValue } from "../../../main/workbook/records/index.ts";
import { daysTo1904 } from "../../../main/workbook/worksheet/serial-dates.ts";
import type { Book } from "../book/book.ts";
import { builtinFormat } from "../book/styles.ts";

/** A constant as it was typed into a cell, with the format that its form suggests, as that of "50%". */
export interface TypedValue {
  readonly value: CellValue;
  readonly format?: string;
}

export const isFormulaInput = (input: string) => input.length > 1 && input.startsWith("=");

/** Numbers have a point before their decimals; in a date, the day comes first where it does in the short date. */
export function readInput(input: string, book: Book): TypedValue {
  if (input === "") return { value: null };
  if (input.startsWith("'")) return { value: input.slice(1) };
  const locale = book.shortDateFormat?.startsWith("d") ? "en-GB" : "en";
  const parsed = parseValue(input, { locale });
  if (!parsed) return { value: input };
  if (!parsed.formatId) return { value: parsed.value };
  const format = builtinFormat(parsed.formatId, book.shortDateFormat);
  const shift = book.date1904 && /[dy]/.test(format) ? daysTo1904 : 0;
  return { value: parsed.value - shift, format };
}
