/**
 * Drawings beside the text, such as the line under a name. They belong to their paragraph and not to its letters: the
 * caret passes them, and whoever writes or deletes there leaves them.
 */
import type { Fragment, Node, ResolvedPos } from "prosemirror-model";
import { type Selection, TextSelection, type Transaction } from "prosemirror-state";
import { nodes } from "../model/schema.ts";
import { isBesideText } from "../showing/anchors.ts";
import { marksAt } from "./format.ts";

const known = new WeakMap<Node["attrs"], boolean>();

export function isDrawingBeside({ type, attrs }: Node): boolean {
  if (type !== nodes.object) return false;
  const isBeside = known.get(attrs) ?? isBesideText(attrs.xml);
  known.set(attrs, isBeside);
  return isBeside;
}

/** Whether a node has no place among the letters, so that the caret passes it. */
export const isPassed = (node: Node): boolean =>
  node.type === nodes.marker || isDrawingBeside(node);

/** The places of those among selected words of one paragraph, in order. */
export function drawingsAmongWords(selection: Selection): readonly number[] {
  const { $from, $to, from, to } = selection;
  const places: number[] = [];
  if (selection instanceof TextSelection && $from.sameParent($to))
    $from.doc.nodesBetween(from, to, (node, pos) => {
      if (isDrawingBeside(node)) places.push(pos);
    });
  return places;
}

/** Deletes selected words around the drawings: one that was taken out and put back would be another to a room. */
export function deleteAround(tr: Transaction, drawings: readonly number[]): Transaction {
  const { from, to } = tr.selection;
  const typed = marksAt(tr);
  const [starts, ends] = [
    [from, ...drawings.map(pos => pos + 1)],
    [...drawings, to],
  ];
  for (const [index, start] of [...starts.entries()].reverse()) tr.delete(start, ends[index] ?? to);
  return tr.setSelection(TextSelection.create(tr.doc, from)).ensureMarks(typed);
}

/**
 * Where a paragraph is parted for a caret: with nothing but drawings between it and an edge, at that edge, so that they
 * stay with the words.
 */
export function partedAt($pos: ResolvedPos): number {
  const { children } = $pos.parent;
  const [before, behind] = [children.slice(0, $pos.indexAfter()), children.slice($pos.index())];
  const hasWords = (content: readonly Node[]) => !content.every(isPassed);
  if (!hasWords(behind)) return behind.some(isDrawingBeside) ? $pos.end() : $pos.pos;
  return !hasWords(before) && before.some(isDrawingBeside) ? $pos.start() : $pos.pos;
}

export function hasDrawingsBeside(content: Fragment): boolean {
  let found = false;
  content.descendants(node => {
    found ||= isDrawingBeside(node);
    return !found;
  });
  return found;
}
