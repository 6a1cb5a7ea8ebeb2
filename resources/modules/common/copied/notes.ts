import { notices } from "../notices.ts";
import { texts } from "../texts.ts";
import { keptCopy } from "./read.ts";

/** Marks, in copied HTML, the paragraphs below the words that say what is in their footnotes. */
export const NOTES = "data-notes";

const hasNotes = (data: DataTransfer) => data.getData("text/html").includes(NOTES);

/** What a paste into cells is given, which have no place for notes. */
export function withoutNotes(data: DataTransfer): DataTransfer {
  if (!hasNotes(data)) return data;
  const { body } = new DOMParser().parseFromString(data.getData("text/html"), "text/html");
  for (const notes of body.querySelectorAll(`[${NOTES}]`)) notes.remove();
  const words = keptCopy(data);
  words.setData("text/html", body.innerHTML);
  return words;
}

/** Tells the user of notes that a paste into cells leaves out. */
export function tellNotesLeft(data: DataTransfer): void {
  if (hasNotes(data)) notices.note(texts.notesNotPasted);
}
