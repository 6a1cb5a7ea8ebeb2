/** Typing in the selected shape or cell. The host gets the text as it grows. */
import { baseKeymap } from "prosemirror-commands";
import { history, redo, undo } from "prosemirror-history";
import { keymap } from "prosemirror-keymap";
import type { Node } from "prosemirror-model";
import { EditorState, Selection, TextSelection, type Transaction } from "prosemirror-state";
import { EditorView } from "prosemirror-view";
import { flushSync } from "react-dom";
import { clamp } from "../../../../main/common/values.ts";
import type { Paragraph } from "../../../../main/deck/model/index.ts";
import type {
  RenderNode,
  TableCellNode,
  TableNode,
} from "../../../../main/deck/render/scene/index.ts";
import { hasCells } from "../../common/copied/content.ts";
import { tellLost } from "../../common/copied/lost.ts";
import { readCopied, readCopiedWords } from "../../common/copied/read.ts";
import { type } from "../../common/early-typing.ts";
import { notices, worded } from "../../common/index.ts";
import { Store } from "../../common/store.ts";
import { putContents } from "../contents/put.ts";
import { travel } from "../cowork/undo.ts";
import { addLine } from "../deck/add-line.ts";
import { addSlide } from "../deck/add-slide.ts";
import {
  afterChanges,
  change,
  changeNow,
  inTurn,
  isChanging,
  meantBy,
  type Reply,
} from "../deck/changes.ts";
import { Draft, endDraft, timesEnded } from "../deck/draft.ts";
import { allDone, edit, select, type Target, targetOf, tryEdit } from "../deck/edit.ts";
import {
  cellBeside,
  cellOf,
  isForWords,
  isShape,
  isTitle,
  layoutOf,
  nodesIn,
} from "../deck/nodes.ts";
import { chosenAgain, type DeckState, deck, nothing, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { BACK_TAB, type CaughtKeys, catchKeys } from "./catch-keys.ts";
import { cellsIn, fillTable } from "./cells.ts";
import { copiedFrom, withContents } from "./contents.ts";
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
import { lettersOfToday } from "./letters-of-today.ts";
import { withNumbers } from "./numbers.ts";
import {
  choosingPlace,
  isGone,
  readText,
  type TextPlace,
  takesLetters,
  textPlaceIn,
  typedInOf,
} from "./place.ts";
import type { Format } from "./schema.ts";
import { learnFonts } from "./styles.ts";

/** `state` is there to tell the toolbar of every move of the caret. */
export const typing = new Store<{ session?: TypingSession; state?: EditorState }>({});

/** The sizes of a first text where the master names none, as that of a new deck does not. */
const FIRST_SIZES = { title: 40, body: 24 };

interface Start {
  /** The caret comes as near as it can to this place of the screen; else it is at the end. */
  readonly at?: { left: number; top: number };
  /** A double click there: its word is selected. */
  readonly isDouble?: boolean;
  /** What stands there is selected, as everywhere that Tab leads. */
  readonly isWhole?: boolean;
  /** The place across a table in which the user goes up or down. */
  readonly across?: number;
  /** What has been typed already. */
  readonly text?: string;
  /** An edit under way that ends the draft and makes the place. It gives the state in which that is chosen. */
  readonly after?: Promise<DeckState | undefined>;
}

/** Within the paragraphs, so that typing over it all keeps the format of the first. */
const allOf = (doc: Node) => TextSelection.create(doc, 1, doc.content.size - 1);

/** A text that is being opened. */
let opening: { readonly keys: CaughtKeys; readonly ended: number } | undefined;

export async function startTyping(start: Start = {}): Promise<void> {
  const { at, text = "", after } = start;
  if (!after && tellOfDiagram()) return;
  // A command, as that to save, has taken the keyboard from what was being typed.
  if (!at && !after && opening?.ended === timesEnded()) return opening.keys.goOn(text);
  const ending = after ?? allDone();
  const meant = meantBy(deck.now);
  const isNewest = () => opening === own;
  const keys = catchKeys(text, () => {
    if (isNewest()) opening = undefined;
  });
  const own = { keys, ended: timesEnded() };
  opening = own;
  let session: TypingSession | undefined;
  /** Where the text belongs, wherever the user has gone since. */
  let chosen: DeckState | undefined;
  try {
    let before = deck.now;
    const made = await ending.finally(() => {
      before = meant();
    });
    // Words for a place that could not be made belong to no other text.
    chosen = after ? (made ?? undefined) : before;
    const isStillHere = after ? keys.areCaught() : before.moves === deck.now.moves;
    // Of two clicks the second says where the caret goes.
    if (isStillHere) session = await openSession(isNewest);
  } finally {
    if (isNewest()) opening = undefined;
    const isHere = keys.areCaught();
    const { text, later } = keys.release();
    session?.begin({ ...start, text });
    const place = chosen && choosingPlace(chosen);
    // Where no text is selected each key does what it does there, and the first letter finds a place for the words.
    const isForSlide = !session && isHere && chosen && !takesLetters(chosen);
    if (!session && !isForSlide && text && place && takesLetters(place))
      await typeInPassing(place, text, start.isWhole);
    if (session || isHere) await type(isForSlide ? text + later : later, true);
  }
}

/** Whether the words of a diagram are meant, which cannot be edited. The user is told, and has all of it selected. */
function tellOfDiagram(): boolean {
  const { nodes, group } = deck.now.selection;
  const diagram = [group, ...nodes].find(node => node?.type === "group" && node.isDiagram);
  if (!diagram) return false;
  select({ nodes: [diagram] });
  notices.note(texts.diagramFixed);
  return true;
}

/** For a key that was pressed on a slide or in the list of slides, with its letter if it has one: whether it opens a text. */
export function typeByKey(letter: string): boolean {
  // What is being made will be selected.
  if (!isChanging()) {
    if (letter.trim() && tellOfDiagram()) return true;
    const chosen = letter.trim() ? choosingPlace(deck.now) : deck.now;
    if (!takesLetters(chosen)) return false;
    if (chosen !== deck.now) select(chosen.selection);
  }
  void startTyping({ text: letter });
  return true;
}

/** Types in the text of a node that is no table. */
function typeInto(
  node: RenderNode,
  view: Pick<EditorView, "state" | "dispatch">,
  typed: string,
): void {
  for (const part of typed.split(/([\t\v])/)) {
    if (part === "\t")
      view.dispatch(withTab(view.state, isTitle(node)) ?? withFormat(view.state, indentedBy(1)));
    else if (part === BACK_TAB) view.dispatch(withFormat(view.state, indentedBy(-1)));
    else if (part) view.dispatch(withLines(view.state, part.split("\n")));
  }
}

/** The cell to which Tab leads, or Shift+Tab. */
const cellAfter = ({ cells }: TableNode, cell: TableCellNode | undefined, tab: string) =>
  cells[cells.indexOf(cell as TableCellNode) + (tab === BACK_TAB ? -1 : 1)];

/** For a text that the user has left before it could be opened. In a table Tab leads from cell to cell. */
async function typeInPassing(given: DeckState, typed: string, isWhole = false): Promise<void> {
  const { nodes, cell } = given.selection;
  const [node] = nodes;
  if (node?.type !== "table") return writeInPassing(given, typed, isWhole);
  const [text = "", tab, ...rest] = typed.split(/([\t\v])/);
  if (text) await writeInPassing(given, text, isWhole);
  if (!tab) return;
  const next = cellAfter(node, cellOf(node, cell), tab);
  if (next)
    return typeInPassing({ ...given, selection: { nodes, cell: next } }, rest.join(""), true);
  const end = tab === BACK_TAB ? given : await change(() => withRow(node, targetOf(given)), given);
  if (end) await typeInPassing(end, rest.join(""));
}

async function writeInPassing(given: DeckState, text: string, isWhole: boolean): Promise<void> {
  await change(async () => {
    const place = textPlaceIn(chosenAgain(given));
    const present = place && (await readText(place));
    if (!present) return null;
    const deckText = new DeckText(present);
    const { doc } = deckText;
    const view = {
      state: EditorState.create({ doc, selection: isWhole ? allOf(doc) : Selection.atEnd(doc) }),
      dispatch(tr: Transaction) {
        view.state = view.state.apply(tr);
      },
    };
    if (place.cell) view.dispatch(withLines(view.state, text.split("\n")));
    else typeInto(place.node, view, text);
    return deckText.write(place, view.state.doc);
  }, given);
}

async function openSession(isNewest: () => boolean): Promise<TypingSession | undefined> {
  const [node, ...others] = deck.now.selection.nodes;
  if (others.length) return;
  if (node?.type === "table" && !cellOf(node, deck.now.selection.cell)) {
    select({ nodes: [node], cell: { row: 0, col: 0 } });
  }
  // In its turn: while others change the slide, the host knows its elements by other ids than the page.
  const found = await afterChanges(async () => {
    const place = textPlaceIn(deck.now);
    const paragraphs = place && (await readText(place));
    return paragraphs && { place, paragraphs };
  });
  const now = textPlaceIn(deck.now);
  const again = found && textPlaceIn(chosenAgain(found.place.given));
  const isSame =
    now?.node === again?.node &&
    now?.cell?.row === again?.cell?.row &&
    now?.cell?.col === again?.cell?.col;
  if (!found || !now || !isSame || !isNewest()) return;
  learnFonts(layoutOf(now.node, now.cell));
  const session = new TypingSession(now, found.paragraphs);
  flushSync(() => typing.set({ session, state: session.view.state }));
  return session;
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
  #place: TextPlace;
  #text: DeckText;
  #hasBegun = false;
  #across: number | undefined;

  constructor(place: TextPlace, paragraphs: readonly Paragraph[]) {
    this.#place = place;
    this.#text = new DeckText(paragraphs);
    this.view = new EditorView(null, {
      state: this.#stateOf(this.#text.doc),
      attributes: {
        role: "textbox",
        "aria-multiline": "true",
        "aria-label": texts.text,
        spellcheck: "false",
      },
      decorations: ({ doc }) => withNumbers(doc),
      dispatchTransaction: tr => this.#dispatch(tr),
      handlePaste: (_, { clipboardData }) => {
        if (clipboardData) this.#paste(clipboardData);
        return true;
      },
      handleDrop: () => true,
      handleDOMEvents: {
        // For a moment after it the editor takes a caret at the start for a fault of the browser, and Home would do nothing.
        focus: () => !this.#hasBegun,
        compositionend: () => void this.#takeOver(),
        copy: (_, event) => this.#copy(event),
        cut: (_, event) => this.#copy(event),
      },
      handleScrollToSelection: () => true,
    });
  }

  begin({ at, isDouble, isWhole, across, text = "" }: Start): void {
    const { view } = this;
    const { tr, doc } = view.state;
    const pointed = at && view.posAtCoords(this.#within(at));
    const given = isWhole ? allOf(doc) : Selection.atEnd(doc);
    const caret = pointed ? Selection.near(doc.resolve(pointed.pos)) : given;
    const word = isDouble && wordAt(caret.$from);
    view.dispatch(tr.setSelection(word ? TextSelection.create(doc, word.from, word.to) : caret));
    this.#across = across;
    view.focus();
    this.#hasBegun = true;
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
    this.#type(text);
  }

  /** The place of the text that is nearest to one of the screen: the editor knows none in the margins. */
  #within({ left, top }: NonNullable<Start["at"]>): NonNullable<Start["at"]> {
    const box = this.view.dom.getBoundingClientRect();
    return {
      left: clamp(left, box.left + 1, box.right - 1),
      top: clamp(top, box.top + 1, box.bottom - 1),
    };
  }

  #copy(event: ClipboardEvent): boolean {
    const { state } = this.view;
    const { clipboardData, type } = event;
    if (!clipboardData || state.selection.empty) return true;
    event.preventDefault();
    for (const [format, text] of Object.entries(copiedFrom(state)))
      clipboardData.setData(format, text);
    if (type === "cut") this.view.dispatch(state.tr.deleteSelection());
    return true;
  }

  /** A table or a picture has no place within a text: it stands on the slide. */
  #paste(data: DataTransfer): void {
    const { view } = this;
    const cells = this.#place.cell && cellsIn(data);
    if (cells && cells.flat().length > 1) return void edit(target => fillTable(target, cells));
    const { blocks, lost, hasPictures } = readCopiedWords(data);
    if (hasPictures || blocks.some(block => block.kind === "table" && hasCells(block))) {
      const reading = readCopied(data);
      void edit(async target => putContents(await reading, target));
      return;
    }
    if (blocks.length > 0) view.dispatch(withContents(view.state, blocks));
    tellLost(lost);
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
  async restructure(changes: (format: Format) => Format): Promise<void> {
    this.view.dispatch(withFormat(this.view.state, changes));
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
    const next = cellAfter(node, cellOf(node, cell), tab);
    if (next) {
      select({ nodes: [node], cell: { row: next.row, col: next.col } });
      return startTyping({ text, isWhole: true });
    }
    if (!isBack) return startTyping({ text, after: tryEdit(target => withRow(node, target)) });
    return text ? startTyping({ text, after: endDraft().then(() => deck.now) }) : endDraft();
  }

  /** To the slide's next place for words; from the last one to a new slide. */
  #goOn(): unknown {
    if (this.#place.inMaster) return;
    const nodes = nodesIn(sceneOf(deck.now));
    const next = nodes.slice(nodes.indexOf(this.#place.node) + 1).find(isForWords);
    if (!next) return startTyping({ after: tryEdit(addSlide) });
    select({ nodes: [next] });
    return startTyping({ isWhole: true });
  }

  /** From the last line of a cell's text, or from its end, an arrow leads into the cell beside it. */
  #leaveCell(way: "up" | "down" | "left" | "right"): boolean {
    const { view } = this;
    const { node, cell } = this.#place;
    const { doc, selection } = view.state;
    const isForth = way === "down" || way === "right";
    const isUpright = way === "up" || way === "down";
    const [side, last] = isForth ? [selection.$to, doc.childCount - 1] : [selection.$from, 0];
    const isLeaving = side.index(0) === last && view.endOfTextblock(way);
    const from = cellOf(node, cell);
    if (node.type !== "table" || !from || !isLeaving || !(isUpright || selection.empty))
      return false;
    const across = (isUpright && this.#across) || from.x + 1;
    const next = cellBeside(node, from, way, across);
    if (!next) return false;
    const { left } = view.coordsAtPos(selection.head);
    const places = {
      down: { left, top: Number.NEGATIVE_INFINITY },
      up: { left, top: Number.POSITIVE_INFINITY },
      right: { left: Number.NEGATIVE_INFINITY, top: Number.NEGATIVE_INFINITY },
      left: undefined,
    };
    select({ nodes: [node], cell: { row: next.row, col: next.col } });
    void startTyping({ at: places[way], ...(isUpright && { across }) });
    return true;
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
      const editor = () => (view.isDestroyed || view.composing ? undefined : view.state);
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
    if (this.view.hasFocus()) this.view.dom.closest<HTMLElement>(".canvas")?.focus();
    typing.set({ session: undefined, state: undefined });
    this.view.destroy();
  }
}

const withRow = ({ gridY }: TableNode, target: Target): Promise<Reply> =>
  addLine(target, "insert-row", gridY.length - 2);
