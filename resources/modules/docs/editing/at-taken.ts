import type { Node, ResolvedPos } from "prosemirror-model";
import { type Selection, TextSelection } from "prosemirror-state";
import type { Mappable } from "prosemirror-transform";

type Bookmark = ReturnType<TextSelection["getBookmark"]>;

/**
 * The caret in a table from which rows were just taken out: rows that are pasted there stand where those stood. It is an
 * ordinary one as soon as it moves, but others may write elsewhere meanwhile, and undo brings it back.
 */
export class CaretAtTaken extends TextSelection {
  /** Whether they stood below its row, as the last ones did, or else above it. */
  readonly isAbove: boolean;

  constructor($head: ResolvedPos, isAbove: boolean) {
    super($head);
    this.isAbove = isAbove;
  }

  override map(doc: Node, mapping: Mappable): Selection {
    const isPushed = mapping.map(this.head, -1) !== mapping.map(this.head, 1);
    const caret = super.map(doc, mapping);
    return isPushed ? caret : atTaken(caret, this.isAbove);
  }

  override getBookmark(): Bookmark {
    return bookmarkOf(super.getBookmark(), this.isAbove);
  }
}

export const atTaken = (caret: Selection, isAbove: boolean): Selection =>
  caret instanceof TextSelection ? new CaretAtTaken(caret.$head, isAbove) : caret;

const bookmarkOf = (caret: Bookmark, isAbove: boolean): Bookmark => ({
  ...caret,
  map: mapping => bookmarkOf(caret.map(mapping), isAbove),
  resolve: doc => atTaken(caret.resolve(doc), isAbove),
});
