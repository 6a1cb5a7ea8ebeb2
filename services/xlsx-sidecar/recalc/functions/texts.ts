/*
 * Works on texts in formulas: formatting numbers, searching, cutting, joining, replacing and
 * converting characters. Places in formulas count from 1 and JavaScript's from 0; `startingAt` and
 * `found` translate between them, and `counted` checks lengths. Bad arguments throw members of
 * `errors`, whereas formats that cannot be reproduced throw Uncomputable. The `texts` table ties
 * these helpers to the function names.
 */
import { format, isDateFormat } from "numfmt";
import { daysTo1904 } from "../../../../main/workbook/worksheet/serial-dates.ts";
import { numberOf, readNumber, textOf } from "../conversions.ts";
import { type Definition, define, type Surroundings } from "../definition.ts";
import { Uncomputable } from "../uncomputable.ts";
import { errors, Grid, type Scalar } from "../values.ts";
import { patternOf } from "./criteria.ts";
import { rounded } from "./rounding.ts";

const mostCharacters = 32_767;

/** Decimals and thousands as they are written here: "0,00" and "#.##0". Other codes mean what they mean elsewhere. */
const isLocal = (code: string) => /0,(?:00?|#+)(?![#0,.])|#\.##0/.test(code);

/** The formatter shows fractions among other signs with a blank too many or too few. */
const isExotic = (code: string) => /[?#0]\W*\/\W*[?#0\d]/.test(code) && !/^[#?0\d\s/]+$/.test(code);

function formatted(around: Surroundings, value: Scalar, code: string): string {
  // An empty code shows nothing, and truth values are written as text whatever the code says.
  if (code === "") return "";
  if (typeof value === "boolean") return textOf(value);
  // A text that reads as a number is formatted as one; otherwise it stays a text and goes to the
  // formatter as such.
  const number = typeof value === "string" ? readNumber(value) : numberOf(value);
  // Workbooks that count days from 1904 need an offset before a date is shown. Codes for elapsed
  // time such as [h] measure a duration, not a day, and must stay unshifted.
  const isDay = around.date1904 && isDateFormat(code) && !/\[[hms]/i.test(code);
  const shown = number === undefined ? value : number + (isDay ? daysTo1904 : 0);
  // Quoted and escaped signs are literal text and must not decide whether a code is local or
  // exotic.
  const bare = code.replace(/"[^"]*"|\\./g, "");
  if (isExotic(bare)) throw new Uncomputable("unknown");
  try {
    if (!isLocal(bare)) return format(code, shown);
    // The formatter wants codes with a decimal point, so "#.##0,00" becomes "#,##0.00". Literals
    // match first and come back unchanged. The locale then writes the result with comma decimals
    // and point grouping.
    const swapped = code.replace(/"[^"]*"|\\.|[.,]/g, mark =>
      mark === "." ? "," : mark === "," ? "." : mark,
    );
    return format(swapped, shown, { locale: "vi" });
  } catch {
    throw new Uncomputable("unknown");
  }
}

function withDecimals(number: number, digits: number, isPlain = false): string {
  // Negative digits round before the decimal mark and add no decimals: 1234 at -2 becomes 1,200.
  const [places, value] = [Math.trunc(digits), rounded(number, digits)];
  const decimals = places > 0 ? `.${"0".repeat(places)}` : "";
  return format((isPlain ? "0" : "#,##0") + decimals, value);
}

/** Where a text begins in another, from 1. */
function found(place: number): number {
  // `indexOf` and `search` both give -1 when nothing is found.
  if (place < 0) throw errors.value;
  return place + 1;
}

function search(wanted: string, text: string, start = 1): number {
  if (start < 1 || start > text.length + 1) throw errors.value;
  const place = text.slice(start - 1).search(patternOf(wanted, false));
  // The place is relative to the cut text. Looking for b in abcb from 3 finds 1 in "cb", which
  // becomes 3 and is answered as 4.
  return found(place < 0 ? place : place + Math.trunc(start) - 1);
}

function startingAt(place: number): number {
  // The test comes before the fraction is cut, so 0.9 is refused and 1.9 means the first
  // character.
  if (place < 1) throw errors.value;
  return Math.trunc(place) - 1;
}

function counted(count: number): number {
  if (count < 0) throw errors.value;
  return Math.trunc(count);
}

function substituted(text: string, old: string, next: string, nth?: number): string {
  // Replacing an empty text would put `next` between all characters.
  if (old === "") return text;
  if (nth === undefined) return text.replaceAll(old, next);
  if (nth < 1) throw errors.value;
  let count = 0;
  // The callback counts the occurrences and changes only the one asked for.
  return text.replaceAll(old, found => (++count === Math.trunc(nth) ? next : found));
}

function limited(text: string): string {
  // A result that is too long is an error and is not cut short.
  if (text.length > mostCharacters) throw errors.value;
  return text;
}

/**
 * Grids are read row by row, which fixes the order in which CONCAT and TEXTJOIN put their parts
 * together.
 */
const textsIn = (values: readonly (Scalar | Grid)[]) =>
  values.flatMap(value =>
    value instanceof Grid ? value.rows().flat().map(textOf) : textOf(value),
  );

/**
 * Whatever is neither a letter nor a combining mark starts a new word, so "o'neil" becomes
 * "O'Neil" and "2nd" becomes "2Nd".
 */
const capitalized = (text: string) =>
  text.replace(
    /[\p{L}\p{M}]+/gu,
    ([first = "", ...rest]) => first.toUpperCase() + rest.join("").toLowerCase(),
  );

const westernText = new TextDecoder("windows-1252");
/**
 * `TextEncoder` writes only UTF-8, so the way back from character to byte is built by decoding all
 * 256 bytes once.
 */
const westernCodes = new Map(
  Array.from({ length: 256 }, (_, code) => [westernText.decode(Uint8Array.of(code)), code]),
);

function partAround(isBefore: boolean) {
  return (text: string, mark: string, nth = 1): string => {
    const pieces = text.split(mark);
    // A negative `nth` counts marks from the end. In "a-b-c" there are 3 pieces, so -1 becomes 2:
    // "a-b" stands before and "c" after.
    const at = nth < 0 ? pieces.length + nth : nth;
    if (nth === 0) throw errors.value;
    // A text without the mark is a single piece, so any count ends here.
    if (at < 1 || at >= pieces.length) throw errors.missing;
    return (isBefore ? pieces.slice(0, at) : pieces.slice(at)).join(mark);
  };
}

export const texts: Readonly<Record<string, Definition>> = {
  TEXT: define("@vt", formatted),
  FIXED: define("n?nb", (number, digits = 2, isPlain) => withDecimals(number, digits, isPlain)),
  DOLLAR: define("n?n", (number, digits = 2) =>
    number < 0 ? `($${withDecimals(-number, digits)})` : `$${withDecimals(number, digits)}`,
  ),
  VALUE: define("v", value => numberOf(typeof value === "boolean" ? textOf(value) : value)),
  NUMBERVALUE: define("t?tt", (text, decimal, group = "") => {
    if (decimal === undefined) return numberOf(text || 0);
    // Grouping marks must go before the decimal mark becomes a point: with "," and ".", "1.234,5"
    // turns into "1234,5" and then "1234.5".
    const plain = text.replace(/\s/g, "").replaceAll(group, "").replace(decimal, ".");
    // Trailing percent signs are cut off before reading, and each divides by 100, so "50%%" gives
    // 0.005.
    return plain === ""
      ? 0
      : numberOf(readNumber(plain.replace(/%+$/, ""), ".") ?? errors.value) /
          100 ** (plain.split("%").length - 1);
  }),
  T: define("v", value => (typeof value === "string" ? value : "")),
  CONCATENATE: define("*t", parts => limited(parts.join(""))),
  CONCAT: define("*a", values => limited(textsIn(values).join(""))),
  TEXTJOIN: define("tb*a", (mark, skipsEmpty, values) =>
    limited(
      textsIn(values)
        .filter(text => !skipsEmpty || text !== "")
        .join(mark),
    ),
  ),
  LEFT: define("t?n", (text, count = 1) => text.slice(0, counted(count))),
  RIGHT: define("t?n", (text, count = 1) => text.slice(Math.max(0, text.length - counted(count)))),
  MID: define("tnn", (text, place, count) =>
    text.slice(startingAt(place), startingAt(place) + counted(count)),
  ),
  LEN: define("t", text => text.length),
  LOWER: define("t", text => text.toLowerCase()),
  UPPER: define("t", text => text.toUpperCase()),
  PROPER: define("t", capitalized),
  TRIM: define("t", text => text.replace(/ +/g, " ").replace(/^ | $/g, "")),
  CLEAN: define("t", text => [...text].filter(character => character >= " ").join("")),
  EXACT: define("tt", (a, b) => a === b),
  REPT: define("tn", (text, count) => {
    // The length is worked out first, so an overlong text is not built at all.
    if (text.length * counted(count) > mostCharacters) throw errors.value;
    return text.repeat(counted(count));
  }),
  REPLACE: define("tnnt", (text, place, count, next) => {
    const start = startingAt(place);
    return text.slice(0, start) + next + text.slice(start + counted(count));
  }),
  SUBSTITUTE: define("ttt?n", substituted),
  FIND: define("tt?n", (wanted, text, start = 1) =>
    found(start > text.length + 1 ? -1 : text.indexOf(wanted, startingAt(start))),
  ),
  SEARCH: define("tt?n", search),
  TEXTBEFORE: define("tt?n", partAround(true)),
  TEXTAFTER: define("tt?n", partAround(false)),
  CHAR: define("n", code => {
    if (code < 1 || code >= 256) throw errors.value;
    return westernText.decode(Uint8Array.of(code));
  }),
  CODE: define("t", text => {
    if (text === "") throw errors.value;
    // `charAt` takes one UTF-16 unit, so half of a surrogate pair is not in the map and also falls
    // back to 63.
    return westernCodes.get(text.charAt(0)) ?? 63;
  }),
  UNICHAR: define("n", code => {
    // `String.fromCodePoint` throws its own RangeError beyond this limit, which would not be an
    // error value.
    if (code < 1 || code > 0x10ffff) throw errors.value;
    return String.fromCodePoint(Math.trunc(code));
  }),
  UNICODE: define("t", text => {
    if (text === "") throw errors.value;
    // Reads a surrogate pair as one character.
    return text.codePointAt(0) as number;
  }),
  HYPERLINK: define("v?v", (address, label = address) => label),
};
