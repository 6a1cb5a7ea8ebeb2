/** Whole text bodies, paragraphs and runs from the model. Only what they set themselves is written. */
import {
  type Attributes,
  childXml,
  editOrAddChild,
  nameOf,
  replaceContent,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { escapeXmlText } from "../../../common/xml/tags.ts";
import type {
  BulletSpec,
  ExplicitParagraphProperties,
  Paragraph,
  TextBody,
  TextRun,
} from "../../model/index.ts";
import { DEFAULT_TEXT_INSETS } from "../../reader/index.ts";
import { NAMESPACES } from "../namespaces.ts";
import { newGuid } from "../package/parts.ts";
import { fillXml, opaque, srgbClrXml } from "../paint/fill.ts";

export const ALIGN_CODES = { left: "l", center: "ctr", right: "r", justify: "just" } as const;
export const ANCHOR_CODES = { top: "t", middle: "ctr", bottom: "b" } as const;
export const FONT_SLOT_ELEMENTS = ["a:latin", "a:ea", "a:cs"] as const;

/** The properties of a paragraph that are written as children, in their order. */
export const PARAGRAPH_CHILD_KINDS = ["lnSpc", "spcBef", "spcAft", "bullet"] as const;

/** What ends a line within a paragraph; other programs put a vertical tab on the clipboard for it. */
export const LINE_BREAK = /\r\n|[\n\r\v]/;

/** The children of a p:sp. */
export const SHAPE_ORDER = ["p:nvSpPr", "p:spPr", "p:style", "p:txBody", "p:extLst"];

/** The model of a text body that says nothing. */
export function emptyTextBody(): TextBody {
  return { paragraphs: [], insets: { ...DEFAULT_TEXT_INSETS }, autofit: "none", wrap: true };
}

/** Replaces all paragraphs of a shape, and gives it a text body if it has none. Only shapes can hold one. */
export function rewriteTextBody(text: TextBody, xml: string): string {
  if (nameOf(xml) !== "p:sp") return xml;
  const anchor = text.anchor && text.anchor !== "top" ? ANCHOR_CODES[text.anchor] : undefined;
  return editOrAddChild(xml, "p:txBody", SHAPE_ORDER, body =>
    childXml(body, "a:bodyPr")
      ? replaceParagraphs(body, text.paragraphs)
      : replaceParagraphs(
          replaceContent(body, `${xmlElement("a:bodyPr", { anchor })}<a:lstStyle/>`),
          text.paragraphs,
        ),
  );
}

/** A text body with other paragraphs; it keeps its own properties and its list style. */
export function replaceParagraphs(body: string, paragraphs: readonly Paragraph[]): string {
  return withParagraphXmls(body, paragraphs.map(paragraphXml));
}

/** `replaceParagraphs` with paragraphs that are written already. */
export function withParagraphXmls(body: string, paragraphs: readonly string[]): string {
  const head = (childXml(body, "a:bodyPr") ?? "<a:bodyPr/>") + (childXml(body, "a:lstStyle") ?? "");
  return replaceContent(body, head + (paragraphs.join("") || "<a:p/>"));
}

/** Whether a paragraph sets a property itself. One that an edit created sets all it has. */
export function isExplicit(paragraph: Paragraph, name: keyof ExplicitParagraphProperties): boolean {
  return paragraph.pPrExplicit === undefined || paragraph.pPrExplicit[name] === true;
}

export function paragraphXml(paragraph: Paragraph): string {
  const { marL, indent, align, level } = paragraph;
  const properties = xmlElement(
    "a:pPr",
    {
      marL: isExplicit(paragraph, "marL") ? marL : undefined,
      indent: isExplicit(paragraph, "indent") ? indent : undefined,
      algn: align && isExplicit(paragraph, "align") ? ALIGN_CODES[align] : undefined,
      lvl: level || undefined,
    },
    PARAGRAPH_CHILD_KINDS.filter(kind => isExplicit(paragraph, kind))
      .flatMap(kind => paragraphPropChildXmls(paragraph, kind))
      .join(""),
  );
  const runs = paragraph.runs.map(run => runXml(run)).join("");
  return `<a:p>${properties === "<a:pPr/>" ? "" : properties}${runs}</a:p>`;
}

/** The children of an a:pPr that write one of a paragraph's properties. */
export function paragraphPropChildXmls(
  paragraph: Paragraph,
  kind: (typeof PARAGRAPH_CHILD_KINDS)[number],
): string[] {
  switch (kind) {
    case "lnSpc":
      return spacingXmls("a:lnSpc", paragraph.lineExact, paragraph.lineHeight);
    case "spcBef":
      return spacingXmls("a:spcBef", paragraph.spaceBefore, paragraph.spaceBeforePct);
    case "spcAft":
      return spacingXmls("a:spcAft", paragraph.spaceAfter, paragraph.spaceAfterPct);
    case "bullet":
      return paragraph.bullet ? bulletXmls(paragraph.bullet) : [];
  }
}

function spacingXmls(
  name: string,
  points: number | undefined,
  percent: number | undefined,
): string[] {
  if (points !== undefined)
    return [xmlElement(name, {}, xmlElement("a:spcPts", { val: points * 100 }))];
  if (percent === undefined) return [];
  return [xmlElement(name, {}, xmlElement("a:spcPct", { val: percent * 1000 }))];
}

function bulletXmls({ type, color, sizePct, font, numType, startAt, char }: BulletSpec): string[] {
  if (type === "none") return ["<a:buNone/>"];
  return [
    color ? xmlElement("a:buClr", {}, srgbClrXml(opaque(color))) : "",
    sizePct ? xmlElement("a:buSzPct", { val: sizePct * 1000 }) : "",
    font ? xmlElement("a:buFont", { typeface: font }) : "",
    type === "number"
      ? xmlElement("a:buAutoNum", { type: numType ?? "arabicPeriod", startAt })
      : xmlElement("a:buChar", { char: char ?? "•" }),
  ].filter(Boolean);
}

export function isBreakRun({ text, field }: TextRun): boolean {
  return text === "\n" && field === undefined;
}

/** A run or a field; line breaks in a run's text cut it into several. */
export function runXml(run: TextRun, properties = runPropertiesXml(run)): string {
  const content = (text: string) => `${properties}<a:t>${escapeXmlText(text)}</a:t>`;
  if (run.field) return xmlElement("a:fld", { id: newGuid(), type: run.field }, content(run.text));
  const sz = isBreakRun(run) && runPropAttrs(run).sz;
  if (sz) return xmlElement("a:br", {}, xmlElement("a:rPr", { sz }));
  return run.text
    .split(LINE_BREAK)
    .map((line, _, lines) => (line === "" && lines.length > 1 ? "" : `<a:r>${content(line)}</a:r>`))
    .join("<a:br/>");
}

function runPropertiesXml(run: TextRun): string {
  const { outline, color, highlight } = run;
  const children = [
    outline && xmlElement("a:ln", { w: outline.widthEmu }, fillXml(opaque(outline.color))),
    color && !run.colorInherited && fillXml(opaque(color)),
    highlight && xmlElement("a:highlight", {}, srgbClrXml(opaque(highlight))),
    fontsXml(run),
    hyperlinkClickXml(run),
  ];
  return xmlElement("a:rPr", runPropAttrs(run), children.filter(Boolean).join(""));
}

/** The family that an edit gave a run: one read from a file has its own typefaces, or inherits. */
export function editedFamilyOf(run: TextRun): string | undefined {
  return run.latinFont || run.eaFont || run.fontImplicit ? undefined : run.fontFamily || undefined;
}

function fontsXml(run: TextRun): string {
  const family = editedFamilyOf(run);
  const typefaces = [run.latinFont ?? family, run.eaFont ?? family, run.csFont ?? family];
  return FONT_SLOT_ELEMENTS.map((name, i) =>
    typefaces[i] ? xmlElement(name, { typeface: typefaces[i] }) : "",
  ).join("");
}

/** The attributes of an a:rPr that a run sets itself. */
export function runPropAttrs(run: TextRun) {
  const bit = (value: boolean | undefined) => (value === undefined ? undefined : Number(value));
  return {
    sz: run.fontSize && !run.fontSizeImplicit ? run.fontSize * 100 : undefined,
    b: bit(run.bold),
    i: bit(run.italic),
    u: run.underline && !run.underlineImplicit ? (run.underlineStyle ?? "sng") : undefined,
    strike: run.strike ? (run.strikeStyle ?? "sngStrike") : undefined,
    spc: run.letterSpacing ? run.letterSpacing * 100 : undefined,
    baseline: run.baseline ? run.baseline * 1000 : undefined,
  } satisfies Attributes;
}

export type LinkFields = Pick<TextRun, "hyperlinkRId" | "hyperlinkAction" | "hyperlinkTooltip">;

/** A link's element, or nothing. A link such as "next slide" has an action and no relationship. */
export function hyperlinkClickXml(link: LinkFields): string {
  const { hyperlinkRId: id = "", hyperlinkAction: action, hyperlinkTooltip: tooltip } = link;
  if (!id && !action) return "";
  return xmlElement("a:hlinkClick", { "xmlns:r": NAMESPACES.r, "r:id": id, action, tooltip });
}

/** The model does not read equations: writing it over a text with one would destroy the equation. */
export const hasEquation = (xml: string): boolean => /<a14:m[\s>]/.test(xml);
