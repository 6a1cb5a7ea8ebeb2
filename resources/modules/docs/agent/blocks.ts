/** The document as the model reads it: a numbered list of paragraphs and tables. */
import type { Node } from "prosemirror-model";
import { z } from "zod";
import { mark } from "../../../../main/common/told/marks.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { linesIn, linesOf, withLabels } from "../../../../main/docx/told/lines.ts";
import { type Telling, tellParagraph } from "../../../../main/docx/told/paragraph.ts";
import { tryParseXml } from "../../../../main/docx/xml/nodes.ts";
import { type Brought, nodes, rPrOf } from "../model/schema.ts";
import { additionsTo } from "../paging/labels.ts";
import type { Looks } from "../showing/looks.ts";
import { noteKeyOf } from "../showing/objects.ts";

export interface Block {
  readonly node: Node;
  readonly from: number;
  readonly to: number;
}

/** The number of a block, a row or a column in what the model sends. */
export const index = z.int().min(0);

export function blocksOf(doc: Node): Block[] {
  const blocks: Block[] = [];
  doc.descendants((node, from) => {
    if (node.type !== nodes.section) blocks.push({ node, from, to: from + node.nodeSize });
    return node.type === nodes.section;
  });
  return blocks;
}

/** How many columns a cell covers. */
export const spanOf = (cell: Node): number => cell.attrs.look.colspan ?? 1;

/** Tells a block in words: "[3] (heading 1) Tuần 1". Each row of a table has a line of its own behind the first. */
export function describer(
  doc: Node,
  looks: Looks,
  graphics: Telling["graphics"],
): (block: Block, index: number) => string[] {
  const labels = new Map<Node["attrs"], string>();
  for (const { from, attrs } of additionsTo(doc, looks))
    if (attrs["data-label"]) labels.set(doc.nodeAt(from)?.attrs ?? {}, attrs["data-label"]);
  const telling = { ...tellingOf(doc, looks), graphics };

  function textOf(node: Node): string {
    if (node.type === nodes.paragraph) return paragraphText(node, telling);
    const block = node.type === nodes.kept && tryParseXml(node.attrs.xml);
    if (block) return withLabels(linesOf(block, telling), telling).join(" ¶ ");
    return node.children
      .map(child => [labels.get(child.attrs), textOf(child)].filter(Boolean).join(" "))
      .join(" ¶ ");
  }

  /** One that is merged over several columns fills the first of them. */
  const toldCell = (cell: Node) => textOf(cell) + " | ".repeat(spanOf(cell) - 1);

  return ({ node }, index) => {
    if (node.type === nodes.table)
      return [
        `[${index}] (table)`,
        ...node.children.map(
          (row, r) => `  row ${r}: | ${row.children.map(toldCell).join(" | ")} |`,
        ),
      ];
    const { level } = looks.paragraph(node.attrs.pPr ?? "");
    const label = labels.get(node.attrs);
    return [
      `[${index}] ${level ? `(heading ${level}) ` : ""}${label ? `(list ${label}) ` : ""}${textOf(node)}`,
    ];
  };
}

/** What the words of a document depend on, with the notes and comments that no file has yet. */
function tellingOf(doc: Node, { source, lists }: Looks): Omit<Telling, "graphics"> {
  const [notes, comments] = [new Map(source.notes), [...source.comments]];
  doc.descendants(({ attrs }) => {
    const { note, comment }: Brought = attrs.brings ?? {};
    if (note) notes.set(noteKeyOf(attrs.xml) ?? "", note);
    if (comment) comments.push({ ...comment, id: /w:id="(\d+)"/.exec(attrs.xml)?.[1] ?? "" });
  });
  return { context: { ...source.context, numbering: lists }, notes, comments };
}

function paragraphText(paragraph: Node, telling: Telling): string {
  const { pPr } = paragraph.attrs;
  const element = tryParseXml(`<w:p>${pPr}${paragraph.children.map(inlineXml).join("")}</w:p>`);
  if (!element) return paragraph.textContent;
  const { text, boxes } = tellParagraph(element, telling);
  const inBoxes = boxes.map(box =>
    mark("text box", withLabels(linesIn(box, telling), telling).join(" ¶ ")),
  );
  return [text, ...inBoxes].join("");
}

/** What stands around the runs of a paragraph has nothing to tell. */
function inlineXml(node: Node): string {
  if (node.type === nodes.marker || node.attrs.bare) return node.attrs.xml;
  const content = node.isText
    ? `<w:t xml:space="preserve">${escapeXmlText(node.text ?? "")}</w:t>`
    : node.attrs.xml;
  return `<w:r>${rPrOf(node.marks)}${content}</w:r>`;
}
