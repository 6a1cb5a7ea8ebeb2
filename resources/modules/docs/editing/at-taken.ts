import type { Fragment, Node, ResolvedPos } from "prosemirror-model";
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
  /** They are known when they come back, and others that come in their place are like them. */
  readonly taken: Fragment;

  constructor($head: ResolvedPos, place: number, taken: Fragment) {
    super($head);
    this.place = place;
    this.taken = taken;
  }

  override map(doc: Node, mapping: Mappable): Selection {
    return atTaken(super.map(doc, mapping), mapping.map(this.place), this.taken);
  }

  override getBookmark(): Bookmark {
    return bookmarkOf(super.getBookmark(), this.place, this.taken);
  }
}

/** An ordinary caret where they stood in another table. */
export const atTaken = (caret: Selection, place: number, taken: Fragment): Selection =>
  caret instanceof TextSelection &&
  cellAround(caret.$head)?.table === caret.$head.doc.resolve(place).parent
    ? new CaretAtTaken(caret.$head, place, taken)
    : caret;

const bookmarkOf = (caret: Bookmark, place: number, taken: Fragment): Bookmark => ({
  ...caret,
  map: mapping => bookmarkOf(caret.map(mapping), mapping.map(place), taken),
  resolve: doc => atTaken(caret.resolve(doc), place, taken),
});
