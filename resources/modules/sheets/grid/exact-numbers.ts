/**
 * Beside the texts of copied cells, spreadsheet programs write what these hold: numbers with all their digits, and
 * their formats. Else a program with other regional settings takes 350.000 for 350, or a pupil's code for a number.
 */
import { isValidFormat } from "numfmt";
import { typedNumber } from "../../../../main/common/typed-numbers.ts";
import { escapeXmlAttribute } from "../../../../main/common/xml/tags.ts";
import type { CopiedTable } from "../../common/copied-table.ts";
import { formatFromInput, inputOfNumber, isGeneral, mayBeClass } from "../workbook/input.ts";
import type { CellValue } from "../workbook/model.ts";
import { knownFormat, languages } from "./known-formats.ts";

type Exact = [input: string, numberFormat?: string] | null;

/** As the other program's region writes its usual date. Here that has the day first. */
const isMonthFirst = /^m+\/d/i;

/** A spreadsheet in the browser tells kinds and contents by numbers: the second kind is that of texts, the third that of numbers. */
const onTheWeb = /^\{"1":(?:(2),|3,"3":(-?\d[\d.e+-]*)\}$)/i;

/** The classes of an office program's cells whose format is that of texts. */
const textClasses = /\.([\w-]+)\s*\{[^}]*mso-number-format:\s*"?\\@/g;

/** What that program shows in place of a number. */
const isFailure = /^(?:#[A-Z]|Err:)/;

/**
 * By row and column, what gives a cell's number when it is typed, and its format; null where the text has to do. What is
 * a text there stays one. `texts`: those of the cells.
 */
export function exactNumbersIn(
  table: CopiedTable,
  texts: readonly (readonly string[])[],
): Exact[][] {
  const page = table.flat().find(cell => cell)?.ownerDocument;
  const holdsText = page ? textsToldIn(page) : () => false;
  return table.map((row, y) =>
    Array.from(row, (cell, x): Exact => {
      const text = texts[y]?.[x] ?? "";
      if (!cell || !text) return null;
      return holdsText(cell) ? [`'${text}`] : exactOf(cell, text.trim());
    }),
  );
}

/** Tells of which cells their program says that they hold texts. */
function textsToldIn(page: Document): (cell: Element) => boolean {
  const styles = [...page.querySelectorAll("style")].map(({ textContent }) => textContent).join();
  const classes = [...styles.matchAll(textClasses)].map(([, name = ""]) => name);
  // The same program's papers have paragraphs in their cells, and tell no numbers.
  const tellsNumbers =
    !!page.querySelector('meta[name="generator"][content^="LibreOffice"]') &&
    !page.querySelector("td p, th p");
  return cell => {
    const [, isText, isNumber] = onTheWeb.exec(cell.getAttribute("data-sheets-value") ?? "") ?? [];
    if (isText || isNumber) return !!isText;
    if (cell.getAttribute("sdval")) return false;
    const hasFormat = /^[^;]*;[^;]*;@$/.test(cell.getAttribute("sdnum") ?? "");
    return tellsNumbers || hasFormat || classes.some(name => cell.classList.contains(name));
  };
}

/** Its decimals begin with the mark of that program's language, and no thousands are parted. */
function exactOf(cell: Element, text: string): Exact {
  const [, , plain] = onTheWeb.exec(cell.getAttribute("data-sheets-value") ?? "") ?? [];
  if (plain && /^-?[\d.,]+$/.test(text)) return [inputOfNumber(Number(plain))];
  const value = typedNumber(cell.getAttribute("sdval") ?? "", ",.");
  // Programs that tell no numbers put those, and days, to the right.
  if (value === undefined)
    return mayBeClass(text) && cell.getAttribute("align") === "right" ? [text] : null;
  if (isFailure.test(text)) return null;
  const [, typed] = /^[^;]*;[^;]*;(.+)/s.exec(cell.getAttribute("sdnum") ?? "") ?? [];
  if (!typed) return [inputOfNumber(value)];
  if (!isValidFormat(typed)) return null;
  const numberFormat = formatFromInput(typed);
  const input = inputOfNumber(value, numberFormat);
  return isMonthFirst.test(numberFormat) ? [input] : [input, numberFormat];
}

/** The attributes of a copied cell that tell its content. Its days count from 1900. */
export function exactly(value: CellValue, numberFormat = "General"): string {
  if (typeof value === "string")
    return readsOtherwise(value) ? ` sdnum="${languages.english};0;@"${officeFormat("@")}` : "";
  if (typeof value === "boolean")
    return ` sdval="${Number(value)}" sdnum="${languages.english};0;BOOLEAN"`;
  if (value === null) return "";
  return ` sdval="${value}" x:num="${value}"${formatOf(numberFormat, Number(value.toFixed(1)) === value)}`;
}

/** Most numbers that are copied together share a few formats. */
const formats = new Map<string, string>();

function formatOf(code: string, isShort: boolean): string {
  const key = `${isShort} ${code}`;
  const known = formats.get(key);
  if (known) return known;
  const office = isGeneral({ numberFormat: code }) ? "" : officeFormat(code);
  const written = ` sdnum="${languages.english};${knownFormat(code, isShort)}"${office}`;
  formats.set(key, written);
  return written;
}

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
