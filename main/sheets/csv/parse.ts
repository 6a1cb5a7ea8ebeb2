import { type CsvSeparator, csvSeparators } from "../../common/delimited.ts";

/** The separator that is most frequent outside quotes in the first lines; the first, for a text that has none. */
export function separatorOf(text: string): CsvSeparator {
  const lines = text.slice(0, 65_536).split("\n", 20);
  const unquoted = lines.map(line => line.replace(/"[^"]*"?/g, "")).join("");
  const count = (separator: string) => unquoted.split(separator).length;
  return csvSeparators.reduce((best, next) => (count(next) > count(best) ? next : best));
}

/** The fields of a CSV text, row by row, without the empty rows at its end. Never fails. */
export function parseCsv(text: string, separator = separatorOf(text)): string[][] {
  const plain = new RegExp(`[^${separator}\r\n]*`, "y");
  const rows: string[][] = [];
  let row: string[] = [];
  for (let at = text.startsWith("\ufeff") ? 1 : 0; at <= text.length; at++) {
    const [quoted, rest] = text[at] === '"' ? readQuoted(text, at) : ["", at];
    plain.lastIndex = rest;
    plain.test(text);
    at = plain.lastIndex;
    row.push(quoted + text.slice(rest, at));
    if (text[at] === separator) continue;
    rows.push(row);
    row = [];
    if (text.startsWith("\r\n", at)) at++;
  }
  while (rows.at(-1)?.every(field => !field)) rows.pop();
  return rows;
}

/** What stands between a quote and the one that closes it, or the end of the text, and where it goes on. */
function readQuoted(text: string, opening: number): [content: string, next: number] {
  let closing = text.indexOf('"', opening + 1);
  while (closing >= 0 && text[closing + 1] === '"') closing = text.indexOf('"', closing + 2);
  const end = closing < 0 ? text.length : closing;
  return [text.slice(opening + 1, end).replaceAll('""', '"'), Math.min(end + 1, text.length)];
}
