import {
  childrenNamed,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import { integerOf, parseIntOr } from "../values.ts";

/** As many as a spreadsheet has rows: no chart has more points, and a number in a file must not fill the memory. */
export const mostPoints = 1_048_576;

/** The val attribute of a child element. */
export function valOf(parent: XmlElement | undefined, child: string): string | undefined {
  return firstChild(parent, child)?.attributes.val;
}

/** The val attribute of a child element as a whole number. */
export function integerValOf(parent: XmlElement | undefined, child: string): number | undefined {
  return integerOf(valOf(parent, child));
}

/** A text that is a finite number and nothing else, but for spaces around it. */
export function numberOf(text: string | null | undefined): number | undefined {
  if (!text?.trim()) return undefined;
  const number = Number(text);
  return Number.isFinite(number) ? number : undefined;
}

/** The texts that a chart keeps of its source cells, null where a point is missing. */
export function readCachePoints(cache: XmlElement | undefined): (string | null)[] {
  const points = childrenNamed(cache, "c:pt");
  const count = Math.min(
    Math.max(integerValOf(cache, "c:ptCount") ?? 0, points.length),
    mostPoints,
  );
  const texts = new Array<string | null>(count).fill(null);
  for (const point of points) {
    const idx = parseIntOr(point.attributes.idx, 0);
    if (idx < 0 || idx >= mostPoints) continue;
    while (texts.length < idx) texts.push(null);
    const value = firstChild(point, "c:v");
    texts[idx] = value ? textContent(value) : null;
  }
  return texts;
}

/** The numbers of a data source, null where there is none; empty without a source of numbers. */
export function readNumberValues(source: XmlElement | undefined): (number | null)[] {
  const cache = firstChild(source, "c:numRef", "c:numCache") ?? firstChild(source, "c:numLit");
  return readCachePoints(cache).map(text => numberOf(text) ?? null);
}

/** The labels of a data source. Numbers in a date format read as dates. */
export function readStringValues(source: XmlElement | undefined): string[] {
  const texts =
    firstChild(source, "c:strRef", "c:strCache") ??
    firstChild(source, "c:multiLvlStrRef", "c:multiLvlStrCache", "c:lvl");
  if (texts) return readCachePoints(texts).map(text => text ?? "");
  const numbers = firstChild(source, "c:numRef", "c:numCache");
  const format = dateFormatOf(textContent(firstChild(numbers, "c:formatCode")));
  return readCachePoints(numbers).map(text => {
    const serial = Number.parseFloat(text ?? "");
    return format && !Number.isNaN(serial) ? formatSerialDate(serial, format) : (text ?? "");
  });
}

/**
 * The date part of a number format: without its time, its conditions in brackets and its forms for other numbers.
 * Nothing for formats of plain numbers.
 */
function dateFormatOf(formatCode: string): string | undefined {
  const format = formatCode
    .replace(/\[[^\]]*\]|["\\]/g, "")
    .replace(/;.*$/s, "")
    .replace(/\s*h.*$/is, "");
  return /[ymd]/i.test(format) && !/[#0?]/.test(format) ? format : undefined;
}

const months =
  "January February March April May June July August September October November December".split(
    " ",
  );
const dayOf1970 = 25_569;

/** The day that a spreadsheet's number means, in the parts that its format names. */
export function formatSerialDate(serial: number, format: string): string {
  const date = new Date((serial - dayOf1970) * 86_400_000);
  if (Number.isNaN(date.getTime())) return String(serial);
  const year = date.getUTCFullYear();
  const month = date.getUTCMonth();
  const day = date.getUTCDate();
  const name = months[month] as string;
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  const parts: Readonly<Record<string, string>> = {
    yyyy: String(year).padStart(4, "0"),
    yy: twoDigits(year % 100),
    mmmm: name,
    mmm: name.slice(0, 3),
    mm: twoDigits(month + 1),
    m: String(month + 1),
    dd: twoDigits(day),
    d: String(day),
  };
  // One pass: a month's name is never taken for a part of the format.
  return format.replace(
    /yyyy|yy|mmmm|mmm|mm|dd|(?<![a-z])[md](?![a-z])/gi,
    part => parts[part.toLowerCase()] ?? part,
  );
}
