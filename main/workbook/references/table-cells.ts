/** Which cells of a table a reference by its names means. */
import type { ReferenceStruct } from "@borgar/fx/xlsx";
import type { TableMeta } from "../records/open.ts";
import type { Span } from "./shift.ts";

export type TableNames = Pick<
  TableMeta,
  "name" | "range" | "headerRowCount" | "totalsRowCount" | "columns"
>;

const columnKey = (name: string) => name.replace(/\s+/g, " ").trim().toUpperCase();

/** For a formula in `row`. No columns where the table has none of these names, no rows where it has no such part. */
export function cellsOfTable(
  { range, headerRowCount, totalsRowCount = 0, columns = [] }: TableNames,
  reference: Pick<ReferenceStruct, "sections" | "columns">,
  row: number,
): { rows?: Span | undefined; columns?: Span | undefined } {
  const { startRow, endRow, startColumn, endColumn } = range;
  const [top, bottom] = [startRow + headerRowCount, endRow - totalsRowCount];
  const sections: Record<string, number[]> = {
    all: [startRow, endRow],
    data: [top, bottom],
    headers: top > startRow ? [startRow] : [],
    totals: bottom < endRow ? [endRow] : [],
    "this row": row >= top && row <= bottom ? [row] : [],
  };
  const named = reference.sections?.length ? reference.sections : ["data"];
  const found = (reference.columns ?? []).map(name =>
    columns.findIndex(own => columnKey(own) === columnKey(name)),
  );
  return {
    rows: spanOf(named.flatMap(section => sections[section] ?? [])),
    columns: found.includes(-1)
      ? undefined
      : spanOf(found.length ? found.map(i => startColumn + i) : [startColumn, endColumn]),
  };
}

const spanOf = (indexes: readonly number[]): Span | undefined =>
  indexes.length ? { start: Math.min(...indexes), end: Math.max(...indexes) } : undefined;
