/**
 * Where the pages of a document end. The text is measured as one long column; wherever it would pass the foot of a
 * page, a gap is planned that takes it to the head of the next.
 */

import type { Node } from "prosemirror-model";
import type { EditorView } from "prosemirror-view";
import { firstWhere } from "../../../../main/common/binary-search.ts";
import { rawFlagOn } from "../../../../main/docx/xml/raw.ts";
import { nodes } from "../model/schema.ts";
import { type Box, childElements, copyWithRows, lengthOf, make } from "../showing/dom.ts";
import { noteKeyOf } from "../showing/objects.ts";
import type { Margin, Margins } from "./margins.ts";
import { markOnPage } from "./note-marks.ts";
import { type Page, Pages } from "./pages.ts";

export interface Gap {
  readonly pos: number;
  readonly kind: "block" | "line" | "row";
  readonly height: number;
  /** Where it has to end. */
  readonly bottom: number;
  readonly inCell: boolean;
}

/** How far a column of text has come. */
interface Cursor {
  page: number;
  /** By how much the gaps so far have moved it down. */
  shift: number;
  /** A page break has ended the block before. */
  mustTurn?: boolean;
  readonly inCell: boolean;
  /** Of the table that it is in, on every further page. */
  head?: Head | undefined;
}

/** The rows that are repeated, in an element that stands at its place across the sheet. */
interface Head {
  readonly height: number;
  readonly element: HTMLElement;
}

/** A node with its place and its element. */
interface Shown {
  readonly node: Node;
  readonly pos: number;
  readonly dom: HTMLElement;
}

/** A row that is lower than this share of the page moves to the next one whole. */
const LOW_ROW = 0.12;
/** The head of a table is repeated unless it takes more than this share of the page. */
const HIGHEST_HEAD = 0.3;
const NOTES_RULE = 10;

/** The elements of a node's children, with their places. */
export function childrenOf({ node, pos, dom }: Shown): Shown[] {
  const elements = childElements(dom instanceof HTMLTableElement ? (dom.tBodies[0] ?? dom) : dom);
  const children: Shown[] = [];
  node.forEach((child, offset, index) => {
    const element = elements[index];
    if (element) children.push({ node: child, pos: pos + 1 + offset, dom: element });
  });
  return children;
}

/** Once on a page, however many cells run on to it. */
function setHead(page: Page, { height, element }: Head): void {
  if (page.tableHead) return;
  page.tableHead = element.cloneNode(true) as HTMLElement;
  page.tableHead.style.top = `${page.textTop - page.top}px`;
  page.textTop += height;
}

function setNote(page: Page, note: Margin): void {
  page.textBottom -= note.height + (page.notes.push(note) === 1 ? NOTES_RULE : 0);
}

const isPageBreak = (node: Node) => node.attrs.text === "\f";

export class Breaker {
  readonly gaps: Gap[] = [];
  readonly pages: Pages;
  readonly #view: EditorView;
  readonly #margins: Margins;
  readonly #measure: (what: Element | Box) => Box;
  #sectionNode: Node | undefined;
  /** The footnotes on each page that have numbers. */
  readonly #counted = new Map<Page, number>();
  /** They stand at the end of the text. */
  readonly #endnotes: (() => Margin | undefined)[] = [];

  /** The view shows no gaps meanwhile, and its text begins at the top of the paper. */
  constructor(view: EditorView, margins: Margins, measure: (what: Element | Box) => Box) {
    this.#view = view;
    this.#margins = margins;
    this.#measure = measure;
    this.pages = new Pages(margins);
    const cursor: Cursor = { page: 0, shift: 0, inCell: false };
    const sections = childrenOf({ node: view.state.doc, pos: -1, dom: view.dom });
    for (const section of sections) this.#section(section, cursor);
    const last = sections.at(-1)?.dom.lastElementChild ?? view.dom;
    this.#end(this.#measure(last).bottom + cursor.shift, cursor);
  }

  /** Puts the endnotes below the end of the text, and on as many more pages as they need. */
  #end(textEnd: number, cursor: Cursor): void {
    let top = textEnd;
    for (const read of this.#endnotes) {
      const note = read();
      if (!note) continue;
      if (top + note.height + NOTES_RULE > this.#page(cursor).textBottom) {
        cursor.page++;
        top = this.#page(cursor).textTop;
      }
      setNote(this.#page(cursor), note);
    }
  }

  #section(section: Shown, cursor: Cursor): void {
    const box = this.#measure(section.dom);
    this.#sectionNode = section.node;
    const onNewPage = this.pages.enter(section.node);
    const inColumns = section.dom.style.columnCount !== "";
    if (section.pos === 0) cursor.shift = this.pages.at(0).textTop - box.top;
    else if (onNewPage || cursor.mustTurn || (inColumns && !this.#fits(box.bottom, cursor)))
      this.#turn(cursor, section.pos, "block", box.top);
    if (!inColumns) this.#blocks(childrenOf(section), cursor);
  }

  #page({ page }: Cursor): Page {
    return this.pages.at(page);
  }

  #fits(bottom: number, cursor: Cursor): boolean {
    return bottom + cursor.shift <= this.#page(cursor).textBottom + 0.5;
  }

  #isAtHead(top: number, cursor: Cursor): boolean {
    return top + cursor.shift <= this.#page(cursor).textTop + 2;
  }

  /** Takes what stands at `top` to the head of the next page. `above` and `added` are margins that the gap has below and beside it. */
  #turn(cursor: Cursor, pos: number, kind: Gap["kind"], top: number, above = 0, added = 0): void {
    do cursor.page++;
    while (this.#page(cursor).textTop < top + cursor.shift);
    if (cursor.head) setHead(this.#page(cursor), cursor.head);
    const { textTop } = this.#page(cursor);
    const distance = textTop - top - cursor.shift;
    this.gaps.push({
      pos,
      kind,
      height: Math.max(0, distance - added),
      bottom: textTop - above,
      inCell: cursor.inCell,
    });
    cursor.shift += distance;
    cursor.mustTurn = false;
  }

  /** The space above a block stays after a break that was asked for, and goes at one that just came. */
  #turnBefore({ pos, dom }: Shown, cursor: Cursor, keepsSpace: boolean): void {
    const space = lengthOf(dom, "margin-top");
    let before = dom.previousElementSibling;
    while (before?.matches(".ProseMirror-widget")) before = before.previousElementSibling;
    const shared = Math.min(space, lengthOf(before, "margin-bottom"));
    const { top } = this.#measure(dom);
    this.#turn(
      cursor,
      pos,
      "block",
      keepsSpace ? top - space : top,
      keepsSpace ? 0 : space,
      shared,
    );
  }

  #blocks(blocks: readonly Shown[], cursor: Cursor): void {
    /** The first of those before that want to stay with the next one. */
    let kept: Shown | undefined;
    for (const block of blocks) {
      const { node, dom } = block;
      const { keepNext, pageBreakBefore } = this.#margins.looks.paragraph(
        node.attrs.pPr ?? "",
      ).format;
      const box = this.#measure(dom);
      const wantsPage =
        pageBreakBefore &&
        !cursor.inCell &&
        !this.#isAtHead(box.top - lengthOf(dom, "margin-top"), cursor);
      if (cursor.mustTurn || wantsPage) {
        this.#turnBefore(block, cursor, true);
        kept = undefined;
      }
      const { page } = cursor;
      const moveWhole = () => {
        const movable = [kept, block].find(
          first =>
            first &&
            !this.#isAtHead(
              this.#measure(first.dom).top - lengthOf(first.dom, "margin-top"),
              cursor,
            ),
        );
        if (movable) this.#turnBefore(movable, cursor, false);
        return movable !== undefined;
      };
      if (node.type === nodes.table) this.#table(block, box, cursor, moveWhole);
      else if (node.type === nodes.paragraph) this.#paragraph(block, box, cursor, moveWhole);
      else if (!this.#fits(box.bottom, cursor)) moveWhole();
      kept = keepNext && page === cursor.page ? (kept ?? block) : undefined;
    }
  }

  /** Only now it is known which page a footnote has come to. */
  #countOnPage(mark: HTMLElement, cursor: Cursor): void {
    const page = this.#page(cursor);
    const before = this.#counted.get(page) ?? 0;
    if (mark.dataset.kind) this.#counted.set(page, before + 1);
    if (this.#sectionNode) markOnPage(mark, before, this.#sectionNode, this.#margins.looks.source);
  }

  #paragraph(block: Shown, box: Box, cursor: Cursor, moveWhole: () => boolean): void {
    const { node, pos } = block;
    const end = pos + node.nodeSize - 1;
    let from = pos + 1;
    node.forEach((child, offset) => {
      const at = pos + 1 + offset;
      const key = child.type === nodes.object && noteKeyOf(child.attrs.xml);
      if (key) {
        const mark = this.#view.nodeDOM(at) as HTMLElement;
        const { section } = this.#page(cursor);
        const read = () =>
          this.#margins.note(key, mark.textContent ?? "", section, child.attrs.brings?.note);
        if (key.startsWith("endnote")) {
          this.#endnotes.push(read);
          return;
        }
        const note = read();
        from = this.#lines(
          block,
          box,
          from,
          at,
          this.#line(at).bottom,
          cursor,
          moveWhole,
          note?.height,
        );
        this.#countOnPage(mark, cursor);
        const placed = note && read();
        if (placed) setNote(this.#page(cursor), placed);
      } else if (isPageBreak(child) && !cursor.inCell) {
        this.#lines(block, box, from, at, this.#line(at).bottom, cursor, moveWhole);
        from = at + 1;
        if (from === end) cursor.mustTurn = true;
        else this.#turn(cursor, from, "line", this.#line(from).top);
      }
    });
    if (from < end || !cursor.mustTurn)
      this.#lines(block, box, from, end, box.bottom, cursor, moveWhole);
  }

  #line(pos: number): Box {
    return this.#measure(this.#view.coordsAtPos(pos, 1));
  }

  /** The first place between two whose line reaches below a height. */
  #firstBelow(y: number, from: number, to: number): number {
    return from + firstWhere(to - from, i => this.#line(from + i).bottom > y);
  }

  /** Breaks a stretch of a paragraph until its bottom, with `room` below it, is on a page. Gives where the last page's share begins. */
  #lines(
    block: Shown,
    box: Box,
    start: number,
    to: number,
    bottom: number,
    cursor: Cursor,
    moveWhole: () => boolean,
    room = 0,
  ): number {
    let from = start;
    let mayMove = from === block.pos + 1;
    while (!this.#fits(bottom + room, cursor)) {
      const limit = Math.min(this.#page(cursor).textBottom - cursor.shift, bottom - 1);
      let line = this.#line(this.#firstBelow(limit, from, to));
      const height = Math.max(line.bottom - line.top, lengthOf(block.dom, "line-height"));
      // No single line stays behind, and none goes ahead alone.
      if (box.bottom - line.top < height * 1.6)
        line = { ...line, top: line.top - height, bottom: line.bottom - height };
      const pos = this.#firstBelow((line.top + line.bottom) / 2, from, to);
      if (mayMove && line.top - box.top < height * 1.6 && moveWhole()) mayMove = false;
      else if (
        pos > from &&
        pos < block.pos + block.node.nodeSize - 1 &&
        !this.#isAtHead(this.#line(pos).top, cursor)
      ) {
        const first = this.#line(pos);
        this.#turn(
          cursor,
          pos,
          "line",
          first.top - Math.max(0, height - first.bottom + first.top) / 2,
        );
        from = pos;
        mayMove = false;
      } else break;
    }
    return from;
  }

  #table(table: Shown, box: Box, cursor: Cursor, moveWhole: () => boolean): void {
    if (
      this.#fits(box.bottom, cursor) &&
      this.#margins.looks.source.context.noteNumbers?.size === 0
    )
      return;
    const rows = childrenOf(table);
    const around = cursor.head;
    const headRows = cursor.inCell
      ? 0
      : rows.findIndex(({ node }) => !rawFlagOn(node.attrs.open, "w:tblHeader"));
    const head = headRows > 0 ? this.#headOf(table, rows.slice(0, headRows)) : undefined;
    /** The last row that a merged cell from above reaches. */
    let reach = -1;
    for (const [index, row] of rows.entries()) {
      const isSpanned = index <= reach;
      if (index === headRows) cursor.head = head ?? around;
      reach = Math.max(
        reach,
        ...row.node.children.map(cell => index + (cell.attrs.look.rowspan ?? 1) - 1),
      );
      const { top, bottom } = this.#measure(row.dom);
      const unitBottom = this.#measure((rows[reach] ?? row).dom).bottom;
      const { textTop, textBottom } = this.#page(cursor);
      const share = (unitBottom - top) / (textBottom - textTop);
      const staysWhole =
        share < (row.node.attrs.open.includes("<w:cantSplit") || reach > index ? 1 : LOW_ROW);
      const hasNoRoom = !this.#fits(top + (textBottom - textTop) * 0.04, cursor);
      if (!isSpanned && !this.#fits(unitBottom, cursor) && (staysWhole || hasNoRoom)) {
        if (index === 0) moveWhole();
        else this.#turn(cursor, row.pos, "row", top);
      }
      this.#cells(row, top, bottom, cursor);
    }
    cursor.head = around;
  }

  /** Nothing when it would take too much of each page. */
  #headOf(table: Shown, rows: readonly Shown[]): Head | undefined {
    const doms = rows.map(({ dom }) => dom);
    const boxes = doms.map(dom => this.#measure(dom));
    const height = (boxes.at(-1)?.bottom ?? 0) - (boxes[0]?.top ?? 0);
    if (height >= (this.pages.all.at(-1)?.height ?? 0) * HIGHEST_HEAD) return undefined;
    const { left, width } = this.#across(table.dom);
    const copy = copyWithRows(table.dom, doms);
    Object.assign(copy.style, { margin: 0, width: `${width}px` });
    return { height, element: make("div", "margin", { left: `calc(50% + ${left}px)` }, copy) };
  }

  /** Each cell is a column of its own, and the row grows with the one that reaches furthest. */
  #cells(row: Shown, top: number, bottom: number, cursor: Cursor): void {
    const start = { ...cursor };
    const isBroken = !this.#fits(bottom, cursor);
    for (const cell of childrenOf(row).filter(({ dom }) => !dom.hidden)) {
      const blocks = childrenOf(cell);
      const [first, last] = [blocks[0]?.dom ?? cell.dom, blocks.at(-1)?.dom ?? cell.dom];
      // The cells of a broken row all begin at its top.
      const slack = isBroken
        ? this.#measure(first).top -
          lengthOf(first, "margin-top") -
          lengthOf(cell.dom, "padding-top") -
          top
        : 0;
      const own: Cursor = {
        page: start.page,
        shift: start.shift - slack,
        inCell: true,
        head: cursor.head,
      };
      this.#blocks(blocks, own);
      for (let page = start.page; page < own.page; page++)
        this.pages.at(page).cut = { ...this.#across(row.dom), line: cell.dom.style.borderBottom };
      if (own.page === start.page || cell.node.attrs.look.rowspan > 1) continue;
      const end =
        this.#measure(last).bottom +
        lengthOf(last, "margin-bottom") +
        lengthOf(cell.dom, "padding-bottom");
      cursor.shift = Math.max(cursor.shift, end + own.shift - bottom);
      cursor.page = Math.max(cursor.page, own.page);
    }
  }

  /** `left` counts from the middle of the paper. */
  #across(element: HTMLElement): { left: number; width: number } {
    const [{ left, right }, whole] = [this.#measure(element), this.#measure(this.#view.dom)];
    return { left: left - (whole.left + whole.right) / 2, width: right - left };
  }
}
