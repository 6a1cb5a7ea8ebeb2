/** The rows of a sheet as one looks down a list: what stands in its columns, and which merged cells cross them. */
import { rowOf } from "../cells.ts";
import { type CellRange, type CellValue, layoutOf, type Row, type Sheet } from "../model.ts";
import { heightOf, numbers, widthOf } from "../ranges.ts";

export type Columns = Pick<CellRange, "startColumn" | "endColumn">;

export interface Entry {
  readonly column: number;
  readonly value: CellValue;
  readonly formula?: string | undefined;
}

export interface ListLine {
  readonly row: number;
  readonly entries: readonly Entry[];
  /** Nothing stands in its first column. */
  readonly isIndented: boolean;
  /** The merged cells that it crosses. */
  readonly merges: readonly CellRange[];
}

export interface Lines {
  readonly sheet: Sheet;
  readonly columns: Columns;
  readonly at: (row: number) => ListLine;
}

export function linesOf(sheet: Sheet, { startColumn, endColumn }: Columns): Lines {
  const crossing = new Map<number, CellRange[]>();
  for (const merge of layoutOf(sheet).merges) {
    if (merge.startColumn > endColumn || merge.endColumn < startColumn) continue;
    for (const row of numbers(merge.startRow, Math.min(merge.endRow, sheet.extent.rows)))
      crossing.set(row, [...(crossing.get(row) ?? []), merge]);
  }
  const read = (row: number): ListLine => {
    const entries = row < 0 ? [] : entriesOf(rowOf(sheet, row), startColumn, endColumn);
    const isIndented = entries[0]?.column !== startColumn;
    return { row, entries, isIndented, merges: crossing.get(row) ?? [] };
  };
  const known = new Map<number, ListLine>();
  const at = (row: number) => {
    const line = known.get(row) ?? read(row);
    known.set(row, line);
    return line;
  };
  return { sheet, columns: { startColumn, endColumn }, at };
}

/** By their columns: the steps of a workbook share the rows that they leave as they are. */
const knownEntries = new WeakMap<Row, Map<string, readonly Entry[]>>();

function entriesOf(cells: Row, startColumn: number, endColumn: number): readonly Entry[] {
  const known = knownEntries.get(cells) ?? new Map<string, readonly Entry[]>();
  knownEntries.set(cells, known);
  const columns = `${startColumn}:${endColumn}`;
  const before = known.get(columns);
  if (before) return before;
  const entries: Entry[] = [];
  for (let column = startColumn; column <= endColumn; column++) {
    const { value = null, formula } = cells[column] ?? {};
    if ((value !== null && value !== "") || formula) entries.push({ column, value, formula });
  }
  known.set(columns, entries);
  return entries;
}

export const isEmpty = ({ entries }: ListLine) => entries.length === 0;

/** Merged cells over several columns: a title, the name of a group, a note. */
export const wideMerges = ({ merges }: ListLine) => merges.filter(merge => widthOf(merge) > 1);
/** Merged cells over several rows: the headings beside those of a group. */
export const tallMerges = ({ merges }: ListLine) => merges.filter(merge => heightOf(merge) > 1);

/** A formula may have no result yet, or tell that there is nothing to work out. */
export function kindOf({ value, formula }: Entry): "number" | "text" | undefined {
  if (typeof value === "number") return "number";
  return formula && (value === null || value === "" || String(value).startsWith("#"))
    ? undefined
    : "text";
}

/** Whether a row says only words, as headings, titles and notes do. */
export const saysWords = ({ entries }: ListLine) =>
  entries.every(entry => !entry.formula && kindOf(entry) === "text");

/** Whether a row was put in since the file was opened or saved. */
export function isPutIn({ operations }: Sheet, row: number): boolean {
  let at = row;
  for (const operation of operations.toReversed()) {
    if (!("index" in operation)) continue;
    const { kind, index, count } = operation;
    if (kind === "move-rows") return false;
    if (kind === "insert-rows" && at >= index && at < index + count) return true;
    if (kind === "insert-rows" && at >= index) at -= count;
    if (kind === "remove-rows" && at >= index) at += count;
  }
  return false;
}
