/** Values as cells show them: their numbers and dates are written as in Vietnam. */
import { format, isDateFormat } from "numfmt";
import type { CellValue } from "../records/index.ts";
import { daysTo1904 } from "../worksheet/serial-dates.ts";

/** A value in a number format. `date1904`: the workbook counts its days from 1904. */
export function shownValue(value: CellValue, code = "General", date1904 = false): string {
  if (value === null) return "";
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  if (typeof value === "string" && (code === "General" || isError(value))) return value;
  if (typeof value === "number" && code === "General") {
    const text = fewDigits(value);
    if (text) return text.replace(".", ",");
  }
  try {
    const from1904 = date1904 && typeof value === "number" && isDay(code);
    return format(code, from1904 ? value + daysTo1904 : value, { locale: "vi" });
  } catch {
    // Files hold formats that no program reads.
    return shownValue(value);
  }
}

/**
 * A number of a usual size as it shows without a format, with ten digits at most. A sheet may have millions of them, for
 * which the library takes too long.
 */
function fewDigits(value: number): string | undefined {
  const size = Math.abs(value);
  if (value && (size < 0.0001 || size >= 1e10)) return undefined;
  // Half a digit is rounded up, though the nearest number that a computer has may be a little less.
  const rounded = value * (1 + Number.EPSILON);
  return String(Number(size < 1 ? rounded.toFixed(9) : rounded.toPrecision(10)));
}

/** Whether a number format shows the day of a moment, not a length of time. */
export const isDay = (numberFormat: string) =>
  isDateFormat(numberFormat) && !/\[[hms]+\]/i.test(numberFormat);

export const isError = (value: CellValue) =>
  typeof value === "string" &&
  /^#(NULL!|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|N\/A|SPILL!|CALC!|CIRC!)$/.test(value);
