import { NodeSelection, type Selection, TextSelection, type Transaction } from "prosemirror-state";
import { nodes } from "../model/schema.ts";

/** Whether a formula, a drawing or the like is selected as such, as by a click. */
export const isOfObject = (selection: Selection): selection is NodeSelection =>
  selection instanceof NodeSelection && selection.node.isAtom;

/** Puts the caret behind the object that is selected, if one is. */
export function leaveObject(tr: Transaction): Transaction {
  const { selection } = tr;
  if (!isOfObject(selection)) return tr;
  const { node, to } = selection;
  if (node.isBlock) tr.insert(to, nodes.paragraph.create());
  return tr.setSelection(TextSelection.create(tr.doc, node.isBlock ? to + 1 : to));
}
