/** The first is taken for a text that has none of them. */
const csvDelimiterCandidates = [",", ";", "\t", "|"];

/** The candidate that is most frequent outside quotes in the first lines. */
function sniffCsvDelimiter(text: string): string {
  const lines = text.slice(0, 65_536).split("\n", 20);
  const unquoted = lines.map(line => line.replace(/"[^"]*"?/g, "")).join("");
  const count = (delimiter: string) => unquoted.split(delimiter).length;
  return csvDelimiterCandidates.reduce((best, next) => (count(next) > count(best) ? next : best));
}

/** The fields of a CSV text, row by row, without the empty rows at its end. Never fails. */
export function parseCsv(text: string): string[][] {
  const delimiter = sniffCsvDelimiter(text);
  const plain = new RegExp(`[^${delimiter}\r\n]*`, "y");
  const rows: string[][] = [];
  let row: string[] = [];
  for (let at = text.startsWith("\ufeff") ? 1 : 0; at <= text.length; at++) {
    const [quoted, rest] = text[at] === '"' ? readQuoted(text, at) : ["", at];
    plain.lastIndex = rest;
    plain.test(text);
    at = plain.lastIndex;
    row.push(quoted + text.slice(rest, at));
    if (text[at] === delimiter) continue;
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
