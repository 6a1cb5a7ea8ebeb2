/** The keys that move about the grid, and those that end the typing of a cell. */
import type { KeyboardEvent } from "react";
import { lastColumn, lastRow } from "../../../../main/workbook/references/index.ts";
import { selectedVisual } from "../drawings/edits.ts";
import type { Session } from "../session.ts";
import { isFilled, mergeAt, occupiedRange } from "../workbook/cells.ts";
import { type CellPosition, layoutOf } from "../workbook/model.ts";
import { endOf, rangeAt, rangeBetween, samePlace } from "../workbook/ranges.ts";
import { forgetMark, markedRange } from "./clipboard.ts";
import { geometryOf } from "./geometry.ts";
import {
  commitDraft,
  editActiveCell,
  gapForReference,
  leaveDraft,
  pointAt,
  retype,
} from "./typing.ts";

type Press = KeyboardEvent<HTMLTextAreaElement>;
type Step = readonly [down: number, right: number];

/**
 * Steps are counted in cells, as [down, right].
 */
const arrows: Readonly<Record<string, Step>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/**
 * In a right-to-left sheet the columns run the other way, so ArrowLeft gives [0, 1]. Keys that are
 * no arrows give undefined.
 */
function arrowOf({ sheet }: Session, key: string): Step | undefined {
  const step = arrows[key];
  return step && sheet.file.meta.rightToLeft ? [step[0], -step[1]] : step;
}

/** Where a run of Tab began: Enter goes on below it, as one fills in a list. */
let tabbedFrom: { column: number; now: CellPosition } | undefined;

/**
 * A draft decides who gets the key: whileTyping if there is one, else whileMoving. Both return
 * whether they used it, and only then is the browser's default stopped; any other key still
 * reaches the field as text.
 */
export function pressKey(session: Session, press: Press): void {
  // Keys that belong to an input method, which browsers also report as code 229, must not move or
  // commit anything while a word is being composed.
  if (press.nativeEvent.isComposing || press.keyCode === 229) return;
  const ctrl = press.ctrlKey || press.metaKey;
  // These arrive as events of the clipboard, which alone may read it without asking.
  if (ctrl && !press.shiftKey && /^Key[CXV]$/.test(press.code)) press.stopPropagation();
  else if (session.draft ? whileTyping(session, press, ctrl) : whileMoving(session, press, ctrl))
    press.preventDefault();
}

/**
 * The order of the cases matters: Enter with Alt or Ctrl has to be caught before the plain Enter
 * that commits and moves on.
 */
function whileTyping(session: Session, press: Press, ctrl: boolean): boolean {
  const { key, shiftKey, altKey, currentTarget: field } = press;
  const { draft, selection } = session;
  // Only a fresh draft gives its arrows to the grid. In any other they stay with the field and
  // move its caret.
  const arrow = draft?.isFresh ? arrowOf(session, key) : undefined;
  if (key === "Escape") leaveDraft(session);
  else if (key === "F2") retype(session, field.value, !draft?.isFresh);
  else if (key === "Enter" && altKey) document.execCommand("insertText", false, "\n");
  else if (key === "Enter" && ctrl) commitDraft(session, "selection");
  else if (arrow && gapForReference(session)) {
    // Where the formula has a gap for a reference, arrows point at cells instead of ending the
    // draft, going on from the cell last pointed at. Shift keeps the first pointed cell as the
    // other end.
    const to = stepFrom(session, draft?.pointed?.to ?? selection.active, arrow);
    pointAt(session, (shiftKey && draft?.pointed?.from) || to, to);
  } else if (arrow || key === "Enter" || key === "Tab") {
    // The text is committed before the selection moves, since the move changes the active cell.
    // Ctrl is passed as false, so an arrow then goes one step and not to the edge of a run.
    commitDraft(session);
    whileMoving(session, press, false);
  } else return false;
  return true;
}

function whileMoving(session: Session, press: Press, ctrl: boolean): boolean {
  const { key, shiftKey, altKey } = press;
  const { active, reach } = session.selection;
  if (altKey) return false;
  // With Shift the active cell stays and the far end moves: from B2 reaching to B4, Shift and
  // ArrowDown reach to B5.
  const target = targetOf(session, shiftKey ? reach : active, key, ctrl);
  if (target) session.select(shiftKey ? active : target, target);
  else if (!ctrl && (key === "Enter" || key === "Tab")) advance(session, key, shiftKey ? -1 : 1);
  else if (session.visualId && /^(F2|Backspace)$/.test(key)) return false;
  else if (key === "F2" && !shiftKey) editActiveCell(session);
  else if (key === "Backspace" && ctrl) session.reveal(rangeBetween(active));
  else if (key === "Backspace") session.setDraft({ text: "", isFresh: true });
  else if (key === " " && (ctrl || shiftKey)) selectWhole(session, ctrl, shiftKey);
  else if (key === "Escape" && (markedRange(session) || selectedVisual(session))) {
    // Escape drops both the clipboard's mark and the selected drawing; with neither there, it is
    // left unused.
    forgetMark();
    session.selectVisual(undefined);
  } else return false;
  return true;
}

/** The columns of the selection from end to end, its rows, or all cells. */
function selectWhole(session: Session, columns: boolean, rows: boolean): void {
  const { active, reach } = session.selection;
  // Copies, because the next lines overwrite rows and columns that would otherwise be the
  // selection's own.
  const [first, last] = [{ ...active }, { ...reach }];
  if (columns) [first.row, last.row] = [0, lastRow];
  if (rows) [first.column, last.column] = [0, lastColumn];
  session.select(first, last, { reveal: false });
}

/**
 * Gives undefined for a key that goes nowhere, and whileMoving then tries its other meanings.
 */
function targetOf(
  session: Session,
  from: CellPosition,
  key: string,
  ctrl: boolean,
): CellPosition | undefined {
  const { book, sheet, sight } = session;
  const { frozenRows = 0, frozenColumns = 0 } = layoutOf(sheet).setup;
  const arrow = arrowOf(session, key);
  if (arrow) return ctrl ? edgeFrom(session, from, arrow) : stepFrom(session, from, arrow);
  if (key === "Home")
    return ctrl ? { row: frozenRows, column: frozenColumns } : { ...from, column: 0 };
  if (key === "End") {
    const all = rangeAt({ row: 0, column: 0 }, sheet.extent.rows, sheet.extent.columns);
    // The last filled cell can be told only when every cell is loaded; otherwise, and in a vast
    // file, End goes by the sheet's extent.
    const isRead = !sheet.file.isVast && sheet.file.has(all);
    const end = endOf(isRead ? occupiedRange(sheet, cell => cell.value !== null) : all);
    return ctrl ? end : { ...from, column: end.column };
  }
  if (ctrl || (key !== "PageDown" && key !== "PageUp")) return undefined;
  const { rows } = geometryOf(book, sheet);
  // From the bottom of the first row in sight to the top of the last. With rows of 20 pixels and
  // rows 0 to 20 in sight, that is 400 - 20 = 380, or 19 rows.
  const page = rows.start(sight.endRow) - rows.end(sight.startRow);
  return { ...from, row: rows.indexAt(rows.start(from.row) + (key === "PageUp" ? -page : page)) };
}

function advance(session: Session, key: "Enter" | "Tab", step: number): void {
  const { active } = session.selection;
  // Compared by identity, so the run of Tab counts only while the selection is still the one that
  // Tab left. Tab from B2 to D2, then Enter, goes to B3.
  const column = tabbedFrom?.now === active ? tabbedFrom.column : active.column;
  session.select(
    key === "Tab"
      ? stepFrom(session, active, [0, step])
      : stepFrom(session, { ...active, column }, [step, 0]),
  );
  // Read after select, as it must be the very object that the selection now holds.
  tabbedFrom = key === "Tab" ? { column, now: session.selection.active } : undefined;
}

/** The next cell in sight, beyond the merged area that it may stand in. */
function stepFrom({ book, sheet }: Session, from: CellPosition, [down, right]: Step): CellPosition {
  // Leaves a merged area from the side it moves towards: in B2:D2, right starts from D and left
  // from B. The other coordinate is kept.
  const { rows, columns } = geometryOf(book, sheet);
  const area = mergeAt(sheet, from) ?? rangeBetween(from);
  return {
    row: down ? rows.next(down > 0 ? area.endRow : area.startRow, down) : from.row,
    column: right
      ? columns.next(right > 0 ? area.endColumn : area.startColumn, right)
      : from.column,
  };
}

/** The last cell of a filled run, or else the first of the next. */
function edgeFrom({ book, sheet }: Session, from: CellPosition, [down, right]: Step): CellPosition {
  const { rows, columns } = geometryOf(book, sheet);
  const step = ({ row, column }: CellPosition) => ({
    row: rows.next(row, down),
    column: columns.next(column, right),
  });
  // Decides which edge is sought. With A1:A3 and A7 filled, going down from A1 stops at A3, while
  // from A3, whose neighbour is empty, it goes on to A7.
  const inRun = isFilled(sheet, from) && isFilled(sheet, step(from));
  for (let place = from; ; place = step(place)) {
    const next = step(place);
    // A step that stays in place means the sheet has ended; without this test the loop would not.
    if (samePlace(next, place) || (inRun && !isFilled(sheet, next))) return place;
    if (!inRun && isFilled(sheet, next)) return next;
    // Nothing is filled beyond the extent, so the rest is leapt over instead of walked cell by
    // cell.
    if (down > 0 && next.row >= sheet.extent.rows) return { ...from, row: lastRow };
    if (right > 0 && next.column >= sheet.extent.columns) return { ...from, column: lastColumn };
  }
}
