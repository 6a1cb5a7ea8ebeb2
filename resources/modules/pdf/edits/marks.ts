/** Markups and notes. */
import type { PdfPoint } from "../../../../bridge/records/pdf.ts";
import { type MarkupTool, put, state, withEdits } from "../editor.ts";
import { tavri } from "../tavri.ts";
import {
  colourFrom,
  type Item,
  isNote,
  type Markup,
  type Note,
  newId,
  type SavedMark,
} from "./items.ts";

export const noteColour = "#ffd43b";

export function markupOf(type: MarkupTool, pageIndex: number, quads: number[][]): Markup {
  const color = colourFrom(type === "highlight" ? "#ffe34d" : state.pen.colour, 1);
  return { is: "markup", id: newId(), pageIndex, type, quads, color };
}

/** Marks the text that is selected; false when there is none. */
export async function markSelection(type: MarkupTool): Promise<boolean> {
  const selection = getSelection();
  const range =
    selection?.rangeCount && !selection.isCollapsed ? selection.getRangeAt(0) : undefined;
  const markups: Markup[] = [];
  for (const sheet of range
    ? document.querySelectorAll<HTMLElement>(".sheet:has(.text-layer)")
    : []) {
    const index = Number(sheet.dataset.page);
    const frame = sheet.getBoundingClientRect();
    const boxes = selectedLines(sheet, range as Range);
    const page = await state.reader?.page(index);
    if (!boxes.length || !page) continue;
    const turn = state.edits.turns[index];
    const view = page.view(frame.width / page.view(1, turn).width, turn);
    const quads = boxes.map(({ left, top, right, bottom }) =>
      [top, bottom].flatMap(y =>
        [left, right].flatMap(x => view.toPoints([x - frame.x, y - frame.y])),
      ),
    );
    markups.push(markupOf(type, index, quads));
  }
  if (!markups.length) return false;
  put(...markups);
  selection?.removeAllRanges();
  return true;
}

type Edges = Record<"left" | "top" | "right" | "bottom", number>;

/** The boxes of the selected text on a sheet, joined where they follow each other on a line. */
function selectedLines(sheet: Element, range: Range): Edges[] {
  const lines: Edges[] = [];
  for (const { firstChild: text } of sheet.querySelectorAll(".text-layer span")) {
    if (!text?.nodeValue?.trim() || !range.intersectsNode(text)) continue;
    const part = new Range();
    part.selectNodeContents(text);
    if (text === range.startContainer) part.setStart(text, range.startOffset);
    if (text === range.endContainer) part.setEnd(text, range.endOffset);
    if (part.collapsed) continue;
    const { left, top, right, bottom, height } = part.getBoundingClientRect();
    const line = lines.at(-1);
    const goesOn =
      line && Math.abs(line.bottom - bottom) < height / 3 && Math.abs(left - line.right) < height;
    if (goesOn) line.right = right;
    else lines.push({ left, top, right, bottom });
  }
  return lines;
}

export async function noteAt(at: PdfPoint, pageIndex: number, contents: string): Promise<Note> {
  const id = newId();
  const [author, color] = [await tavri.userName(), colourFrom(noteColour, 1)];
  return {
    is: "note",
    kind: "note",
    id,
    localId: id,
    pageIndex,
    at,
    contents,
    author,
    color,
    createdMs: Date.now(),
  };
}

export async function replyTo(note: Note | SavedMark, contents: string): Promise<Note> {
  const at: PdfPoint = note.is === "note" ? note.at : [note.rect[0], note.rect[3]];
  const reply = { ...(await noteAt(at, note.pageIndex, contents)), answers: note.id };
  if (note.is === "note") return { ...reply, replyToLocalId: note.id };
  return {
    ...reply,
    replyToSaved: { objNum: note.objNum, rect: note.rect, contents: note.oldContents },
  };
}

/** The notes that answer an item, and those that answer them. */
export async function repliesTo({ id, pageIndex }: Item): Promise<(Note | SavedMark)[]> {
  const page = await state.reader?.page(pageIndex);
  const notes = withEdits((await page?.annotations())?.marks ?? [], pageIndex).filter(isNote);
  const thread = new Set([id]);
  for (const known of thread)
    for (const note of notes) if (note.answers === known) thread.add(note.id);
  return notes.filter(note => note.id !== id && thread.has(note.id) && !note.isDeleted);
}
