import type { DocxReadContext } from "../context.ts";
import type { ListKind, ListMembership } from "../model/index.ts";
import { firstChild, type Maybe, valOf } from "../xml/nodes.ts";
import { ifSet, integerOf } from "../xml/values.ts";

/** What decides on the lists and headings of a document. */
export type Structure = Pick<DocxReadContext, "styles" | "numbering" | "numFormats">;

/** The list that a paragraph belongs to, by its own properties or by its style. */
export function resolveNumPr(context: Structure, pPr: Maybe): ListMembership | undefined {
  const own = firstChild(pPr, "w:numPr");
  const inherited = context.styles.get(valOf(pPr, "w:pStyle") ?? "")?.numPr;
  const ofStyle = inherited === "none" ? undefined : inherited;
  const numId = valOf(own, "w:numId") || ofStyle?.numId;
  if (!numId || numId === "0") return undefined;
  const ilvl = ifSet(valOf(own, "w:ilvl"), level => integerOf(level) ?? 0) ?? ofStyle?.ilvl ?? 0;
  return { kind: listKindOf(context, numId, ilvl), numId, ilvl };
}

/** A list that the document does not define has bullets. */
export function listKindOf(context: Structure, numId: string, ilvl: number): ListKind {
  const level = context.numbering.get(numId)?.levels.get(ilvl);
  if (level) return level.numFmt === "bullet" ? "bullet" : "ordered";
  return context.numFormats.get(numId) ?? "bullet";
}

/** A paragraph's own outline level decides, else its style, else the id of a style that is not defined. */
export function headingLevelOf(context: Structure, pPr: Maybe): number | undefined {
  const outline = valOf(pPr, "w:outlineLvl");
  if (outline !== undefined) return levelOfOutline(outline);
  const styleId = valOf(pPr, "w:pStyle") ?? "";
  const style = context.styles.get(styleId);
  return style ? style.headingLevel : integerOf(/^heading([1-9])$/i.exec(styleId)?.[1]);
}

/** Outline levels count from 0, and 9 is body text. */
export function levelOfOutline(value: string | undefined): number | undefined {
  const outline = integerOf(value) ?? -1;
  return outline >= 0 && outline <= 8 ? outline + 1 : undefined;
}
