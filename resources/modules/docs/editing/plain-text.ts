import type { Fragment, Node } from "prosemirror-model";
import { nodes } from "../model/schema.ts";

/** What other programs are given: a line for each paragraph and each row, and tabs between cells, as a sheet reads them. */
export function plainTextOf(content: Fragment): string {
  return content.firstChild?.isInline
    ? content.textBetween(0, content.size)
    : content.content.map(textOf).join("\n");
}

function textOf(node: Node): string {
  if (node.type === nodes.row) return node.children.map(cellText).join("\t");
  return node.isTextblock || node.isAtom ? node.textContent : plainTextOf(node.content);
}

/** A cell that is merged over several columns fills the first of them. */
function cellText(cell: Node): string {
  const text = plainTextOf(cell.content);
  const written = /[\t\n"]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
  return written + "\t".repeat(Math.max(0, (cell.attrs.look.colspan ?? 1) - 1));
}
