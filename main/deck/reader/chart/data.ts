import {
  childrenNamed,
  elementsOf,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import { mostPointsInAll, type ReadingBudget } from "../budget.ts";
import { clamp, integerOf, parseIntOr } from "../values.ts";

/** As many as a spreadsheet has rows: no chart has more points, and a number in a file must not fill the memory. */
export const mostPoints = 1_048_576;

/** A chart that claims more is forged: it stays in the file and is not drawn. */
const mostPointsClaimed = 2 * mostPointsInAll;

/**
 * Pays for the points that the data below an element claims; false for more than any chart has. Each claim takes a few
 * bytes in the file and megabytes once it is read.
 */
export function payForPoints(data: XmlElement, budget: ReadingBudget | undefined): boolean {
  const points = countPoints(data);
  if (points > mostPointsClaimed) return false;
  budget?.spendPoints(points);
  return true;
}

function countPoints(element: XmlElement): number {
  let own = integerValOf(element, "c:ptCount") ?? parseIntOr(element.attributes.ptCount, 0);
  let below = 0;
  for (const child of elementsOf(element))
    if (child.name === "c:pt") own = Math.max(own, parseIntOr(child.attributes.idx, 0) + 1);
    else below += countPoints(child);
  return clamp(own, 0, mostPoints) + below;
}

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
  return readCachePoints(numbersOf(source)).map(text => numberOf(text) ?? null);
}

/** The format of the cells that a series takes its values from, unless it is the general one. */
export function valueFormatOf(series: XmlElement | undefined): string | undefined {
  const format = textContent(firstChild(numbersOf(firstChild(series, "c:val")), "c:formatCode"));
  return format && format !== "General" ? format : undefined;
}

function numbersOf(source: XmlElement | undefined): XmlElement | undefined {
  return firstChild(source, "c:numRef", "c:numCache") ?? firstChild(source, "c:numLit");
}

/** The labels of a data source. Numbers in a date format read as dates. */
export function readStringValues(source: XmlElement | undefined): string[] {
  const texts =
    firstChild(source, "c:strRef", "c:strCache") ??
    firstChild(source, "c:multiLvlStrRef", "c:multiLvlStrCache", "c:lvl") ??
    firstChild(source, "c:strLit");
  if (texts) return readCachePoints(texts).map(text => text ?? "");
  const only = firstChild(source, "c:v");
  if (only) return [textContent(only)];
  const numbers = numbersOf(source);
  const format = dateFormatOf(textContent(firstChild(numbers, "c:formatCode")));
  return readCachePoints(numbers).map(text => {
    const serial = Number.parseFloat(text ?? "");
    return format && !Number.isNaN(serial) ? formatSerialDate(serial, format) : (text ?? "");
  });
}

/**
 * The date part of a number format: without its time, its conditions in brackets and its forms for other numbers.
 * Nothing for formats of plain numbers. Texts in quotes and characters after a backslash show as they are.
 */
function dateFormatOf(formatCode: string): string | undefined {
  const unconditional = formatCode.replace(/\[(?![hms]+\])[^\][]*\]/gi, "");
  const [format = ""] = /^(?:"[^"]*"|\\.|[^;h["\\])*/i.exec(unconditional) ?? [];
  const codes = format.replace(/"[^"]*"|\\./g, "");
  return /[ymd]/i.test(codes) && !/[#0?]/.test(codes) ? format : undefined;
}

const months =
  "January February March April May June July August September October November December".split(
    " ",
  );
const weekdays = "Sunday Monday Tuesday Wednesday Thursday Friday Saturday".split(" ");
const dayOf1970 = 25_569;

/** The day that a spreadsheet's number means, in the parts that its format names. */
export function formatSerialDate(serial: number, format: string): string {
  const date = new Date((serial - dayOf1970) * 86_400_000);
  if (Number.isNaN(date.getTime())) return String(serial);
  const year = date.getUTCFullYear();
  const month = date.getUTCMonth();
  const day = date.getUTCDate();
  const name = months[month] as string;
  const weekday = weekdays[date.getUTCDay()] as string;
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  const parts: Readonly<Record<string, string>> = {
    yyyy: String(year).padStart(4, "0"),
    yy: twoDigits(year % 100),
    mmmmm: name.slice(0, 1),
    mmmm: name,
    mmm: name.slice(0, 3),
    mm: twoDigits(month + 1),
    m: String(month + 1),
    dddd: weekday,
    ddd: weekday.slice(0, 3),
    dd: twoDigits(day),
    d: String(day),
  };
  // One pass: a month's name is never taken for a part of the format.
  const label = format.replace(
    /"([^"]*)"|\\(.)|yyyy|yy|m{2,5}|d{2,4}|(?<![a-z])[md](?![a-z])/gi,
    (part, quoted, escaped) => quoted ?? escaped ?? parts[part.toLowerCase()] ?? part,
  );
  return label.trimEnd();
}
