import type { DocxReadContext } from "../context.ts";
import { readPicturePlacement } from "../drawings/placement.ts";
import { buildEquationBlock } from "../equations/index.ts";
import type { BlockContent } from "../model/index.ts";
import { isCheckboxInstruction, isInlineInstruction } from "../text/fields.ts";
import { buildParagraphBlock } from "../text/paragraph.ts";
import { hasTag, tagsOf } from "../xml/raw.ts";
import { readableTextOf, textsOf } from "../xml/raw-text.ts";
import { defined } from "../xml/values.ts";
import { classifyDrawingParagraph, holdsChart, holdsSmartArt } from "./drawing-paragraph.ts";
import { fieldLabel, readFieldDisplay, styleIdOf, tocLevelOfStyle } from "./field-display.ts";
import {
  type BlockPlace,
  imageBlock,
  type ParagraphSource,
  paragraphSource,
} from "./paragraph-source.ts";
import { classifyVmlParagraph, embeddedObjectBlock } from "./vml-paragraph.ts";

/** Without any of these, as nearly all are, a paragraph is plain text, and one look settles it. */
const special =
  /<(?:w:(?:sectPr|fld|instrText|delInstrText|cellIns|cellDel|object|pict|drawing)|m:oMath)/;

/** What kind of block a `w:p` is, and what it holds. */
export async function classifyParagraph(
  xml: string,
  place: BlockPlace,
  context: DocxReadContext,
): Promise<BlockContent> {
  const isTocLine = tocLevelOfStyle(styleIdOf(xml), context.styles) !== undefined;
  const block =
    isTocLine || special.test(xml)
      ? await specialBlock(paragraphSource(xml, place, context), isTocLine)
      : undefined;
  return block ? defined(block) : buildParagraphBlock(xml, context);
}

/** The first rule that applies decides; nothing when none does. */
async function specialBlock(
  source: ParagraphSource,
  isTocLine: boolean,
): Promise<BlockContent | undefined> {
  const { xml, own, hasText } = source;
  // An equation may stand in the last paragraph of a section like in any other.
  if (hasTag(xml, "w:sectPr") && !hasText && !hasTag(xml, "m:oMath"))
    return { type: "passthrough", label: "Section break paragraph", previewText: "" };
  const ofField = hasTag(own, "w:fldChar|w:fldSimple|w:instrText") && (await fieldBlock(source));
  if (ofField) return ofField;
  if (isTocLine) return keptWhole("TOC entry", source);
  if (hasTag(xml, "w:delInstrText|w:cellIns|w:cellDel"))
    return { type: "passthrough", label: "Revised paragraph", previewText: readableTextOf(xml) };
  if (hasTag(xml, "m:oMathPara") || (hasTag(xml, "m:oMath") && !hasText))
    return buildEquationBlock(xml);
  if (hasTag(xml, "w:object|w:pict")) return classifyVmlParagraph(source);
  return hasTag(xml, "w:drawing") ? classifyDrawingParagraph(source) : undefined;
}

/** Nothing for a paragraph whose fields can all be kept as runs. */
async function fieldBlock(source: ParagraphSource): Promise<BlockContent | undefined> {
  const { xml, own, context } = source;
  if (!source.hasOwnText && hasTag(xml, "w:drawing") && !holdsChart(xml) && !holdsSmartArt(xml)) {
    const picture = await context.pictures.loadFirstBlipImage(context.rels, xml);
    if (picture) return imageBlock(picture, readPicturePlacement(xml));
  }
  if (
    hasTag(xml, "w:object") &&
    everyField(own, instruction => /^\s*(?:EMBED|LINK)\b/.test(instruction))
  )
    return embeddedObjectBlock(source);
  return fieldsReadInline(xml) ? undefined : keptWhole(fieldLabel(xml), source);
}

function fieldsReadInline(xml: string): boolean {
  const checkboxes = textsOf(xml, "w:instrText").filter(isCheckboxInstruction).length;
  return everyField(xml, isInlineInstruction) && checkboxes <= tagsOf(xml, "w:checkBox").length;
}

/** Whether there are instructions, all of complex fields, and each passes a test. */
function everyField(xml: string, test: (instruction: string) => boolean): boolean {
  const instructions = textsOf(xml, "w:instrText");
  return !hasTag(xml, "w:fldSimple") && instructions.length > 0 && instructions.every(test);
}

function keptWhole(label: string, { xml, context }: ParagraphSource): BlockContent {
  return {
    type: "passthrough",
    label,
    previewText: readableTextOf(xml),
    fieldDisplay: readFieldDisplay(xml, context.styles),
    styleId: styleIdOf(xml),
  };
}
