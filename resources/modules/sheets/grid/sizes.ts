import { spanOf } from "../../../../main/workbook/references/shift.ts";
import type { Session } from "../session.ts";
import { cellAt, mergeAt, rowsInUse } from "../workbook/cells.ts";
import { changeLines } from "../workbook/lines.ts";
import { lookAt } from "../workbook/look.ts";
import type { Book, Sheet } from "../workbook/model.ts";
import { isWholeColumns, isWholeRows, numbers } from "../workbook/ranges.ts";
import { digitWidth } from "./geometry.ts";
import { PADDING, PIXELS_PER_POINT, textWidth } from "./text-measure.ts";

const MOST_MEASURED = 2000;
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
    const isAlone =
      line === "row" ? !isWholeRows(range) || isWholeColumns(range) : !isWholeColumns(range);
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
    const widths = rows
      .map(row => ({ row, column }))
      .filter(place => cellAt(sheet, place) && !mergeAt(sheet, place))
      .map(place => lookAt(book, sheet, place))
      .flatMap(({ text, style }) => text.split("\n").map(line => textWidth(line, style)));
    const widest = Math.max(0, ...widths);
    return widest
      ? withWidth(book, fitted, { start: column, end: column }, widest + 4 * PADDING + 2)
      : fitted;
  }, sheet);
}

function withWidth(
  book: Book,
  sheet: Sheet,
  span: { start: number; end: number },
  pixels: number,
): Sheet {
  const size = Math.min(WIDEST, Math.round((100 * pixels) / digitWidth(book)) / 100);
  return changeLines(sheet, { kind: "set-col-size", ...span, size });
}
