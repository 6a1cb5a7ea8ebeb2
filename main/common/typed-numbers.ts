/**
 * Numbers as people in Vietnam type them, whatever the language of the window: 1.250.000,5. A point that cannot part
 * thousands begins decimals, as the numeric keypad has no comma, and the commas of 1,250,000 can only part thousands.
 * One mark before three digits may do either: 12.345 is over a thousand and 12,345 is not, unless the numbers that came
 * with it say otherwise. Yet nobody writes 250,000 for 250.
 */
import type { DecimalMark } from "./csv-numbers.ts";

/** The marks that begin decimals also where they might part thousands, if any do. */
export type DecimalMarks = DecimalMark | ",." | "";

interface Parts {
  readonly whole: string;
  /** The mark between its thousands. */
  readonly group?: string | undefined;
  readonly mark?: string | undefined;
  readonly decimals?: string | undefined;
  /** Whether its only mark, here that of a group, may begin decimals instead. */
  readonly isOpen?: boolean;
}

const grouped = /^[1-9]\d{0,2}([., ])\d{3}(?:\1\d{3})*$/;
const ONE_GROUP = "123.456".length;

function partsOf(digits: string): Parts | undefined {
  const [, group] = grouped.exec(digits) ?? [];
  if (group) return { whole: digits, group, isOpen: group !== " " && digits.length <= ONE_GROUP };
  const [, whole = digits, mark, decimals] = /^(.*)([.,])(\d*)$/.exec(digits) ?? [];
  const [, inner] = grouped.exec(whole) ?? [];
  const isNumber = inner ? inner !== mark : /^\d*$/.test(whole) && /\d/.test(digits);
  return isNumber ? { whole, group: inner, mark, decimals } : undefined;
}

/** Digits and their marks in one notation: with a comma before decimals, and with points between thousands if at all. */
export function inOneNotation(
  digits: string,
  marks: DecimalMarks = digits.endsWith(",000") ? "." : ",",
): string | undefined {
  const parts = partsOf(digits);
  if (!parts) return undefined;
  const { whole, group, decimals, isOpen } = parts;
  if (isOpen && group && marks.includes(group)) return whole.replace(group, ",");
  const plain = group ? whole.replaceAll(group, ".") : whole || "0";
  return decimals ? `${plain},${decimals}` : plain;
}

const signed = /^([-+−]?) ?([\d., ]+)$/;
const withPlainBlanks = (text: string) => text.trim().replace(/\s/g, " ");

/** The number that a text is; nothing for any other text. */
export function typedNumber(text: string, marks?: DecimalMarks): number | undefined {
  const [, sign = "", digits = ""] = signed.exec(withPlainBlanks(text)) ?? [];
  const number = inOneNotation(digits, marks);
  if (number === undefined) return undefined;
  const value = Number(number.replaceAll(".", "").replace(",", "."));
  return /[-−]/.test(sign) ? 0 - value : value;
}

/**
 * What numbers that were written together, as those of a column, say of their marks. Nobody writes 45.000 for 45, but
 * where measures such as 0.500 have as many decimals.
 */
export function decimalMarksOf(texts: readonly string[]): DecimalMarks {
  const numbers = texts.flatMap(
    text => partsOf(signed.exec(withPlainBlanks(text))?.[2] ?? "") ?? [],
  );
  const beginsDecimals = (sign: DecimalMark) => numbers.some(({ mark }) => mark === sign);
  const partsThousands = (sign: DecimalMark) => {
    const areMeasures = numbers.some(({ mark, whole }) => mark === sign && whole.startsWith("0"));
    return numbers.some(
      ({ group, isOpen, whole }) =>
        group === sign && (!isOpen || (whole.endsWith(`${sign}000`) && !areMeasures)),
    );
  };
  if (partsThousands(",") && !beginsDecimals(",")) return ".";
  return beginsDecimals(".") && !partsThousands(".") ? ",." : ",";
}
