/** The columns of a table. Its grid and its cells both tell of them, and often disagree. */

import { sum } from "../../common/values.ts";
import type { DocxTable, DocxTableCell } from "../model/index.ts";
import {
  childrenNamed,
  findThroughContentControls,
  firstChild,
  type Maybe,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import { numberOf, positive } from "../xml/values.ts";
import { twipsOf } from "./properties.ts";

const GRID_EDGE_TOLERANCE_TWIPS = 20;
const MAX_REPAIR_COLUMNS = 96;

/** A cell with the width that it asks for. */
export interface MeasuredCell {
  readonly cell: DocxTableCell;
  width: number | undefined;
}

export const spanOf = (cell: DocxTableCell) => cell.colSpan ?? 1;

export function readGrid(table: XmlElement): number[] {
  return childrenNamed(firstChild(table, "w:tblGrid"), "w:gridCol").map(
    column => numberOf(column.attributes["w:w"]) ?? 0,
  );
}

export function cellWidth(cell: XmlElement): number | undefined {
  return positive(twipsOf(childrenNamed(firstChild(cell, "w:tcPr"), "w:tcW").at(-1)));
}

export function gridSpanOf(cell: XmlElement): number {
  return Math.max(Math.floor(numberOf(valOf(firstChild(cell, "w:tcPr"), "w:gridSpan")) ?? 1), 1);
}

/** How many columns a row leaves out at one end, and how wide they are. */
export function readRowGridGap(
  trPr: Maybe,
  end: "Before" | "After",
): { columns: number; width?: number } {
  const columns = Math.floor(positive(numberOf(valOf(trPr, `w:grid${end}`))) ?? 0);
  return { columns, width: positive(twipsOf(firstChild(trPr, `w:w${end}`))) };
}

/** The widths of the columns. Where the rows contradict the grid, the spans of their cells are changed to fit. */
export function settleColumns(
  table: XmlElement,
  rows: readonly MeasuredCell[][],
  fixed: boolean,
): Pick<DocxTable, "colWidthsPct" | "colWidthsTwips"> {
  const written = readGrid(table);
  const grid = sum(written) > 0 ? written : undefined;
  const ofCells = cellDerivedColumnWidths(table);
  const widths =
    repairColumnGrid(rows, grid) ??
    (ofCells && (!grid || disagree(grid, ofCells, fixed)) ? ofCells : grid);
  return widths
    ? { colWidthsPct: percentages(widths), colWidthsTwips: isComplete(widths) ? widths : undefined }
    : {};
}

const isComplete = (widths: readonly number[]) => widths.every(width => width > 0);

function percentages(widths: readonly number[]): number[] {
  const total = sum(widths);
  return widths.map(width => (width / total) * 100);
}

function disagree(grid: readonly number[], ofCells: readonly number[], fixed: boolean): boolean {
  if (grid.length !== ofCells.length) return true;
  const shares = percentages(ofCells);
  if (percentages(grid).some((share, i) => Math.abs(share - (shares[i] as number)) > 2))
    return true;
  return fixed && Math.abs((isComplete(grid) ? sum(grid) : 0) - sum(ofCells)) > grid.length;
}

/** The widths that the cells of a single column give, when they give one for every column. */
function cellDerivedColumnWidths(table: XmlElement): number[] | undefined {
  const known = new Map<number, number>();
  let count = 0;
  for (const row of findThroughContentControls(table, "w:tr")) {
    const trPr = firstChild(row, "w:trPr");
    let column = readRowGridGap(trPr, "Before").columns;
    for (const cell of findThroughContentControls(row, "w:tc")) {
      const span = gridSpanOf(cell);
      const width = cellWidth(cell);
      if (span === 1 && width) known.set(column, Math.max(known.get(column) ?? 0, width));
      column += span;
    }
    count = Math.max(count, column + readRowGridGap(trPr, "After").columns);
  }
  return count > 0 && known.size === count
    ? Array.from({ length: count }, (_, i) => known.get(i) ?? 0)
    : undefined;
}

/** Columns made anew from where the cells end, when the rows do not all span the grid; nothing when that fails. */
function repairColumnGrid(
  rows: readonly MeasuredCell[][],
  grid: readonly number[] | undefined,
): number[] | undefined {
  const spans = rows.map(row => sum(row.map(({ cell }) => spanOf(cell))));
  if (spans.every(span => span === (grid?.length ?? spans[0]))) return undefined;
  const widthOfColumns = columnMeasure(grid ?? []);
  const edges = rows.map(row => rightEdges(row, widthOfColumns));
  if (!edges.every(row => row !== undefined)) return undefined;

  const lines: number[] = [];
  for (const edge of edges.flat().sort((a, b) => a - b))
    if (edge - (lines.at(-1) ?? Number.NEGATIVE_INFINITY) > GRID_EDGE_TOLERANCE_TWIPS)
      lines.push(edge);
  if (lines.length > MAX_REPAIR_COLUMNS) return undefined;
  const newSpans = edges.map(row =>
    differences(row.map(edge => lines.findLastIndex(line => line <= edge) + 1)),
  );
  if (newSpans.flat().some(span => span < 1)) return undefined;

  for (const [r, row] of rows.entries())
    for (const [c, { cell }] of row.entries()) {
      cell.colSpan = newSpans[r]?.[c];
      if (cell.colSpan === 1) delete cell.colSpan;
    }
  return differences(lines);
}

const differences = (places: readonly number[]) =>
  places.map((place, i) => place - (places[i - 1] ?? 0));

/** How wide so many columns are from one on; columns beyond the grid add nothing. */
export function columnMeasure(grid: readonly number[]): (first: number, count: number) => number {
  const lines = [0];
  for (const width of grid) lines.push((lines.at(-1) ?? 0) + width);
  const total = lines.at(-1) ?? 0;
  return (first, count) => (lines[first + count] ?? total) - (lines[first] ?? total);
}

function rightEdges(
  row: readonly MeasuredCell[],
  widthOfColumns: (first: number, count: number) => number,
): number[] | undefined {
  const edges: number[] = [];
  let column = 0;
  for (const measured of row) {
    const width = measured.width ?? widthOfColumns(column, spanOf(measured.cell));
    if (!(width > 0)) return undefined;
    edges.push((edges.at(-1) ?? 0) + width);
    column += spanOf(measured.cell);
  }
  return edges;
}
