/** The smallest package that is a workbook: one sheet of plain values. */

import { writeZip } from "../../common/archive/zip.ts";
import {
  type DecimalMark,
  decimalMarkOf,
  numberOfField,
  usualFormats,
} from "../../common/csv-numbers.ts";
import type { CsvSeparator } from "../../common/delimited.ts";
import { Failure } from "../../common/failures.ts";
import { namespaces, partXml } from "../../workbook/package/namespaces.ts";
import { columnLetters, lastColumn, lastRow } from "../../workbook/references/a1.ts";
import { stylesheetOf } from "../../workbook/styles/stylesheet.ts";
import { textElement } from "../../workbook/worksheet/cell-text.ts";
import { parseCsv, separatorOf } from "./parse.ts";

/**
 * Rows may differ in length; a short row simply has no cells at its end.
 */
type Rows = readonly (readonly string[])[];

/**
 * The common start of three content types; each use appends its own ending, such as
 * ".worksheet+xml".
 */
const spreadsheetType = "application/vnd.openxmlformats-officedocument.spreadsheetml";

/**
 * Ids follow the order of the keys: the first target gets rId1, the second rId2. The workbook part
 * refers to its sheet as rId1, so "worksheet" has to stay the first key wherever its relationships
 * are built.
 */
const relationships = (targets: Readonly<Record<string, string>>) =>
  `<Relationships xmlns="${namespaces.relationships}">${Object.entries(targets)
    .map(
      ([type, target], i) =>
        `<Relationship Id="rId${i + 1}" Type="${namespaces.r}/${type}" Target="${target}"/>`,
    )
    .join("")}</Relationships>`;

/**
 * The parts that are the same for each file without number formats. The sheet part is declared
 * here but added by buildSingleSheetWorkbook, which has it as bytes already.
 */
const frame = {
  "[Content_Types].xml":
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
    '<Default Extension="xml" ContentType="application/xml"/>' +
    `<Override PartName="/xl/workbook.xml" ContentType="${spreadsheetType}.sheet.main+xml"/>` +
    `<Override PartName="/xl/worksheets/sheet1.xml" ContentType="${spreadsheetType}.worksheet+xml"/></Types>`,
  "_rels/.rels": relationships({ officeDocument: "xl/workbook.xml" }),
  "xl/workbook.xml": `<workbook xmlns="${namespaces.main}" xmlns:r="${namespaces.r}"><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>`,
  "xl/_rels/workbook.xml.rels": relationships({ worksheet: "worksheets/sheet1.xml" }),
};

/** With the separator of its fields, which a save keeps. */
export async function csvToWorkbook(
  text: string,
): Promise<{ bytes: Uint8Array; separator: CsvSeparator }> {
  // Found once and used for both parsing and the result, so the two can't disagree.
  const separator = separatorOf(text);
  const rows = parseCsv(text, separator);
  // Refused here because the builder itself accepts no rows and would write an empty sheet.
  if (!rows.length) throw new Failure("NO_DATA", "The CSV file has no data rows.");
  return { bytes: await buildSingleSheetWorkbook(rows), separator };
}

export async function buildSingleSheetWorkbook(rows: Rows): Promise<Uint8Array> {
  // "General" holds index 0, the style that a cell has without an "s" attribute.
  const formats = ["General"];
  // Has to run before the length is looked at, since it appends to the list the formats that it
  // meets.
  const sheet = worksheetOf(rows, formats);
  // The styled parts are spread last, so that they replace the content types and relationships of
  // the same name.
  const parts = formats.length > 1 ? { ...frame, ...styled(formats) } : frame;
  return writeZip([
    ...Object.entries(parts).map(([name, root]) => [name, Buffer.from(partXml(root))] as const),
    ["xl/worksheets/sheet1.xml", sheet],
  ]);
}

/** The parts that differ where numbers have formats. */
const styled = (formats: readonly string[]) => ({
  "[Content_Types].xml": frame["[Content_Types].xml"].replace(
    "</Types>",
    `<Override PartName="/xl/styles.xml" ContentType="${spreadsheetType}.styles+xml"/></Types>`,
  ),
  "xl/_rels/workbook.xml.rels": relationships({
    worksheet: "worksheets/sheet1.xml",
    styles: "styles.xml",
  }),
  "xl/styles.xml": stylesheetOf(formats),
});

/** Encoded row by row: the sheet of a large file would be too long for one text. Adds the number formats that it needs. */
function worksheetOf(rows: Rows, formats: string[]): Buffer {
  // The index of the last column with any text: a row of "a", "", "b", "" counts as 2. Empty rows
  // give -1, which the starting 0 outweighs.
  const widest = rows.reduce((most, row) => Math.max(most, row.findLastIndex(Boolean)), 0);
  // What does not fit would be missing from the file after its next save.
  if (rows.length > lastRow + 1 || widest > lastColumn)
    throw new Failure("TOO_HEAVY", "The CSV file has more rows or columns than a sheet can hold.");
  const columns = columnsOf(rows, widest);
  // The place in the list is the style number, so formats may be appended but not reordered.
  const styleOf = (format: string) => {
    if (!formats.includes(format)) formats.push(format);
    return formats.indexOf(format);
  };
  // Three rows with widest 2 give A1:C3, and no rows give A1:A1.
  const dimension = `<dimension ref="A1:${columns[widest]?.letters}${Math.max(rows.length, 1)}"/>`;
  const lines = rows.map((row, index) => Buffer.from(rowXml(row, index + 1, columns, styleOf)));
  // The root goes in unclosed and the last piece closes it. The format wants dimension, cols and
  // sheetData in this order.
  return Buffer.concat([
    Buffer.from(partXml(`<worksheet xmlns="${namespaces.main}">${dimension}`)),
    Buffer.from(`${columnsXml(columns, styleOf)}<sheetData>`),
    ...lines,
    Buffer.from("</sheetData></worksheet>"),
  ]);
}

interface Column {
  readonly letters: string;
  /** The decimal marks that its fields show for certain. */
  readonly marks: ReadonlySet<DecimalMark>;
  /** The one for numbers that have none yet. */
  readonly usual: DecimalMark;
}

/**
 * Looks through the whole file before a cell is written, because a late field can settle how
 * earlier ones in its column are read.
 */
function columnsOf(rows: Rows, widest: number): Column[] {
  const marks = Array.from({ length: widest + 1 }, () => new Set<DecimalMark>());
  for (const row of rows)
    for (const [column, field] of row.entries()) {
      const mark = decimalMarkOf(field);
      if (mark) marks[column]?.add(mark);
    }
  // One column with a comma is enough to make the comma usual for columns that show no mark.
  const elsewhere = marks.some(found => found.has(",")) ? "," : ".";
  return marks.map((found, column) => ({
    letters: columnLetters(column),
    marks: found,
    usual: found.has(",") ? "," : found.has(".") ? "." : elsewhere,
  }));
}

/**
 * Not a mere lookup: an unknown format is added to the list.
 */
type StyleOf = (format: string) => number;

/** Cells that are still to come take the notation of their column. */
function columnsXml(columns: readonly Column[], styleOf: StyleOf): string {
  // Columns count from 1 here, so index 2 gives min and max 3. Columns with a point need no entry.
  const cols = columns.flatMap(({ usual }, i) =>
    usual === ","
      ? `<col min="${i + 1}" max="${i + 1}" style="${styleOf(usualFormats[usual])}"/>`
      : [],
  );
  // An empty cols element would be invalid, so it is left out altogether.
  return cols.length ? `<cols>${cols.join("")}</cols>` : "";
}

function rowXml(
  fields: readonly string[],
  number: number,
  columns: readonly Column[],
  styleOf: StyleOf,
): string {
  let cells = "";
  // The index names the column, so skipped fields leave gaps: "a", "", "b" in row 4 become A4 and
  // C4.
  for (const [i, field] of fields.entries()) {
    const column = columns[i];
    if (!field || !column) continue;
    const { letters, marks, usual } = column;
    const found = numberOfField(field, marks, usual);
    // Text gets the usual format of its column too. Style 0 is falsy, and its attribute is omitted
    // below.
    const style = styleOf(found?.format ?? usualFormats[usual]);
    const content = found
      ? `><v>${found.value}</v>`
      : ` t="inlineStr"><is>${textElement(field)}</is>`;
    // The content begins inside the start tag: a number closes it at once, text first adds its
    // type.
    cells += `<c r="${letters}${number}"${style ? ` s="${style}"` : ""}${content}</c>`;
  }
  // A row without cells is dropped; the others keep their numbers.
  return cells && `<row r="${number}">${cells}</row>`;
}
