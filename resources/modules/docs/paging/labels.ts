/*
 * Walks the text blocks of a document and notes for each the classes and the list label that
 * depend on its surroundings. Labels are filled in after the walk, because they are made from the
 * full run of list items in document order; both lists hold the same addition object, so setting a
 * label there reaches the result.
 */
import type { Node } from "prosemirror-model";
import { makeListLabels } from "../../../../main/docx/index.ts";
import type { Looks, ParagraphLook } from "../showing/looks.ts";

/** What a paragraph shows because of those around it. */
export interface Addition {
  /**
   * The range spans the whole node: one of size 7 at 10 gives 10 to 17.
   */
  readonly from: number;
  readonly to: number;
  readonly attrs: { "data-label"?: string; class?: string };
}

/** The labels of list items, and the spaces and lines that fall away between paragraphs that belong together. */
export function additionsTo(doc: Node, looks: Looks): Addition[] {
  const additions: Addition[] = [];
  const items: { numId: string; ilvl: number; addition: Addition }[] = [];
  doc.descendants((node, from, parent, index) => {
    if (!node.isTextblock) return true;
    const look = looks.paragraph(node.attrs.pPr);
    const { list, format } = look;
    if (!list && !format.contextualSpacing && !format.borders) return false;
    // Only siblings in the same parent count, so the first block of a cell has none above.
    const names = (["above", "below"] as const).flatMap(side => {
      const other = parent?.maybeChild(index + (side === "above" ? -1 : 1));
      return other?.isTextblock ? namesBeside(look, looks.paragraph(other.attrs.pPr), side) : [];
    });
    const addition = {
      from,
      to: from + node.nodeSize,
      attrs: { class: names.join(" ") },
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

/**
 * Contextual spacing needs equal styles, automatic spacing two list items. Borders join only if
 * `===` holds for them and the left indents match.
 */
function namesBeside(
  { styleId, format, list }: ParagraphLook,
  other: ParagraphLook,
  side: "above" | "below",
): string[] {
  const isAutomatic = side === "above" ? format.spaceBeforeAuto : format.spaceAfterAuto;
  const isClose =
    (format.contextualSpacing && other.styleId === styleId) || (isAutomatic && list && other.list);
  const sharesBorder =
    format.borders &&
    format.borders === other.format.borders &&
    format.indentLeftTwips === other.format.indentLeftTwips;
  return [...(isClose ? [`close-${side}`] : []), ...(sharesBorder ? [`joined-${side}`] : [])];
}
