import { Fragment } from "prosemirror-model";
import { Selection, TextSelection, type Transaction } from "prosemirror-state";
import { nodes } from "../model/schema.ts";
import { type Range, selectedCells, selectedRanges, wholeRange } from "./cells.ts";
import { deleteAround, drawingsAmongWords } from "./drawings-beside.ts";

/** Whether the two ends of a selection lie in different cells, or one in a table and one outside. */
export function crossesCells({ $from, $to }: Selection): boolean {
  const shared = $from.sharedDepth($to.pos);
  return [$from, $to].some(end => {
    for (let depth = end.depth; depth > shared; depth--)
      if (end.node(depth).type === nodes.cell) return true;
    return false;
  });
}

/** Deletes what is to stand elsewhere, with the drawings beside it. */
export const cutSelected = (tr: Transaction): Transaction =>
  crossesCells(tr.selection) ? deleteSelected(tr) : tr.deleteSelection();

/**
 * Deletes what is selected. Selected cells lose only their text; rows go with what is selected outside their table.
 * Drawings beside the words of one paragraph stay.
 */
export function deleteSelected(tr: Transaction): Transaction {
  const { selection, doc } = tr;
  if (selection.empty) return tr;
  const drawings = drawingsAmongWords(selection);
  if (drawings.length > 0) return deleteAround(tr, drawings);
  if (!crossesCells(selection)) return tr.deleteSelection();
  if (selectedCells(selection)) return emptyCells(tr, selectedRanges(selection));
  const { from, to } = wholeRange(selection);
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)];
  const [endsInRows, beginsInRows] = [$to, $from].map(({ parent }) => parent.type === nodes.table);
  if (endsInRows) tr.delete($to.start(), to);
  deleteText(tr, beginsInRows ? $from.after() : from, endsInRows ? $to.before() : to);
  if (beginsInRows) tr.delete(from, $from.end());
  return tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(from, -1))));
}

/** Between two tables a paragraph stays. */
function deleteText(tr: Transaction, from: number, to: number): void {
  const { doc } = tr;
  const start = Selection.findFrom(doc.resolve(from), 1, true)?.from ?? from;
  const end = Selection.findFrom(doc.resolve(to), -1, true)?.to ?? to;
  if (start >= end || from >= to) return;
  const hasTables = crossesCells(TextSelection.create(doc, start, end));
  if (hasTables) tr.delete(from, to);
  else tr.delete(start, end);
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
