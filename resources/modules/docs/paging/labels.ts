import type { Node } from "prosemirror-model";
import { makeListLabels } from "../../../../main/docx/index.ts";
import type { Looks } from "../showing/looks.ts";

/** What a paragraph shows because of those around it. */
export interface Addition {
  readonly from: number;
  readonly to: number;
  readonly attrs: { "data-label"?: string; class?: string };
}

/** The labels of list items, and the spaces that fall away between paragraphs of one style. */
export function additionsTo(doc: Node, looks: Looks): Addition[] {
  const additions: Addition[] = [];
  const items: { numId: string; ilvl: number; addition: Addition }[] = [];
  doc.descendants((node, from, parent, index) => {
    if (!node.isTextblock) return true;
    const { list, styleId, format } = looks.paragraph(node.attrs.pPr);
    if (!list && !format.contextualSpacing) return false;
    const isAlike = (other: Node | null | undefined) =>
      format.contextualSpacing &&
      other?.isTextblock &&
      looks.paragraph(other.attrs.pPr).styleId === styleId;
    const names = [
      isAlike(parent?.maybeChild(index - 1)) && "close-above",
      isAlike(parent?.maybeChild(index + 1)) && "close-below",
    ];
    const addition = {
      from,
      to: from + node.nodeSize,
      attrs: { class: names.filter(Boolean).join(" ") },
    };
    additions.push(addition);
    if (list) items.push({ ...list, addition });
    return false;
  });
  const labels = makeListLabels(items, looks.lists);
  for (const [index, { addition }] of items.entries())
    addition.attrs["data-label"] = labels[index] ?? "";
  return additions;
}
