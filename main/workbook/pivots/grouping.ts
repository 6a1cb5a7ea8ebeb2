/*
 * Finds the group of a pivot item for a value: a numeric range, or the year, quarter or month of a
 * date. The cache writer matches the label against the captions of the layout, so the two must be
 * spelt alike. Months and quarters carry no year, so January of any year is one group.
 */
import type { PivotGrouping } from "../records/pivots.ts";
import type { CellValue } from "../records/shared.ts";
import { dayLength, serialEpoch } from "../worksheet/serial-dates.ts";

const months = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];

/** The last day of the year 9999. */
const lastSerial = 2_958_465;

/** The item that a value falls into, and a number by which items are ordered. A value that fits no group is its own item. */
export function groupLabel(
  grouping: PivotGrouping,
  value: CellValue,
  date1904 = false,
): { label: string; sort?: number } {
  const own = { label: String(value ?? "") };
  if (value === null || typeof value === "boolean" || own.label.trim() === "") return own;
  if (grouping.kind === "range") {
    const { rangeStep: step, rangeStart: start = 0 } = grouping;
    // For 27 with start 5 and step 10, floor(2.2) is 2, so the group is "25-35"; 35 itself belongs
    // to the next. Rounding comes before the floor because 0.3 / 0.1 falls just below 3. Text that
    // is no number, or a step of 0, gives nothing finite and stays its own item.
    const low = start + Math.floor(rounded((Number(value) - start) / step)) * step;
    return Number.isFinite(low)
      ? { label: `${rounded(low)}-${rounded(low + step)}`, sort: low }
      : own;
  }
  const date = readYearMonth(value, date1904);
  if (!date) return own;
  if (grouping.dateUnit === "year") return { label: String(date.year), sort: date.year };
  if (grouping.dateUnit === "month")
    return { label: months[date.month - 1] as string, sort: date.month };
  const quarter = Math.ceil(date.month / 3);
  return { label: `Q${quarter}`, sort: quarter };
}

const rounded = (number: number) => Number(number.toFixed(10));

function readYearMonth(
  value: string | number,
  date1904: boolean,
): { year: number; month: number } | null {
  if (typeof value === "number") {
    const date = new Date(serialEpoch(date1904) + Math.floor(value) * dayLength);
    return value >= 0 && value <= lastSerial
      ? { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1 }
      : null;
  }
  // Read by pattern because Date takes "2024-01-01" as UTC, and the local getters below could then
  // give December.
  const [, year, month] = /^\s*(\d{4})[-/](\d\d?)/.exec(value) ?? [];
  if (year)
    return Number(month) >= 1 && Number(month) <= 12
      ? { year: Number(year), month: Number(month) }
      : null;
  const date = new Date(value);
  return Number.isNaN(date.getTime())
    ? null
    : { year: date.getFullYear(), month: date.getMonth() + 1 };
}
