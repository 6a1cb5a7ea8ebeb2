/**
 * Beside the texts of copied cells, spreadsheet programs write what these hold: numbers with all their digits, and
 * their formats. Else a program with other regional settings takes 350.000 for 350, or a pupil's code for a number.
 */
import { isDateFormat, isPercentFormat, isValidFormat } from "numfmt";
import { typedNumber } from "../../../../main/common/typed-numbers.ts";
import { escapeXmlAttribute } from "../../../../main/common/xml/tags.ts";
import type { CopiedTable } from "../../common/copied-table.ts";
import { formatFromInput, inputOfNumber, isGeneral, mayBeClass } from "../workbook/input.ts";
import type { CellValue } from "../workbook/model.ts";

type Exact = [input: string, numberFormat?: string] | null;

/** As the other program's region writes its usual date. Here that has the day first. */
const isMonthFirst = /^m+\/d/i;

/** By row and column, what gives a cell's number when it is typed, and its format; null where the text has to do. */
export const exactNumbersIn = (table: CopiedTable): Exact[][] =>
  table.map(row => Array.from(row, cell => (cell ? exactOf(cell) : null)));

/** Its decimals begin with the mark of that program's language, and no thousands are parted. */
function exactOf(cell: Element): Exact {
  const value = typedNumber(cell.getAttribute("sdval") ?? "", ",.");
  const [, typed] = /^[^;]*;[^;]*;(.+)/s.exec(cell.getAttribute("sdnum") ?? "") ?? [];
  if (value === undefined) {
    const text = cell.textContent.trim();
    // Programs that tell no numbers put those, and days, to the right.
    return mayBeClass(text) && cell.getAttribute("align") === "right" ? [text] : null;
  }
  if (!typed) return [inputOfNumber(value)];
  if (!isValidFormat(typed)) return null;
  const numberFormat = formatFromInput(typed);
  const input = inputOfNumber(value, numberFormat);
  return isMonthFirst.test(numberFormat) ? [input] : [input, numberFormat];
}

/** The attributes of a copied cell that tell its content. Its days count from 1900. */
export function exactly(value: CellValue, numberFormat = "General"): string {
  if (typeof value === "string")
    return readsOtherwise(value) ? ` sdnum="${ENGLISH};0;@"${officeFormat("@")}` : "";
  if (typeof value === "boolean") return ` sdval="${Number(value)}" sdnum="${ENGLISH};0;BOOLEAN"`;
  if (value === null) return "";
  const number = ` sdval="${value}" sdnum="${ENGLISH};${knownFormat(numberFormat, value)}" x:num="${value}"`;
  return isGeneral({ numberFormat }) ? number : number + officeFormat(numberFormat);
}

/** As programs number the languages. The first is that of the numbers themselves. */
const [ENGLISH, BRITISH, VIETNAMESE] = [1033, 2057, 1066];

/** Words that stand in numbers, days, times and amounts. */
const inNumbers =
  /(?<!\p{L})(?:e|am?|pm?|h|đ|đồng|vn[dđ]|usd|th(?:g|áng)|(?:jan|feb|mar|apr|may|june?|july?|aug|sep|oct|nov|dec)\p{L}*)(?!\p{L})/giu;

/** Whether a program might take a text for a number, a day, a formula or the like. */
const readsOtherwise = (text: string) =>
  /^\s*(?:[=+\-@]|(?:true|false|đúng|sai)\s*$)/iu.test(text) ||
  (/\d/.test(text) && !/\p{L}/u.test(text.normalize().replace(inNumbers, "")));

const officeFormat = (code: string) => {
  const escaped = code.replace(/[^\p{L}\d]/gu, sign => (sign === '"' ? "\\0022" : `\\${sign}`));
  return ` style="${escapeXmlAttribute(`mso-number-format:"${escaped}"`)}"`;
};

const vietnameseTimes = [
  ...["DD/MM/YYYY", "DD/MM/YY", "D/M/YY", "D MMMM YYYY", "YYYY-MM-DD", "MM/YY", "DD-MM"],
  ...["HH:MM", "HH:MM:SS", "HH:MM AM/PM", "HH:MM:SS AM/PM", "[HH]:MM:SS", "DD/MM/YYYY HH:MM:SS"],
];

/**
 * The nearest of the formats that each workbook of LibreOffice has, with the number of its language. Any other is lost
 * when HTML is pasted there, and a day then shows as a number.
 */
function knownFormat(code: string, value: number): string {
  if (isGeneral({ numberFormat: code })) return "";
  const [positive = ""] = code.split(";");
  const signs = positive.replace(/"[^"]*"|\[\$[^\]]*\]|\\./g, "").trim();
  if (isDateFormat(code)) return knownTime(signs.toUpperCase());
  const count = /\.([0#?]+)/.exec(signs)?.[1]?.length ?? 0;
  const decimals = count ? ".00" : "";
  if (isPercentFormat(code)) return `0;0${decimals}%`;
  if (/₫|đ|vn[dđ]/iu.test(positive)) return `${VIETNAMESE};#.##0 ₫;-#.##0 ₫`;
  if (/[/e]/i.test(signs) || !/[0#]/.test(signs)) return "";
  if (signs.includes(",")) return `0;#,##0${decimals}`;
  // A mark of one decimal shows as it is without a format, and with two decimals it would not.
  const showsWhole = Number(value.toFixed(Math.min(count, 15))) === value;
  return count > 2 || (count === 1 && showsWhole) ? "" : `0;0${decimals}`;
}

function knownTime(signs: string): string {
  if (vietnameseTimes.includes(signs)) return `${VIETNAMESE};${signs}`;
  const has = (sign: string) => signs.replace("AM/PM", "").includes(sign);
  const hasDay = has("D") || has("Y");
  if (hasDay && has("H") && !has("S")) return `${BRITISH};DD/MM/YYYY HH:MM`;
  return `${VIETNAMESE};${hasDay ? dayLike(has) : timeLike(has, signs.includes("AM/PM"))}`;
}

type Has = (sign: string) => boolean;

function dayLike(has: Has): string {
  if (has("H")) return "DD/MM/YYYY HH:MM:SS";
  if (!has("D")) return "MM/YY";
  return has("Y") ? "DD/MM/YYYY" : "DD-MM";
}

function timeLike(has: Has, isHalfDay: boolean): string {
  if (has("[")) return "[HH]:MM:SS";
  return (has("S") ? "HH:MM:SS" : "HH:MM") + (isHalfDay ? " AM/PM" : "");
}
