/** The sizes and places of a sheet's rows, columns and drawings, in pixels. */

import { EMU_PER_PX } from "../../../../main/common/units.ts";
import type { DrawingAnchor } from "../../../../main/workbook/records/index.ts";
import { lastColumn, lastRow } from "../../../../main/workbook/references/index.ts";
import { rowOf } from "../workbook/cells.ts";
import { type Book, type CellRange, layoutOf, type Row, type Sheet } from "../workbook/model.ts";
import { Axis } from "./axis.ts";
import { across, neededHeight, usualHeight } from "./needed-height.ts";
import { refittedRows } from "./refitted-rows.ts";
import { exactDigitWidth, PIXELS_PER_POINT } from "./text-measure.ts";

export interface Geometry {
  readonly rows: Axis;
  readonly columns: Axis;
  /** The heights that a save gives to rows, in pixels, since the file's no longer suit their words. */
  readonly refitted: ReadonlyMap<number, number>;
}

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** The whole pixels of a digit in the workbook's default font, in which columns are measured. */
export const digitWidth = (book: Book) => Math.max(1, Math.round(exactDigitWidth(book)));

const known = new WeakMap<Sheet, Geometry & { version: number }>();

export function geometryOf(book: Book, sheet: Sheet): Geometry {
  const { version } = sheet.file;
  let geometry = known.get(sheet);
  if (geometry?.version !== version) {
    const columns = columnsOf(book, sheet);
    const fileColumns = columnsOf(book, { ...sheet, own: {} }, true);
    const refitted = refittedRows(book, sheet, columnsOf(book, sheet, true), fileColumns);
    geometry = { version, columns, refitted, rows: rowsOf(book, sheet, columns, refitted) };
    known.set(sheet, geometry);
  }
  return geometry;
}

const columnAxes = new WeakMap<object, Axis>();
const axesWithHidden = new WeakMap<object, Axis>();

/** Where the columns lie. Hidden ones have no width, unless they are asked for `withHidden`. */
export function columnsOf(book: Book, sheet: Sheet, withHidden = false): Axis {
  const { columns } = layoutOf(sheet);
  const axes = withHidden ? axesWithHidden : columnAxes;
  const found = axes.get(columns);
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
        [
          index,
          hidden && !withHidden ? 0 : size === undefined ? usual : Math.round(size * digit),
        ] as const,
    );
  const axis = new Axis(usual, new Map(sizes), lastColumn);
  axes.set(columns, axis);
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

function rowsOf(
  book: Book,
  sheet: Sheet,
  columns: Axis,
  refitted: ReadonlyMap<number, number>,
): Axis {
  const { rows, merges } = layoutOf(sheet);
  const { meta, arrivals, cells } = sheet.file;
  const usual = usualHeight(sheet);
  const sizes = new Map<number, number>();
  // Many programs give every row a height, most often the usual one.
  for (const [row, { size, hidden }] of rows) {
    const pixels = hidden ? 0 : size === undefined ? usual : Math.round(size * PIXELS_PER_POINT);
    if (pixels !== usual) sizes.set(row, pixels);
  }
  if (meta.defaultRowHeightFixed) return new Axis(usual, sizes, lastRow);

  const needs = measured.get(columns) ?? { arrivals: 0, tall: new Map(), edited: new WeakMap() };
  measured.set(columns, needs);
  const here = across(columns, merges);
  const measure = (row: number, line: Row) => neededHeight(book, line, row, here);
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
    if (isFitted(row)) continue;
    const needed = needs.edited.get(own) ?? measure(row, rowOf(sheet, row));
    needs.edited.set(own, needed);
    grow(row, needed);
  }
  for (const [row, height] of refitted) if (!rows.get(row)?.hidden) sizes.set(row, height);
  return new Axis(usual, sizes, lastRow);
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
