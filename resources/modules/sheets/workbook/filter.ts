/*
 * Works out which rows a filter hides and returns the sheet with both changed. Each row below the
 * heading is tested against all filtered columns, either by a list of stored texts or by one or
 * more comparisons. The book and the sheet passed in stay as they were.
 */
import type { FilterColumn } from "../../../../main/workbook/records/index.ts";
import { compares } from "./areas.ts";
import { storedTextAt, textAt } from "./cell-texts.ts";
import { valueAt } from "./cells.ts";
import { type Book, type Layout, layoutOf, type Sheet, withLayout } from "./model.ts";
import { numbers } from "./ranges.ts";
import { refusal } from "./texts.ts";

const MOST_ROWS = 100_000;

/** A sheet with another filter, or none, and with just those of its rows hidden that fail it. */
export function withFilter(book: Book, sheet: Sheet, filter: Layout["filter"]): Sheet {
  const before = layoutOf(sheet);
  const rows = new Map(before.rows);
  // The old filter goes first, with no columns: every row passes and shows again. The other way
  // round, it would reveal rows that the new filter has just hidden.
  for (const { range, columns } of [
    before.filter && { ...before.filter, columns: [] },
    filter,
  ].filter(one => !!one)) {
    const last = Math.min(range.endRow, sheet.extent.rows - 1);
    if (last - range.startRow > MOST_ROWS) throw refusal("tooLarge");
    for (const row of numbers(range.startRow + 1, last)) {
      const hidden = !columns.every(test =>
        passesFilter(book, sheet, test, row, range.startColumn + test.colId),
      );
      if (hidden !== !!rows.get(row)?.hidden) rows.set(row, { ...rows.get(row), hidden });
    }
  }
  return withLayout(sheet, { filter, rows });
}

function passesFilter(
  book: Book,
  sheet: Sheet,
  { values, blank, customs }: FilterColumn,
  row: number,
  column: number,
) {
  const text = storedTextAt(book, sheet, { row, column });
  // An empty cell passes by `blank` alone, whatever the list holds.
  if (!customs) return text ? !!values?.includes(text) : !!blank;
  const value = valueAt(sheet, { row, column });
  return customs.filters[customs.and ? "every" : "some"](({ operator = "equal", val }) => {
    // A lone space is how a file writes "empty".
    if (typeof val === "string" && (operator === "equal" || operator === "notEqual"))
      return (
        [text, textAt(book, sheet, { row, column })].some(one => fits(one, val.trim())) ===
        (operator === "equal")
      );
    // Values of different types cannot be ordered, so a text tested against a number passes
    // "notEqual" only.
    return typeof value === typeof val ? compares(value, operator, val) : operator === "notEqual";
  });
}

/** A "*" of the pattern stands for any text. */
function fits(text: string, pattern: string): boolean {
  const [first = "", ...parts] = pattern.toLowerCase().split("*");
  const [lower, last] = [text.trim().toLowerCase(), parts.pop()];
  if (last === undefined) return lower === first;
  let at = first.length;
  for (const part of parts) {
    at = lower.indexOf(part, at);
    if (at < 0) return false;
    at += part.length;
  }
  // The end is sought behind what has matched already, so "a*a" fits "aa" but not "a".
  return lower.startsWith(first) && lower.slice(at).endsWith(last);
}
