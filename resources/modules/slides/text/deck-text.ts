/** The text of an open editor beside that of the deck, which others change meanwhile. */
import type { Node } from "prosemirror-model";
import type { EditorState, Transaction } from "prosemirror-state";
import type { Edited } from "../../../../bridge/records/slides-edits.ts";
import type { Paragraph } from "../../../../main/deck/model/index.ts";
import type { EditParagraph } from "../../../../main/deck/writers/index.ts";
import { rebasedEdits } from "../../../../main/deck/writers/text/rebase.ts";
import { noteCaret } from "../../common/caret.ts";
import { documentOf, editsOf, type Origins } from "./paragraphs.ts";
import { readText, type TextPlace, writeText } from "./place.ts";
import { withTextOf } from "./with-text-of.ts";

const isSame = (one: readonly Paragraph[], other: readonly Paragraph[]) =>
  JSON.stringify(one) === JSON.stringify(other);

/** All calls are for work that has its turn. */
export class DeckText {
  /** The text of which the editor's is an edit. */
  #known: readonly Paragraph[];
  /** The same as the editor had it. */
  doc: Node;
  #origins: Origins;
  /** Others have written in the deck's text what the editor does not show yet. */
  #lacks = false;

  constructor(known: readonly Paragraph[]) {
    const { doc, origins } = documentOf(known);
    [this.#known, this.doc, this.#origins] = [known, doc, origins];
  }

  /** Writes what the editor has made of the text, beside what others have made of it. */
  async write(place: TextPlace, doc: Node): Promise<Edited> {
    const present = await readText(place);
    if (!present) return null;
    const { edits, origins, paragraphs } = editsOf(doc, this.#known, this.#origins);
    this.#lacks ||= !isSame(present, this.#known);
    const own = this.#lacks ? rebasedEdits(this.#known, edits, present) : edits;
    const scene = await writeText(place, own);
    if (scene) [this.#known, this.doc, this.#origins] = [paragraphs, doc, origins];
    return scene;
  }

  /** What the editor has made of the text since it was written. */
  edits(doc: Node): EditParagraph[] {
    return editsOf(doc, this.#known, this.#origins).edits;
  }

  /** Takes note of how the deck has kept what was just written. */
  async written(place: TextPlace): Promise<void> {
    const now = await readText(place);
    if (now && !this.#lacks) this.#known = now;
  }

  /** Shows an editor what others have written. While its user is ahead it has to wait: nothing is lost meanwhile. */
  async takeOver(
    place: TextPlace,
    editor: () => EditorState | undefined,
  ): Promise<Transaction | undefined> {
    const now = await readText(place);
    if (!now || isSame(now, this.#known)) return undefined;
    this.#lacks = true;
    if (editor()) noteCaret();
    const state = editor();
    if (state?.doc !== this.doc) return undefined;
    const { doc, origins } = documentOf(now);
    const changed = withTextOf(state, doc);
    [this.#known, this.doc, this.#origins, this.#lacks] = [now, changed.doc, origins, false];
    return changed;
  }
}
