import { columnIndex, columnLetters, lastColumn, lastRow } from "./a1.ts";

export type Axis = "row" | "column";

/** The last index of each axis of a sheet. */
export const lastIndex = { row: lastRow, column: lastColumn } as const;

/** A row or column as a formula names it; `fixed` when a "$" stands before it. */
export interface Coordinate {
  readonly index: number;
  readonly fixed: boolean;
}

/** An end of a reference. Those of whole columns (A:C) have no row, those of whole rows no column. */
export type Corner = { readonly [axis in Axis]?: Coordinate };

/** The one corner of a cell, or the two of a range. */
export type Reference = readonly Corner[];

/** The corners of $A1, a1:B$2, A:C or 3:5; nothing for what lies outside every sheet, as that is a name. */
export function parseReference(text: string): Reference | undefined {
  const corners: Corner[] = [];
  for (const part of text.toUpperCase().split(":")) {
    const match = /^(?:(\$?)([A-Z]{1,3}))?(?:(\$?)(\d+))?$/.exec(part);
    if (!match?.[0]) return undefined;
    const column = match[2] ? { index: columnIndex(match[2]), fixed: !!match[1] } : undefined;
    const row = match[4] ? { index: Number(match[4]) - 1, fixed: !!match[3] } : undefined;
    if (column && column.index > lastColumn) return undefined;
    if (row && (row.index < 0 || row.index > lastRow)) return undefined;
    corners.push({ column, row });
  }
  return corners;
}

/** The text that `parseReference` reads. */
export function formatReference(reference: Reference): string {
  return reference.map(formatCorner).join(":");
}

function formatCorner({ column, row }: Corner): string {
  const letters = column ? (column.fixed ? "$" : "") + columnLetters(column.index) : "";
  return row ? letters + (row.fixed ? "$" : "") + (row.index + 1) : letters;
}
