/** New things in a document: their nodes, and how they get to the caret. */
import type { Mark, Node } from "prosemirror-model";
import { Selection, TextSelection, type Transaction } from "prosemirror-state";
import { base64Of } from "../../../../main/common/base64.ts";
import { latexToOmml } from "../../../../main/common/equations/read-latex.ts";
import { EMU_PER_PX } from "../../../../main/common/units.ts";
import { xmlElement } from "../../../../main/common/xml/patch.ts";
import { pictureXml } from "../../../../main/docx/new/picture.ts";
import { namespaces } from "../../../../main/docx/package/namespaces.ts";
import type { Picture } from "../../common/office-picture.ts";
import { changed } from "../model/properties.ts";
import {
  type Brought,
  linkOf,
  marks,
  newId,
  nodes,
  pathOf,
  rPrOf,
  schema,
  type Wrapper,
} from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { withLooks } from "../model/table-look.ts";
import { TWIPS_PER_PX } from "../showing/css.ts";
import type { Looks } from "../showing/looks.ts";
import { sectionOf } from "../showing/section.ts";
import type { Range } from "./cells.ts";
import { deleteSelected } from "./deleting.ts";
import { changedRun, linkLook, marksAt, noLinkLook } from "./format.ts";
import { leaveObject } from "./selected-object.ts";

/** The room for something at a place, in twips: the text's width and height, or its cell's share of the width. */
export function roomAt(doc: Node, pos: number, source: Source): { width: number; height: number } {
  const $pos = doc.resolve(pos);
  const page = sectionOf($pos.node(1), source);
  let width = page.pageWidth - page.marginLeft - page.marginRight;
  for (let depth = 2; depth <= $pos.depth; depth++) {
    const { type, attrs } = $pos.node(depth);
    if (type === nodes.cell)
      width = Math.max(
        360,
        (Number(/<w:tcW[^>]*w:w="(\d+)"[^>]*"dxa"/.exec(attrs.open)?.[1]) ||
          width / $pos.node(depth - 1).childCount) - 216,
      );
  }
  return { width, height: page.pageHeight - page.marginTop - page.marginBottom };
}

/** The room for a picture among the words at the caret. */
export function roomInText({ doc, selection: { $from } }: Transaction, looks: Looks) {
  const { width, height } = roomAt(doc, $from.pos, looks.source);
  const { indentLeftTwips: left = 0, indentRightTwips: right = 0 } = looks.paragraph(
    $from.parent.attrs.pPr ?? "",
  ).format;
  return { width: Math.max(360, width - left - right), height };
}

/** Behind an object that is selected, or in the place of selected words. */
export const insertInline = (tr: Transaction, node: Node): Transaction =>
  replaceInline(leaveObject(tr), node);

/** In the place of whatever is selected. */
export function replaceInline(tr: Transaction, node: Node): Transaction {
  const set = marksAt(tr);
  return deleteSelected(tr).replaceSelectionWith(node.mark(set), false);
}

/** As large as it is, unless there is less room. */
export function pictureNode(
  { bytes, format, width, height }: Picture,
  room: ReturnType<typeof roomAt>,
  alt = "",
): Node {
  const scale = Math.min(
    1,
    room.width / TWIPS_PER_PX / width,
    (room.height * 0.95) / TWIPS_PER_PX / height,
  );
  const [x = 0, y = 0] = [width, height].map(size => Math.round(size * scale * EMU_PER_PX));
  const number = newId();
  const id = `rId${number}`;
  const brings: Brought = {
    pictures: { [id]: `data:image/${format};base64,${base64Of(bytes)}` },
  };
  return nodes.object.create({
    xml: pictureXml({ id, number, alt, x, y }),
    brings,
  });
}

export const equationNode = (latex: string, standsAlone = false): Node =>
  ommlNode(latexToOmml(latex), standsAlone);

/** An equation with that content. */
export function ommlNode(content: string, standsAlone = false): Node {
  const declared = { "xmlns:m": namespaces.m };
  const xml = standsAlone
    ? xmlElement("m:oMathPara", declared, xmlElement("m:oMath", {}, content))
    : xmlElement("m:oMath", declared, content);
  return nodes.object.create({ xml, bare: true });
}

export interface NewCell {
  readonly blocks: readonly Node[];
  readonly span?: number;
  /** Over several rows: the first cell, and those below it. */
  readonly merges?: "restart" | "continue" | undefined;
  /** The `w:shd` of its ground. */
  readonly shading?: string | undefined;
}

/** A table with lines, as wide as it is told. Its columns have one width, or share it as `shares` says for each. */
export function tableNode(
  rows: readonly (readonly NewCell[])[],
  width: number,
  source: Source,
  shares: readonly number[] = [],
  margin = 108,
): Node {
  const sum = (numbers: readonly number[]) => numbers.reduce((all, one) => all + one, 0);
  const spanOf = (cells: readonly NewCell[]) => sum(cells.map(({ span = 1 }) => span));
  const count = Math.max(...rows.map(spanOf));
  const parts = shares.length === count ? shares : Array<number>(count).fill(1);
  const columns = parts.map(part => Math.floor((width * part) / sum(parts)));
  const line = (side: string) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="auto"/>`;
  const borders = ["top", "left", "bottom", "right", "insideH", "insideV"].map(line).join("");
  const margins = `<w:tblCellMar><w:left w:w="${margin}" w:type="dxa"/><w:right w:w="${margin}" w:type="dxa"/></w:tblCellMar>`;
  const open = `<w:tbl><w:tblPr><w:tblW w:w="${sum(columns)}" w:type="dxa"/><w:tblBorders>${borders}</w:tblBorders>${margins}</w:tblPr><w:tblGrid>${columns.map(column => `<w:gridCol w:w="${column}"/>`).join("")}</w:tblGrid>`;
  const cellOf = (
    { blocks, span = 1, merges, shading = "" }: NewCell,
    index: number,
    row: readonly NewCell[],
  ) => {
    const start = spanOf(row.slice(0, index));
    const merged =
      (span > 1 ? `<w:gridSpan w:val="${span}"/>` : "") +
      (merges ? xmlElement("w:vMerge", { "w:val": merges }) : "") +
      shading;
    return nodes.cell.createAndFill(
      {
        open: `<w:tc><w:tcPr><w:tcW w:w="${sum(columns.slice(start, start + span))}" w:type="dxa"/>${merged}</w:tcPr>`,
      },
      blocks,
    ) as Node;
  };
  const filled = rows.map(cells => [
    ...cells,
    ...Array<NewCell>(count - spanOf(cells)).fill({ blocks: [] }),
  ]);
  return withLooks(
    nodes.table.create(
      { open },
      filled.map(cells => nodes.row.create(null, cells.map(cellOf))),
    ),
    source.context,
  );
}

/** Below the caret's paragraph, or above it when the caret is at its start. The caret goes into the first cell. */
export function insertTable(tr: Transaction, size: number, source: Source): Transaction {
  const { $to } = tr.selection;
  const blank = blankLine(tr);
  // With the usual space below a paragraph, the text would cling to the top of its cell.
  const spacing = { "w:spacing": { "w:before": 40, "w:after": 40 } };
  const inCell = nodes.paragraph.create({ pPr: changed("w:pPr", blank.attrs.pPr, spacing) });
  const table = tableNode(
    Array(size).fill(Array(size).fill({ blocks: [inCell] })),
    roomAt(tr.doc, $to.pos, source).width,
    source,
  );
  const pos = !$to.parent.isTextblock
    ? $to.pos
    : $to.parentOffset === 0
      ? $to.before()
      : $to.after();
  const { nodeBefore, nodeAfter } = tr.doc.resolve(pos);
  const blocks = withRoomAround([table], nodeBefore, nodeAfter, blank);
  tr.insert(pos, blocks);
  const start = pos + blocks.indexOf(table) * blank.nodeSize;
  return tr.setSelection(Selection.near(tr.doc.resolve(start + 1)));
}

/** What is typed in it looks like the text at the caret. */
export const blankLine = (tr: Transaction): Node =>
  nodes.paragraph.create({ pPr: changed("w:pPr", "", { "w:rPr": rPrOf(marksAt(tr)) }) });

/**
 * Blocks that are to stand between two others, with the blank lines that their tables need: two that touch are one to
 * Word, and one at the very end leaves no place to write below it.
 */
export function withRoomAround(
  blocks: readonly Node[],
  before: Node | null,
  after: Node | null,
  blank: Node = nodes.paragraph.create(),
): Node[] {
  const touches = blocks[0]?.type === nodes.table && before?.type === nodes.table;
  const isLast = blocks.at(-1)?.type === nodes.table && !after?.isTextblock;
  return [...(touches ? [blank] : []), ...blocks, ...(isLast ? [blank] : [])];
}

export const pageBreakNode = (): Node =>
  nodes.sign.create({ xml: '<w:br w:type="page"/>', text: "\f" });

export function linkWrapper(href: string): Wrapper {
  const id = newId();
  const target = href.startsWith("#")
    ? { "w:anchor": href.slice(1) }
    : { "xmlns:r": namespaces.r, "r:id": `rId${id}` };
  return {
    id,
    href,
    open: xmlElement("w:hyperlink", target).replace(/\/>$/, ">"),
    close: "</w:hyperlink>",
  };
}

/** The marks of a text that stands in this link, or without one in none. */
export function inLink(set: readonly Mark[], link: Wrapper | undefined): readonly Mark[] {
  const others = pathOf(set).filter(({ href }) => href === undefined);
  // A tracked insertion may stand in a link, but no link in one.
  const tracked = others.findIndex(({ open }) => /^<w:(?:ins|moveTo)\s/.test(open));
  const path = others.toSpliced(tracked < 0 ? others.length : tracked, 0, ...(link ? [link] : []));
  return path.length > 0
    ? marks.within.create({ path }).addToSet(set)
    : marks.within.removeFromSet(set);
}

/** The whole link that the selection begins in. */
export function linkAt({ $from }: Selection): (Range & { href: string }) | undefined {
  const link = linkOf($from.nodeAfter?.marks ?? []) ?? linkOf($from.nodeBefore?.marks ?? []);
  if (!link) return undefined;
  const places: number[] = [];
  $from.parent.forEach((node, offset) => {
    if (linkOf(node.marks)?.id === link.id)
      places.push($from.start() + offset, $from.start() + offset + node.nodeSize);
  });
  return { from: Math.min(...places), to: Math.max(...places), href: link.href ?? "" };
}

/** Makes a link of a range, or with an empty address plain text again. With a text, that takes the range's place. */
export function setLink(tr: Transaction, range: Range, href: string, text?: string): Transaction {
  const { from } = range;
  if (text) {
    const words = schema.text(text, marksAt(tr));
    tr.setSelection(TextSelection.create(tr.doc, from, range.to));
    deleteSelected(tr).insert(from, words);
  }
  const to = text ? from + text.length : range.to;
  const link = href ? linkWrapper(href) : undefined;
  tr.doc.nodesBetween(from, to, (node, pos) => {
    if (!node.isInline) return;
    const around = marks.within.isInSet(inLink(node.marks, link));
    const [start, end] = [Math.max(from, pos), Math.min(to, pos + node.nodeSize)];
    tr.removeMark(start, end, marks.within);
    if (around) tr.addMark(start, end, around);
    tr.addMark(start, end, changedRun(node.marks, href ? linkLook : noLinkLook));
  });
  return tr;
}

/** A comment on what is selected, or on the place of the caret. */
export function insertComment(tr: Transaction, text: string, author: string): Transaction {
  const { from, to, $from, $to } = tr.selection;
  const [start, end] =
    $from.parent.isTextblock && $to.parent.isTextblock
      ? [from, to]
      : Array<number>(2).fill(Selection.findFrom($from, 1, true)?.from ?? from);
  const id = newId();
  const set = marksAt(tr).filter(mark => mark.type === marks.run);
  const edge = (name: string) =>
    nodes.marker.create({ xml: `<w:commentRange${name} w:id="${id}"/>` }, null, set);
  const brings: Brought = {
    comment: { text, author, date: new Date().toISOString().replace(/\.\d+/, "") },
  };
  const reference = nodes.object.create(
    { xml: `<w:commentReference w:id="${id}"/>`, brings },
    null,
    set,
  );
  return tr.insert(end ?? to, [edge("End"), reference]).insert(start ?? from, edge("Start"));
}
