import { romanNumeral } from "../../../common/roman-numeral.ts";
import type { Paragraph } from "../../model/index.ts";
import { hasVisibleText } from "./characters.ts";

interface NumberedText extends Pick<Paragraph, "level" | "bullet"> {
  readonly runs: readonly { readonly text: string }[];
}

/**
 * The number of each numbered paragraph. Every level counts for itself, until a paragraph of its own level or of a
 * shallower one is not numbered alike. An empty paragraph has the number that its text will get, and does not count.
 */
export function paragraphNumbers(paragraphs: readonly NumberedText[]): (string | undefined)[] {
  const lists = new Map<number, { numType: string; startAt: number; count: number }>();
  return paragraphs.map(paragraph => {
    const { level = 0, bullet } = paragraph;
    for (const deeper of lists.keys()) if (deeper > level) lists.delete(deeper);
    if (bullet?.type !== "number") {
      lists.delete(level);
      return undefined;
    }
    const { numType = "arabicPeriod" } = bullet;
    const before = lists.get(level);
    const list = before?.numType === numType ? before : undefined;
    const startAt = bullet.startAt ?? list?.startAt ?? 1;
    const count = list?.startAt === startAt ? list.count + 1 : startAt;
    if (hasVisibleText(paragraph)) lists.set(level, { numType, startAt, count });
    return autoNumberText(count, numType);
  });
}

/** The number before a paragraph, as a scheme such as "alphaLcParenR" writes it. */
export function autoNumberText(n: number, scheme = "arabicPeriod"): string {
  if (scheme.startsWith("circleNum")) return circled(n, scheme === "circleNumWdBlackPlain");
  const write = numerals.find(([prefix]) => scheme.startsWith(prefix))?.[1] ?? String;
  const numeral = write(n);
  if (scheme.endsWith("ParenBoth")) return `(${numeral})`;
  if (scheme.endsWith("ParenR")) return `${numeral})`;
  return scheme.endsWith("Plain") ? numeral : `${numeral}.`;
}

const numerals: readonly (readonly [prefix: string, write: (n: number) => string])[] = [
  ["alphaLc", alphaNumeral],
  ["alphaUc", n => alphaNumeral(n).toUpperCase()],
  ["romanLc", n => roman(n).toLowerCase()],
  ["romanUc", roman],
  ["arabicDb", n => String(n).replace(/\d/g, digit => String.fromCharCode(0xff10 + Number(digit)))],
  ["ea1Chs", cjkNumeral],
  ["ea1Cht", cjkNumeral],
];

function circled(n: number, black: boolean): string {
  if (n < 1 || n > 20) return String(n);
  if (!black) return String.fromCharCode(0x2460 + n - 1);
  return String.fromCharCode(n <= 10 ? 0x2776 + n - 1 : 0x24eb + n - 11);
}

function alphaNumeral(n: number): string {
  if (n <= 0) return "";
  return alphaNumeral(Math.floor((n - 1) / 26)) + String.fromCharCode(97 + ((n - 1) % 26));
}

/** No list starts higher; a damaged file could ask for millions of letters. */
const LARGEST_ROMAN = 40_000;

function roman(n: number): string {
  return n < 0 || n > LARGEST_ROMAN ? String(n) : romanNumeral(n);
}

const CJK_DIGITS = "〇一二三四五六七八九";

function cjkNumeral(n: number): string {
  if (n >= 100) return String(n);
  if (n < 10) return CJK_DIGITS.charAt(n);
  const [tens, units] = [Math.floor(n / 10), n % 10];
  return `${tens > 1 ? CJK_DIGITS[tens] : ""}十${units ? CJK_DIGITS[units] : ""}`;
}
