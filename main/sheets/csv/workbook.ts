/** The smallest package that is a workbook: one sheet of plain values. */
import { Failure } from "../../common/failures.ts";
import { writeZip } from "../../common/zip.ts";
import { namespaces, partXml } from "../../workbook/package/namespaces.ts";
import { columnLetters, lastColumn, lastRow } from "../../workbook/references/a1.ts";
import { textElement } from "../../workbook/worksheet/cell-text.ts";
import { parseCsv } from "./parse.ts";

type Rows = readonly (readonly string[])[];

const spreadsheetType = "application/vnd.openxmlformats-officedocument.spreadsheetml";

const relationship = (type: string, target: string) =>
  `<Relationships xmlns="${namespaces.relationships}"><Relationship Id="rId1" Type="${namespaces.r}/${type}" Target="${target}"/></Relationships>`;

const frame = {
  "[Content_Types].xml":
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
    '<Default Extension="xml" ContentType="application/xml"/>' +
    `<Override PartName="/xl/workbook.xml" ContentType="${spreadsheetType}.sheet.main+xml"/>` +
    `<Override PartName="/xl/worksheets/sheet1.xml" ContentType="${spreadsheetType}.worksheet+xml"/></Types>`,
  "_rels/.rels": relationship("officeDocument", "xl/workbook.xml"),
  "xl/workbook.xml": `<workbook xmlns="${namespaces.main}" xmlns:r="${namespaces.r}"><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>`,
  "xl/_rels/workbook.xml.rels": relationship("worksheet", "worksheets/sheet1.xml"),
};

export async function csvToWorkbook(text: string): Promise<Uint8Array> {
  const rows = parseCsv(text);
  if (!rows.length) throw new Failure("NO_DATA", "The CSV file has no data rows.");
  return buildSingleSheetWorkbook(rows);
}

export async function buildSingleSheetWorkbook(rows: Rows): Promise<Uint8Array> {
  return writeZip([
    ...Object.entries(frame).map(([name, root]) => [name, Buffer.from(partXml(root))] as const),
    ["xl/worksheets/sheet1.xml", worksheetOf(rows)],
  ]);
}

/** Encoded row by row: the sheet of a large file would be too long for one text. */
function worksheetOf(rows: Rows): Buffer {
  const widest = rows.reduce((most, row) => Math.max(most, row.findLastIndex(Boolean)), 0);
  // What does not fit would be missing from the file after its next save.
  if (rows.length > lastRow + 1 || widest > lastColumn)
    throw new Failure("TOO_HEAVY", "The CSV file has more rows or columns than a sheet can hold.");
  const letters = Array.from({ length: widest + 1 }, (_, column) => columnLetters(column));
  const dimension = `<dimension ref="A1:${letters[widest]}${Math.max(rows.length, 1)}"/>`;
  return Buffer.concat([
    Buffer.from(partXml(`<worksheet xmlns="${namespaces.main}">${dimension}<sheetData>`)),
    ...rows.map((row, index) => Buffer.from(rowXml(row, index + 1, letters))),
    Buffer.from("</sheetData></worksheet>"),
  ]);
}

function rowXml(fields: readonly string[], number: number, letters: readonly string[]): string {
  let cells = "";
  for (const [column, field] of fields.entries()) {
    if (!field) continue;
    const content = isCsvNumber(field)
      ? `><v>${field}</v>`
      : ` t="inlineStr"><is>${textElement(field)}</is>`;
    cells += `<c r="${letters[column]}${number}"${content}</c>`;
  }
  return cells && `<row r="${number}">${cells}</row>`;
}

/** Only what a number can hold without loss: leading zeros and a sixteenth digit belong to codes. */
function isCsvNumber(field: string): boolean {
  const digits = /^-?((?:0|[1-9]\d*)(?:\.\d+)?)(?:e[+-]?\d+)?$/i.exec(field)?.[1];
  if (!digits || !Number.isFinite(Number(field))) return false;
  return digits.length <= 15 || digits.replace(".", "").replace(/^0+/, "").length <= 15;
}
