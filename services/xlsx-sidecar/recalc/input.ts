import { typedValue } from "../../../main/common/typed-values.ts";
import type { CellValue } from "../../../main/workbook/records/index.ts";
import { daysTo1904 } from "../../../main/workbook/worksheet/serial-dates.ts";
import type { Book } from "../book/book.ts";

/** A constant as it was typed into a cell, with the format that its form suggests, as that of "50%". */
export interface TypedValue {
  readonly value: CellValue;
  readonly format?: string;
}

export const isFormulaInput = (input: string) => input.length > 1 && input.startsWith("=");

/** The page writes numbers with a point before their decimals, and no mark between thousands. */
export function readInput(input: string, book: Book): TypedValue {
  if (input === "") return { value: null };
  if (input.startsWith("'")) return { value: input.slice(1) };
  const { value, numberFormat: format } = typedValue(input, ".") ?? { value: input };
  const isDay = typeof value === "number" && book.date1904 && /[dy]/.test(format ?? "");
  return { value: isDay ? value - daysTo1904 : value, format };
}
