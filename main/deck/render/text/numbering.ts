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
  ["romanLc", romanNumeral],
  ["romanUc", n => romanNumeral(n).toUpperCase()],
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

// biome-ignore format: a table
const romanValues = { m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 };
/** No list starts higher; a damaged file could ask for millions of letters. */
const LARGEST_ROMAN = 40_000;

function romanNumeral(n: number): string {
  if (n < 0 || n > LARGEST_ROMAN) return String(n);
  let rest = n;
  let text = "";
  for (const [letters, value] of Object.entries(romanValues)) {
    text += letters.repeat(Math.floor(rest / value));
    rest %= value;
  }
  return text;
}

const CJK_DIGITS = "〇一二三四五六七八九";

function cjkNumeral(n: number): string {
  if (n >= 100) return String(n);
  if (n < 10) return CJK_DIGITS.charAt(n);
  const [tens, units] = [Math.floor(n / 10), n % 10];
  return `${tens > 1 ? CJK_DIGITS[tens] : ""}十${units ? CJK_DIGITS[units] : ""}`;
}
