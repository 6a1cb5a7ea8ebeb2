/**
 * Rows that a file has fitted to their words. Other programs measure these otherwise than we do, so such a height holds
 * until other words need another one.
 */

import { rowOf } from "../workbook/cells.ts";
import { type Book, type Cell, layoutOf, type Row, type Sheet } from "../workbook/model.ts";
import type { Axis } from "./axis.ts";
import {
  across,
  acrossElsewhere,
  lineHeightOf,
  neededHeight,
  usualHeight,
} from "./needed-height.ts";
import { PIXELS_PER_POINT } from "./text-measure.ts";

/** The heights of edited rows, by the columns in which they were measured. */
const measured = new WeakMap<Axis, WeakMap<Row, number>>();

/** A result in figures is a single line, and one mark may change those of a whole list. */
const hasNewWords = (cell?: Cell) => !!cell?.computed && typeof cell.value === "string";
const isEdited = (cell?: Cell) =>
  !!(cell?.written ?? cell?.delta ?? cell?.reset) || hasNewWords(cell);

/**
 * The rows that get another height than the file has for them, and that height in pixels. Hidden ones are among them:
 * they have it when they are shown again. `fileColumns` are as wide as in the file.
 */
export function refittedRows(
  book: Book,
  sheet: Sheet,
  columns: Axis,
  fileColumns: Axis,
): Map<number, number> {
  const refitted = new Map<number, number>();
  if (sheet.file.meta.defaultRowHeightFixed) return refitted;
  const { rows, merges } = layoutOf(sheet);
  const usual = usualHeight(sheet);
  const fitting = (needed: number) => (needed > usual + 1 ? needed : usual);
  const halfLine = lineHeightOf(book.file.styles[0]) / 2;
  const here = across(columns, merges);
  // We compare words by our own measure. A height that we give has to hold them in other programs too.
  const elsewhere = acrossElsewhere(here, book, sheet);
  // Once rows or columns have moved, only the file knows where the words stood that are gone.
  const there = sheet.shifted ? across(fileColumns, sheet.file.layout.merges) : here;

  function neededBefore(cells: Row, row: number, fileRow: number): number {
    const stored = sheet.file.cells.get(fileRow) ?? [];
    const [old, own] = [new Set(stored), new Set(cells)];
    return Math.max(
      neededHeight(book, cells, row, here, cell => old.has(cell)),
      neededHeight(book, stored, fileRow, there, cell => !own.has(cell)),
    );
  }

  function heightFor(cells: Row, row: number, fileRow: number, height: number): number {
    const edited = neededHeight(book, cells, row, here, isEdited);
    const others = neededHeight(book, cells, row, here, cell => !isEdited(cell));
    const needed = Math.max(edited, others);
    if (fitting(needed) < height) {
      if (needed > neededBefore(cells, row, fileRow) - halfLine) return height;
      return Math.min(height, fitting(neededHeight(book, cells, row, elsewhere, () => true)));
    }
    // A mark moves no row, and other programs give a line up to two pixels less.
    if (edited <= Math.max(height + 2, usual + 1)) return height;
    if (needed > neededBefore(cells, row, fileRow))
      return neededHeight(book, cells, row, elsewhere, isEdited);
    // Nor does a colour. A corrected remark is seen whole here, and gets no more than that.
    return cells.some(cell => cell?.written) ? edited : height;
  }

  const known = measured.get(columns) ?? new WeakMap<Row, number>();
  measured.set(columns, known);
  const hasLostColumns = sheet.operations.some(({ kind }) => kind === "remove-cols");
  for (const [row, own] of sheet.cells) {
    const { size, fixed, fileRow = row } = rows.get(row) ?? {};
    if (size === undefined || fixed) continue;
    const height = Math.round(size * PIXELS_PER_POINT);
    if (!own.some(isEdited) && !(hasLostColumns && height > usual)) continue;
    const cells = rowOf(sheet, row);
    const next = known.get(cells) ?? heightFor(cells, row, fileRow, height);
    known.set(cells, next);
    if (next !== height) refitted.set(row, next);
  }
  return refitted;
}
