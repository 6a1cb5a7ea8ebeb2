/**
 * Finding things in XML without parsing it. Nothing here fails, and every scan takes time in proportion to the
 * text, whatever the text is. Tags in comments count like any other.
 */
import { decodeXml } from "../../common/xml/tags.ts";
import { notEmpty, parseStrictInt } from "./values.ts";

export interface Span {
  readonly start: number;
  readonly end: number;
}

/** What follows a tag's name. It never passes a "<", so a tag that does not end costs only its own length. */
export const restOfTag = `(?=[\\s/>])[^<>"']*(?:(?:"[^"<]*"|'[^'<]*')[^<>"']*)*>`;

/** Names come from the code alone, so these stay small. */
function patternsBy(source: (name: string) => string, flags?: string) {
  const made = new Map<string, RegExp>();
  return (name: string): RegExp => {
    const pattern = made.get(name) ?? new RegExp(source(name), flags);
    made.set(name, pattern);
    return pattern;
  };
}

const startPattern = patternsBy(name => `<(?:${name})${restOfTag}`);
const everyStartPattern = patternsBy(name => `<(?:${name})${restOfTag}`, "g");
const startOrEndPattern = patternsBy(name => `</?(?:${name})${restOfTag}`, "g");
const attributePattern = patternsBy(name => `\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`);

/** Whether an element of that name begins in the text. Here and below, "a|b" stands for either name. */
export function hasTag(xml: string, name: string): boolean {
  return startPattern(name).test(xml);
}

/** Where the first element of that name begins, or -1. */
export function indexOfTag(xml: string, name: string): number {
  return xml.search(startPattern(name));
}

/** The first start tag or empty tag of that name; the empty text when there is none. */
export function firstTag(xml: string, name: string): string {
  return startPattern(name).exec(xml)?.[0] ?? "";
}

export function tagsOf(xml: string, name: string): string[] {
  return xml.match(everyStartPattern(name)) ?? [];
}

/** The value of a tag's attribute, decoded. */
export function rawAttribute(tag: string, name: string): string | undefined {
  const found = attributePattern(name).exec(tag);
  return found ? decodeXml(found[1] ?? found[2] ?? "") : undefined;
}

export function rawIntAttribute(tag: string, name: string): number | undefined {
  return parseStrictInt(rawAttribute(tag, name));
}

/** That attribute of every tag of that name that has it. */
export function attributesIn(xml: string, tagName: string, name: string): string[] {
  return tagsOf(xml, tagName).flatMap(tag => rawAttribute(tag, name) ?? []);
}

/** That attribute of the first tag of that name that has it. */
export function attributeIn(xml: string, tagName: string, name: string): string | undefined {
  return rawAttribute(firstTag(xml, tagName), name) ?? attributesIn(xml, tagName, name)[0];
}

/** Whether some tag of that name is switched on. Unlike `readToggle` it minds letter case, and "none" is on. */
export function rawFlagOn(xml: string, name: string): boolean {
  return tagsOf(xml, name).some(
    tag => !["0", "false", "off"].includes(rawAttribute(tag, "w:val") ?? ""),
  );
}

/** The first so many elements of that name that lie in no other one of that name. One that never ends is none. */
export function spansOf(xml: string, name: string, most = Number.POSITIVE_INFINITY): Span[] {
  const spans: Span[] = [];
  const pattern = startOrEndPattern(name);
  pattern.lastIndex = 0;
  let depth = 0;
  let start = 0;
  for (let tag = pattern.exec(xml); tag && spans.length < most; tag = pattern.exec(xml)) {
    if (tag[0][1] !== "/") {
      if (depth === 0) start = tag.index;
      if (!tag[0].endsWith("/>")) depth++;
    } else if (depth === 0) continue;
    else depth--;
    if (depth === 0) spans.push({ start, end: pattern.lastIndex });
  }
  return spans;
}

/** The texts of the elements that `spansOf` finds. */
export function elementsIn(xml: string, name: string, most?: number): string[] {
  return spansOf(xml, name, most).map(({ start, end }) => xml.slice(start, end));
}

/** The first element of that name; the empty text when there is none. */
export function elementBlock(xml: string, name: string): string {
  return elementsIn(xml, name, 1)[0] ?? "";
}

/** What stands between the first and the last tag of an element. */
export function innerXml(element: string): string {
  const end = element.lastIndexOf("</");
  return end < 0 ? "" : element.slice(firstTag(element, "[^\\s<>/]+").length, end);
}

/** The text with each outermost element of that name replaced by what `replace` makes of it. */
export function replaceElements(
  xml: string,
  name: string,
  replace: (element: string) => string,
): string {
  let result = "";
  let done = 0;
  for (const { start, end } of spansOf(xml, name)) {
    result += xml.slice(done, start) + replace(xml.slice(start, end));
    done = end;
  }
  return result + xml.slice(done);
}

/** The text without the elements of that name, or without those of them that pass a test. */
export function withoutElements(
  xml: string,
  name: string,
  test?: (element: string) => boolean,
): string {
  return replaceElements(xml, name, element => (!test || test(element) ? "" : element));
}

/** The text without the second copy that files keep of some content for older programs. */
export function withoutFallbacks(xml: string): string {
  return withoutElements(xml, "mc:Fallback");
}

/** The text without what its text boxes say. */
export function stripTextBoxContent(xml: string): string {
  return withoutElements(xml, "w:txbxContent");
}

/** Whether the text holds a break of the page. */
export function hasPageBreak(xml: string): boolean {
  return attributesIn(xml, "w:br", "w:type").includes("page");
}

/** The text of a paragraph's properties, when they are the first thing in it. */
export function rawPPrXml(xml: string): string | undefined {
  const first = xml.indexOf(">") + 1;
  return xml.startsWith("<w:pPr", first) ? notEmpty(elementBlock(xml, "w:pPr")) : undefined;
}
