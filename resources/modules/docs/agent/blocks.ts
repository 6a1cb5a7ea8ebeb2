/** The document as the model reads it: a numbered list of paragraphs and tables. */
import type { Node } from "prosemirror-model";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { readableTextOf } from "../../../../main/docx/xml/raw-text.ts";
import { nodes } from "../model/schema.ts";
import { additionsTo } from "../paging/labels.ts";
import type { Looks } from "../showing/looks.ts";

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
    ? node.textContent
    : node.children.map(textOf).join(node.isTextblock ? "" : " ¶ ");
}

function objectText(xml: string): string {
  if (/^<w:(?:del|moveFrom)\b/.test(xml)) return "";
  const kind = xml.startsWith("<m:")
    ? "equation"
    : (/^<w:(\w+)Reference/.exec(xml)?.[1] ?? "object");
  const words = readableTextOf(xml, 500) || attributeIn(xml, "wp:docPr", "descr");
  return words ? `⟦${kind}: ${words}⟧` : `⟦${kind}⟧`;
}
