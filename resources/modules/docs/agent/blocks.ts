/** The document as the model reads it: a numbered list of paragraphs and tables. */
import type { Node } from "prosemirror-model";
import { withWrittenEquations } from "../../../../main/common/equations/written.ts";
import { raisedText } from "../../../../main/common/told/raised.ts";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { readableTextOf } from "../../../../main/docx/xml/raw-text.ts";
import { nodes, rPrOf } from "../model/schema.ts";
import { additionsTo } from "../paging/labels.ts";
import type { Looks } from "../showing/looks.ts";

/** In characters, of what an object holds. */
const MOST_WORDS = 500;

export interface Block {
  readonly node: Node;
  readonly from: number;
  readonly to: number;
}

export function blocksOf(doc: Node): Block[] {
  const blocks: Block[] = [];
  doc.descendants((node, from) => {
    if (node.type !== nodes.section) blocks.push({ node, from, to: from + node.nodeSize });
    return node.type === nodes.section;
  });
  return blocks;
}

/** Tells a block in words: "[3] (heading 1) Tuần 1". */
export function describer(doc: Node, looks: Looks): (block: Block, index: number) => string {
  const labels = new Map(
    additionsTo(doc, looks).map(({ from, attrs }) => [from, attrs["data-label"]]),
  );
  return ({ node, from }, index) => {
    if (node.type === nodes.table) {
      const rows = node.children.map(
        (row, r) => `  row ${r}: | ${row.children.map(textOf).join(" | ")} |`,
      );
      return [`[${index}] (table)`, ...rows].join("\n");
    }
    const { level } = looks.paragraph(node.attrs.pPr ?? "");
    const label = labels.get(from);
    return `[${index}] ${level ? `(heading ${level}) ` : ""}${label ? `(list ${label}) ` : ""}${textOf(node)}`;
  };
}

function textOf(node: Node): string {
  if (node.type === nodes.marker) return "";
  if (node.type === nodes.object || node.type === nodes.kept) return objectText(node.attrs.xml);
  return node.isLeaf
    ? raisedText(node.textContent, heightOf(node))
    : node.children.map(textOf).join(node.isTextblock ? "" : " ¶ ");
}

const heightOf = ({ marks }: Node) =>
  /<w:vertAlign w:val="(superscript|subscript)"/.exec(rPrOf(marks))?.[1] as
    | "superscript"
    | "subscript"
    | undefined;

function objectText(xml: string): string {
  if (/^<w:(?:del|moveFrom)\b/.test(xml)) return "";
  const isEquation = xml.startsWith("<m:");
  const kind = isEquation ? "equation" : (/^<w:(\w+)Reference/.exec(xml)?.[1] ?? "object");
  // Half an equation would be another one.
  const length = isEquation ? undefined : MOST_WORDS;
  const words =
    readableTextOf(withWrittenEquations(xml), length).trim() ||
    attributeIn(xml, "wp:docPr", "descr");
  return words ? `⟦${kind}: ${words}⟧` : `⟦${kind}⟧`;
}
