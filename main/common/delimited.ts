/** Rows of texts as CSV files and the clipboard write them. */

export const csvSeparators = [",", ";", "\t", "|"] as const;
export type CsvSeparator = (typeof csvSeparators)[number];

export function joinDelimited(
  rows: readonly (readonly string[])[],
  separator: CsvSeparator,
): string {
  const field = (text: string) =>
    text.includes(separator) || /["\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
  return rows.map(row => `${row.map(field).join(separator)}\r\n`).join("");
}

/** The rows of a pasted text. Quotes count only around a whole field that needs them. */
export function splitTabbed(text: string): string[][] {
  const rows: string[][] = [[]];
  const fields = /(?:"((?:[^"]|"")*)"|([^\t\n]*))(\t|\n|$)/g;
  for (const [whole, quoted, plain = "", end] of text
    .replace(/\r\n?/g, "\n")
    .replace(/\n$/, "")
    .matchAll(fields)) {
    const isWrapped = quoted !== undefined && /["\t\n]/.test(quoted);
    rows
      .at(-1)
      ?.push(
        isWrapped ? quoted.replaceAll('""', '"') : quoted === undefined ? plain : whole.trimEnd(),
      );
    if (!end) break;
    if (end === "\n") rows.push([]);
  }
  return rows;
}
