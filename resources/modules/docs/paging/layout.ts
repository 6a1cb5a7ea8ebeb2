import { Plugin, PluginKey } from "prosemirror-state";
import { Decoration, DecorationSet, type EditorView } from "prosemirror-view";
import { placeFree } from "../showing/anchors.ts";
import { TWIPS_PER_PX } from "../showing/css.ts";
import { make, ruler } from "../showing/dom.ts";
import type { Looks } from "../showing/looks.ts";
import { sectionOf } from "../showing/section.ts";
import { setTabs } from "../showing/tabs.ts";
import { Breaker, type Gap } from "./breaks.ts";
import { additionsTo } from "./labels.ts";
import { Margins } from "./margins.ts";
import type { Page } from "./pages.ts";
import { drawSheets } from "./sheets.ts";

/** A layout that is quicker than this, in milliseconds, follows every key; a slower one waits for a pause. */
const QUICK = 10;
const PAUSE = 350;

/** A plugin that holds decorations, moves them along with edits, and is given new ones by `set`. */
export function decorationHolder() {
  const key = new PluginKey<DecorationSet>();
  const plugin = new Plugin<DecorationSet>({
    key,
    state: {
      init: () => DecorationSet.empty,
      apply: (tr, set) => tr.getMeta(key) ?? set.map(tr.mapping, tr.doc),
    },
    props: { decorations: state => key.getState(state) },
  });
  const signature = (all: readonly Decoration[]) =>
    all
      .map(({ from, to, spec }) => `${from} ${to} ${spec.key}`)
      .sort()
      .join();
  /** Each tells by the `key` of its spec what it shows. */
  function set(view: EditorView, decorations: Decoration[]): void {
    if (signature(decorations) === signature(key.getState(view.state)?.find() ?? [])) return;
    view.dispatch(view.state.tr.setMeta(key, DecorationSet.create(view.state.doc, decorations)));
  }
  return { plugin, set };
}

/** Lays the editor's one column of text out on sheets of paper. */
export class Layout {
  /** Holds the sheets and the text, at their real size. */
  readonly paper: HTMLElement;
  readonly sheets = make("div", "sheets");
  /** The editor goes in here. */
  readonly text = make("div", "text");
  pages: readonly Page[] = [];
  readonly margins: Margins;
  readonly #labels = decorationHolder();
  readonly #gaps = decorationHolder();
  readonly #done: () => void;
  #view?: EditorView;
  #timer?: ReturnType<typeof setTimeout>;
  #cost = 0;

  constructor(looks: Looks, done: () => void) {
    this.paper = make("div", "paper", looks.rootCss, this.sheets, this.text);
    this.sheets.ariaHidden = "true";
    this.margins = new Margins(looks, this.paper);
    this.#done = done;
  }

  get plugins(): Plugin[] {
    const following = new Plugin({
      view: view => {
        this.#view = view;
        return {
          update: ({ state }, before) => state.doc === before.doc || this.#edited(view),
          destroy: () => clearTimeout(this.#timer),
        };
      },
    });
    return [this.#labels.plugin, this.#gaps.plugin, following];
  }

  #edited(view: EditorView): void {
    const { $head } = view.state.selection;
    const hasTab =
      $head.parent.isTextblock && $head.parent.children.some(child => child.attrs.text === "\t");
    if (hasTab && !view.composing)
      setTabs(view.nodeDOM($head.before()) as Element, this.paper, this.margins.usualTab);
    this.soon();
  }

  soon(): void {
    clearTimeout(this.#timer);
    // Redrawing the line would end what an input method is composing in it.
    this.#timer = setTimeout(
      () => (this.#view?.composing ? this.#later() : this.now()),
      this.#cost < QUICK ? 0 : PAUSE,
    );
  }

  #later(): void {
    this.#timer = setTimeout(() => this.soon(), PAUSE);
  }

  now(): void {
    clearTimeout(this.#timer);
    const view = this.#view;
    if (!view || view.isDestroyed || !this.paper.isConnected) return;
    const start = performance.now();
    const { looks, usualTab } = this.margins;
    const widths = view.state.doc.children.map(
      section => sectionOf(section, looks.source).pageWidth / TWIPS_PER_PX,
    );
    this.paper.style.width = `${Math.max(...widths)}px`;
    this.#labels.set(
      view,
      additionsTo(view.state.doc, looks).map(({ from, to, attrs }) =>
        Decoration.node(from, to, attrs, { key: JSON.stringify(attrs) }),
      ),
    );
    setTabs(view.dom, this.paper, usualTab);
    for (const gap of gapsIn(view)) gap.hidden = true;
    const { gaps, pages } = new Breaker(view, this.margins, ruler(this.paper));
    this.pages = pages.all;
    const last = pages.all.at(-1) as Page;
    this.paper.style.height = `${last.top + last.height}px`;
    this.text.style.paddingTop = `${pages.at(0).textTop}px`;
    this.#open(
      view,
      gaps.toSorted((a, b) => a.pos - b.pos),
    );
    drawSheets(this.sheets, pages.all);
    const measure = ruler(this.paper);
    placeFree(view.dom, measure, y => {
      const index = Math.max(
        0,
        this.pages.findLastIndex(({ top }) => top <= y),
      );
      return {
        box: measure(this.sheets.children[index] as Element),
        section: pages.at(index).section,
      };
    });
    this.#cost = performance.now() - start;
    this.#done();
  }

  #open(view: EditorView, gaps: readonly Gap[]): void {
    const tags = { block: "div", line: "span", row: "tr" };
    this.#gaps.set(
      view,
      gaps.map(({ pos, kind }) =>
        Decoration.widget(pos, () => make(tags[kind], `gap gap-${kind}`), {
          key: kind,
          side: -1,
          marks: [],
          ignoreSelection: true,
        }),
      ),
    );
    const elements = gapsIn(view);
    for (const [index, element] of elements.entries()) {
      element.hidden = false;
      element.style.height = `${gaps[index]?.height ?? 0}px`;
    }
    this.#correct(gaps, elements);
  }

  /**
   * What was planned from the column is not quite what comes of it: text no longer flows around a picture on the page
   * before. A gap moves all below it alike, so one measurement serves for many; only those in cells stand side by side.
   */
  #correct(gaps: readonly Gap[], elements: readonly HTMLElement[]): void {
    const measureAll = () => {
      const measure = ruler(this.paper);
      return elements.map(element => measure(element).bottom);
    };
    let bottoms = measureAll();
    let moved = 0;
    for (const [index, { bottom, height, inCell }] of gaps.entries()) {
      const element = elements[index];
      const error = bottom - (bottoms[index] ?? bottom) - moved;
      if (!element || Math.abs(error) < (inCell ? 4 : 0.5)) continue;
      const corrected = Math.max(0, height + error);
      element.style.height = `${corrected}px`;
      moved = inCell ? 0 : moved + corrected - height;
      if (inCell) bottoms = measureAll();
    }
  }
}

const gapsIn = (view: EditorView) => [...view.dom.querySelectorAll<HTMLElement>(".gap")];
