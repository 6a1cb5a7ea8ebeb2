/** Balances and running numbers close up over rows that are deleted, as if these had never been there. */
import { translateFormula } from "../../../../../main/workbook/references/index.ts";
import type { Span } from "../../../../../main/workbook/references/shift.ts";
import { cellAt, holding, isFilled, mapCells, rowsInUse, valueAt } from "../cells.ts";
import type { CellPosition, Content, Sheet } from "../model.ts";
import { numbers, rangeAt } from "../ranges.ts";
import { referencesIn } from "../references-in.ts";
import { readingRows, rowReadsOf } from "../rows-read.ts";
import { isRunningNumber } from "./list.ts";

/** Rows that are deleted together, by their places before that. */
export interface Gap {
  readonly index: number;
  readonly count: number;
}

/** A sheet in which what goes on from row to row does so across a gap. Its rows are still there. */
export function closedOver(sheet: Sheet, { index, count }: Gap): Sheet {
  const next = index + count;
  const below = rangeAt({ row: next, column: 0 }, 1, sheet.extent.columns);
  return mapCells(sheet, below, (cell, { column }) => {
    const { formula, value, arraySize } = cell;
    if (!formula || arraySize || !goesOn(sheet, next, column)) return undefined;
    let first = next - 1;
    while (first >= index && goesOn(sheet, first, column)) first--;
    if (first >= index) {
      const beginning = beginningLike(sheet, column, first, next);
      return beginning && holding(cell, beginning);
    }
    const isJoined = isOneColumn(sheet, column, { start: index - 1, end: next });
    if (!isJoined || isOfItsRow(sheet, { row: next - 1, column })) return undefined;
    const closed = readingRows(formula, sheet, sheet, ({ row }) =>
      row.index === next - 1 && !row.fixed ? index - 1 : undefined,
    );
    return holding(cell, { value, formula: closed });
  });
}

export const formulaAt = (sheet: Sheet, row: number, column: number) =>
  row < 0 ? undefined : cellAt(sheet, { row, column })?.formula;

/** Whether two cells of a column hold one formula but for their rows. */
export function areAlike(sheet: Sheet, column: number, above: number, below: number): boolean {
  const [one, other] = [formulaAt(sheet, above, column), formulaAt(sheet, below, column)];
  return !!one && !!other && translateFormula(one, below - above, 0) === other;
}

/** Whether cells that go on from one another do so by one formula: a tax below a wage is no column. */
export const isOneColumn = (sheet: Sheet, column: number, { start, end }: Span) =>
  numbers(start, end - 1).some(row => areAlike(sheet, column, row, row + 1));

/** Whether a cell reads the one in the row `above`, and no other of its column. */
export function goesOn(sheet: Sheet, row: number, column: number, above = row - 1): boolean {
  const own = rowReadsOf(formulaAt(sheet, row, column) ?? "", sheet, sheet).filter(
    read => !read.row.fixed && read.columns === `${column}`,
  );
  return own.length > 0 && own.every(read => read.row.index === above);
}

/** The next row above or below a cell that has something in its column; the edge of the sheet where none has. */
export const filledFrom = (sheet: Sheet, { row, column }: CellPosition, by: 1 | -1): number =>
  nextRow(sheet, row, by, row => isFilled(sheet, { row, column }));

/**
 * The next row above or below one that passes a test, which no empty row does; the edge of the sheet where none does.
 * Formats can reach a million rows beyond all that stands in a sheet.
 */
export function nextRow(
  sheet: Sheet,
  from: number,
  by: 1 | -1,
  passes: (row: number) => boolean,
): number {
  if (passes(from + by)) return from + by;
  let next = by > 0 ? sheet.extent.rows : -1;
  for (const row of rowsInUse(sheet))
    if ((row - from) * by > 0 && (next - row) * by > 0 && passes(row)) next = row;
  return next;
}

/**
 * Whether a cell goes on from the one above and from nothing else, as years, days and rising rates do: it belongs to what
 * stands beside it. The number of a row does not, and is no higher than its row.
 */
export function isOfItsRow(sheet: Sheet, { row, column }: CellPosition): boolean {
  let first = row;
  while (goesOn(sheet, first, column)) first--;
  const isNumber =
    isRunningNumber(sheet, { row, column }) &&
    Number(valueAt(sheet, { row: first, column })) <= first + 1;
  const reads = rowReadsOf(formulaAt(sheet, row, column) ?? "", sheet, sheet);
  return first < row && !isNumber && reads.every(read => read.row.index === row - 1);
}

/**
 * What a cell holds that becomes the first of its column: the number 1, or the formula of the first for its own row. Nothing
 * where the column began with a balance that only its own row can tell.
 */
function beginningLike(
  sheet: Sheet,
  column: number,
  first: number,
  next: number,
): Content | undefined {
  const begins = cellAt(sheet, { row: first, column });
  const { formula = "", value } = begins ?? {};
  if (isRunningNumber(sheet, { row: next, column }))
    return value === 1 && !referencesIn(formula).length ? begins : undefined;
  /** The amounts of its own row. */
  const amounts = (row: number) =>
    rowReadsOf(formulaAt(sheet, row, column) ?? "", sheet, sheet)
      .filter(read => read.row.index === row)
      .map(({ columns }) => columns);
  if (!amounts(first).some(columns => amounts(next).includes(columns))) return undefined;
  const beginning = readingRows(formula, sheet, sheet, ({ row }) =>
    row.index === first && !row.fixed ? next : undefined,
  );
  return { value: null, formula: beginning };
}
