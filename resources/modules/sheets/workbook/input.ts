/**
 * What the user types, and what she is shown to edit. Numbers, dates and formulas are written as in Vietnam, whatever
 * language the window has.
 */
import { isDateFormat, isPercentFormat, isTextFormat, isValidFormat } from "numfmt";
import { usualFormats } from "../../../../main/common/csv-numbers.ts";
import type { DecimalMarks } from "../../../../main/common/typed-numbers.ts";
import { shortDate, typedValue } from "../../../../main/common/typed-values.ts";
import { isDay, shownValue } from "../../../../main/workbook/cells/shown.ts";
import { formulaAsTyped, formulaFromInput } from "./formula-input.ts";
import type { Book, CellValue, Content, Style } from "./model.ts";
import { refusal } from "./texts.ts";

/** From the first day of 1900 to that of 1904. */
const DAYS_TO_1904 = 1462;
const MOST_CHARACTERS = 32_767;

/** Whether a format leaves it to the cell how a number looks. CSV files have two that do. */
export const isGeneral = ({ numberFormat = "General" }: Pick<Style, "numberFormat">) =>
  Object.values(usualFormats).includes(numberFormat);

/** Phone numbers, pupils' codes and class names, which would lose digits or blanks, or turn into times. 08 is a mark. */
const staysText = /^(0\d{2,}|\+\d{9,}|\d{16,}|\d+( \d+)+|\d+ ?[ap]m?|\d+e\d+)$/i;

const inThousands = /^[1-9]\d{0,2}( \d{3})+$/;

/** The class 6/1 or 9-2, or a day of January or February. */
export const mayBeClass = (value: CellValue) =>
  typeof value === "string" && /^\d+[/-]\d+$/.test(value.trim());

/** Whether a cell says that those near it in its column hold classes. */
export const tellsOfClasses = (value: CellValue) =>
  mayBeClass(value) || /^(?:lớp(?: học)?|class)$/iu.test(String(value).normalize().trim());

/** Amounts as people write them, who have no key for "₫". "2đ" are two points. */
const amountByHand = /^(-?(?:0|\d{4,}|\d{1,3}(?:[., ]\d{3})+)) ?(?:đ|đồng|vnđ|vnd)$/i;

/** The content that typing gives a cell, and the number format that its way of writing asks for. */
export function parseInput(
  book: Book,
  input: string,
  { numberFormat = "General" }: Pick<Style, "numberFormat"> = {},
  marks?: DecimalMarks,
): Content & { numberFormat?: string } {
  if (input.length > MOST_CHARACTERS) throw refusal("tooLong");
  if (input === "") return { value: null };
  if (input.startsWith("'")) return { value: input.slice(1) };
  if (isTextFormat(numberFormat)) return { value: input };
  if (/^=./s.test(input)) return { value: null, formula: formulaFromInput(book, input, marks) };
  const text = input.trim().replace(amountByHand, "$1 ₫");
  const isAmount = inThousands.test(text) && !isGeneral({ numberFormat });
  // There a number is read as if "%" stood behind it.
  const isPercentage = isPercentFormat(numberFormat);
  const own = isPercentage ? ",." : marks;
  const parsed = staysText.test(text) && !isAmount ? undefined : typedValue(text, own);
  if (!parsed) return { value: input };
  if (typeof parsed.value === "boolean") return { value: parsed.value };
  const asked = parsed.numberFormat;
  const isDate = !!asked && isDateFormat(asked);
  let { value } = parsed;
  if (isDate && value >= DAYS_TO_1904 && book.file.date1904) value -= DAYS_TO_1904;
  if (!asked && isPercentage) value /= 100;
  const fits = isDate ? isDateFormat(numberFormat) : !isGeneral({ numberFormat });
  return { value, numberFormat: fits ? undefined : asked };
}

/** A value in a number format. */
export const formatValue = ({ file }: Book, value: CellValue, numberFormat?: string) =>
  shownValue(value, numberFormat, file.date1904);

/** The text that, typed again, gives the same content. */
export function inputOf(
  book: Book,
  { value, formula }: Content,
  style: Pick<Style, "numberFormat">,
): string {
  const { numberFormat = "General" } = style;
  if (formula) return formulaAsTyped(book, formula);
  if (typeof value === "string") {
    if (isTextFormat(numberFormat)) return value.replace(/^'/, "''");
    const readsOtherwise = /^['=]/.test(value) || parseInput(book, value, style).value !== value;
    return readsOtherwise && value ? `'${value}` : value;
  }
  if (typeof value !== "number") return formatValue(book, value);
  const isLater = book.file.date1904 && value >= 1 && isDay(numberFormat);
  return inputOfNumber(isLater ? value + DAYS_TO_1904 : value, numberFormat);
}

/** The text that, typed, gives a number in a format. Its days count from 1900. */
export function inputOfNumber(value: number, numberFormat = "General"): string {
  if (isDateFormat(numberFormat) && value >= 0) {
    const code = value >= 1 && isDay(numberFormat) ? shortDate : "[h]:mm:ss";
    return shownValue(value, code === shortDate && value % 1 ? `${shortDate} h:mm:ss` : code);
  }
  return isPercentFormat(numberFormat) ? `${numberText(value * 100)}%` : numberText(value);
}

/** A number with all its digits. */
export function numberText(value: number): string {
  return String(Number(value.toPrecision(15))).replace(".", ",");
}

/** The number, date or time in a field of a form. `style`: that of the cells, if any, that it is about. */
export function numberFrom(
  book: Book,
  text: string,
  style: Pick<Style, "numberFormat"> = {},
): number {
  // Cells may hold texts, and yet be held to a number.
  const isText = isTextFormat(style.numberFormat ?? "");
  const { value } = parseInput(book, text.trim(), isText ? {} : style);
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

/** A typed number format, be it with the signs that she types in numbers or with those of files. */
export function formatFromInput(typed: string): string {
  // Thousands are parted as in "#,##0": behind a 0, or right before one, a comma parts decimals.
  const hasOwnSigns = /0,[0#?]|,0|\.#+0/.test(typed.replace(kept, ""));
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
