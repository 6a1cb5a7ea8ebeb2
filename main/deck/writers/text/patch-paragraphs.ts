/*
 * Carries changed paragraph formatting from the model into the a:pPr of each stored paragraph,
 * leaving the runs as they are. The flags say which properties changed anywhere in the text, and
 * isExplicit then narrows them for each paragraph. Stored and model paragraphs are paired by
 * index, so their counts must agree before patching.
 */
import {
  type ChildOrder,
  childSpans,
  editChildren,
  editOrAddChild,
  putChild,
  removeChildren,
  withAttributes,
} from "../../../common/xml/patch.ts";
import type { Paragraph, ParagraphFormatDirty } from "../../model/index.ts";
import {
  ALIGN_CODES,
  isExplicit,
  PARAGRAPH_CHILD_KINDS,
  paragraphPropChildXmls,
  replaceParagraphs,
} from "./text-xml.ts";

const PARAGRAPH_ORDER: ChildOrder = [
  "a:pPr",
  ["a:r", "a:br", "a:fld", "a14:m", "mc:AlternateContent"],
  "a:endParaRPr",
];

/**
 * Each inner list holds alternatives for one slot: colour, size, typeface, then the mark itself.
 */
const BULLET_ORDER = [
  ["a:buClrTx", "a:buClr"],
  ["a:buSzTx", "a:buSzPct", "a:buSzPts"],
  ["a:buFontTx", "a:buFont"],
  ["a:buNone", "a:buAutoNum", "a:buChar", "a:buBlip"],
];

const PROPERTY_ORDER: ChildOrder = [
  "a:lnSpc",
  "a:spcBef",
  "a:spcAft",
  ...BULLET_ORDER,
  "a:tabLst",
  "a:defRPr",
  "a:extLst",
];

/** Writes the flagged properties of a text body's paragraphs; when it has other paragraphs than the model, all anew. */
export function patchBodyParagraphs(
  body: string,
  paragraphs: readonly Paragraph[],
  flags: ParagraphFormatDirty,
): string {
  // Comes before the count check, so that a call without changes cannot cause a rewrite.
  if (Object.keys(flags).length === 0) return body;
  if (childSpans(body, "a:p").length !== paragraphs.length)
    return replaceParagraphs(body, paragraphs);
  return editChildren(body, "a:p", (xml, i) =>
    editOrAddChild(xml, "a:pPr", PARAGRAPH_ORDER, properties =>
      patchProperties(properties, paragraphs[i] as Paragraph, flags),
    ),
  );
}

/** The flags are those of the whole text: what this paragraph only inherits is left to be inherited. */
function patchProperties(
  properties: string,
  paragraph: Paragraph,
  flags: ParagraphFormatDirty,
): string {
  const { align, level, marL, indent } = paragraph;
  // Undefined leaves an attribute alone and null removes it: level 0 drops lvl, while a marL of 0
  // is still written.
  let xml = withAttributes(properties, {
    algn: flags.align && align && isExplicit(paragraph, "align") ? ALIGN_CODES[align] : undefined,
    lvl: flags.level && (level || null),
    marL: flags.indents && isExplicit(paragraph, "marL") ? (marL ?? null) : undefined,
    indent: flags.indents && isExplicit(paragraph, "indent") ? (indent ?? null) : undefined,
  });
  for (const kind of PARAGRAPH_CHILD_KINDS) {
    if (!flags[kind] || !isExplicit(paragraph, kind)) continue;
    // Old children go first, as the new set may be smaller: a bullet of type "none" writes just
    // a:buNone, and an earlier a:buClr would otherwise remain.
    xml = removeChildren(xml, kind === "bullet" ? BULLET_ORDER.flat() : `a:${kind}`);
    for (const child of paragraphPropChildXmls(paragraph, kind))
      xml = putChild(xml, child, PROPERTY_ORDER);
  }
  return xml;
}
