import type { Node } from "prosemirror-model";
import { Selection, type Transaction } from "prosemirror-state";
import { nodes } from "../model/schema.ts";

type Stretch = readonly [from: number, to: number];

/** Whether the two ends of a selection lie in different cells, or one in a table and one outside. */
export function crossesCells({ $from, $to }: Selection): boolean {
  const shared = $from.sharedDepth($to.pos);
  return [$from, $to].some(end => {
    for (let depth = end.depth; depth > shared; depth--)
      if (end.node(depth).type === nodes.cell) return true;
    return false;
  });
}

/** Deletes what is selected. A table that is selected in part keeps its rows and cells, and loses only their text. */
export function deleteSelected(tr: Transaction): Transaction {
  const { selection, doc } = tr;
  if (selection.empty) return tr;
  if (!crossesCells(selection)) return tr.deleteSelection();
  for (const [from, to] of stretchesIn(doc, 0, selection.from, selection.to).reverse()) {
    const start = Selection.findFrom(doc.resolve(from), 1, true)?.from ?? from;
    const end = Selection.findFrom(doc.resolve(to), -1, true)?.to ?? to;
    const inner =
      start < end &&
      !crossesCells(Selection.fromJSON(doc, { type: "text", anchor: start, head: end }));
    if (inner) tr.delete(start, end);
    else if (start < end && from < to) tr.delete(from, to);
  }
  return tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(selection.from, -1))));
}

/** The stretches of a range in a node that pass no border of a cell. */
function stretchesIn(parent: Node, start: number, from: number, to: number): Stretch[] {
  const stretches: Stretch[] = [];
  let reached = from;
  parent.nodesBetween(
    from - start,
    to - start,
    (node, pos) => {
      const isCut = pos < from || pos + node.nodeSize > to;
      if (node.type !== nodes.table || !isCut) return node.type === nodes.section;
      if (reached < pos) stretches.push([reached, pos]);
      node.descendants((cell, offset) => {
        if (cell.type !== nodes.cell) return true;
        const inside = pos + offset + 2;
        const [first, last] = [Math.max(from, inside), Math.min(to, inside + cell.content.size)];
        if (first < last) stretches.push(...stretchesIn(cell, inside, first, last));
        return false;
      });
      reached = pos + node.nodeSize;
      return false;
    },
    start,
  );
  return reached < to ? [...stretches, [reached, to]] : stretches;
}
