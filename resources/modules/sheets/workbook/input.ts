/** What the user types, and what she is shown to edit. Numbers and dates are written as her language writes them. */
import {
  getFormatFromId,
  isDateFormat,
  isPercentFormat,
  isTextFormat,
  isValidFormat,
  parseValue,
} from "numfmt";
import { usualFormats } from "../../../../main/common/csv-numbers.ts";
import { isDay, shownValue } from "../../../../main/workbook/cells/shown.ts";
import { language } from "../../common/language.ts";
import { formulaAsTyped, formulaFromInput } from "./formula-input.ts";
import type { Book, CellValue, Content, Style } from "./model.ts";
import { refusal } from "./texts.ts";

/** From the first day of 1900 to that of 1904. */
const DAYS_TO_1904 = 1462;
const SHORT_DATE = 14;
const MOST_CHARACTERS = 32_767;

export const shortDate = language === "vi" ? "dd/mm/yyyy" : "m/d/yyyy";

/** Whether a format leaves it to the cell how a number looks. CSV files have two that do. */
export const isGeneral = ({ numberFormat = "General" }: Pick<Style, "numberFormat">) =>
  Object.values(usualFormats).includes(numberFormat);

/** Phone numbers, pupils' codes and class names, which would lose digits or turn into times. */
const staysText = /^(0\d+|\+\d{9,}|\d{16,}|\d+ ?[ap]m?|\d+e\d+)$/i;

/**
 * The content that typing gives a cell, and the number format that its way of writing asks for. A lone point before
 * three digits parts thousands, unless the cell's format or `isDecimal` says otherwise.
 */
export function parseInput(
  book: Book,
  input: string,
  { numberFormat = "General" }: Pick<Style, "numberFormat"> = {},
  isDecimal = false,
): Content & { numberFormat?: string } {
  if (input.length > MOST_CHARACTERS) throw refusal("tooLong");
  if (input === "") return { value: null };
  if (isTextFormat(numberFormat)) return { value: input };
  if (input.startsWith("'")) return { value: input.slice(1) };
  if (/^=./s.test(input)) return { value: null, formula: formulaFromInput(book, input) };
  const text = input.trim();
  const parsed = staysText.test(text)
    ? undefined
    : parseTyped(text, isDecimal || /^[^,]*0\.0/.test(numberFormat));
  if (!parsed) return { value: input };
  if (typeof parsed.value === "boolean") return { value: parsed.value };
  const asked = parsed.numberFormat;
  const isDate = !!asked && isDateFormat(asked);
  let { value } = parsed;
  if (isDate && value >= DAYS_TO_1904 && book.file.date1904) value -= DAYS_TO_1904;
  if (!asked && isPercentFormat(numberFormat)) value /= 100;
  const fits = isDate ? isDateFormat(numberFormat) : !isGeneral({ numberFormat });
  return { value, numberFormat: fits ? undefined : asked };
}

function parseTyped(
  text: string,
  isDecimal: boolean,
): { value: number | boolean; numberFormat?: string } | undefined {
  // The numeric keypad types a point in every language: it parts thousands only where it can.
  const hasDecimalPoint = /^[-+]?(\d*\.(\d{1,2}|\d{4,})|(0|\d{4,})\.\d+)(e[-+]?\d+)?%?$/i.test(
    text,
  );
  const isOpen = isDecimal && /^[-+]?\d{1,3}\.\d{3}%?$/.test(text);
  const locale = hasDecimalPoint || isOpen ? "en" : language;
  const parsed = parseValue(text, { locale });
  if (!parsed) return undefined;
  const { formatId, format } = parsed as { formatId?: number; format?: string };
  const isDay = formatId === SHORT_DATE || formatId === 16;
  const numberFormat = isDay ? shortDate : formatId ? getFormatFromId(formatId) : format;
  return { value: parsed.value, numberFormat };
}

/** A value in a number format. */
export const formatValue = ({ file }: Book, value: CellValue, numberFormat?: string) =>
  shownValue(value, numberFormat, { language, date1904: file.date1904 });

/** The text that, typed again, gives the same content. */
export function inputOf(
  book: Book,
  { value, formula }: Content,
  style: Pick<Style, "numberFormat">,
): string {
  const { numberFormat = "General" } = style;
  if (formula) return formulaAsTyped(book, formula);
  if (typeof value === "string") {
    const readsOtherwise = /^['=]/.test(value) || parseInput(book, value, style).value !== value;
    return readsOtherwise && value && !isTextFormat(numberFormat) ? `'${value}` : value;
  }
  if (typeof value !== "number") return formatValue(book, value);
  if (isDateFormat(numberFormat) && value >= 0) {
    const time = value % 1 ? " h:mm:ss" : "";
    return formatValue(
      book,
      value,
      value >= 1 && isDay(numberFormat) ? shortDate + time : "[h]:mm:ss",
    );
  }
  return isPercentFormat(numberFormat) ? `${numberText(value * 100)}%` : numberText(value);
}

/** A number with all its digits. */
export function numberText(value: number): string {
  const text = String(Number(value.toPrecision(15)));
  return language === "vi" ? text.replace(".", ",") : text;
}

/** The number, date or time in a field of a form. */
export function numberFrom(book: Book, text: string): number {
  const { value } = parseInput(book, text.trim());
  if (typeof value !== "number") throw refusal("noNumber", text);
  return value;
}

export function dateFrom(book: Book, text: string): number {
  const { value, numberFormat } = parseInput(book, text.trim());
  if (typeof value !== "number" || !numberFormat || !isDay(numberFormat))
    throw refusal("noDate", text);
  return value;
}

/** What is no sign of a number in its format: texts, colours and conditions, and what a backslash keeps. */
const kept = /"[^"]*"|\[[^\]]*\]|\\./g;

/** A typed number format, be it with the signs of her own language or with those of files. */
export function formatFromInput(typed: string): string {
  // Thousands are parted as in "#,##0": behind a 0, or right before one, a comma parts decimals.
  const hasOwnSigns = language === "vi" && /0,[0#?]|,0|\.#+0/.test(typed.replace(kept, ""));
  const swapped = (sign: string) => ({ ",": ".", ".": "," })[sign] ?? sign;
  return checkedFormat(
    hasOwnSigns ? typed.replace(new RegExp(`${kept.source}|[.,]`, "g"), swapped) : typed,
  );
}

/** Refuses a number format that would make the file unreadable. */
export function checkedFormat(code: string): string {
  if (!code || code.length > 255 || !isValidFormat(code)) throw refusal("badFormat", code);
  return code;
}
