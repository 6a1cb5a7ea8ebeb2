/**
 * Rows that a file has fitted to their words. Other programs measure these otherwise than we do, so such a height holds
 * as long as the words need the same room as in the file, by our own measure.
 */

import { rowOf } from "../workbook/cells.ts";
import { type Book, type Cell, layoutOf, type Row, type Sheet } from "../workbook/model.ts";
import type { Axis } from "./axis.ts";
import {
  type Across,
  across,
  acrossElsewhere,
  neededHeight,
  usualHeight,
} from "./needed-height.ts";
import { PIXELS_PER_POINT } from "./text-measure.ts";

/** The heights of rows, by the columns in which they were measured. */
const measured = new WeakMap<Axis, WeakMap<Row, number>>();

const isTyped = (cell: Cell) => !!cell.written;

/**
 * The rows that get another height than the file has for them, and that height in pixels. Hidden ones are among them:
 * they have it when they are shown again. So both `columns` and `fileColumns`, those of the file, have hidden ones too.
 */
export function refittedRows(
  book: Book,
  sheet: Sheet,
  columns: Axis,
  fileColumns: Axis,
): Map<number, number> {
  const refitted = new Map<number, number>();
  const { file, shifted } = sheet;
  if (file.meta.defaultRowHeightFixed) return refitted;
  const { rows, merges } = layoutOf(sheet);
  const usual = usualHeight(sheet);
  const here = across(columns, merges);
  // What has been merged since then moves no row.
  const there = across(fileColumns, shifted ? file.layout.merges : merges);
  // A height that we give has to hold the words in other programs too.
  const elsewhere = acrossElsewhere(here, book, sheet);
  const onOneLine = { ...here, room: 0 };

  function fitting(cells: Row, row: number, where: Across): number {
    const needed = neededHeight(book, cells, row, where, () => true);
    return needed > usual + 1 ? needed : usual;
  }

  function heightFor(cells: Row, row: number, fileRow: number, height: number): number {
    const needed = fitting(cells, row, here);
    const before = fitting(file.cells.get(fileRow) ?? [], fileRow, there);
    if (needed > before) return Math.max(height, fitting(cells, row, elsewhere));
    const held = needed < before ? Math.min(height, fitting(cells, row, elsewhere)) : height;
    // A remark that was cut is seen whole once it is corrected. A mark moves no row, however low.
    const typed = neededHeight(book, cells, row, here, isTyped);
    return typed > neededHeight(book, cells, row, onOneLine, isTyped)
      ? Math.max(held, typed)
      : held;
  }

  const known = measured.get(columns) ?? new WeakMap<Row, number>();
  measured.set(columns, known);
  for (const [row, { size, fixed, fileRow = row }] of rows) {
    const mayDiffer = columns !== fileColumns || sheet.cells.has(row);
    if (size === undefined || fixed || !mayDiffer) continue;
    const height = Math.round(size * PIXELS_PER_POINT);
    const cells = rowOf(sheet, row);
    const next = known.get(cells) ?? heightFor(cells, row, fileRow, height);
    known.set(cells, next);
    if (next !== height) refitted.set(row, next);
  }
  return refitted;
}
