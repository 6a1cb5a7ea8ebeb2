/*
 * Writes a workbook of marks with formulas along both directions, as raw sheet XML zipped into a
 * file, and returns its path. The file is named after the number of rows, so a second book with as
 * many rows in the same folder replaces the first.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { writeZip } from "../../main/common/archive/zip.ts";
import { columnLetters } from "../../main/workbook/references/a1.ts";
import { book, relationships } from "../../main/workbook/testing/books.ts";

/** Each row has a name, marks and some averages of them; the first row has the average of each column. */
export async function markBook(
  folder: string,
  rows: number,
  columns: number,
  averages = 1,
): Promise<string> {
  const letters = Array.from({ length: columns }, (_, column) => columnLetters(column));
  const cell = (letter: string, r: number, column: number) => {
    if (column === 0) return `<c r="A${r}" t="inlineStr"><is><t>Nguyễn Văn ${r}</t></is></c>`;
    // The last `averages` columns average the marks before them: with 12 columns and one average,
    // L2 holds ROUND(AVERAGE(B2:K2),1). In other columns this is false and the cell gets no
    // formula.
    const across =
      column >= columns - averages && `ROUND(AVERAGE(B${r}:${letters.at(-1 - averages)}${r}),1)`;
    // Row 1 comes first in the choice, so even its last columns average downwards, from row 2 on.
    const formula = r === 1 ? `AVERAGE(${letter}2:${letter}${rows})` : across;
    // From 0 to 9.75 in steps of 0.25: row 2, column 1 gives 27 / 4 = 6.75.
    const mark = ((r * 7 + column * 13) % 40) / 4;
    return `<c r="${letter}${r}">${formula ? `<f>${formula}</f>` : ""}<v>${mark}</v></c>`;
  };
  const xml = Array.from(
    { length: rows },
    (_, i) => `<row r="${i + 1}">${letters.map((l, c) => cell(l, i + 1, c)).join("")}</row>`,
  );
  const parts = book(
    { S: `<dimension ref="A1:${letters.at(-1)}${rows}"/><sheetData>${xml.join("")}</sheetData>` },
    { "_rels/.rels": relationships(["officeDocument", "xl/workbook.xml"]) },
  );
  const path = join(folder, `${rows}.xlsx`);
  const files = Object.entries(parts).map(([name, text]) => [name, Buffer.from(text)] as const);
  await writeFile(path, await writeZip(files));
  return path;
}
