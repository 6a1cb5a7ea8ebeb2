import type { Node, ResolvedPos } from "prosemirror-model";
import { type Selection, TextSelection } from "prosemirror-state";
import type { Mappable } from "prosemirror-transform";
import { cellAround } from "./cells.ts";

type Bookmark = ReturnType<TextSelection["getBookmark"]>;

/**
 * The caret in a table from which rows were just taken out: rows that are pasted there stand where those stood. It is an
 * ordinary one as soon as it moves, but others may write elsewhere meanwhile, and undo brings it back.
 */
export class CaretAtTaken extends TextSelection {
  /** Where they stood. */
  readonly place: number;
  /** What they said, by which they are known when they come back. */
  readonly words: string;

  constructor($head: ResolvedPos, place: number, words: string) {
    super($head);
    this.place = place;
    this.words = words;
  }

  override map(doc: Node, mapping: Mappable): Selection {
    return atTaken(super.map(doc, mapping), mapping.map(this.place), this.words);
  }

  override getBookmark(): Bookmark {
    return bookmarkOf(super.getBookmark(), this.place, this.words);
  }
}

/** An ordinary caret where they stood in another table. */
export const atTaken = (caret: Selection, place: number, words: string): Selection =>
  caret instanceof TextSelection &&
  cellAround(caret.$head)?.table === caret.$head.doc.resolve(place).parent
    ? new CaretAtTaken(caret.$head, place, words)
    : caret;

const bookmarkOf = (caret: Bookmark, place: number, words: string): Bookmark => ({
  ...caret,
  map: mapping => bookmarkOf(caret.map(mapping), mapping.map(place), words),
  resolve: doc => atTaken(caret.resolve(doc), place, words),
});
