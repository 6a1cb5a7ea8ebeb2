/** Formulas that are copied together with a whole table read its copy, which is no table itself: they name the cells. */
import { parseStructRef, type ReferenceStruct, tokenize, tokenTypes } from "@borgar/fx/xlsx";
import { formatReference } from "../../../../main/workbook/references/reference.ts";
import { cellsOfTable, type TableNames } from "../../../../main/workbook/references/table-cells.ts";
import { type CellPosition, type CellRange, layoutOf, type Sheet } from "./model.ts";
import { holds, rangeMoved, samePlace, startOf } from "./ranges.ts";

/** The tables that lie in a copied range, each with its place counted from the first copied cell. */
export const tablesCopied = (sheet: Sheet, copied: CellRange): TableNames[] =>
  layoutOf(sheet)
    .tables.filter(({ range }) => holds(copied, range))
    .map(({ name, columns, headerRowCount, totalsRowCount, range }) => ({
      ...{ name, columns, headerRowCount, totalsRowCount },
      range: rangeMoved(range, -copied.startRow, -copied.startColumn),
    }));

/** Those that are not pasted onto themselves. `first`: where the first copied cell arrives. */
export const tablesLeft = (sheet: Sheet, tables: readonly TableNames[], first: CellPosition) =>
  tables.filter(
    ({ name, range }) =>
      !layoutOf(sheet).tables.some(
        own =>
          own.name === name &&
          samePlace(startOf(own.range), startOf(rangeMoved(range, first.row, first.column))),
      ),
  );

/** A formula in a row of the copies, with their cells in place of the names of the tables. */
export const withTablesCopied = (
  formula: string,
  tables: readonly TableNames[],
  first: CellPosition,
  row: number,
): string =>
  mapTableReferences(formula, tables, (table, reference) => {
    const range = rangeMoved(table.range, first.row, first.column);
    const { rows, columns } = cellsOfTable({ ...table, range }, reference, row);
    if (!rows || !columns) return undefined;
    const { sections } = reference;
    const fixed = !sections?.includes("this row");
    const corners = (["start", "end"] as const).map(end => ({
      row: { index: rows[end], fixed },
      column: { index: columns[end], fixed },
    }));
    const isOneCell = sections?.length && rows.start === rows.end && columns.start === columns.end;
    return formatReference(isOneCell ? corners.slice(1) : corners);
  });

/** A formula with each reference to one of these tables replaced; one for which `change` gives nothing stays. */
export function mapTableReferences<Table extends { readonly name?: string }>(
  formula: string,
  tables: readonly Table[],
  change: (table: Table, reference: ReferenceStruct) => string | undefined,
): string {
  if (!tables.length) return formula;
  const pieces = tokenize(`=${formula}`).map(({ type, value }) => {
    const reference =
      type === tokenTypes.REF_STRUCT
        ? parseStructRef(value)
        : type === tokenTypes.REF_NAMED
          ? { table: value, columns: [], sections: [] }
          : undefined;
    const table = tables.find(
      ({ name }) => name && name.toUpperCase() === reference?.table?.toUpperCase(),
    );
    return (reference && table && change(table, reference)) ?? value;
  });
  return pieces.join("").slice(1);
}
