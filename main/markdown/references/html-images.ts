/*
 * Finds the `src` values of img tags in a Markdown text and turns values into attribute text
 * again. The outer scan jumps over code and comments and hands each img tag to a small attribute
 * reader, which reports where to go on. Doubt is passed upwards as `ambiguous` instead of being
 * guessed away, since callers delete files by these results. Positions refer to the raw text,
 * while `source` is decoded.
 */
import type { ImageReference } from "./markdown-images.ts";
import { rangeFinder, type TextRange } from "./text-range.ts";

export interface HtmlImages {
  readonly references: ImageReference[];
  /** An image may have been missed or misread. */
  readonly ambiguous: boolean;
}

const whitespace = /\s/;

/** The sources of img tags outside comments and the given ranges, which are ordered and apart. */
export function scanHtmlImages(text: string, code: readonly TextRange[]): HtmlImages {
  const references: ImageReference[] = [];
  let ambiguous = false;
  const codeEnd = rangeFinder(code);
  for (let at = text.indexOf("<"); at >= 0; at = text.indexOf("<", at)) {
    const end = codeEnd(at);
    if (end !== undefined) {
      at = end;
    } else if (text.startsWith("<!--", at)) {
      const close = text.indexOf("-->", at + 4);
      if (close < 0) {
        // An unclosed comment hides all that follows; an img tag in there makes the result
        // doubtful.
        return { references, ambiguous: ambiguous || /<img[\s/>]/i.test(text.slice(at + 4)) };
      }
      at = close + 3;
    } else if (/^<img(?:[\s/>]|$)/i.test(text.slice(at, at + 5))) {
      // The test above wants a space, "/", ">" or the end behind "<img", so "<image>" does not get
      // here.
      const tag = scanImgTagSrc(text, at);
      if (tag.reference) references.push(tag.reference);
      ambiguous ||= tag.ambiguous;
      if (tag.end === undefined) break;
      at = tag.end;
    } else {
      at++;
    }
  }
  return { references, ambiguous };
}

interface ImgTag {
  readonly reference?: ImageReference | undefined;
  readonly ambiguous: boolean;
  /** Undefined when the tag does not end, and nothing behind it can be trusted. */
  readonly end: number | undefined;
}

/** The src of the img tag that begins at a position. */
export function scanImgTagSrc(text: string, tagStart: number): ImgTag {
  // Behind "<img". For `<img src="a.png">` at 0, the value runs from 10 to 15, without its quotes,
  // and the tag ends at 17.
  let at = tagStart + 4;
  let reference: ImageReference | undefined;
  let ambiguous = false;
  const skipWhitespace = () => {
    while (at < text.length && whitespace.test(text[at] as string)) at++;
  };
  const tagEnds = () => text[at] === ">" || text.startsWith("/>", at);
  for (;;) {
    skipWhitespace();
    if (at >= text.length) return { ambiguous: true, end: undefined };
    if (tagEnds()) {
      const end = at + (text[at] === ">" ? 1 : 2);
      // A doubtful tag gives no reference, so nobody rewrites a range that may be wrong.
      return { reference: ambiguous ? undefined : reference, ambiguous, end };
    }
    const nameStart = at;
    while (at < text.length && !/[\s=/>]/.test(text[at] as string)) at++;
    if (at === nameStart) {
      // A stray "/" or "=".
      ambiguous = true;
      // Stepping over the character keeps the loop from standing still.
      at++;
      continue;
    }
    const isSource = text.slice(nameStart, at).toLowerCase() === "src";
    skipWhitespace();
    if (text[at] !== "=") {
      ambiguous ||= isSource;
      continue;
    }
    at++;
    skipWhitespace();
    if (at >= text.length || tagEnds()) {
      ambiguous ||= isSource;
      continue;
    }
    const quote = text[at] === '"' || text[at] === "'" ? (text[at] as '"' | "'") : undefined;
    const start = quote ? at + 1 : at;
    let end = start;
    if (quote) {
      end = text.indexOf(quote, start);
      if (end < 0) return { ambiguous: true, end: undefined };
      at = end + 1;
    } else {
      while (at < text.length && !whitespace.test(text[at] as string) && !tagEnds()) at++;
      end = at;
      // These characters in an unquoted value suggest a forgotten quote or a tag that never
      // closed.
      ambiguous ||= /["'`<=]/.test(text.slice(start, end));
    }
    if (!isSource) continue;
    const { value, ambiguous: unclear } = decodeHtmlEntities(text.slice(start, end));
    // A second src makes the tag doubtful; the first one is kept.
    ambiguous ||= unclear || reference !== undefined;
    reference ??= { start, end, source: value, htmlQuote: quote };
  }
}

const namedEntities: ReadonlyMap<string, string> = new Map([
  ["amp", "&"],
  ["apos", "'"],
  ["gt", ">"],
  ["lt", "<"],
  ["nbsp", "\u00a0"],
  ["quot", '"'],
]);

/** The text that an attribute's value stands for; ambiguous when a part of it could not be decoded. */
function decodeHtmlEntities(raw: string): { value: string; ambiguous: boolean } {
  let ambiguous = false;
  const value = raw.replace(/&([^&;\s]+);/g, (whole, name: string) => {
    const character = name.startsWith("#")
      ? numbered(name.slice(1))
      : namedEntities.get(name.toLowerCase());
    // An unknown entity stays as written, but marks the value as doubtful.
    if (character === undefined) ambiguous = true;
    return character ?? whole;
  });
  // Catches numbers without a semicolon, such as "&#65", which the pattern above passes over.
  return { value, ambiguous: ambiguous || value.includes("&#") };
}

function numbered(digits: string): string | undefined {
  const hexadecimal = /^x([0-9a-f]+)$/i.exec(digits)?.[1];
  const decimal = /^\d+$/.exec(digits)?.[0];
  // "x41" gives 65, hence "A". Anything that is no number becomes NaN, which fails the comparisons
  // below.
  const code = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal);
  const valid = code > 0 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff);
  return valid ? String.fromCodePoint(code) : undefined;
}

/** Writes a value so that it can stand between these quotes, or without any. */
export function escapeAttributeValue(value: string, quote: '"' | "'" | undefined): string {
  // The ampersand goes first, or the entities written after it would be escaped again.
  const plain = value.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
  if (quote === '"') return plain.replaceAll('"', "&quot;");
  if (quote === "'") return plain.replaceAll("'", "&#39;");
  return plain.replace(/[\s"'`=>]/g, character => `&#${character.codePointAt(0)};`);
}
