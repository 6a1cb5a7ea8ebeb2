import type { Node } from "prosemirror-model";
import { type Selection, TextSelection } from "prosemirror-state";
import type { Mappable } from "prosemirror-transform";

type Bookmark = ReturnType<TextSelection["getBookmark"]>;

/**
 * The caret in the last row of a table from which those below were taken out: rows that are pasted there go below it. It
 * is an ordinary one as soon as it moves, but others may write elsewhere meanwhile, and undo brings it back.
 */
export class CaretAboveTaken extends TextSelection {
  override map(doc: Node, mapping: Mappable): Selection {
    const isPushed = mapping.map(this.head, -1) !== mapping.map(this.head, 1);
    const caret = super.map(doc, mapping);
    return isPushed ? caret : aboveTaken(caret);
  }

  override getBookmark(): Bookmark {
    return bookmarkOf(super.getBookmark());
  }
}

export const aboveTaken = (caret: Selection): Selection =>
  caret instanceof TextSelection ? new CaretAboveTaken(caret.$head) : caret;

const bookmarkOf = (caret: Bookmark): Bookmark => ({
  ...caret,
  map: mapping => bookmarkOf(caret.map(mapping)),
  resolve: doc => aboveTaken(caret.resolve(doc)),
});
