import type { Node, ResolvedPos } from "prosemirror-model";
import { Plugin, PluginKey } from "prosemirror-state";
import { Decoration, DecorationSet, type EditorView } from "prosemirror-view";
import { placeFree } from "../showing/anchors.ts";
import { TWIPS_PER_PX } from "../showing/css.ts";
import { make, ruler } from "../showing/dom.ts";
import type { Looks } from "../showing/looks.ts";
import { sectionOf } from "../showing/section.ts";
import { setTabs } from "../showing/tabs.ts";
import { Breaker, childrenOf, type Gap } from "./breaks.ts";
import { additionsTo } from "./labels.ts";
import { Margins } from "./margins.ts";
import { numberNotes } from "./note-marks.ts";
import type { Page } from "./pages.ts";
import { Resting } from "./resting.ts";
import { drawSheets } from "./sheets.ts";

/** A layout that is quicker than this, in milliseconds, follows every key; a slower one is debounced, the longer the slower. */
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
  /** Gives the paper its room on the desk, before anything is scrolled there. */
  makeRoom?: () => void;
  readonly margins: Margins;
  readonly resting: Resting;
  readonly #labels = decorationHolder();
  readonly #gaps = decorationHolder();
  readonly #done: () => void;
  #view?: EditorView;
  #timer?: ReturnType<typeof setTimeout>;
  #cost = 0;
  #laidOut?: Node;

  constructor(looks: Looks, done: () => void) {
    this.paper = make("div", "paper", looks.rootCss, this.sheets, this.text);
    this.sheets.ariaHidden = "true";
    this.margins = new Margins(looks, this.paper, () => {
      if (this.#view) this.#after(this.#view, 0);
    });
    this.resting = new Resting(this.paper);
    this.#done = done;
  }

  get plugins(): Plugin[] {
    const following = new Plugin({
      view: view => {
        this.#view = view;
        return {
          update: ({ state }, before) => {
            if (state.selection !== before.selection) this.follow();
            if (state.doc !== before.doc) this.#edited(view);
          },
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
    this.#after(view, this.#cost < QUICK ? 0 : PAUSE + this.#cost);
  }

  #after(view: EditorView, delay: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      // Redrawing the line would end what an input method is composing in it.
      if (view.composing) this.#after(view, PAUSE);
      else if (this.#stillHolds(view)) this.#laidOut = view.state.doc;
      else this.#keepingCaretInSight(view);
    }, delay);
  }

  /** The line that is being typed may go to the next page. Until that is there, nothing can be scrolled so far. */
  #keepingCaretInSight(view: EditorView): void {
    const isInSight = () => {
      const { top, bottom } = view.coordsAtPos(view.state.selection.head);
      const desk = this.paper.closest(".desk");
      const seen = desk?.getBoundingClientRect();
      const isAtEnd = desk && desk.scrollTop + desk.clientHeight >= desk.scrollHeight - 1;
      return seen && top >= seen.top && (bottom <= seen.bottom || isAtEnd);
    };
    const wasInSight = view.hasFocus() && isInSight();
    this.now();
    if (wasInSight && !isInSight()) view.dispatch(view.state.tr.scrollIntoView());
  }

  /** Words that have changed within the lines of one paragraph move nothing else. */
  #stillHolds(view: EditorView): boolean {
    const [before, { doc }] = [this.#laidOut, view.state];
    const start = before?.content.findDiffStart(doc.content);
    const end = before?.content.findDiffEnd(doc.content);
    if (!before || !start || !end) return false;
    const [$then, $now] = [before.resolve(start), doc.resolve(start)];
    const othersIn = ({ parent }: ResolvedPos) => parent.children.filter(({ isText }) => !isText);
    const block = blockAt(view, $now);
    return (
      $now.parent.isTextblock &&
      end.a <= $then.end() &&
      end.b <= $now.end() &&
      String(othersIn($then)) === String(othersIn($now)) &&
      !(view.nodeDOM($now.before()) as Element).querySelector(".gap") &&
      block !== null &&
      this.resting.hasItsHeight(block)
    );
  }

  /** To be called when another part of the paper has come into view. */
  follow(): void {
    const view = this.#view;
    if (!view || view.isDestroyed) return;
    const { $anchor, $head } = view.state.selection;
    this.resting.showAround([blockAt(view, $anchor), blockAt(view, $head)]);
  }

  now(): void {
    clearTimeout(this.#timer);
    const view = this.#view;
    if (!view || view.isDestroyed || !this.paper.isConnected) return;
    const start = performance.now();
    const { looks, usualTab } = this.margins;
    this.resting.release();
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
    const sections = childrenOf({ node: view.state.doc, pos: -1, dom: view.dom });
    numberNotes(sections, looks.source);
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
    // A header's tab to the right edge leaves as much room as the page's own number takes.
    setTabs(this.sheets, this.paper, usualTab);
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
    this.resting.measure(this.sheets, view.dom);
    this.follow();
    this.#laidOut = view.state.doc;
    this.makeRoom?.();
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

/** The element of the section's child that a place lies in. */
const blockAt = (view: EditorView, $pos: ResolvedPos) =>
  view.nodeDOM($pos.depth < 2 ? $pos.pos : $pos.before(2)) as Element | null;

const gapsIn = (view: EditorView) => [...view.dom.querySelectorAll<HTMLElement>(".gap")];
