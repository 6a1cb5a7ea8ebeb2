import { replaceContent, xmlElement } from "../../../../main/common/xml/patch.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { columnLetters } from "../../../../main/workbook/references/a1.ts";
import {
  drawingSchema,
  fitted,
  OfficePackage,
  pictureNamespaces,
  relationsSchema,
} from "./package.ts";
import type { ReadPage } from "./pages.ts";

const sheet = "xl/worksheets/sheet1.xml";
const drawing = "xl/drawings/drawing1.xml";
const pictureHeight = 600;
const rowsPerPicture = 48;
/** Only what can mean nothing else: "1.500" is one number in Vietnam and another elsewhere, and "007" is a code. */
const plainNumber = /^-?(0|[1-9]\d{0,10})(\.\d{1,2})?$/;

/** One sheet: a row for each line, and a cell for each stretch of it. An empty row stands between pages. */
export async function xlsxOf(pages: readonly ReadPage[]): Promise<Uint8Array> {
  const file = await OfficePackage.from("sheets/Trắng.xlsx");
  const rows: string[] = [];
  const anchors: string[] = [];
  let row = 0;
  for (const [index, page] of pages.entries()) {
    for (const { cells } of page.lines) rows.push(rowOf(++row, cells));
    if (page.png) {
      const { cx, cy } = fitted(page, 2 * pictureHeight, pictureHeight);
      const from = `<xdr:from><xdr:col>0</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:from>`;
      const picture = file.picture(drawing, "xdr", index + 1, page.png, { x: 0, y: 0, cx, cy });
      anchors.push(
        `<xdr:oneCellAnchor>${from}${xmlElement("xdr:ext", { cx, cy })}${picture}<xdr:clientData/></xdr:oneCellAnchor>`,
      );
      row += rowsPerPicture;
    }
    row++;
  }
  let content = `<sheetFormatPr defaultColWidth="22" defaultRowHeight="15"/><sheetData>${rows.join("")}</sheetData>`;
  if (anchors.length) {
    const namespaces = { ...pictureNamespaces, "xmlns:xdr": `${drawingSchema}/spreadsheetDrawing` };
    file.put(drawing, "drawing", xmlElement("xdr:wsDr", namespaces, anchors.join("")));
    content += xmlElement("drawing", {
      "xmlns:r": relationsSchema,
      "r:id": file.relate(sheet, "drawing", drawing),
    });
  }
  file.edit(sheet, "worksheet", xml => replaceContent(xml, content));
  return file.bytes();
}

function rowOf(row: number, texts: readonly string[]): string {
  const cells = texts.map((text, column) => {
    const r = `${columnLetters(column)}${row}`;
    if (plainNumber.test(text)) return `<c r="${r}"><v>${text}</v></c>`;
    return `<c r="${r}" t="inlineStr"><is><t>${escapeXmlText(text.slice(0, 32767))}</t></is></c>`;
  });
  return `<row r="${row}">${cells.join("")}</row>`;
}
