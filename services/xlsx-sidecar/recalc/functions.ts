/** Where the engine's functions differ from those of the file format. */

import { lookup } from "../../../main/common/values.ts";
import { daysTo1904 } from "../../../main/workbook/worksheet/serial-dates.ts";
import type { Scope } from "./scope.ts";

const words = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

/** They take one value where they are given a range: that in the formula's own row or column. */
export const takesSingleValues = words(`ABS CONCATENATE DATE DAY EXP IF IFERROR INT ISBLANK
  ISERR ISERROR ISNA ISNUMBER ISTEXT LEFT LEN LN LOG LOWER MID MOD MONTH NOT POWER PROPER RIGHT ROUND
  ROUNDDOWN ROUNDUP SIGN SQRT SUBSTITUTE TEXT TRIM TRUNC UPPER VALUE YEAR`);

/** They count or reach empty cells too, so a whole column must stay whole. */
export const needsWholeColumns = words("COUNTBLANK INDEX OFFSET ROWS");

/** Their third range is as large as their first, whatever it says. */
export const stretchesLastRange = words("AVERAGEIF SUMIF");

/** The engine knows them only in part, so an error may be its own. */
export const knownInPart = words("CELL CONVERT DATEVALUE INDIRECT TEXT TIMEVALUE VALUE");

/** They ask about what the engine is not given. */
const cannotKnow = words("CELL FORMULATEXT INFO ISFORMULA SHEET SHEETS");

const givesDate = words("DATE DATEVALUE EDATE EOMONTH NOW TODAY WORKDAY");
const takesDate = words("DAY EDATE EOMONTH ISOWEEKNUM MONTH WEEKDAY WEEKNUM WORKDAY YEAR");
const takesTwoDates = words("DATEDIF DAYS360 NETWORKDAYS YEARFRAC");

const standIns: Record<string, (args: string[], filtered: boolean) => string | undefined> = {
  HYPERLINK: ([address, label]) => `(${label ?? address})`,
  // The engine rounds 1.005 down, as it scales the number only after it has forgiven its binary error.
  ROUND: ([number, digits = ""]) =>
    /^\s*[1-9]\s*$/.test(digits)
      ? `(ROUND((${number})*1E${digits.trim()},0)/1E${digits.trim()})`
      : undefined,
  // The engine knows of no filter, only of hidden rows.
  SUBTOTAL: ([kind, ...ranges], filtered) =>
    filtered && Number(kind) < 100 ? `SUBTOTAL(${Number(kind) + 100},${ranges})` : undefined,
};

export const isBeyondEngine = (name: string) => cannotKnow.has(name);

/** Whether a call of this function never reaches the engine. */
export const isReplaced = (name: string) => name === "HYPERLINK";

/** A call in a form for which the engine gives the right answer. */
export function callText(name: string, args: string[], scope: Scope, sheet: number): string {
  const standIn = lookup(standIns, name)?.(args, scope.filtered[sheet] ?? false);
  if (standIn || !scope.date1904) return standIn ?? `${name}(${args})`;
  const showsDate = name === "TEXT" && /[dy]/i.test(args[1] ?? "");
  const dates = takesTwoDates.has(name) ? 2 : takesDate.has(name) || showsDate ? 1 : 0;
  const call = `${name}(${args.map((arg, i) => (i < dates ? `(${arg})+${daysTo1904}` : arg))})`;
  return givesDate.has(name) ? `(${call}-${daysTo1904})` : call;
}
