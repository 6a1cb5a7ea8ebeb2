/** What the agent reads of a range: its cells, and what lies over them or hides them. */
import { PICTURE } from "../../../main/common/told/marks.ts";
import { toldVisual } from "../../../main/workbook/cells/told.ts";
import {
  cellRef,
  columnLetters,
  compactRangeRef,
  rangesOverlap,
} from "../../../main/workbook/references/index.ts";
import type { Axis } from "../../../main/workbook/references/reference.ts";
import { spanOf } from "../../../main/workbook/references/shift.ts";
import type { Area } from "./workbook/areas.ts";
import { toldAt } from "./workbook/cell-texts.ts";
import { cellAt, coversIn, isFilled, usedPart } from "./workbook/cells.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
} from "./workbook/model.ts";
import { absoluteRef, contains, numbers, placesIn } from "./workbook/ranges.ts";
import { shownLines } from "./workbook/structure.ts";

/** The cells of a loaded area, which may be only the beginning of what was asked for. */
export function describeRange(book: Book, { sheet, range }: Area, asked: CellRange) {
  const { merges, notes, visuals, cellImages } = layoutOf(sheet);
  const coverOf = coversIn(sheet, range);
  // Cells beneath a merged cell are left out even if they are filled, as the page does not show
  // them.
  const cells = placesIn(range)
    .filter(place => isFilled(sheet, place) && !coverOf(place))
    .map(place => [cellRef(place.row, place.column), describeCell(book, sheet, place)]);
  const merged = merges.filter(merge => rangesOverlap(merge, range));
  // Takes the lines that are shown away from all lines of the span. With only index 1 hidden the
  // answer is "2" for rows and "B" for columns; with nothing hidden it is undefined.
  const hidden = (axis: Axis) => {
    const span = spanOf(range, axis);
    const shown = new Set(shownLines(sheet, axis, span));
    const lines = numbers(span.start, span.end).filter(index => !shown.has(index));
    const name = (index: number) => (axis === "row" ? index + 1 : columnLetters(index));
    return lines.length ? lines.map(name).join(", ") : undefined;
  };
  // An object counts as lying in the range if the cell of its upper left anchor does, however far
  // it reaches beyond.
  const objects = visuals
    .filter(({ removed }) => !removed)
    .map(visual => ({
      row: visual.anchor.fromRow,
      column: visual.anchor.fromColumn,
      text: toldVisual(visual),
    }));
  const pictures = cellImages.map(place => ({ ...place, text: PICTURE }));
  // `encodeURI` leaves round brackets alone, and a closing one would end a Markdown link too
  // early, so they are encoded by hand. `readOnFromRow` counts from 1 while `endRow` counts from
  // 0: after `endRow` 9, which is row 10, reading goes on at row 11, hence the 2.
  return {
    link: `sheetnav://${encodeURI(absoluteRef(sheet.name, range)).replaceAll("(", "%28").replaceAll(")", "%29")}`,
    cells: Object.fromEntries(cells),
    notes: textsWithin(range, notes),
    objects: textsWithin(range, [...pictures, ...objects]),
    hiddenRows: hidden("row"),
    hiddenColumns: hidden("column"),
    merged: merged.length ? merged.map(compactRangeRef) : undefined,
    readOnFromRow: range.endRow < usedPart(sheet, asked).endRow ? range.endRow + 2 : undefined,
  };
}

/**
 * Gives the bare value where the page shows nothing more than that, and an object with the shown
 * text and the formula otherwise.
 */
function describeCell(book: Book, sheet: Sheet, place: CellPosition) {
  const { value = null, formula, uncomputed } = cellAt(sheet, place) ?? {};
  const shown = toldAt(book, sheet, place);
  // The comma is turned into a point for the comparison: 8.5 shown as "8,5" is plain, while 0.5
  // shown as "50%" is not.
  const isPlain =
    typeof value === "boolean" ||
    (typeof value === "number" ? shown.replace(",", ".") : shown) === String(value);
  if (isPlain && !formula) return value;
  return { value, shown, formula: formula && `=${formula}`, outdated: uncomputed && true };
}

/** By their cells; nothing where there are none. */
function textsWithin(range: CellRange, all: readonly (CellPosition & { readonly text: string })[]) {
  // `contains` looks at the anchor cell alone, so notes, pictures and objects can share this
  // filter.
  const found = all.filter(one => contains(range, one));
  return found.length
    ? Object.fromEntries(found.map(({ row, column, text }) => [cellRef(row, column), text]))
    : undefined;
}
