/**
 * A tag of a raw XML text, by its place in it: `text.slice(tag.start, tag.end)` is the tag. Edits that must keep
 * every other byte of a file find their place with these, and never write from a parsed tree.
 */
export interface XmlTag {
  /** "empty" is an element written as one tag, as in `<a/>`. */
  readonly kind: "open" | "close" | "empty";
  readonly name: string;
  readonly start: number;
  readonly end: number;
}

/** An element of a raw XML text, from its first tag to the end of its last. */
export interface XmlSpan {
  readonly name: string;
  readonly start: number;
  readonly end: number;
}

/** An attribute of a raw tag; the value stands between `valueStart` and `valueEnd`, without its quotes. */
export interface XmlAttributeSpan {
  readonly name: string;
  readonly start: number;
  readonly end: number;
  readonly valueStart: number;
  readonly valueEnd: number;
}

const space = 32;
const exclamation = 33;
const doubleQuote = 34;
const singleQuote = 39;
const slash = 47;
const lessThan = 60;
const greaterThan = 62;
const question = 63;

/** What is no element, by how it begins, and what ends it. */
const otherMarkup: readonly (readonly [begin: string, end: string])[] = [
  ["<!--", "-->"],
  ["<![CDATA[", "]]>"],
  ["<?", "?>"],
];

/** Where a scan stands: the last tag it met, and where that tag's name is. */
interface Cursor {
  kind: XmlTag["kind"];
  start: number;
  end: number;
  nameStart: number;
  nameEnd: number;
}

/**
 * The first tag that begins at or after `from`. Comments, CDATA sections and processing instructions are passed
 * over whole, whatever they hold; quoted values may hold "<" and ">".
 */
export function nextTag(text: string, from = 0): XmlTag | undefined {
  const at = cursor();
  return advance(text, from, at) ? tagAt(text, at) : undefined;
}

function cursor(): Cursor {
  return { kind: "open", start: 0, end: 0, nameStart: 0, nameEnd: 0 };
}

function tagAt(text: string, { kind, start, end, nameStart, nameEnd }: Cursor): XmlTag {
  return { kind, name: text.slice(nameStart, nameEnd), start, end };
}

/** Moves a cursor to the next tag; false when there is none. A long scan makes no record for tags it passes. */
function advance(text: string, from: number, at: Cursor): boolean {
  let start = text.indexOf("<", from);
  while (start !== -1) {
    const first = text.charCodeAt(start + 1);
    if (first === exclamation || first === question) {
      const end = endOfOther(text, start);
      if (end === -1) return false;
      start = text.indexOf("<", end);
      continue;
    }
    const last = endOfTag(text, start + 1);
    if (last === -1) return false;
    // A "<" within a tag: what came before was none.
    if (text.charCodeAt(last) === lessThan) {
      start = last;
      continue;
    }
    const closing = first === slash;
    at.nameStart = closing ? start + 2 : start + 1;
    while (text.charCodeAt(at.nameStart) <= space) at.nameStart++;
    at.nameEnd = endOfName(text, at.nameStart);
    if (at.nameEnd > at.nameStart) {
      const empty = !closing && text.charCodeAt(last - 1) === slash;
      at.kind = closing ? "close" : empty ? "empty" : "open";
      at.start = start;
      at.end = last + 1;
      return true;
    }
    start = text.indexOf("<", last + 1);
  }
  return false;
}

/** Where a comment or other markup that begins at a place ends, or -1 when it does not. */
function endOfOther(text: string, start: number): number {
  const found = otherMarkup.find(([begin]) => text.startsWith(begin, start));
  return found ? text.indexOf(found[1], start + found[0].length) : start + 1;
}

/** The place of the first ">" or "<" outside quotes, or -1. */
function endOfTag(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const char = text.charCodeAt(at);
    if (char === greaterThan || char === lessThan) return at;
    if (char === doubleQuote || char === singleQuote) {
      at = text.indexOf(char === doubleQuote ? '"' : "'", at + 1);
      if (at === -1) return -1;
    }
  }
  return -1;
}

function endOfName(text: string, from: number): number {
  for (let at = from; ; at++) {
    const char = text.charCodeAt(at);
    if (!(char > space) || char === slash || char === greaterThan) return at;
  }
}

/** The first start tag or empty tag of that name, or of any of several, at or after `from`. */
export function findTag(
  text: string,
  names: string | readonly string[],
  from = 0,
): XmlTag | undefined {
  const wanted = typeof names === "string" ? [names] : names;
  // Most searches are for what a text does not hold: that is known long before all its tags are read.
  if (!wanted.some(name => text.includes(`<${name}`, from))) return undefined;
  for (let tag = nextTag(text, from); tag; tag = nextTag(text, tag.end))
    if (tag.kind !== "close" && wanted.includes(tag.name)) return tag;
  return undefined;
}

/** The first element of that name at or after `from`, with all it holds; nothing when it is not closed. */
export function findElement(text: string, name: string, from = 0): XmlSpan | undefined {
  const tag = findTag(text, name, from);
  if (!tag || tag.kind === "empty") return tag;
  const { close } = siblingsFrom(text, tag.end);
  return close && { name, start: tag.start, end: close.end };
}

/**
 * The elements that follow each other from a place on, up to the end tag of the element around them; no `close`
 * when the text ends first. The names of inner end tags are not compared with those of their start tags.
 */
export function siblingsFrom(
  text: string,
  from: number,
): { readonly elements: XmlSpan[]; readonly close?: XmlTag } {
  const elements: XmlSpan[] = [];
  const at = cursor();
  let outer: XmlTag | undefined;
  let depth = 0;
  for (at.end = from; advance(text, at.end, at); ) {
    if (at.kind === "open") {
      if (depth === 0) outer = tagAt(text, at);
      depth++;
    } else if (at.kind === "empty") {
      if (depth === 0) elements.push(spanOf(tagAt(text, at), at.end));
    } else if (depth === 0 || !outer) {
      return { elements, close: tagAt(text, at) };
    } else if (--depth === 0) {
      elements.push(spanOf(outer, at.end));
    }
  }
  return { elements };
}

function spanOf({ name, start }: XmlTag, end: number): XmlSpan {
  return { name, start, end };
}

const attributePattern = /\s([^\s=/>"']+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;

/** The attributes of a tag, in the order written. */
export function attributeSpans(text: string, tag: XmlTag): XmlAttributeSpan[] {
  const spans: XmlAttributeSpan[] = [];
  for (const match of text.slice(tag.start, tag.end).matchAll(attributePattern)) {
    const value = match[2] ?? match[3] ?? "";
    const end = tag.start + match.index + match[0].length;
    const valueEnd = end - 1;
    spans.push({
      name: match[1] as string,
      start: tag.start + match.index + 1,
      end,
      valueStart: valueEnd - value.length,
      valueEnd,
    });
  }
  return spans;
}

/** The value of a tag's attribute, decoded; nothing when the tag has none of that name. */
export function attributeOf(text: string, tag: XmlTag, name: string): string | undefined {
  const span = attributeSpans(text, tag).find(attribute => attribute.name === name);
  return span && decodeXml(text.slice(span.valueStart, span.valueEnd));
}

const entities: ReadonlyMap<string, string> = new Map([
  ["amp", "&"],
  ["lt", "<"],
  ["gt", ">"],
  ["quot", '"'],
  ["apos", "'"],
]);

/** Raw text as a reader sees it: each reference decoded once. One that names no character stays as written. */
export function decodeXml(raw: string): string {
  if (!raw.includes("&")) return raw;
  return raw.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (reference, hex, decimal, name) => {
    if (name) return entities.get(name) ?? reference;
    const code = hex ? Number.parseInt(hex, 16) : Number.parseInt(decimal, 10);
    const isCharacter = code <= 0x10ffff && (code < 0xd800 || code > 0xdfff);
    return isCharacter ? String.fromCodePoint(code) : reference;
  });
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: XML cannot hold these characters in any form.
const forbidden = /[\0-\x08\x0b\x0c\x0e-\x1f\ud800-\udfff\ufffe\uffff]/gu;

/** Text for use between tags; characters that XML cannot hold are dropped. */
export function escapeXmlText(text: string): string {
  return text
    .replace(forbidden, "")
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;");
}

/** Text for use between the double quotes of an attribute. */
export function escapeXmlAttribute(text: string): string {
  return escapeXmlText(text)
    .replaceAll('"', "&quot;")
    .replace(/[\t\n\r]/g, space => `&#${space.charCodeAt(0)};`);
}
