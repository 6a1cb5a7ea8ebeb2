/*
 * Brings one document's text to that of another by the smallest unit that can differ, a letter or
 * a paragraph's end. Both are laid out as lists of letters with their positions, and the
 * differences between the lists become replace steps. Attributes and marks follow, then the
 * selection is mapped through it all.
 */
import type { Node } from "prosemirror-model";
import { type EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { ReplaceStep } from "prosemirror-transform";
import { differencesTo } from "../../../../main/common/merged-texts.ts";

interface Letter {
  readonly letter: string;
  readonly pos: number;
}

/** A paragraph's end is one too, but for the last. */
function lettersOf(doc: Node): Letter[] {
  const letters: Letter[] = [];
  doc.forEach((paragraph, start) => {
    paragraph.forEach((piece, offset) => {
      let pos = start + 1 + offset;
      // Goes by code points, while positions count UTF-16 units: an emoji is one letter but moves
      // pos by 2.
      for (const letter of piece.text ?? [piece.textContent]) {
        letters.push({ letter, pos });
        pos += letter.length;
      }
    });
    letters.push({ letter: "\r", pos: start + paragraph.nodeSize - 1 });
  });
  return letters.slice(0, -1);
}

/**
 * Makes an editor's text that of another document. The caret stays where it was among the letters, and undo takes back
 * only what the user has typed.
 */
export function withTextOf(state: EditorState, other: Node): Transaction {
  const { tr, doc, selection, storedMarks } = state;
  const [letters, others] = [lettersOf(doc), lettersOf(other)];
  // An index past the last letter means the end of the last paragraph, just inside its closing.
  const stretch = (text: Node, all: readonly Letter[], ...ends: [number, number]) =>
    ends.map(at => all[at]?.pos ?? text.content.size - 1) as [number, number];
  const differences = differencesTo(
    others.map(({ letter }) => letter),
    letters.map(({ letter }) => letter),
  );
  for (const { from, to, otherFrom, otherTo } of differences) {
    const added = other.slice(...stretch(other, others, otherFrom, otherTo));
    // These positions are of the document before any step and are not mapped, so the differences
    // have to come last one first.
    tr.step(new ReplaceStep(...stretch(doc, letters, from, to), added));
  }
  other.forEach((paragraph, start) => {
    for (const [name, value] of Object.entries(paragraph.attrs))
      tr.setNodeAttribute(start, name, value);
    paragraph.forEach((piece, offset) => {
      const from = start + 1 + offset;
      for (const mark of piece.marks) tr.addMark(from, from + piece.nodeSize, mark);
    });
  });
  // A caret behind a letter stays with it when text is added there; one at a paragraph's start
  // goes behind what is added.
  const now = ({ pos, parentOffset }: typeof selection.$head) =>
    tr.doc.resolve(tr.mapping.map(pos, parentOffset ? -1 : 1));
  // Setting a selection clears the stored marks, so they are put back after it.
  return tr
    .setSelection(TextSelection.between(now(selection.$anchor), now(selection.$head)))
    .setStoredMarks(storedMarks)
    .setMeta("addToHistory", false);
}
