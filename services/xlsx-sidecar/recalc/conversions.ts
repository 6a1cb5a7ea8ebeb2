/** How one kind of value is taken for another, and which of two comes first. */
import type { DecimalMarks } from "../../../main/common/typed-numbers.ts";
import { typedValue } from "../../../main/common/typed-values.ts";
import { errors, Failure, type Scalar } from "./values.ts";

/** Binary fractions are off in the last digits, which no result may show: 15 digits are right. */
export const exactly = (number: number) => Number(number.toPrecision(15));

export function numberOf(value: Scalar): number {
  if (typeof value === "number") return value;
  if (value === null) return 0;
  if (typeof value === "boolean") return Number(value);
  if (value instanceof Failure) throw value;
  const number = readNumber(value);
  if (number === undefined) throw errors.value;
  return number;
}

export function truthOf(value: Scalar): boolean {
  const isWord = typeof value === "string" && /^(?:true|false)$/i.test(value);
  return isWord ? value.toUpperCase() === "TRUE" : numberOf(value) !== 0;
}

export function textOf(value: Scalar): string {
  if (typeof value === "string") return value;
  if (typeof value === "number") return numberText(value);
  if (value instanceof Failure) throw value;
  return value === null ? "" : String(value).toUpperCase();
}

function numberText(number: number): string {
  const exact = exactly(number);
  const [digits = "", exponent = ""] = String(exact).toUpperCase().split("E");
  if (!exponent) return digits;
  if (Number(exponent) < -9 || Number(exponent) > 0) return `${digits}E${exponent}`;
  return exact.toFixed(14 - Number(exponent)).replace(/0+$/, "");
}

/** The number, date or time that a text stands for, as if it were typed into a cell. */
export function readNumber(text: string, marks?: DecimalMarks): number | undefined {
  const value = /\d/.test(text) ? typedValue(text, marks)?.value : undefined;
  return typeof value === "number" ? value : undefined;
}

const collator = new Intl.Collator("vi", { sensitivity: "accent" });

/** A list is searched for each of its texts, so their small letters are kept. */
const smallLetters = new Map<string, string>();
const mostKept = 100_000;

function inSmallLetters(text: string): string {
  if (smallLetters.size > mostKept) smallLetters.clear();
  return smallLetters.getOrInsertComputed(text, () => text.toLowerCase());
}

export const isSameText = (a: string, b: string) =>
  a === b || (a.length === b.length && inSmallLetters(a) === inSmallLetters(b));

/** Below 0 where the first comes before the second. Texts are in the order of the Vietnamese alphabet. */
export function compareTexts(a: string, b: string): number {
  if (isSameText(a, b)) return 0;
  return collator.compare(a, b) || (a < b ? -1 : 1);
}

const rankOf = (value: Scalar) =>
  typeof value === "string" ? 1 : typeof value === "boolean" ? 2 : 0;

/** As an operator compares: numbers come before texts, and those before truth values. An empty cell is like either. */
export function compare(a: Scalar, b: Scalar): number {
  if (a instanceof Failure) throw a;
  if (b instanceof Failure) throw b;
  if (a === null && b === null) return 0;
  if (a === null) return compare(emptyLike(b), b);
  if (b === null) return compare(a, emptyLike(a));
  if (typeof a === "string" && typeof b === "string") return compareTexts(a, b);
  const ranks = rankOf(a) - rankOf(b);
  if (ranks !== 0) return ranks;
  return differenceOf(Number(a), Number(b));
}

/** A sum of tenths is equal to what it shows. */
export function differenceOf(a: number, b: number): number {
  const difference = a - b;
  const isNear = Math.abs(difference) < 1e-14 * Math.abs(a);
  return isNear && exactly(a) === exactly(b) ? 0 : difference;
}

const emptyLike = (value: Scalar) =>
  typeof value === "string" ? "" : typeof value === "boolean" ? false : 0;
