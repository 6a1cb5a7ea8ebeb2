/** How high a row has to be for what its cells say, in pixels. */

import { formatValue } from "../workbook/input.ts";
import { asDrawn } from "../workbook/look.ts";
import type { Book, Cell, CellRange, Row, Sheet, Style } from "../workbook/model.ts";
import { styleOf } from "../workbook/styles.ts";
import type { Axis } from "./axis.ts";
import {
  exactDigitWidth,
  LINE_HEIGHT,
  lineCount,
  PADDING,
  PIXELS_PER_POINT,
  textWidth,
} from "./text-measure.ts";

const TALLEST_ROW = 545;

/** The columns in which cells stand, and the merged areas by their first cells. */
export interface Across {
  readonly columns: Axis;
  readonly merged: ReadonlyMap<string, CellRange>;
  /** How much higher than ours each of several lines is, and how much of a column's width they get. */
  readonly spacing?: number;
  readonly room?: number;
}

export const across = (columns: Axis, merges: readonly CellRange[]): Across => ({
  columns,
  merged: new Map(merges.map(merge => [`${merge.startRow}:${merge.startColumn}`, merge])),
});

/** What a row has for which the file knows no height, and which needs no other. */
export const usualHeight = ({ file }: Sheet) =>
  Math.round((file.meta.defaultRowHeight || 15) * PIXELS_PER_POINT);

const lineHeightOf = ({ fontSize = 11 }: Partial<Style> = {}) =>
  fontSize * PIXELS_PER_POINT * LINE_HEIGHT;

/**
 * The same columns as other programs fill them. Some leave up to 15% more between lines, as the usual height tells
 * unless it was set by hand. Others break lines earlier: they do not round a digit's width, and draw letters up to 5% wider.
 */
export function acrossElsewhere(here: Across, book: Book, sheet: Sheet): Across {
  const spacing = usualHeight(sheet) / lineHeightOf(book.file.styles[0]);
  const digit = exactDigitWidth(book);
  return {
    ...here,
    spacing: Math.min(1.15, Math.max(1, spacing)),
    room: Math.min(1, (0.95 * digit) / Math.round(digit)),
  };
}

/** What those cells of a row need that count. An empty one needs a line of its own letters, where it does. */
export function neededHeight(
  book: Book,
  cells: Row,
  row: number,
  { columns, merged, spacing = 1, room = 1 }: Across,
  counts = (cell: Cell) => cell.value !== null,
): number {
  let tallest = 0;
  cells.forEach((cell, column) => {
    const merge = merged.size > 0 ? merged.get(`${row}:${column}`) : undefined;
    if (!cell || !counts(cell) || (merge && merge.endRow > row)) return;
    const own = styleOf(book, cell);
    const { wrapText, textRotation = 0 } = own;
    const line = lineHeightOf(own);
    tallest = Math.max(tallest, line);
    if (cell.value === null || (!wrapText && !textRotation)) return;
    const width =
      room * (merge ? columns.end(merge.endColumn) - columns.start(column) : columns.size(column)) -
      2 * PADDING -
      1;
    const { text, style } = asDrawn(formatValue(book, cell.value, own.numberFormat), own);
    const wraps = wrapText && typeof cell.value === "string" && width > 0;
    const angle = ((textRotation > 90 ? textRotation - 90 : textRotation) * Math.PI) / 180;
    const turned = () =>
      textRotation === 255 ? text.length * line : textWidth(text, style) * Math.sin(angle) + line;
    const lines = wraps ? lineCount(text, style, width) : 1;
    const straight = lines > 1 ? lines * line * spacing : line;
    tallest = Math.max(tallest, textRotation ? turned() : straight);
  });
  return Math.min(TALLEST_ROW, Math.ceil(tallest) + 1);
}
