/*
 * Cuts the XML of one part into ProseMirror blocks that carry the text they were read from. A
 * cursor, reached, moves on as text is handed out, so what makes no node falls into the text that
 * a neighbour carries. #read looks through wrappers and hands the rest to #node, which makes
 * paragraphs with the inline and field readers, and tables, rows and cells by calling #read again.
 * As all share the cursor, spans must be read in document order.
 */
import type { Node } from "prosemirror-model";
import { childXml, removeChildren } from "../../../../main/common/xml/patch.ts";
import type { XmlSpan } from "../../../../main/common/xml/tags.ts";
import { scanBody } from "../../../../main/docx/body/scan.ts";
import type { DocxReadContext } from "../../../../main/docx/context.ts";
import { noteShown } from "./controls.ts";
import { FieldReader } from "./fields.ts";
import { InlineReader, SHOWS_NOTHING } from "./read-inline.ts";
import { FILLER, nodes, type Wrapper } from "./schema.ts";
import { withLooks } from "./table-look.ts";
import { opened, wrappedBy } from "./wrappers.ts";

/** A paragraph as the file has it. */
export interface Original {
  readonly node: Node;
  /**
   * The whole paragraph as written, with the w:sectPr that has been taken out of the node's pPr.
   */
  readonly xml: string;
  /** Of the section that it ends. */
  readonly sectPr?: string;
}

/** What a container holds. All else in it stays as the text between them. */
type Holds = "blocks" | "w:tr" | "w:tc";

/** Makes nodes of the blocks of one part. Joined again, they give every character of it back. */
export class BlockReader {
  /**
   * The key is the paragraph's offset in the part, the same as the at of its node; fillers are not
   * entered.
   */
  readonly paragraphs = new Map<number, Original>();
  /** All before this place belongs to some node. */
  reached = 0;
  readonly #xml: string;
  readonly #context: DocxReadContext;
  readonly #inline: InlineReader;
  readonly #fields = new FieldReader();

  constructor(xml: string, context: DocxReadContext) {
    this.#xml = xml;
    this.#context = context;
    this.#inline = new InlineReader(context);
  }

  /** The blocks of the body, a few at a time, and at last what stands behind them. */
  *body(start: number): Generator<Node[], { lead: string; sectPr: string; tail: string }> {
    this.reached = start;
    let last: XmlSpan | undefined;
    for (const span of scanBody(this.#xml, start)) {
      const blocks = this.#read(span, "blocks", []);
      // It makes no node and leaves the cursor where it is. It ends the body only while no block
      // follows; otherwise its text goes with that block.
      if (span.name === "w:sectPr") last = span;
      else if (blocks.length > 0) last = undefined;
      yield blocks;
    }
    // Without a closing section the first two slices are empty and all that remains is the tail.
    const lead = this.#upTo(last?.start ?? this.reached);
    return {
      lead,
      sectPr: this.#upTo(last?.end ?? this.reached),
      tail: this.#upTo(this.#xml.length),
    };
  }

  /** The blocks among some elements. */
  blocks(spans: readonly XmlSpan[]): Node[] {
    // Unlike body, this does not set reached, which must already stand where the text before the
    // first span begins.
    return this.filled(spans.flatMap(span => this.#read(span, "blocks", [])));
  }

  filled(blocks: Node[]): Node[] {
    return blocks.length > 0 ? blocks : [nodes.paragraph.create({ at: FILLER })];
  }

  #upTo(end: number): string {
    const text = this.#xml.slice(this.reached, end);
    this.reached = end;
    return text;
  }

  #read(span: XmlSpan, holds: Holds, within: readonly Wrapper[]): Node[] {
    const inner = wrappedBy(this.#xml, span);
    const first = inner[0];
    if (first) {
      const from = this.reached;
      // The children hold this very object in within, so close can be filled in after they have
      // been read.
      const wrapper: Wrapper = { id: span.start, open: this.#upTo(first.start), close: "" };
      const found = inner.flatMap(child => this.#read(child, holds, [...within, wrapper]));
      // With no node to carry it, the wrapper's text is given back to the cursor for whatever
      // comes next.
      if (found.length > 0) wrapper.close = this.#upTo(span.end);
      else this.reached = from;
      noteShown(wrapper, found);
      return found;
    }
    if (holds === "blocks" ? !isBlock(span) : span.name !== holds) return [];
    const from = this.reached;
    const placed = { at: span.start, lead: this.#upTo(span.start), within };
    const node = this.#node(span, placed);
    if (node) return [node];
    // #node may have moved the cursor past the opening tag, so the span is taken again from its
    // start.
    if (holds === "blocks") return [nodes.kept.create({ ...placed, xml: this.#again(span) })];
    this.reached = from;
    return [];
  }

  #again({ start, end }: XmlSpan): string {
    this.reached = start;
    return this.#upTo(end);
  }

  #node(span: XmlSpan, placed: object): Node | undefined {
    if (span.name === "w:p") return this.#paragraph(this.#again(span), span.start, placed);
    const type = containers[span.name];
    if (!type) return undefined;
    const { inside, children } = opened(this.#xml, span);
    const head = children.findLast(({ name }) =>
      /^w:(?:tblPr|tblGrid|tblPrEx|trPr|tcPr)$/.test(name),
    );
    // The opening text may reach to the end of the last property element only if no content stands
    // before that; otherwise the content would vanish into it. With tblPr, tblGrid and tr it ends
    // behind tblGrid.
    const isHeadFirst = children.every(
      child => child.start > (head?.start ?? 0) || !/^w:(?:p|tr|tc|tbl|sdt)$/.test(child.name),
    );
    const open = this.#upTo(head && isHeadFirst ? head.end : inside);
    let content = children.flatMap(child =>
      child.start < this.reached ? [] : this.#read(child, type.holds, []),
    );
    // This comes before the filler, as a self-closing cell has no inside to put a paragraph in. A
    // cell with only an empty tcPr also ends its opening text in a slash, but it has a child and
    // goes on.
    if (open.endsWith("/>") && children.length === 0) return undefined;
    if (type.holds === "blocks") content = this.filled(content);
    if (content.length === 0) return undefined;
    const node = type.node.create({ ...placed, open, close: this.#upTo(span.end) }, content);
    return type.node === nodes.table ? withLooks(node, this.#context) : node;
  }

  #paragraph(xml: string, at: number, placed: object): Node {
    const { open, pPr: written, pieces } = this.#inline.paragraph(xml);
    const sectPr = written.includes("<w:sectPr") ? childXml(written, "w:sectPr") : undefined;
    const pPr = sectPr ? removeChildren(written, "w:sectPr") : written;
    const content = this.#fields.read(this.#inline.content(pieces));
    const node = nodes.paragraph.create({ ...placed, open, pPr }, content);
    this.paragraphs.set(at, { node, xml, sectPr });
    return node;
  }
}

const containers: Readonly<Record<string, { node: typeof nodes.table; holds: Holds }>> = {
  "w:tbl": { node: nodes.table, holds: "w:tr" },
  "w:tr": { node: nodes.row, holds: "w:tc" },
  "w:tc": { node: nodes.cell, holds: "blocks" },
};

/**
 * An sdt or customXml gets here only when nothing was found inside, and stays text. An element of
 * an unknown name counts as a block, so that it is kept.
 */
function isBlock({ name }: XmlSpan): boolean {
  return !SHOWS_NOTHING.test(name) && !/^w:(?:sectPr|tcPr|sdt|customXml)$/.test(name);
}
