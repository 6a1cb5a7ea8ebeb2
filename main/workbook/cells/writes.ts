/*
 * Writes fills, edits, row heights and formula results into the XML of a worksheet. Each way in
 * splits the sheet into frame and rows, has patchRows change the rows concerned, and joins both
 * again. In writeCells a pass over the rows also notes which shared formulas lost their first
 * cell; if there are such, the pass is made again on rows where these formulas are written out.
 * Rows and columns count from 0 here.
 */
import { constants } from "node:buffer";
import { childXml, ownAttribute, withAttributes } from "../../common/xml/patch.ts";
import { Refusal } from "../errors.ts";
import type { BulkConstantFill, CellEdit, FittedRow } from "../records/cell-edits.ts";
import type { FormulaValue } from "../records/save.ts";
import type { CellRange } from "../records/shared.ts";
import { cellRef, compactRangeRef, parseRangeRef, rangeHolds } from "../references/a1.ts";
import { around } from "../references/ranges.ts";
import type { Axis } from "../references/reference.ts";
import { spanOf } from "../references/shift.ts";
import type { StyleResolver } from "../styles/interner.ts";
import {
  joinWorksheet,
  setElementAttributes,
  splitWorksheet,
  type Worksheet,
} from "../worksheet/frame.ts";
import {
  cellsOf,
  indexesOf,
  type Placed,
  patchCells,
  patchRows,
  rowsOf,
} from "../worksheet/rows.ts";
import { sharedFormulasIn, unshareFormulas } from "../worksheet/shared-formulas.ts";
import { applyCellEdit, writeCachedFormulaValue } from "./cell.ts";
import { columnStyles, isVacant, rowStyle } from "./inherited.ts";

/** What a save writes into the cells of one sheet: the fills first, then the edits, each in its order. */
export interface CellWrites {
  readonly fills: readonly BulkConstantFill[];
  /**
   * Several edits of one cell build on each other: one that sets just a style keeps the value of
   * the one before.
   */
  readonly edits: readonly CellEdit[];
}

export const tooLargeMessage =
  "These changes would make a sheet too large to save — fill or edit fewer cells at once.";

/**
 * Both ends belong to the range, so A1:B3 has 3 × 2 = 6 cells.
 */
const areaOf = (range: CellRange) =>
  (range.endRow - range.startRow + 1) * (range.endColumn - range.startColumn + 1);

/**
 * A lower bound, as it takes the short ref A1 and no style. The number 1 gives <c
 * r="A1"><v>1</v></c>, which is 22 characters for each cell.
 */
const leastLengthOf = (fill: BulkConstantFill) =>
  areaOf(fill) *
  applyCellEdit("", "A1", { writeValue: true, value: fill.value }, base => base).length;

/**
 * Without the comparison the sort would go by text and put 10 before 9.
 */
const ascending = (indexes: Iterable<number>) => [...indexes].sort((a, b) => a - b);

/** A worksheet with cells written. Only their rows are rebuilt, in one pass. */
export function writeCells(xml: string, writes: CellWrites, resolveStyle: StyleResolver): string {
  // Fills that empty add no text, so they count neither for the size nor for the dimension.
  const filled = writes.fills.filter(fill => fill.value !== null);
  // Trying would take minutes to find that no text can hold them.
  if (filled.reduce((sum, fill) => sum + leastLengthOf(fill), 0) > constants.MAX_STRING_LENGTH)
    throw new Refusal(tooLargeMessage, "TOO_LARGE");
  const sheet = splitWorksheet(xml);
  let written = writeRows(sheet, writes, resolveStyle);
  // Other cells lived on formulas that are overwritten now. That is rare, so it is worth a second try.
  const lost = written.lostFormulas;
  // The second pass starts from the source rows and not from the first result, so no edit is
  // applied twice.
  if (lost.size > 0)
    written = writeRows(
      { ...sheet, rows: unshareFormulas(sheet.rows, ({ id }) => lost.has(id)) },
      writes,
      resolveStyle,
    );
  return joinWorksheet({
    frame: growDimension(sheet, [...filled, ...extentOf(writes.edits)]),
    rows: written.rows,
  });
}

function writeRows(
  { frame, rows: source }: Worksheet,
  { fills, edits }: CellWrites,
  resolveStyle: StyleResolver,
) {
  const lostFormulas = new Set<string>();
  const ofColumns = columnStyles(frame);
  const editsByRow = Map.groupBy(edits, edit => edit.row);
  const rowIndexes = indexesToWrite("row", editsByRow.keys(), fills, rowsOf(source));
  const rows = patchRows(source, rowIndexes, (rowXml, row) => {
    const rowFills = fills.filter(fill => fill.startRow <= row && row <= fill.endRow);
    const editsByColumn = Map.groupBy(editsByRow.get(row) ?? [], edit => edit.column);
    const columns = indexesToWrite("column", editsByColumn.keys(), rowFills, cellsOf(rowXml));
    const ofRow = rowStyle(rowXml);
    return patchCells(rowXml, row, columns, (old, column) => {
      const ref = cellRef(row, column);
      const fill = rowFills.findLast(
        ({ startColumn, endColumn }) => startColumn <= column && column <= endColumn,
      );
      const edited = editsByColumn.get(column) ?? [];
      // One emptying fill makes indexesToWrite list all cells that the row has, also those outside
      // the fill; these go back as they were.
      if (!fill && edited.length === 0) return old;
      const inherited = ofRow || ofColumns[column];
      // The inherited format goes on before the fill and the edits, so that they build on it: bold
      // for an empty B2 in a column of style 4 is worked out from 4, not from 0.
      let cell = inherited && isVacant(old) ? `<c r="${ref}" s="${inherited}"/>` : old;
      if (fill)
        cell = applyCellEdit(cell, ref, { writeValue: true, value: fill.value }, resolveStyle);
      for (const edit of edited) cell = applyCellEdit(cell, ref, edit, resolveStyle);
      // Overwriting the first cell of a shared formula takes away the text that the others refer
      // to. A change of style alone leaves the formula in the cell, and nothing is lost.
      if (old.includes("shared") && sharedFormulasIn(cell).length === 0)
        for (const id of sharedFormulasIn(old)) lostFormulas.add(id);
      return cell;
    });
  });
  return { rows, lostFormulas };
}

/** A worksheet with these heights for rows that it has. */
export function fitRows(xml: string, fitted: readonly FittedRow[]): string {
  const { frame, rows } = splitWorksheet(xml);
  // The plus sign drops zeros at the end: 30.754 becomes 30.75, and 15 stays 15 instead of 15.00.
  const heights = new Map(fitted.map(({ row, height }) => [row, `${+height.toFixed(2)}`]));
  const changed = patchRows(
    rows,
    ascending(heights.keys()),
    (rowXml, row) => rowXml && withAttributes(rowXml, { ht: heights.get(row) }),
  );
  return joinWorksheet({ frame, rows: changed });
}

/** The rows or columns that edits and fills reach. A fill that empties visits only those that exist, however large it is. */
function indexesToWrite(
  axis: Axis,
  edited: Iterable<number>,
  fills: readonly BulkConstantFill[],
  existing: Iterable<Placed>,
): number[] {
  const indexes = new Set(edited);
  if (fills.some(fill => fill.value === null)) for (const { index } of existing) indexes.add(index);
  // A fill with a value has to make the cells that are missing, so its whole span is listed: A5:C5
  // gives the columns 0, 1 and 2.
  for (const fill of fills)
    if (fill.value !== null) for (const index of indexesOf(spanOf(fill, axis))) indexes.add(index);
  return ascending(indexes);
}

const rangeAt = (row: number, column: number) => ({
  startRow: row,
  endRow: row,
  startColumn: column,
  endColumn: column,
});

/** The one range around some cells, or none. */
function extentOf(cells: readonly { row: number; column: number }[]): CellRange[] {
  // No edits give no range; a range at A1 instead would pull the dimension there.
  const [first] = cells;
  if (!first) return [];
  return [
    cells.reduce(
      (range, cell) => around(range, rangeAt(cell.row, cell.column)),
      rangeAt(first.row, first.column),
    ),
  ];
}

/** A frame whose dimension holds some more ranges. One that is missing or too small is not trusted for the rest. */
function growDimension({ frame, rows }: Worksheet, ranges: readonly CellRange[]): string {
  const stated = parseRangeRef(ownAttribute(childXml(frame, "dimension"), "ref") ?? "");
  const wanted = ranges.reduce(around, stated ?? rangeAt(0, 0));
  // `around` can only enlarge a range, so an equal area means that all was inside already, and the
  // rows need not be searched.
  if (stated && areaOf(wanted) === areaOf(stated)) return frame;
  // These are the rows before the writes; what was written comes in through `ranges`. The last
  // cell of each row is enough to find the right and the lower edge.
  const lastCells = rowsOf(rows).flatMap(({ start, end, index }) => {
    const row = rows.slice(start, end);
    // Reading from the last "<c " spares a walk through a wide row. If that cell does not state
    // its place, the place depends on the cells before it, and the whole row is counted.
    const [last] = cellsOf(row.slice(Math.max(0, row.lastIndexOf("<c "))));
    const cell = last?.numbered ? last : [...cellsOf(row)].at(-1);
    return cell ? [rangeAt(index, cell.index)] : [];
  });
  return setElementAttributes(frame, "dimension", {
    ref: compactRangeRef(lastCells.reduce(around, wanted)),
  });
}

/** A worksheet with the results of its formulas; no row or cell is made. */
export function writeFormulaValues(xml: string, values: readonly FormulaValue[]): string {
  const { frame, rows } = splitWorksheet(xml);
  const arrays = arraysIn(rows);
  const byRow = Map.groupBy(values, ({ row }) => row);
  const changed = patchRows(rows, ascending(byRow.keys()), (rowXml, row) => {
    const byColumn = new Map(byRow.get(row)?.map(({ column, value }) => [column, value]));
    return patchCells(rowXml, row, ascending(byColumn.keys()), (cell, column) => {
      // An array formula stands in its first cell alone: with one over A1:A3, A2 and A3 have no f
      // element but take results too. A missing cell is an empty text, which fails both tests and
      // stays empty.
      const isComputed =
        /<f[\s/>]/.test(cell) || (cell && arrays.some(array => rangeHolds(array, { row, column })));
      return isComputed ? writeCachedFormulaValue(cell, byColumn.get(column) ?? null) : cell;
    });
  });
  return joinWorksheet({ frame, rows: changed });
}

function arraysIn(rows: string): CellRange[] {
  // The plain search for the word comes first and spares sheets without arrays the slower pattern.
  const tags = rows.includes("array") ? rows.match(/<f\s[^>]*\bt=["']array["'][^>]*>/g) : null;
  return tags?.flatMap(tag => parseRangeRef(/\sref=["']([^"']*)/.exec(tag)?.[1] ?? "") ?? []) ?? [];
}
