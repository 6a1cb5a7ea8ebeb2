import { history } from "prosemirror-history";
import { DOMSerializer, type Node } from "prosemirror-model";
import {
  EditorState,
  type Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from "prosemirror-state";
import {
  Decoration,
  type EditorProps,
  EditorView,
  type ViewMutationRecord,
} from "prosemirror-view";
import { isWebAddress } from "../../../../main/common/allowed-url.ts";
import { readDocumentProtection } from "../../../../main/docx/parts/settings.ts";
import { attributesIn } from "../../../../main/docx/xml/raw.ts";
import { noteCaret } from "../../common/caret.ts";
import { worded } from "../../common/index.ts";
import type { Source } from "../model/source.ts";
import { decorationHolder, Layout } from "../paging/layout.ts";
import { elementsFor } from "../showing/elements.ts";
import { Looks } from "../showing/looks.ts";
import { Objects } from "../showing/objects.ts";
import { showingOtherLetters } from "../showing/other-letters.ts";
import { texts } from "../texts.ts";
import type { Range } from "./cells.ts";
import { clipboardFor } from "./clipboard.ts";
import { keysFor } from "./keys.ts";
import { landingPlaces } from "./landing.ts";
import { dispatchAsOne } from "./one-step.ts";
import { selectingByMouse } from "./selecting-by-mouse.ts";
import { typingOnObjects } from "./typing-on-objects.ts";

/** One open document on its paper: what is shown, typed in, and changed by commands, the agent and other people. */
export class Editor {
  readonly source: Source;
  readonly looks: Looks;
  readonly layout: Layout;
  readonly view: EditorView;
  /** Its author has locked the document against changes. */
  readonly isProtected: boolean;
  readonly #objects: Objects;
  readonly #plugins: readonly Plugin[];
  readonly #found = decorationHolder();
  readonly #listeners = new Set<() => void>();
  #isWhole = false;

  /** It takes no edits until `complete` has given it the whole document. */
  constructor(source: Source, beginning: Node) {
    this.source = source;
    this.looks = new Looks(source);
    this.layout = new Layout(this.looks, () => this.#tell());
    this.#objects = new Objects(this.looks, source.context);
    const { enforced, edit } = readDocumentProtection(source.settingsXml) ?? {};
    this.isProtected = enforced === true && edit === "readOnly";
    const elements = elementsFor(this.looks, this.#objects);
    this.#plugins = [
      selectingByMouse(),
      typingOnObjects(),
      history(),
      ...keysFor(this.looks),
      clipboardFor(this.looks, elements, this.#objects),
      landingPlaces(),
      ...showingOtherLetters(this.looks),
      ...this.layout.plugins,
      this.#found.plugin,
    ];
    this.view = new EditorView(this.layout.text, {
      ...viewsOf(elements),
      state: this.#stateOf(beginning),
      editable: () => this.#isWhole && !this.isProtected,
      attributes: {
        role: "textbox",
        "aria-multiline": "true",
        "aria-label": texts.editor,
        spellcheck: "false",
        tabindex: "0",
        "data-commands": "",
        "data-whole": "",
      },
      scrollThreshold: 24,
      scrollMargin: 48,
      handleDOMEvents: {
        click: (_, event) => this.#followLink(event),
        // A dialog that closes gives the text its focus back without the caret, and typing would do nothing.
        focus: view => void (view.dom.contains(getSelection()?.anchorNode ?? null) || view.focus()),
        keydown(_, { ctrlKey, metaKey, key, isComposing }) {
          if (!isComposing) noteCaret();
          // The view would swallow these before they reach their commands.
          return (ctrlKey || metaKey) && /^[biyz]$/i.test(key);
        },
      },
      dispatchTransaction: tr => {
        this.view.updateState(this.view.state.apply(tr));
        this.#tell();
      },
    });
    // Where this says "true", React walks through the whole text at every drawing to note the caret, which the view keeps.
    Object.defineProperty(this.view.dom, "contentEditable", { value: "inherit" });
  }

  get doc(): Node {
    return this.view.state.doc;
  }

  #stateOf(doc: Node, ...more: Plugin[]): EditorState {
    const state = EditorState.create({
      doc,
      selection: Selection.findFrom(doc.resolve(0), 1, true) ?? undefined,
      plugins: [...this.#plugins, ...more],
    });
    return state.apply(state.tr.setSelection(state.selection));
  }

  /** Before somebody else's change. */
  noteCaret(): void {
    if (!this.view.composing) noteCaret();
  }

  complete(doc: Node): void {
    this.#isWhole = true;
    this.restart(doc);
    // The tabs in text boxes are set once the boxes are there.
    void this.#objects
      .settled()
      .then(() => this.layout.text.querySelector(".box-text") && this.layout.now());
  }

  /** Goes on with a document, and with those further plugins. Another one than the present has nothing to undo. */
  restart(doc: Node, ...more: Plugin[]): void {
    const { state } = this.view;
    const isSame = doc.eq(state.doc);
    this.view.updateState(
      isSame
        ? state.reconfigure({ plugins: [...this.#plugins, ...more] })
        : this.#stateOf(doc, ...more),
    );
    this.layout.now();
    this.#tell();
  }

  /** Gives the text the keyboard. One that nobody may change is still searched, copied and read by it. */
  focus(): void {
    this.view.focus();
    if (!this.view.editable) this.view.dom.focus({ preventScroll: true });
  }

  /** Makes a change as one step of undo, and shows the caret unless told not to. */
  change(edit: (tr: Transaction) => unknown, showCaret = true): void {
    if (!this.view.editable) throw worded(this.isProtected ? texts.protected : texts.stillReading);
    const { tr } = this.view.state;
    edit(tr);
    dispatchAsOne(this.view, showCaret ? tr.scrollIntoView() : tr);
  }

  /** Selects a range and brings it into view; `marked`, it shows also while the keyboard is elsewhere. */
  show({ from, to }: Range, marked = false): void {
    const { tr, doc } = this.view.state;
    this.view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(from), doc.resolve(to))));
    this.#found.set(this.view, marked ? [Decoration.inline(from, to, { class: "found" })] : []);
    const { node } = this.view.domAtPos(this.view.state.selection.from, 1);
    (node instanceof Element ? node : node.parentElement)?.scrollIntoView({ block: "center" });
  }

  unmark(): void {
    this.#found.set(this.view, []);
  }

  /** Resolves when every drawing shows and the pages are as the text is. */
  async settled(): Promise<void> {
    await this.#objects.settled();
    this.layout.now();
  }

  /** The listener is called after every change of the text, the selection or the pages. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  #tell(): void {
    for (const listener of this.#listeners) listener();
  }

  #followLink(event: MouseEvent): boolean {
    const href = (event.target as Element).closest("a")?.dataset.href;
    if (!href) return false;
    event.preventDefault();
    if (!event.ctrlKey && !event.metaKey && this.view.editable) return false;
    if (isWebAddress(href)) window.open(href, "_blank", "noopener");
    else if (href.startsWith("#")) this.#showBookmark(href.slice(1));
    return true;
  }

  #showBookmark(name: string): void {
    this.doc.descendants(({ attrs }, pos) => {
      if (attributesIn(attrs.xml ?? attrs.lead ?? "", "w:bookmarkStart", "w:name").includes(name))
        this.show({ from: pos, to: pos });
    });
  }
}

/** The layout sets attributes of the text's elements, which is no edit. */
const viewOf = (elements: ReturnType<typeof DOMSerializer.renderSpec>) => ({
  ...elements,
  ignoreMutation: ({ type }: ViewMutationRecord) =>
    type === "attributes" || (!elements.contentDOM && type !== "selection"),
});

/** The schema is one for all documents, but what a node looks like depends on its document's styles. */
function viewsOf({ nodes, marks }: DOMSerializer): Pick<EditorProps, "nodeViews" | "markViews"> {
  const views = <T>(
    specs: Record<
      string,
      (item: T, inline: boolean) => Parameters<typeof DOMSerializer.renderSpec>[1]
    >,
  ) =>
    Object.fromEntries(
      Object.entries(specs).map(([name, spec]) => [
        name,
        (item: T) => viewOf(DOMSerializer.renderSpec(document, spec(item, true))),
      ]),
    );
  return { nodeViews: views(nodes), markViews: views(marks) };
}
