/*
 * Builds the everyday editing commands: undo and redo, the clipboard, selecting, filling, clearing
 * and starting a sum or an average. What is on offer follows the session as it stands when
 * editCommands is called, so the set has to be built again after a change. Filling and clearing
 * alter cells through session.changeCells, while a function is merely drafted and changes nothing
 * until the user confirms it.
 */
import {
  compactRangeRef,
  lastColumn,
  lastRow,
} from "../../../../main/workbook/references/index.ts";
import { type Command, clipboardNow, textsOf, usualCommands } from "../../common/index.ts";
import { removeVisual } from "../drawings/edits.ts";
import { pasteFrom } from "../grid/clipboard.ts";
import { geometryOf } from "../grid/geometry.ts";
import type { Session } from "../session.ts";
import { withoutIdleLinks } from "../workbook/cell-links.ts";
import { boundedPart, clearContents, valueAt } from "../workbook/cells.ts";
import type { CellPosition } from "../workbook/model.ts";
import { heightOf, rangeBetween, sizeOf, widthOf } from "../workbook/ranges.ts";
import { fillFrom, requireWritable } from "../workbook/writing.ts";

const texts = textsOf({
  cut: ["Cắt", "Cut"],
  copy: ["Sao chép", "Copy"],
  paste: ["Dán", "Paste"],
  pasteValues: ["Chỉ dán giá trị", "Paste values only"],
  selectAll: ["Chọn tất cả", "Select all"],
  fillDown: ["Điền xuống", "Fill down"],
  fillRight: ["Điền sang phải", "Fill right"],
  clear: ["Xoá nội dung", "Clear contents"],
  removeDrawing: ["Xoá hình", "Delete drawing"],
  SUM: ["Tính tổng", "Sum"],
  AVERAGE: ["Tính trung bình", "Average"],
});

export function editCommands(session: Session) {
  const { store, visualId } = session;
  // Returns a function, so the clipboard is read when the command runs and not when the menu is
  // built.
  const paste = (what: "all" | "values") => async () =>
    pasteFrom(await clipboardNow(), session, what);
  const history: Command[] = [
    {
      ...usualCommands.undo,
      when: store.canUndo,
      run: () => session.travel("undo"),
    },
    {
      ...usualCommands.redo,
      when: store.canRedo,
      run: () => session.travel("redo"),
    },
  ];
  // Cut and copy go through execCommand, which raises the document's own clipboard events, whereas
  // paste reads the clipboard itself. Pasting values is off while a drawing is selected.
  const clipboard: Command[] = [
    { label: texts.cut, keys: "Ctrl+X", run: () => document.execCommand("cut") },
    { label: texts.copy, keys: "Ctrl+C", run: () => document.execCommand("copy") },
    { label: texts.paste, keys: "Ctrl+V", run: paste("all") },
    {
      label: texts.pasteValues,
      keys: "Ctrl+Shift+V",
      when: !visualId,
      run: paste("values"),
    },
  ];
  const everything = () =>
    session.select({ row: 0, column: 0 }, { row: lastRow, column: lastColumn }, { reveal: false });
  const selectAll: Command = { label: texts.selectAll, keys: "Ctrl+A", run: everything };
  const filling: Command[] = [
    { label: texts.fillDown, keys: "Ctrl+D", run: () => fill(session, "down") },
    { label: texts.fillRight, run: () => fill(session, "right") },
  ];
  // A selected drawing takes over the Delete key, so pressing it removes the drawing and leaves
  // the cells beneath alone. Backspace is bound in that case only.
  const clear: Command = visualId
    ? {
        label: texts.removeDrawing,
        keys: ["Delete", "Backspace"],
        run: () => removeVisual(session),
      }
    : { label: texts.clear, keys: "Delete", run: () => clearSelection(session) };
  const functions = (["SUM", "AVERAGE"] as const).map(
    (name): Command => ({
      label: texts[name],
      icon: "sum",
      run: () => insertFunction(session, name),
    }),
  );
  return { history, clipboard, selectAll, filling, clear, functions };
}

function clearSelection(session: Session): Promise<void> {
  return session.changeCells((sheet, range, book) => {
    // Tested first, so a refusal comes before anything is cleared. The links are dealt with last,
    // because withoutIdleLinks has to see the cells already emptied.
    requireWritable(book, sheet, range);
    return withoutIdleLinks(clearContents(sheet, range), range);
  });
}

/** From the selection's first row or column; where that is all of it, from the one before. */
function fill(session: Session, direction: "down" | "right"): Promise<void> | undefined {
  const { book, sheet, selection } = session;
  const range = boundedPart(sheet, selection.range);
  const { rows, columns } = geometryOf(book, sheet);
  if (direction === "down" && heightOf(range) === 1) {
    // With just B5 selected, the range grows to B4:B5 and B4 becomes the source. Where there is no
    // row before it, the start stays equal to the end and nothing is filled.
    range.startRow = rows.next(range.endRow, -1);
    if (range.startRow === range.endRow) return undefined;
  }
  if (direction === "right" && widthOf(range) === 1) {
    range.startColumn = columns.next(range.endColumn, -1);
    if (range.startColumn === range.endColumn) return undefined;
  }
  // The source is the first row or column of the range and remains part of it: filling B2:B5 down
  // copies from B2.
  const source =
    direction === "down"
      ? { ...range, endRow: range.startRow }
      : { ...range, endColumn: range.startColumn };
  return session.changeCells((sheet, _, book) => fillFrom(book, sheet, source, range), range);
}

/** Begins a formula over the numbers above the active cell, or else beside it, for the user to confirm. */
function insertFunction(session: Session, name: string): void {
  const { sheet, selection } = session;
  const isNumber = (place: CellPosition) => typeof valueAt(sheet, place) === "number";
  // Walks back from the cell before the active one for as long as there are numbers. From B5, with
  // numbers in B2:B4 and text in B1, it goes from B4 to B2. If the nearest cell is no number,
  // there is no run, whatever lies beyond it.
  const run = (down: number, right: number) => {
    const before = ({ row, column }: CellPosition) => ({ row: row - down, column: column - right });
    const to = before(selection.active);
    let from = to;
    while (isNumber(before(from))) from = before(from);
    return isNumber(to) ? { from, to } : undefined;
  };
  const [above, beside] = [run(1, 0), run(0, 1)];
  // Two or more numbers above win. A lone number above gives way to a run beside it, since it may
  // just be the end of another row's figures, and is used when there is nothing beside.
  const found = above && sizeOf(rangeBetween(above.from, above.to)) > 1 ? above : (beside ?? above);
  const start = `=${name}(`;

  const text = start + (found ? compactRangeRef(rangeBetween(found.from, found.to)) : "");
  // For B2:B4 the draft is =SUM(B2:B4), and pointed marks characters 5 to 10, the reference
  // without its brackets. With no numbers found, the draft stops at the open bracket for the user
  // to go on.
  session.setDraft({
    text: found ? `${text})` : text,
    isFresh: false,
    pointed: found && { ...found, start: start.length, end: text.length },
  });
}
