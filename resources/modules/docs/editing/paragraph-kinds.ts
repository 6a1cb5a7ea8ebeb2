/** Makes headings and list items of the selected paragraphs, and plain text of them again. */
import type { Transaction } from "prosemirror-state";
import type { ListKind } from "../../../../main/docx/index.ts";
import { newListId } from "../model/lists.ts";
import type { Changes } from "../model/properties.ts";
import type { Source } from "../model/source.ts";
import type { Looks } from "../showing/looks.ts";
import { selectedCells } from "./cells.ts";
import { itemToGoOn } from "./counting.ts";
import { formatParagraphs, formatRuns, listChanges, typeChanges } from "./format.ts";

const HEADING_SIZES = [18, 15, 13];

const plain = {
  paragraph: { "w:pStyle": null, "w:keepNext": null, "w:outlineLvl": null },
  run: { "w:b": null, "w:bCs": null, "w:sz": null, "w:szCs": null },
};

/** By the document's style for that level; where it has none, the heading carries its look itself. Level 0 is plain text. */
export function headingChanges(
  level: number,
  { context }: Source,
): { paragraph: Changes; run: Changes } {
  if (level === 0) return plain;
  const style = [...context.styles.values()].find(({ headingLevel }) => headingLevel === level);
  if (style)
    return { ...plain, paragraph: { ...plain.paragraph, "w:pStyle": { "w:val": style.styleId } } };
  return {
    paragraph: { "w:pStyle": null, "w:keepNext": {}, "w:outlineLvl": { "w:val": level - 1 } },
    run: typeChanges({ bold: true, size: HEADING_SIZES[level - 1] }),
  };
}

export function setHeading(tr: Transaction, level: number, source: Source): Transaction {
  const { paragraph, run } = headingChanges(level, source);
  if (selectedCells(tr.selection)) return formatRuns(formatParagraphs(tr, paragraph), run);
  const { $from, $to, empty } = tr.selection;
  // A selection that ends at the start of a paragraph has not reached it.
  const hasReached = $to.parent.isTextblock && (empty || $to.parentOffset > 0);
  return formatRuns(formatParagraphs(tr, paragraph), run, {
    from: $from.parent.isTextblock ? $from.start() : $from.pos,
    to: hasReached ? $to.end() : $to.pos - 1,
  });
}

/** Numbers go on with those above them, and bullets with a list right above. */
export function setList(tr: Transaction, kind: ListKind | "none", looks: Looks): Transaction {
  const { $from } = tr.selection;
  const above = $from.depth > 0 ? tr.doc.resolve($from.before()).nodeBefore : null;
  const { list } = looks.paragraph(above?.attrs.pPr ?? "");
  const goneOn =
    kind === "ordered" ? itemToGoOn(tr, looks) : list?.kind === kind ? list : undefined;
  const numId = kind === "none" ? "0" : (goneOn?.numId ?? newListId(kind));
  return formatParagraphs(tr, { ...listChanges(numId, goneOn?.ilvl ?? 0), "w:ind": null });
}
