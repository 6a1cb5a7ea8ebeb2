/**
 * Entries that are put into a cash book count in its balance: what went on from the entry before them goes on from the last
 * of them. So do running numbers.
 */
import { translateFormula } from "../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../main/workbook/references/shift.ts";
import { formulaCells, holding, type PlacedCell, withCells } from "./cells.ts";
import type { Sheet } from "./model.ts";
import { numbers } from "./ranges.ts";
import { areAlike, formulaAt } from "./removed-rows.ts";
import { readingRows, readsOf } from "./rows-read.ts";

/** The columns in which rows that a step has filled go on from the row above them, and did not before. */
export function columnsGoingOn(old: Sheet, sheet: Sheet, { start, end }: Span): number[] {
  const goesOn = (row: number, column: number) =>
    !formulaAt(old, row, column) &&
    readsOf(formulaAt(sheet, row, column) ?? "", sheet, sheet).some(
      read => read.row.index === row - 1 && !read.row.fixed && read.columns === `${column}`,
    );
  return numbers(0, sheet.extent.columns - 1).filter(column =>
    numbers(start, end).every(row => goesOn(row, column)),
  );
}

/** The sheet with its running column going on over new rows, to the next entry or to the closing balance. */
export function withEntriesCounted(sheet: Sheet, { start, end }: Span, column: number): Sheet {
  const above = start - 1;
  const readers = formulaCells(sheet).flatMap(([place, cell]): PlacedCell[] => {
    const { formula = "", value, arraySize } = cell;
    if (place.row <= end || arraySize) return [];
    const next = readingRows(formula, sheet, sheet, ({ row, columns }) =>
      row.index === above && !row.fixed && columns === `${column}` ? end : undefined,
    );
    return next === formula ? [] : [[place, holding(cell, { value, formula: next })]];
  });
  const like = translateFormula(formulaAt(sheet, end, column) ?? "", 1, 0);
  const entry = readers.filter(
    ([place, { formula }]) => place.row === end + 1 && place.column === column && formula === like,
  );
  const isLast = !entry.length && areAlike(sheet, column, above, start);
  return withCells(sheet, isLast ? readers : entry);
}
