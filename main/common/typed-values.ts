/** What a text typed into a cell, or read by a formula, stands for besides plain numbers: percentages, days and times. */
import { getFormatFromId, parseValue } from "numfmt";
import { type DecimalMarks, inOneNotation, typedNumber } from "./typed-numbers.ts";

export const shortDate = "dd/mm/yyyy";

export interface TypedValue {
  readonly value: number | boolean;
  /** What its way of writing asks for. */
  readonly numberFormat?: string | undefined;
}

const MOST_CHARACTERS = 40;
const numeral = /^([-+(]* ?)([\d., ]*[\d.,])( ?%? ?\)?| ?₫|e[-+]?\d+)$/i;
const withEnglishMonth = /^\d{1,2}[- ][a-z]{3,9}[- ]\d{2,4}$/i;
/** The library would drop their signs. */
const foreignMoney = /[^\P{Sc}₫]/u;
/** Lessons such as "1 - 2" and "7 / 8", and the phone number +84 912 345 678. */
const words = /\d(?: +[-/]|[-/] )|\+.*\d \d/;
const wholeDay = /^\d{1,2} *([-/]) *\d{1,2} *\1 *\d{4}(?!\d)/;
/** Of a day and its month the usual date is made. */
const namelessDays: ReadonlySet<number | undefined> = new Set([15, 16]);

/** Nobody has thousands of percents, or of a power of ten, nor thousandths of a đồng. */
function marksBefore(unit: string): DecimalMarks | undefined {
  if (unit.includes("₫")) return "";
  return /[%e]/i.test(unit) ? ",." : undefined;
}

/** Days are written day first. Nothing for a text that is only that. */
export function typedValue(text: string, marks?: DecimalMarks): TypedValue | undefined {
  const typed = text.trim().replace(/\s/g, " ").replace("−", "-");
  if (typed.length > MOST_CHARACTERS || foreignMoney.test(typed)) return undefined;
  if (words.test(typed) && !wholeDay.test(typed)) return undefined;
  const [, before, digits, after = ""] = numeral.exec(typed) ?? [];
  const number = digits && inOneNotation(digits, marksBefore(after) ?? marks);
  if (digits && number === undefined) return undefined;
  const plain = digits ? `${before}${number}${after}` : typed;
  const parsed = parseValue(plain, { locale: withEnglishMonth.test(plain) ? "en-GB" : "vi" });
  if (!parsed) return undefined;
  const { formatId = 0 } = parsed;
  const format = namelessDays.has(formatId) ? shortDate : getFormatFromId(formatId, "vi");
  return {
    // The library drops digits after the fifteenth.
    value: typedNumber(typed, marks) ?? parsed.value,
    numberFormat: formatId ? format?.replaceAll("₫", '"₫"') : undefined,
  };
}
