import {
  type ChildOrder,
  childSpans,
  childXml,
  childXmls,
  editChildren,
  editOrAddChild,
  ownAttribute,
  putChild,
  removeChildren,
  replaceContent,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { escapeXmlText } from "../../../common/xml/tags.ts";
import type { Color, Paragraph, TextBody, TextRun } from "../../model/index.ts";
import { FILL_ELEMENTS, fillXml, hexColorVal, opaque, srgbClrXml } from "../paint/fill.ts";
import {
  editedFamilyOf,
  FONT_SLOT_ELEMENTS,
  hyperlinkClickXml,
  isBreakRun,
  LINE_BREAK,
  replaceParagraphs,
  rewriteTextBody,
  runPropAttrs,
} from "./text-xml.ts";

export const RUN_ELEMENTS = ["a:r", "a:br", "a:fld"];
const RUN_ORDER = ["a:rPr", "a:pPr", "a:t"];
const RUN_PROPERTY_ORDER: ChildOrder = [
  "a:ln",
  FILL_ELEMENTS,
  ["a:effectLst", "a:effectDag"],
  "a:highlight",
  ["a:uLnTx", "a:uLn"],
  ["a:uFillTx", "a:uFill"],
  ...FONT_SLOT_ELEMENTS,
  "a:sym",
  "a:hlinkClick",
  "a:hlinkMouseOver",
  "a:rtl",
  "a:extLst",
];

/** `patchBodyRuns` for the text of a shape, which gets a text body if it has none. */
export function patchTextRuns(text: TextBody, xml: string): string {
  if (text.paragraphs.length === 0) return xml;
  if (!childXml(xml, "p:txBody")) return rewriteTextBody(text, xml);
  return editChildren(xml, "p:txBody", body => patchBodyRuns(body, text.paragraphs));
}

/**
 * Writes the runs of a text body. Where the XML has the same runs, paragraph by paragraph, each is patched and keeps
 * all that the model does not know; otherwise the paragraphs are written anew.
 */
function patchBodyRuns(body: string, paragraphs: readonly Paragraph[]): string {
  if (!linesUp(body, paragraphs)) return replaceParagraphs(body, paragraphs);
  return editChildren(body, "a:p", (xml, i) => patchParagraphRuns(xml, paragraphs[i] as Paragraph));
}

/** Whether a text body has the paragraphs of a model, each with the same runs, breaks and fields. */
function linesUp(body: string, paragraphs: readonly Paragraph[]): boolean {
  const stored = childXmls(body, "a:p");
  return (
    stored.length === paragraphs.length &&
    paragraphs.every((paragraph, i) => hasSameRuns(stored[i] as string, paragraph))
  );
}

/** The one run that the reader gives an empty paragraph stands for its a:endParaRPr. */
export function endMarkOf({ runs }: Paragraph): TextRun | undefined {
  return runs.length === 1 && runs[0]?.text === "" && !runs[0].field ? runs[0] : undefined;
}

/** Whether a run is written as one element of this name: one with line breaks takes several. */
export function isWrittenAs(name: string, run: TextRun): boolean {
  if (isBreakRun(run)) return name === "a:br";
  if (run.field) return name === "a:fld";
  return name === "a:r" && !LINE_BREAK.test(run.text);
}

/** Whether a paragraph has the runs of a model, with the same breaks and fields. */
export function hasSameRuns(xml: string, paragraph: Paragraph): boolean {
  const stored = childSpans(xml, RUN_ELEMENTS);
  if (stored.length === 0 && endMarkOf(paragraph)) return true;
  return (
    stored.length === paragraph.runs.length &&
    paragraph.runs.every((run, i) => isWrittenAs(stored[i]?.name ?? "", run))
  );
}

/** A run, break or field with all that an edit can set as the model has it. */
export function patchRun(xml: string, run: TextRun): string {
  return isBreakRun(run) ? patchBreakXml(xml, run) : patchRunXml(xml, run);
}

/** A paragraph with `hasSameRuns`, each patched: it keeps all that the model does not know. */
export function patchParagraphRuns(xml: string, paragraph: Paragraph): string {
  const patched = editChildren(xml, RUN_ELEMENTS, (stored, i) =>
    patchRun(stored, paragraph.runs[i] as TextRun),
  );
  const mark = endMarkOf(paragraph);
  if (!mark) return patched;
  return editOrAddChild(patched, "a:endParaRPr", ["a:endParaRPr"], end => patchRunProps(end, mark));
}

/** A break that kept a larger size than its words would keep their line high. */
function patchBreakXml(xml: string, run: TextRun): string {
  const { sz } = runPropAttrs(run);
  if (!sz) return xml;
  return editOrAddChild(xml, "a:rPr", RUN_ORDER, properties => withAttributes(properties, { sz }));
}

function patchRunXml(xml: string, run: TextRun): string {
  const written = editOrAddChild(xml, "a:t", RUN_ORDER, text =>
    replaceContent(text, escapeXmlText(run.text)),
  );
  return editOrAddChild(written, "a:rPr", RUN_ORDER, properties => patchRunProps(properties, run));
}

/** The properties of a run, with all that an edit can set as the model has it. */
export function patchRunProps(properties: string, run: TextRun): string {
  const { b, i, u, strike, baseline, sz } = runPropAttrs(run);
  const off = (name: string, value: string) =>
    ownAttribute(properties, name) === undefined ? undefined : value;
  let xml = withAttributes(properties, {
    b,
    i,
    u: run.underline ? u : off("u", "none"),
    strike: strike ?? off("strike", "noStrike"),
    baseline: baseline ?? off("baseline", "0"),
    sz,
  });
  if (run.color && !run.colorFollowsTheme) xml = setRunColor(xml, run.color);
  const typeface = editedFamilyOf(run);
  for (const slot of typeface ? FONT_SLOT_ELEMENTS : [])
    xml = editOrAddChild(xml, slot, RUN_PROPERTY_ORDER, font =>
      withAttributes(font, { typeface }, "last"),
    );
  return syncRunHyperlink(syncHighlight(xml, run), run);
}

/** One that names a colour of the theme stays: the model has what that comes to. */
function syncHighlight(properties: string, { highlight }: TextRun): string {
  const old = childXml(properties, "a:highlight");
  if (old && !childXml(old, "a:srgbClr")) return properties;
  if (!highlight) return removeChildren(properties, "a:highlight");
  const written = xmlElement("a:highlight", {}, srgbClrXml(opaque(highlight)));
  return written === old ? properties : putChild(properties, written, RUN_PROPERTY_ORDER);
}

/** The properties of a run, or those that a list level gives to runs, with another fill in the place of their own. */
export const withTextFill = (properties: string, fill: string): string =>
  putChild(properties, fill, RUN_PROPERTY_ORDER);

/** A run or field with another fill in the place of its own. */
export const withRunFill = (xml: string, fill: string): string =>
  editOrAddChild(xml, "a:rPr", RUN_ORDER, properties => withTextFill(properties, fill));

function setRunColor(properties: string, color: Color): string {
  const old = childXml(childXml(properties, "a:solidFill"), "a:srgbClr");
  if (!old) return putChild(properties, fillXml(opaque(color)), RUN_PROPERTY_ORDER);
  // The model's colour has these changes worked in: written on top of them it would be darkened twice.
  const plain = removeChildren(
    old,
    childSpans(old)
      .map(({ name }) => name)
      .filter(name => name !== "a:alpha"),
  );
  const written = withAttributes(plain, { val: hexColorVal(color) });
  return editChildren(properties, "a:solidFill", fill => replaceContent(fill, written));
}

function syncRunHyperlink(properties: string, run: TextRun): string {
  const old = childXml(properties, "a:hlinkClick");
  if ((ownAttribute(old, "r:id") || undefined) === run.hyperlinkRId) return properties;
  const link = hyperlinkClickXml(run);
  return link
    ? putChild(properties, link, RUN_PROPERTY_ORDER)
    : removeChildren(properties, "a:hlinkClick");
}
