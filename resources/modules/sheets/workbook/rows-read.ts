/** Which single rows of a sheet a formula reads: those of one pupil, not of the class. */
import { isSameSheet, mapReferences } from "../../../../main/workbook/references/index.ts";
import {
  type Coordinate,
  formatReference,
  parseReference,
  type Reference,
} from "../../../../main/workbook/references/reference.ts";
import type { Sheet } from "./model.ts";
import { referencesTo } from "./references-in.ts";

/** What a formula reads of one row of a sheet: a cell, or several side by side. */
export interface RowRead {
  readonly row: Coordinate;
  readonly columns: string;
}

/**
 * A formula with other rows for what it reads of single rows of a sheet, where `change` gives them. `home`: the sheet in
 * which it stands.
 */
export function readingRows(
  formula: string,
  home: Sheet,
  sheet: Sheet,
  change: (read: RowRead) => number | undefined,
): string {
  return mapReferences(formula, (reference, name) => {
    const isMeant = isSameSheet(name ?? home.name, sheet.name);
    const corners = (isMeant && parseReference(reference)) || [];
    const read = readOf(corners);
    const index = read && change(read);
    if (index === undefined) return reference;
    return formatReference(
      corners.map(one => ({ ...one, row: { fixed: !!one.row?.fixed, index } })),
    );
  });
}

/** What a formula that stands in `home` reads of single rows of a sheet. */
export function rowReadsOf(formula: string, home: Sheet, sheet: Sheet): RowRead[] {
  return referencesTo(sheet, formula, home).flatMap(({ corners }) => readOf(corners) ?? []);
}

/** Nothing where a reference names several rows, or whole columns. */
function readOf(corners: Reference): RowRead | undefined {
  const row = corners[0]?.row;
  if (!row || !corners.every(corner => corner.column && corner.row?.index === row.index))
    return undefined;
  return { row, columns: corners.map(({ column }) => column?.index).join(":") };
}
