/** What the references of a formula stand for. */
import { parseA1Ref, parseStructRef, type RangeA1 } from "@borgar/fx/xlsx";
import { lastColumn, lastRow } from "../../../main/workbook/references/a1.ts";
import { translateFormula } from "../../../main/workbook/references/formula.ts";
import { heightOf, widthOf } from "../../../main/workbook/references/ranges.ts";
import { typedFormula } from "../../../main/workbook/references/stored-formula.ts";
import { cellsOfTable } from "../../../main/workbook/references/table-cells.ts";
import { type Area, holds, type Key, keyOf, placeOf } from "./places.ts";
import type { LinkedSheet, Scope } from "./scope.ts";
import { errors, type Grid, gridFrom, type Scalar, scalarOf } from "./values.ts";

/** Areas, of which there are several for a reference across sheets; the formula of a name; or a constant. */
export type Meaning =
  | { readonly areas: readonly Area[] }
  | { readonly formula: string }
  | { readonly constant: Scalar | Grid };

/** Nothing when the reference cannot be followed. */
export function resolve(reference: string, at: Key, scope: Scope): Meaning | undefined {
  // Only references to tables end in a bracket, as `T[Điểm]` does.
  if (reference.endsWith("]")) return resolveTable(parseStructRef(reference), at, scope);
  const parsed = parseA1Ref(reference);
  if (!parsed) return undefined;
  const { sheet, row, column } = placeOf(at);
  const sheetName = parsed.sheetName?.toUpperCase();
  // A span such as `'Học kỳ:Last'` gives two indexes, a single sheet one that serves as both ends.
  // An unknown name becomes -1 and is turned down below.
  const [first, last = first] = sheetName
    ? sheetName.split(":").map(name => scope.sheetIndexes.get(name) ?? -1)
    : [sheet];
  // The number 0 is treated as this workbook itself. For others, sheets are found under number and
  // name, as "7 OTHER", and only ranges can be followed.
  if (parsed.workbookName && parsed.workbookName !== "0") {
    const linked = scope.linked.get(`${parsed.workbookName} ${sheetName}`);
    return linked && "range" in parsed ? linkedValues(linked, areaOf(parsed.range, 0)) : undefined;
  }
  if (first === undefined || last === undefined || first < 0 || last < 0) return undefined;
  if ("range" in parsed) {
    // One area for each sheet of the span, whichever end is named first: indexes 1 and 2 give two
    // areas.
    const length = Math.abs(last - first) + 1;
    const lowest = Math.min(first, last);
    return { areas: Array.from({ length }, (_, i) => areaOf(parsed.range, lowest + i)) };
  }
  // A name that belongs to the sheet goes before one of the same spelling for the whole workbook.
  const named = scope.names.get(parsed.name.toUpperCase()) ?? [];
  const name =
    named.find(({ sheetIndex }) => sheetIndex === first) ??
    named.find(({ sheetIndex }) => sheetIndex === undefined);
  // The relative references of a name are stored as seen from A1.
  if (name) return { formula: typedFormula(translateFormula(name.formula, row, column)) };
  // What is no defined name may be a table's name standing alone.
  return resolveTable({ table: parsed.name }, at, scope);
}

function areaOf({ top, left, bottom, right }: RangeA1, sheet: number): Area {
  // A side that the reference leaves open runs to the sheet's edge, so A:A covers rows 0 to
  // `lastRow`. Corners may come in any order.
  const rows = [top ?? 0, bottom ?? lastRow];
  const columns = [left ?? 0, right ?? lastColumn];
  return {
    sheet,
    startRow: Math.min(...rows),
    endRow: Math.max(...rows),
    startColumn: Math.min(...columns),
    endColumn: Math.max(...columns),
  };
}

function resolveTable(
  reference: ReturnType<typeof parseStructRef>,
  at: Key,
  scope: Scope,
): Meaning | undefined {
  if (!reference || reference.workbookName) return undefined;
  const wanted = reference.table?.toUpperCase();
  // Without a table name, the table around the formula's own cell is meant.
  const table = scope.tables.find(({ name, range, sheet }) =>
    wanted ? name?.toUpperCase() === wanted : holds({ ...range, sheet }, at),
  );
  if (!table) return undefined;
  const { rows, columns } = cellsOfTable(table, reference, placeOf(at).row);
  if (!columns) return undefined;
  // The columns exist but the rows do not, so the formula gets an error as its value and can still
  // be computed.
  if (!rows)
    return {
      constant: reference.sections?.includes("this row") ? errors.value : errors.reference,
    };
  const range = { top: rows.start, bottom: rows.end, left: columns.start, right: columns.end };
  return { areas: [areaOf(range, table.sheet)] };
}

/** The cells of another workbook as this one remembers them. */
function linkedValues({ values, extent }: LinkedSheet, asked: Area): Meaning {
  const valueAt = (row: number, column: number) =>
    scalarOf(values.get(keyOf(0, asked.startRow + row, asked.startColumn + column)) ?? null);
  // Stops at the last remembered row, so a whole column with `extent.endRow` 9 gives 10 rows, not
  // a million. A range that starts beyond the extent still gives one cell, since a grid needs at
  // least one.
  const height = Math.min(heightOf(asked), Math.max(1, extent.endRow - asked.startRow + 1));
  const width = Math.min(widthOf(asked), Math.max(1, extent.endColumn - asked.startColumn + 1));
  return { constant: gridFrom(height, width, valueAt) };
}
