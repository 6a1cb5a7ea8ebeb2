/** Beside the texts of copied cells, another spreadsheet program writes their numbers, with all digits, and their formats. */
import { isValidFormat } from "numfmt";
import { typedNumber } from "../../../../main/common/typed-numbers.ts";
import { decodeXml } from "../../../../main/common/xml/tags.ts";
import { formatFromInput, inputOfNumber } from "../workbook/input.ts";

type Exact = [input: string, numberFormat?: string] | null;

const rowOrCell = /<tr\b|<t[dh]\b((?:"[^"]*"|[^">])*)>/gi;
const WIDEST_SPAN = 100;
/** As the other program's region writes its usual date. Here that has the day first. */
const isMonthFirst = /^m+\/d/i;

/** By row and column, what gives a cell's number when it is typed, and its format; null where the text has to do. */
export function exactNumbersIn(html: string): Exact[][] {
  if (!html.includes(" sdval=")) return [];
  const rows: Exact[][] = [];
  let [row, column] = [-1, 0];
  for (const [, attributes] of html.matchAll(rowOrCell)) {
    if (attributes === undefined) {
      [row, column] = [row + 1, 0];
      rows[row] ??= [];
      continue;
    }
    const cells = rows[row] ?? [];
    while (column in cells) column++;
    const [width, height] = [spanOf(attributes, "colspan"), spanOf(attributes, "rowspan")];
    for (let down = 0; down < height; down++)
      for (let right = 0; right < width; right++) {
        rows[row + down] ??= [];
        (rows[row + down] as Exact[])[column + right] = null;
      }
    cells[column] = exactOf(attributes);
  }
  return rows;
}

const spanOf = (attributes: string, name: string) =>
  Math.min(Number(new RegExp(`\\b${name}="?(\\d+)`, "i").exec(attributes)?.[1] ?? 1), WIDEST_SPAN);

/** Its decimals begin with the mark of that program's language, and no thousands are parted. */
function exactOf(attributes: string): Exact {
  const value = typedNumber(/\bsdval="([^"]*)"/.exec(attributes)?.[1] ?? "", ",.");
  const [, code] = /\bsdnum="[^";]*;[^";]*;([^"]+)"/.exec(attributes) ?? [];
  if (value === undefined) return null;
  if (!code) return [inputOfNumber(value)];
  const typed = decodeXml(code);
  if (!isValidFormat(typed)) return null;
  const numberFormat = formatFromInput(typed);
  const input = inputOfNumber(value, numberFormat);
  return isMonthFirst.test(numberFormat) ? [input] : [input, numberFormat];
}
