import {
  lastColumn,
  lastRow,
  rangeRef,
  rangesOverlap,
  sheetPrefix,
  translateFormula,
} from "../../../../main/workbook/references/index.ts";
import { heightOf, widthOf } from "../../../../main/workbook/references/ranges.ts";
import { parseReference } from "../../../../main/workbook/references/reference.ts";
import type { CellPosition, CellRange, Ruling } from "./model.ts";

export * from "../../../../main/workbook/references/ranges.ts";

export function rangeBetween(a: CellPosition, b = a): CellRange {
  return {
    startRow: Math.min(a.row, b.row),
    startColumn: Math.min(a.column, b.column),
    endRow: Math.max(a.row, b.row),
    endColumn: Math.max(a.column, b.column),
  };
}

export const startOf = (range: CellRange) => ({ row: range.startRow, column: range.startColumn });
export const endOf = (range: CellRange) => ({ row: range.endRow, column: range.endColumn });
export const isWholeColumns = (range: CellRange) => heightOf(range) > lastRow;
export const isWholeRows = (range: CellRange) => widthOf(range) > lastColumn;
export const samePlace = (a: CellPosition, b: CellPosition) =>
  a.row === b.row && a.column === b.column;

export function rangeAt({ row, column }: CellPosition, rows: number, columns: number): CellRange {
  return rangeBetween({ row, column }, { row: row + rows - 1, column: column + columns - 1 });
}

export { rangeHolds as contains } from "../../../../main/workbook/references/a1.ts";

/** Whether all of a range lies within another. */
export const holds = (outer: CellRange, inner: CellRange) =>
  inner.startRow >= outer.startRow &&
  inner.endRow <= outer.endRow &&
  inner.startColumn >= outer.startColumn &&
  inner.endColumn <= outer.endColumn;

/** What is left of a range when another is cut out of it. */
function without(range: CellRange, cut: CellRange): CellRange[] {
  const band = {
    ...range,
    startRow: Math.max(range.startRow, cut.startRow),
    endRow: Math.min(range.endRow, cut.endRow),
  };
  return [
    { ...range, endRow: Math.min(range.endRow, cut.startRow - 1) },
    { ...range, startRow: Math.max(range.startRow, cut.endRow + 1) },
    { ...band, endColumn: Math.min(range.endColumn, cut.startColumn - 1) },
    { ...band, startColumn: Math.max(range.startColumn, cut.endColumn + 1) },
  ].filter(piece => heightOf(piece) > 0 && widthOf(piece) > 0);
}

/** The whole numbers from one to another, both included. */
export function numbers(first: number, last: number): number[] {
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i);
}

/** The cells of a range, row by row. */
export function* placesIn(range: CellRange): Generator<CellPosition> {
  for (let row = range.startRow; row <= range.endRow; row++)
    for (let column = range.startColumn; column <= range.endColumn; column++) yield { row, column };
}

/** The cells that a text like b2, A:C or 'Lớp 6A'!$B$2:$D$9 names. */
export function parseArea(text: string): { sheetName?: string; range: CellRange } | undefined {
  const [, quoted, bare, cells = ""] =
    /^=?\(?(?:(?:'((?:[^']|'')+)'|([^'!]+))!)?([$\w:]+)\)?$/.exec(text.trim()) ?? [];
  const corners = parseReference(cells);
  const [from, to] = [corners?.[0], corners?.at(-1)];
  if (!from || !to || (corners?.length === 1 && !(from.row && from.column))) return undefined;
  const range = rangeBetween(
    { row: from.row?.index ?? 0, column: from.column?.index ?? 0 },
    { row: to.row?.index ?? lastRow, column: to.column?.index ?? lastColumn },
  );
  return { sheetName: quoted?.replaceAll("''", "'") ?? bare, range };
}

/** A range as charts and names refer to it: 'Lớp 6A'!$B$2:$D$9. */
export function absoluteRef(sheetName: string, range: CellRange): string {
  return `${sheetPrefix(sheetName)}!${rangeRef(range).replace(/[A-Z]+|\d+/g, "$$$&")}`;
}

/** Rules that no longer hold in a range. */
export function outside<T extends Ruling>(rules: readonly T[], cut: CellRange): T[] {
  return overOthers(rules, range => (rangesOverlap(range, cut) ? without(range, cut) : [range]));
}

/** Rules that hold in a range alone. */
export function within<T extends Ruling>(rules: readonly T[], area: CellRange): T[] {
  return overOthers(rules, range => {
    const common = {
      startRow: Math.max(range.startRow, area.startRow),
      startColumn: Math.max(range.startColumn, area.startColumn),
      endRow: Math.min(range.endRow, area.endRow),
      endColumn: Math.min(range.endColumn, area.endColumn),
    };
    return rangesOverlap(range, area) ? [common] : [];
  });
}

/** Rules as they read so many rows down and columns to the right. */
export function movedBy<T extends Ruling>(rules: readonly T[], down: number, right: number): T[] {
  return overOthers(rules, range => [rangeMoved(range, down, right)]);
}

export function rangeMoved(range: CellRange, down: number, right: number): CellRange {
  return {
    startRow: range.startRow + down,
    startColumn: range.startColumn + right,
    endRow: range.endRow + down,
    endColumn: range.endColumn + right,
  };
}

/** Rules over other ranges. Their formulas are written for their first cells, and follow where these change. */
function overOthers<T extends Ruling>(
  rules: readonly T[],
  change: (range: CellRange) => CellRange[],
): T[] {
  return rules.flatMap(rule => {
    const ranges = rule.ranges.flatMap(change);
    const [[before], [after]] = [rule.ranges, ranges];
    if (!before || !after) return [];
    const [down, right] = [
      after.startRow - before.startRow,
      after.startColumn - before.startColumn,
    ];
    return {
      ...rule,
      ranges,
      formulas: rule.formulas.map(formula => translateFormula(formula, down, right)),
    };
  });
}
