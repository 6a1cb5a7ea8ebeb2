/**
 * Edits of raw XML that keep every byte they are not about. Unless it says otherwise, a function takes the text of
 * one element and gives the new text of that element.
 */
import {
  attributeOf,
  attributeSpans,
  escapeXmlAttribute,
  findElement,
  nextTag,
  siblingsFrom,
  type XmlSpan,
} from "./tags.ts";

/** Attributes to write. Numbers are rounded to whole ones; `undefined` says nothing, `null` says "none". */
export type Attributes = Readonly<Record<string, string | number | null | undefined>>;

/** The order in which a schema wants the children of an element; names in one place exclude each other. */
export type ChildOrder = readonly (string | readonly string[])[];

type Range = Pick<XmlSpan, "start" | "end">;
type Names = string | readonly string[];

const isAmong = (names: Names, name: string) =>
  typeof names === "string" ? names === name : names.includes(name);

function attributeText(name: string, value: Attributes[string]): string {
  if (value === undefined || value === null) return "";
  return ` ${name}="${typeof value === "number" ? Math.round(value) : escapeXmlAttribute(value)}"`;
}

/** A new element, written as one tag when it has no content. The content is XML already. */
export function xmlElement(name: string, attributes: Attributes = {}, content = ""): string {
  let start = `<${name}`;
  for (const key in attributes) start += attributeText(key, attributes[key]);
  return content === "" ? `${start}/>` : `${start}>${content}</${name}>`;
}

/** The piece of any text that a span names. */
export function sliceOf(text: string, { start, end }: Range): string {
  return text.slice(start, end);
}

/** Any text with one piece replaced. */
export function splice(text: string, { start, end }: Range, replacement: string): string {
  return text.slice(0, start) + replacement + text.slice(end);
}

/** Any text with each of some pieces, which follow each other, replaced by what `edit` makes of it. */
export function editSpans<Span extends Range>(
  text: string,
  spans: readonly Span[],
  edit: (piece: string, index: number, span: Span) => string,
): string {
  let result = "";
  let done = 0;
  spans.forEach((span, index) => {
    result += text.slice(done, span.start) + edit(sliceOf(text, span), index, span);
    done = span.end;
  });
  return result + text.slice(done);
}

/** The name of an element; empty for a text without one. */
export function nameOf(xml: string): string {
  return nextTag(xml)?.name ?? "";
}

/** An attribute of the element itself, decoded. */
export function ownAttribute(xml: string | undefined, name: string): string | undefined {
  const tag = xml === undefined ? undefined : nextTag(xml);
  return tag && attributeOf(xml as string, tag, name);
}

/** Sets and removes attributes where they stand. Each new one goes in front of all others, or behind them. */
export function withAttributes(
  xml: string,
  attributes: Attributes,
  newOnes: "first" | "last" = "first",
): string {
  const tag = nextTag(xml);
  if (!tag) return xml;
  let text = sliceOf(xml, tag);
  for (const [name, value] of Object.entries(attributes)) {
    if (value === undefined) continue;
    const spans = attributeSpans(text, { ...tag, start: 0, end: text.length });
    const old = spans.find(span => span.name === name);
    const at = (newOnes === "last" ? spans.at(-1)?.end : undefined) ?? tag.name.length + 1;
    const place = old ? { start: old.start - 1, end: old.end } : { start: at, end: at };
    text = splice(text, place, attributeText(name, value));
  }
  return splice(xml, tag, text);
}

/** What stands between an element's tags. */
export function contentOf(xml: string): string {
  const tag = nextTag(xml);
  return tag?.kind === "open" ? xml.slice(tag.end, xml.lastIndexOf("</")) : "";
}

/** The element with another content; one written as a single tag is opened. */
export function replaceContent(xml: string, content: string): string {
  const tag = nextTag(xml);
  if (!tag) return xml;
  if (tag.kind === "open")
    return splice(xml, { start: tag.end, end: xml.lastIndexOf("</") }, content);
  return splice(xml, { start: tag.end - 2, end: tag.end }, `>${content}</${tag.name}>`);
}

/** The element with more content at its end. */
export function appendContent(xml: string, content: string): string {
  return replaceContent(xml, contentOf(xml) + content);
}

/** The places of the direct children: of all, or of those with one of some names. */
export function childSpans(xml: string, names?: Names): XmlSpan[] {
  const tag = nextTag(xml);
  const children = tag?.kind === "open" ? siblingsFrom(xml, tag.end).elements : [];
  return names === undefined ? children : children.filter(({ name }) => isAmong(names, name));
}

/** The texts of `childSpans`. */
export function childXmls(xml: string, names?: Names): string[] {
  return childSpans(xml, names).map(span => sliceOf(xml, span));
}

/** The first direct child with one of some names. */
export function childXml(xml: string | undefined, names: Names): string | undefined {
  return xml === undefined ? undefined : childXmls(xml, names)[0];
}

/** Edits every direct child with one of some names. */
export function editChildren(
  xml: string,
  names: Names,
  edit: (child: string, index: number) => string,
): string {
  return editSpans(xml, childSpans(xml, names), (child, index) => edit(child, index));
}

export function removeChildren(xml: string, names: Names): string {
  return editChildren(xml, names, () => "");
}

/** Puts a child in the place of those it excludes, or else where the order wants it. */
export function putChild(xml: string, child: string, order: ChildOrder): string {
  const rankOf = (name: string) => order.findIndex(names => isAmong(names, name));
  const rank = rankOf(nameOf(child));
  const children = childSpans(xml);
  const rivals = children.filter(({ name }) => rankOf(name) === rank);
  if (rivals.length > 0) return editSpans(xml, rivals, (_, index) => (index === 0 ? child : ""));
  const next = children.find(({ name }) => rankOf(name) > rank);
  return next ? splice(xml, { ...next, end: next.start }, child) : appendContent(xml, child);
}

/** Edits the first child of a name; a missing one is made first, where the order wants it. */
export function editOrAddChild(
  xml: string,
  name: string,
  order: ChildOrder,
  edit: (child: string) => string,
): string {
  const [span] = childSpans(xml, name);
  if (!span) return putChild(xml, edit(`<${name}/>`), order);
  return splice(xml, span, edit(sliceOf(xml, span)));
}

/** The places of the elements of a name at any depth of any text; those inside one of them are not listed. */
export function elementSpans(text: string, name: string): XmlSpan[] {
  const spans: XmlSpan[] = [];
  for (let span = findElement(text, name); span; span = findElement(text, name, span.end))
    spans.push(span);
  return spans;
}

/** The first element of a name at any depth of any text. */
export function elementXml(text: string, name: string): string | undefined {
  const span = findElement(text, name);
  return span && sliceOf(text, span);
}

/** Edits the first element of a name at any depth of any text; without one the text stays as it is. */
export function editElement(text: string, name: string, edit: (xml: string) => string): string {
  const span = findElement(text, name);
  return span ? splice(text, span, edit(sliceOf(text, span))) : text;
}

/** Edits all that `elementSpans` finds. */
export function editElements(
  text: string,
  name: string,
  edit: (xml: string, index: number) => string,
): string {
  return editSpans(text, elementSpans(text, name), (xml, index) => edit(xml, index));
}
