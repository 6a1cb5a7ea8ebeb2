/*
 * Sets the sizes of rows and columns, either to given pixels or to what the text needs. Pixels are
 * turned into the file's units on the way: points for rows, widths of a digit for columns. Both a
 * resize by hand and the growing of columns for new numbers end in `changeLines`, and each returns
 * a new sheet or book for the session to take over.
 */
import { spanOf } from "../../../../main/workbook/references/shift.ts";
import type { Session } from "../session.ts";
import { textAt } from "../workbook/cell-texts.ts";
import { cellAt, mergeAt, rowsInUse, usedPart } from "../workbook/cells.ts";
import { isGeneral } from "../workbook/input.ts";
import { changeLines } from "../workbook/lines.ts";
import { lookAt } from "../workbook/look.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  withSheet,
} from "../workbook/model.ts";
import { isWholeColumns, isWholeRows, numbers } from "../workbook/ranges.ts";
import { obstacleToSaving } from "../workbook/store.ts";
import { styleOf } from "../workbook/styles.ts";
import { columnsOf, digitWidth } from "./geometry.ts";
import { PADDING, PIXELS_PER_POINT, textWidth } from "./text-measure.ts";

/**
 * Fitting looks at no more than this many rows in use, counted from the first.
 */
const MOST_MEASURED = 2000;
const MOST_LOOKED_AT = 60;
/** What a fitted column has beside its widest text. */
const MARGIN = 4 * PADDING + 2;
/**
 * In points and in digit widths, not in pixels.
 */
const [TALLEST, WIDEST] = [409, 255];

/** Gives a row or column a size in pixels, or without one what its text needs. So too those selected with it. */
export function resizeLines(
  session: Session,
  line: "row" | "column",
  index: number,
  pixels?: number,
): Promise<void> {
  return session.changeSheet((sheet, range, book) => {
    const selected = spanOf(range, line);
    // With all cells selected, a row is still resized alone but a column together with all the
    // others.
    const isAlone =
      line === "row" ? !isWholeRows(range) || isWholeColumns(range) : !isWholeColumns(range);
    // With columns B to D selected, resizing C changes all three, while resizing F changes F
    // alone.
    const span =
      isAlone || index < selected.start || index > selected.end
        ? { start: index, end: index }
        : selected;
    if (line === "row")
      return changeLines(sheet, {
        kind: "set-row-size",
        ...span,
        size: pixels ? Math.min(TALLEST, pixels / PIXELS_PER_POINT) : null,
      });
    return pixels ? withWidth(book, sheet, span, pixels) : fitColumns(book, sheet, span);
  });
}

export function fitColumns(
  book: Book,
  sheet: Sheet,
  { start, end }: { start: number; end: number },
): Sheet {
  const rows = [...rowsInUse(sheet)].slice(0, MOST_MEASURED);
  return numbers(start, Math.min(end, sheet.extent.columns - 1)).reduce((fitted, column) => {
    // Merged cells are left out, since their text has more than this column to stand in. Each line
    // of a text counts by itself.
    const widths = rows
      .map(row => ({ row, column }))
      .filter(place => cellAt(sheet, place) && !mergeAt(sheet, place))
      .map(place => lookAt(book, sheet, place))
      .flatMap(({ text, style }) => text.split("\n").map(line => textWidth(line, style)));
    const widest = Math.max(0, ...widths);
    // A column without measurable text keeps the width it has.
    return widest
      ? withWidth(book, fitted, { start: column, end: column }, widest + MARGIN)
      : fitted;
  }, sheet);
}

/**
 * A workbook with an edited sheet, in which columns have grown for the dates and formatted numbers that are new in a
 * range. These would show as "#".
 */
export function withRoomForNumbers(book: Book, sheet: Sheet, range: CellRange): Book {
  const before = book.sheets.find(({ id }) => id === sheet.id);
  // In a protected sheet the columns keep their widths.
  if (!before || layoutOf(sheet).protection.protected) return withSheet(book, sheet);
  const isNew = (place: CellPosition) => textAt(book, before, place) !== textAt(book, sheet, place);
  const { startRow, endRow, startColumn, endColumn } = usedPart(sheet, range);
  const rows = numbers(startRow, Math.min(endRow, startRow + MOST_LOOKED_AT));
  const widened = numbers(startColumn, Math.min(endColumn, startColumn + MOST_LOOKED_AT)).reduce(
    (grown, column) => {
      const places = rows.map(row => ({ row, column })).filter(isNew);
      // Without new places this is -Infinity, and the column is left alone.
      const needed = Math.max(...places.map(place => widthOfNumber(book, sheet, place)));
      const width = columnsOf(book, sheet).size(column);
      // A hidden column has no width and must not come into sight by this. A lack of up to 2
      // pixels is let pass.
      return width > 0 && needed + 2 * PADDING > width + 2
        ? withWidth(book, grown, { start: column, end: column }, needed + MARGIN)
        : grown;
    },
    sheet,
  );
  const roomy = withSheet(book, widened);
  // If the wider columns would keep the book from being saved, the edit is kept without them.
  return widened === sheet || !obstacleToSaving(roomy) ? roomy : withSheet(book, sheet);
}

function widthOfNumber(book: Book, sheet: Sheet, place: CellPosition): number {
  const cell = cellAt(sheet, place);
  if (typeof cell?.value !== "number") return 0;
  const style = styleOf(book, cell);
  // Such numbers fit themselves to the column, so they ask for no room.
  const adapts = isGeneral(style) || style.shrinkToFit;
  return adapts || mergeAt(sheet, place) ? 0 : textWidth(textAt(book, sheet, place), style);
}

function withWidth(
  book: Book,
  sheet: Sheet,
  span: { start: number; end: number },
  pixels: number,
): Sheet {
  // Rounded to hundredths: 100 pixels at 7 to a digit make 14.29.
  const size = Math.min(WIDEST, Math.round((100 * pixels) / digitWidth(book)) / 100);
  return changeLines(sheet, { kind: "set-col-size", ...span, size });
}
