/** The sizes and places of a sheet's rows, columns and drawings, in pixels. */

import { EMU_PER_PX } from "../../../../main/common/units.ts";
import type { DrawingAnchor } from "../../../../main/workbook/records/index.ts";
import { lastColumn, lastRow } from "../../../../main/workbook/references/index.ts";
import { rowOf } from "../workbook/cells.ts";
import { formatValue } from "../workbook/input.ts";
import { asDrawn } from "../workbook/look.ts";
import { type Book, type CellRange, layoutOf, type Row, type Sheet } from "../workbook/model.ts";
import { styleOf } from "../workbook/styles.ts";
import { Axis } from "./axis.ts";
import { LINE_HEIGHT, lineCount, PADDING, PIXELS_PER_POINT, textWidth } from "./text-measure.ts";

const TALLEST_ROW = 545;

export interface Geometry {
  readonly rows: Axis;
  readonly columns: Axis;
}

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The width of a digit in the workbook's default font, in which columns are measured. */
export function digitWidth({ file }: Book): number {
  const { fontSize, fontFamily } = file.styles[0] ?? {};
  return Math.max(
    1,
    Math.round(textWidth("0", { fontSize, fontFamily: file.normalFontName ?? fontFamily })),
  );
}

const known = new WeakMap<Sheet, Geometry & { version: number }>();

export function geometryOf(book: Book, sheet: Sheet): Geometry {
  const { version } = sheet.file;
  let geometry = known.get(sheet);
  if (geometry?.version !== version) {
    const columns = columnsOf(book, sheet);
    geometry = { version, columns, rows: rowsOf(book, sheet, columns) };
    known.set(sheet, geometry);
  }
  return geometry;
}

const columnAxes = new WeakMap<object, Axis>();

export function columnsOf(book: Book, sheet: Sheet): Axis {
  const { columns } = layoutOf(sheet);
  const found = columnAxes.get(columns);
  if (found) return found;
  const digit = digitWidth(book);
  const { defaultColumnWidth, baseColumnWidth } = sheet.file.meta;
  const usual =
    Math.round((defaultColumnWidth ?? 0) * digit) ||
    Math.ceil(((baseColumnWidth ?? 8) * digit + 5) / 8) * 8;
  const sizes = columns
    .entries()
    .map(
      ([index, { size, hidden }]) =>
        [index, hidden ? 0 : size === undefined ? usual : Math.round(size * digit)] as const,
    );
  const axis = new Axis(usual, new Map(sizes), lastColumn);
  columnAxes.set(columns, axis);
  return axis;
}

/** The heights that rows need. Each is measured once: a long sheet comes in hundreds of pieces. */
interface Measured {
  /** How many of the file's arrivals are measured, and those of them that need more than the usual height. */
  arrivals: number;
  readonly tall: Map<number, number>;
  readonly edited: WeakMap<Row, number>;
}

/** By the columns in which they were measured. */
const measured = new WeakMap<Axis, Measured>();

function rowsOf(book: Book, sheet: Sheet, columns: Axis): Axis {
  const { rows, merges } = layoutOf(sheet);
  const { meta, arrivals, cells } = sheet.file;
  const usual = Math.round((meta.defaultRowHeight || 15) * PIXELS_PER_POINT);
  const sizes = new Map<number, number>();
  // Many programs give every row a height, most often the usual one.
  for (const [row, { size, hidden }] of rows) {
    const pixels = hidden ? 0 : size === undefined ? usual : Math.round(size * PIXELS_PER_POINT);
    if (pixels !== usual) sizes.set(row, pixels);
  }
  if (meta.defaultRowHeightFixed) return new Axis(usual, sizes, lastRow);

  const needs = measured.get(columns) ?? { arrivals: 0, tall: new Map(), edited: new WeakMap() };
  measured.set(columns, needs);
  const merged = new Map(merges.map(merge => [`${merge.startRow}:${merge.startColumn}`, merge]));
  const measure = (row: number, line: Row) => neededHeight(book, line, row, columns, merged);
  const grow = (row: number, needed: number) => {
    const { fixed, hidden } = rows.get(row) ?? {};
    if (!fixed && !hidden && needed > (sizes.get(row) ?? usual) + 1) sizes.set(row, needed);
  };
  // The height that a file has for a row was fitted by whoever wrote it.
  const isFitted = (row: number) => {
    const { size, hidden } = rows.get(row) ?? {};
    return hidden || size !== undefined;
  };
  if (!sheet.shifted) {
    for (const row of arrivals.slice(needs.arrivals)) {
      const needed = sheet.file.layout.rows.get(row)?.size ? 0 : measure(row, cells.get(row) ?? []);
      if (needed > usual + 1) needs.tall.set(row, needed);
      else needs.tall.delete(row);
    }
    needs.arrivals = arrivals.length;
    for (const [row, needed] of needs.tall)
      if (!sheet.cells.has(row) && !isFitted(row)) grow(row, needed);
  }
  for (const [row, own] of sheet.cells) {
    if (isFitted(row) && !own.some(cell => cell?.written ?? cell?.delta)) continue;
    const needed = needs.edited.get(own) ?? measure(row, rowOf(sheet, row));
    needs.edited.set(own, needed);
    grow(row, needed);
  }
  return new Axis(usual, sizes, lastRow);
}

/** What a row needs, in points, where that is more than the file has fitted it to. */
export function outgrownTo(book: Book, sheet: Sheet, row: number): number | undefined {
  const { size = Infinity } = layoutOf(sheet).rows.get(row) ?? {};
  const pixels = geometryOf(book, sheet).rows.size(row);
  return pixels > Math.round(size * PIXELS_PER_POINT) ? pixels / PIXELS_PER_POINT : undefined;
}

function neededHeight(
  book: Book,
  cells: Row,
  row: number,
  columns: Axis,
  merged: ReadonlyMap<string, CellRange>,
): number {
  let tallest = 0;
  cells.forEach((cell, column) => {
    const merge = merged.size > 0 ? merged.get(`${row}:${column}`) : undefined;
    if (!cell || cell.value === null || (merge && merge.endRow > row)) return;
    const own = styleOf(book, cell);
    const { fontSize = 11, wrapText, textRotation = 0 } = own;
    const line = fontSize * PIXELS_PER_POINT * LINE_HEIGHT;
    tallest = Math.max(tallest, line);
    if (!wrapText && !textRotation) return;
    const width =
      (merge ? columns.end(merge.endColumn) - columns.start(column) : columns.size(column)) -
      2 * PADDING -
      1;
    const { text, style } = asDrawn(formatValue(book, cell.value, own.numberFormat), own);
    const wraps = wrapText && typeof cell.value === "string" && width > 0;
    const angle = ((textRotation > 90 ? textRotation - 90 : textRotation) * Math.PI) / 180;
    const turned = () =>
      textRotation === 255 ? text.length * line : textWidth(text, style) * Math.sin(angle) + line;
    tallest = Math.max(
      tallest,
      textRotation ? turned() : line * (wraps ? lineCount(text, style, width) : 1),
    );
  });
  return Math.min(TALLEST_ROW, Math.ceil(tallest) + 1);
}

export function boxOf({ rows, columns }: Geometry, range: CellRange): Box {
  const [left, top] = [columns.start(range.startColumn), rows.start(range.startRow)];
  return {
    left,
    top,
    width: columns.end(range.endColumn) - left,
    height: rows.end(range.endRow) - top,
  };
}

export function boxOfAnchor({ rows, columns }: Geometry, anchor: DrawingAnchor): Box {
  const at = (axis: Axis, index: number, offset: number) =>
    axis.start(index) +
    Math.min(offset / EMU_PER_PX, anchor.explicitTo ? axis.size(index) : Number.POSITIVE_INFINITY);
  const [left, top] = [
    at(columns, anchor.fromColumn, anchor.fromColumnOffset),
    at(rows, anchor.fromRow, anchor.fromRowOffset),
  ];
  return {
    left,
    top,
    width: Math.max(0, at(columns, anchor.toColumn, anchor.toColumnOffset) - left),
    height: Math.max(0, at(rows, anchor.toRow, anchor.toRowOffset) - top),
  };
}

export function anchorOf(
  { rows, columns }: Geometry,
  { left, top, width, height }: Box,
): DrawingAnchor {
  const at = (axis: Axis, pixel: number) => {
    const index = axis.indexAt(pixel);
    return [index, Math.round((pixel - axis.start(index)) * EMU_PER_PX)] as const;
  };
  const [[fromColumn, fromColumnOffset], [toColumn, toColumnOffset]] = [
    at(columns, left),
    at(columns, left + width),
  ];
  const [[fromRow, fromRowOffset], [toRow, toRowOffset]] = [at(rows, top), at(rows, top + height)];
  return {
    fromRow,
    fromColumn,
    fromRowOffset,
    fromColumnOffset,
    toRow,
    toColumn,
    toRowOffset,
    toColumnOffset,
  };
}

export const boxesMeet = (a: Box, b: Box) =>
  a.left <= b.left + b.width &&
  b.left <= a.left + a.width &&
  a.top <= b.top + b.height &&
  b.top <= a.top + a.height;
