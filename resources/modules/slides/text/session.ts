/** The text that is open. The host gets it as it grows. */
import { baseKeymap } from "prosemirror-commands";
import { history, redo, undo } from "prosemirror-history";
import { keymap } from "prosemirror-keymap";
import type { Node } from "prosemirror-model";
import { EditorState, Selection, TextSelection, type Transaction } from "prosemirror-state";
import { Decoration, EditorView } from "prosemirror-view";
import { clamp } from "../../../../main/common/values.ts";
import type { Paragraph } from "../../../../main/deck/model/index.ts";
import { worded } from "../../common/index.ts";
import { Store } from "../../common/store.ts";
import { travel } from "../cowork/undo.ts";
import { addSlide } from "../deck/add-slide.ts";
import { changeNow, inTurn } from "../deck/changes.ts";
import { Draft, endDraft } from "../deck/draft.ts";
import { select, tryEdit } from "../deck/edit.ts";
import { focusPane } from "../deck/keyboard.ts";
import { isForWords, isShape, isTitle, layoutOf, nodesIn } from "../deck/nodes.ts";
import { chosenAgain, deck, nothing, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { BACK_TAB } from "./catch-keys.ts";
import { DeckText } from "./deck-text.ts";
import {
  indentedBy,
  newLine,
  newParagraph,
  runAt,
  withFormat,
  withLines,
  withLook,
  withTab,
  wordAt,
} from "./formatting.ts";
import { allOf, typeInto } from "./in-passing.ts";
import { lettersOfToday } from "./letters-of-today.ts";
import { withNumbers } from "./numbers.ts";
import { copyText, pasteText } from "./pasting.ts";
import { isGone, readText, type TextPlace, textPlaceIn, typedInOf } from "./place.ts";
import type { Format } from "./schema.ts";
import { learnFonts } from "./styles.ts";
import { byArrow, byTab } from "./table-keys.ts";
import type { Start } from "./typing.ts";

/** `state` is there to tell the toolbar of every move of the caret. */
export const typing = new Store<{ session?: TypingSession; state?: EditorState }>({});

/** The sizes of a first text where the master names none, as that of a new deck does not. */
const FIRST_SIZES = { title: 40, body: 24 };

/** The caret, or what is selected: the browser shows neither while another field has the keyboard. */
function drawn({ from, to }: Selection): Decoration[] {
  if (from < to) return [Decoration.inline(from, to, { class: "chosen" })];
  const caret = document.createElement("span");
  caret.className = "caret";
  return [Decoration.widget(from, caret)];
}

export class TypingSession {
  readonly view: EditorView;
  readonly #draft = new Draft(
    () => this.#send(),
    () => this.#close(),
    () => typedInOf(this.#place),
  );
  /** Follows the text when others change the deck around it. */
  readonly #unfollow = deck.subscribe(() => this.#follow());
  readonly #start: (start: Start) => Promise<void>;
  #place: TextPlace;
  #text: DeckText;
  #hasBegun = false;
  #across: number | undefined;
  /** What is still being typed in another field, and where it begins here. */
  #shown: { readonly from: number; readonly text: string } | undefined;

  /** `start` begins to type in what is selected, or being made, when a key leads there. */
  constructor(
    place: TextPlace,
    paragraphs: readonly Paragraph[],
    start: (start: Start) => Promise<void>,
  ) {
    this.#place = place;
    this.#start = start;
    this.#text = new DeckText(paragraphs);
    this.view = new EditorView(null, {
      state: this.#stateOf(this.#text.doc),
      attributes: {
        role: "textbox",
        "aria-multiline": "true",
        "aria-label": texts.text,
        spellcheck: "false",
      },
      decorations: ({ doc, selection }) =>
        withNumbers(doc).add(doc, this.#shown ? drawn(selection) : []),
      dispatchTransaction: tr => this.#dispatch(tr),
      handlePaste: (_, { clipboardData }) => {
        if (clipboardData)
          pasteText(this.view, this.#place, clipboardData, changed => void this.#reshape(changed));
        return true;
      },
      handleDrop: () => true,
      handleDOMEvents: {
        // For a moment after it the editor takes a caret at the start for a fault of the browser, and Home would do nothing.
        focus: () => !this.#hasBegun,
        compositionend: () => void this.#takeOver(),
        copy: copyText,
        cut: copyText,
      },
      handleScrollToSelection: () => true,
    });
  }

  /** Brings the caret to its place. */
  begin({ at, isDouble, isWhole, across }: Start): void {
    const { view } = this;
    const { tr, doc } = view.state;
    const pointed = at && view.posAtCoords(this.#within(at));
    const given = isWhole ? allOf(doc) : Selection.atEnd(doc);
    const caret = pointed ? Selection.near(doc.resolve(pointed.pos)) : given;
    const word = isDouble && wordAt(caret.$from);
    view.dispatch(tr.setSelection(word ? TextSelection.create(doc, word.from, word.to) : caret));
    this.#across = across;
    const { node } = this.#place;
    const isUnstyled = runAt(view.state).look.fontSize === undefined;
    if (isShape(node) && node.placeholder !== undefined && isUnstyled && !doc.textContent) {
      const sized = withLook(view.state, {
        fontSize: isTitle(node) ? FIRST_SIZES.title : FIRST_SIZES.body,
      });
      // Not an edit yet: whoever types nothing has changed nothing.
      view.updateState(view.state.apply(sized));
      this.#text.doc = view.state.doc;
    }
  }

  /** Shows what is typed in another field, from which it cannot come before an input method has done with it. */
  show(text: string): void {
    // Tab may lead elsewhere.
    if (this.view.isDestroyed || /[\t\v]/.test(text)) return;
    this.#typeAgain(text, true);
  }

  /** Takes what was typed for the text, and the keyboard, unless the user has turned from what is shown, as to a menu. */
  take(text: string, isHere: boolean): void {
    if (this.view.isDestroyed) return;
    const wasShown = this.#shown !== undefined;
    if (isHere || !wasShown) this.view.focus();
    this.#hasBegun = true;
    this.#typeAgain(text, false);
    if (wasShown) void this.#takeOver();
  }

  /** In the place of what is shown of it. */
  #typeAgain(text: string, isShown: boolean): void {
    const { tr, doc, selection } = this.view.state;
    const { from = selection.from, text: shown = "" } = this.#shown ?? {};
    this.#shown = isShown ? { from, text } : undefined;
    // It stands there already; only the caret changes.
    if (text === shown) this.view.updateState(this.view.state);
    else {
      if (from < selection.from)
        this.view.dispatch(tr.setSelection(TextSelection.create(doc, from, selection.to)));
      this.#type(text);
    }
  }

  /** The place of the text that is nearest to one of the screen: the editor knows none in the margins. */
  #within({ left, top }: NonNullable<Start["at"]>): NonNullable<Start["at"]> {
    const box = this.view.dom.getBoundingClientRect();
    return {
      left: clamp(left, box.left + 1, box.right - 1),
      top: clamp(top, box.top + 1, box.bottom - 1),
    };
  }

  #type(typed: string): void {
    if (this.#place.node.type !== "table") {
      typeInto(this.#place.node, this.view, typed);
      if (/[\t\v]/.test(typed)) void this.readAgain();
      return;
    }
    const [text = "", tab, ...rest] = typed.split(/([\t\v])/);
    if (text) this.view.dispatch(withLines(this.view.state, text.split("\n")));
    if (tab) void this.#tab(tab, rest.join(""));
  }

  /** Changes the selected paragraphs in a way that makes them inherit other sizes and indents. */
  restructure(changes: (format: Format) => Format): Promise<void> {
    return this.#reshape(withFormat(this.view.state, changes));
  }

  /** A step of undo of its own: what is read again has none of the editor's. */
  async #reshape(changed: Transaction): Promise<void> {
    this.#draft.settle();
    this.view.dispatch(changed);
    await this.readAgain();
  }

  /** Shows what the deck has made of the text, unless the user types on. */
  async readAgain(): Promise<void> {
    const { view } = this;
    const { doc } = view.state;
    this.#draft.flush();
    const isSame = () => !view.isDestroyed && view.state.doc === doc;
    const paragraphs = await inTurn(async () => isSame() && readText(this.#place));
    if (!paragraphs || !isSame()) return;
    const { anchor, head } = view.state.selection;
    this.#text = new DeckText(paragraphs);
    const state = this.#stateOf(this.#text.doc);
    const near = (pos: number) => state.doc.resolve(Math.min(pos, state.doc.content.size));
    view.updateState(state);
    view.dispatch(state.tr.setSelection(TextSelection.between(near(anchor), near(head))));
  }

  indent(by: number): Promise<void> {
    return this.restructure(indentedBy(by));
  }

  #stateOf(doc: Node, selection?: Selection): EditorState {
    const always = (work: () => unknown) => () => {
      void work();
      return true;
    };
    const keys = keymap({
      Enter: newParagraph,
      "Shift-Enter": newLine,
      "Mod-Enter": always(() => this.#goOn()),
      Escape: always(endDraft),
      Tab: always(() => this.#tab("\t")),
      "Shift-Tab": always(() => this.#tab(BACK_TAB)),
      ArrowUp: () => this.#leaveCell("up"),
      ArrowDown: () => this.#leaveCell("down"),
      ArrowLeft: () => this.#leaveCell("left"),
      ArrowRight: () => this.#leaveCell("right"),
      "Mod-z": always(
        () => undo(this.view.state, this.view.dispatch) || travel(tavri.history.undo),
      ),
      "Mod-y": redo,
      "Mod-Shift-z": redo,
      // The editor keeps these two from the page's commands.
      "Mod-b": always(() => this.#toggle("bold")),
      "Mod-i": always(() => this.#toggle("italic")),
      "Mod-a": always(() => this.#selectAll()),
    });
    return EditorState.create({
      doc,
      ...(selection && { selection }),
      plugins: [history(), keys, keymap(baseKeymap), lettersOfToday],
    });
  }

  #toggle(name: "bold" | "italic"): void {
    const { state } = this.view;
    this.view.dispatch(withLook(state, { [name]: !runAt(state).look[name] }));
  }

  #selectAll(): void {
    const { tr, doc } = this.view.state;
    this.view.dispatch(tr.setSelection(allOf(doc)));
  }

  #tab(tab: string, text = ""): unknown {
    const { node, cell } = this.#place;
    const isBack = tab === BACK_TAB;
    if (node.type !== "table") {
      const written = isBack ? undefined : withTab(this.view.state, isTitle(node));
      return written ? this.view.dispatch(written) : this.indent(isBack ? -1 : 1);
    }
    const start = byTab(node, cell, tab, text);
    return start && this.#start(start);
  }

  /** To the slide's next place for words; from the last one to a new slide. */
  #goOn(): unknown {
    if (this.#place.inMaster) return;
    const nodes = nodesIn(sceneOf(deck.now));
    const next = nodes.slice(nodes.indexOf(this.#place.node) + 1).find(isForWords);
    if (!next) return this.#start({ after: tryEdit(addSlide) });
    select({ nodes: [next] });
    return this.#start({ isWhole: true });
  }

  #leaveCell(way: "up" | "down" | "left" | "right"): boolean {
    const start = byArrow(this.view, this.#place, way, this.#across);
    if (start) void this.#start(start);
    return !!start;
  }

  #dispatch(tr: Transaction): void {
    this.view.updateState(this.view.state.apply(tr));
    typing.set({ state: this.view.state });
    if (tr.docChanged) this.#draft.changed();
  }

  #follow(): void {
    const { node, cell, given } = this.#place;
    const [now] = chosenAgain(given)?.selection.nodes ?? [];
    const place = textPlaceIn(deck.now);
    // A cell can go without its table.
    if (place && place.node === now && !place.cell === !cell) {
      this.#place = place;
      learnFonts(layoutOf(place.node, place.cell));
      if (now !== node) void this.#takeOver();
    } else {
      // Else the next letter would begin a text in the first cell of what is left of a table.
      if (!now || !place || !place.cell !== !cell) select(nothing);
      else this.#draft.end();
    }
  }

  #takeOver(): Promise<void> {
    return inTurn(async () => {
      const { view } = this;
      if (view.isDestroyed) return;
      // Words that are still being put together would fall apart.
      const editor = () =>
        view.isDestroyed || view.composing || this.#shown ? undefined : view.state;
      const changed = await this.#text.takeOver(this.#place, editor);
      if (!changed) return;
      const state = view.state.apply(changed);
      // In a room, undo takes back what was typed here. Alone, it goes back through the steps of the deck.
      const { isShared } = deck.now;
      view.updateState(isShared ? state : this.#stateOf(state.doc, state.selection));
      typing.set({ state: view.state });
    });
  }

  async #send(): Promise<void> {
    const { doc } = this.view.state;
    const place = this.#place;
    const text = this.#text;
    const isDone = await inTurn(async () => {
      // Somebody in the room has deleted the place: the user has been told, and has a copy.
      if (deck.now.isShared && isGone(place)) return tavri.cowork.keepTyped(text.edits(doc));
      const made = await changeNow(() => text.write(place, doc), place.given);
      if (made) await text.written(place);
      return made;
    });
    if (isDone) return;
    this.#draft.end();
    throw worded(texts.textRefused);
  }

  #close(): void {
    this.#unfollow();
    if (this.view.hasFocus() || this.#shown) focusPane();
    typing.set({ session: undefined, state: undefined });
    this.view.destroy();
  }
}
