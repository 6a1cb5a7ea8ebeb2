import { Fragment, type Node, type ResolvedPos } from "prosemirror-model";
import { Selection, type Transaction } from "prosemirror-state";
import { nodes } from "../model/schema.ts";
import { type Range, selectedCells, selectedRanges } from "./cells.ts";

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

/** A selection from inside a table to inside a table or text, with the tables of which it has the whole text. */
export function wholeRange(selection: Selection): Range {
  const { $from, $to } = selection;
  if (!crossesCells(selection)) return { from: $from.pos, to: $to.pos };
  const shared = $from.sharedDepth($to.pos);
  const tableAround = ($end: ResolvedPos) => {
    for (let depth = 1; depth < $end.depth; depth++) {
      if ($end.node(depth).type !== nodes.table || shared > depth + 1) continue;
      const [first, last] = [$end.start(depth), $end.end(depth)].map((edge, side) =>
        Selection.findFrom($end.doc.resolve(edge), side ? -1 : 1, true),
      );
      if (first && last && first.from >= $from.pos && last.to <= $to.pos)
        return { from: $end.before(depth), to: $end.after(depth) };
    }
    return undefined;
  };
  return {
    from: tableAround($from)?.from ?? $from.pos,
    to: tableAround($to)?.to ?? $to.pos,
  };
}

/** Deletes what is selected. A table that is selected in part keeps its rows and cells, and loses only their text. */
export function deleteSelected(tr: Transaction): Transaction {
  const { selection, doc } = tr;
  if (selection.empty) return tr;
  if (!crossesCells(selection)) return tr.deleteSelection();
  if (selectedCells(selection)) return emptyCells(tr, selectedRanges(selection));
  const range = wholeRange(selection);
  for (const [from, to] of stretchesIn(doc, 0, range.from, range.to).reverse()) {
    const start = Selection.findFrom(doc.resolve(from), 1, true)?.from ?? from;
    const end = Selection.findFrom(doc.resolve(to), -1, true)?.to ?? to;
    const inner =
      start < end &&
      !crossesCells(Selection.fromJSON(doc, { type: "text", anchor: start, head: end }));
    if (inner) tr.delete(start, end);
    else if (start < end && from < to) tr.delete(from, to);
  }
  return tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(range.from, -1))));
}

/** Each keeps its first paragraph, with the look of what is typed there next. */
function emptyCells(tr: Transaction, cells: readonly Range[]): Transaction {
  for (const { from, to } of cells.toReversed()) {
    const { children } = tr.doc.resolve(from).parent;
    const kept = children.find(child => child.isTextblock) ?? nodes.paragraph.create();
    if (children.length > 1) tr.replaceWith(from, to, kept.copy(Fragment.empty));
    else if (kept.content.size > 0) tr.delete(from + 1, to - 1);
  }
  return tr.setSelection(Selection.near(tr.doc.resolve(cells[0]?.from ?? 0)));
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
