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
import { quadsOf, selectedTexts } from "./selected.ts";

export const noteColour = "#ffd43b";

/**
 * A highlight has its own fixed yellow and every other markup takes the pen's colour, both with
 * parts from 0 to 1: "#ffe34d" becomes [1, 0.89, 0.302].
 */
export function markupOf(type: MarkupTool, pageIndex: number, quads: number[][]): Markup {
  const color = colourFrom(type === "highlight" ? "#ffe34d" : state.pen.colour, 1);
  return { is: "markup", id: newId(), pageIndex, type, quads, color };
}

/** Marks the text that is selected; false when there is none. */
export async function markSelection(type: MarkupTool): Promise<boolean> {
  const markups = await Promise.all(
    selectedTexts().map(async text => markupOf(type, text.pageIndex, await quadsOf(text))),
  );
  if (!markups.length) return false;
  // The markups go in with one call, after the quads of all the selected texts have been worked
  // out.
  put(...markups);
  getSelection()?.removeAllRanges();
  return true;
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
  // A saved mark has a rectangle but no single point, so the reply takes its left and upper edges,
  // as page coordinates grow upwards.
  const at: PdfPoint = note.is === "note" ? note.at : [note.rect[0], note.rect[3]];
  const reply = { ...(await noteAt(at, note.pageIndex, contents)), answers: note.id };
  if (note.is === "note") return { ...reply, replyToLocalId: note.id };
  // The file still has the old contents even when the note has since been edited here, so those
  // are what describe it to the host.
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
  // A set that grows while it is looped over also visits what was added, so answers to answers are
  // reached, and no id is visited twice.
  for (const known of thread)
    for (const note of notes) if (note.answers === known) thread.add(note.id);
  // Deleted notes are dropped only here, so that the answers beneath them are still found.
  return notes.filter(note => note.id !== id && thread.has(note.id) && !note.isDeleted);
}
