import type { Node } from "prosemirror-model";
import { Decoration, DecorationSet } from "prosemirror-view";
import { paragraphNumbers } from "../../../../main/deck/render/text/numbering.ts";
import { attrsOf } from "./schema.ts";

/** Gives each paragraph of a numbered list, for the style sheet, the number that the slide shows. */
export function withNumbers(doc: Node): DecorationSet {
  const numbers = paragraphNumbers(
    doc.children.map(node => ({ ...attrsOf(node).format, runs: [{ text: node.textContent }] })),
  );
  const shown: Decoration[] = [];
  doc.forEach((node, at, i) => {
    const number = numbers[i];
    if (number !== undefined)
      shown.push(Decoration.node(at, at + node.nodeSize, { "data-number": number }));
  });
  return DecorationSet.create(doc, shown);
}
