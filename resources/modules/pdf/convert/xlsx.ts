/*
 * Lays all pages out on a single worksheet, from top to bottom. One counter, `row`, holds the last
 * row used and is shared by cells, merged ranges and picture anchors, so each block must move it
 * on before the next is placed. Column widths are worked out from all tables beforehand, because a
 * sheet has only one set of columns. The sheet's XML is put together at the end, when it is known
 * whether there are merged cells or pictures.
 */
import { typedNumber } from "../../../../main/common/typed-numbers.ts";
import { clamp, sum } from "../../../../main/common/values.ts";
import { appendContent, replaceContent, xmlElement } from "../../../../main/common/xml/patch.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import type { Block, Cell } from "../../../../main/pdf/reading/blocks.ts";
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
/**
 * 48 rows of 15 points are 720, enough for a picture of at most 600 and some space below it.
 */
const rowsPerPicture = 48;
/** Only what can mean nothing else: "1.500" is one number in Vietnam and another elsewhere, and "007" is a code. */
const plainNumber = /^-?(0|[1-9]\d{0,10})([.,]\d{1,2})?$/;
const styles = "xl/styles.xml";
const pointsPerSign = 5.3;
const usualWidth = 22;
const lineHeight = 15;
const severalLines =
  '<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0" applyAlignment="1"><alignment vertical="top" wrapText="1"/></xf>';

/** One sheet: tables as they are, and a row for each other line. An empty row stands between pages. */
export async function xlsxOf(pages: readonly ReadPage[]): Promise<Uint8Array> {
  const file = await OfficePackage.from("sheets/Trắng.xlsx");
  const rows: string[] = [];
  const anchors: string[] = [];
  const merged: string[] = [];
  const widths = widthsOf(pages.flatMap(({ blocks }) => blocks));
  let row = 0;
  for (const [index, page] of pages.entries()) {
    for (const block of page.blocks) {
      if (block.kind === "line") {
        // No widths are passed here, so a long line runs on over the empty cells beside it and
        // does not wrap.
        rows.push(
          rowOf(
            ++row,
            block.cells.map((text, column) => ({ column, text })),
          ),
        );
        continue;
      }
      for (const cells of block.rows) {
        rows.push(rowOf(++row, cells, widths));
        // A cell at column 1 in row 7 that is 2 columns wide and 3 rows high gives B7:C9.
        for (const { column, columns, rows } of cells)
          if (columns * rows > 1)
            merged.push(
              `${columnLetters(column)}${row}:${columnLetters(column + columns - 1)}${row + rows - 1}`,
            );
      }
    }
    if (page.png) {
      const { cx, cy } = fitted(page, 2 * pictureHeight, pictureHeight);
      // Anchors count rows from 0 while `row` counts from 1, so the number of the last used row
      // names the free one after it: 5 means the sixth row.
      const from = `<xdr:from><xdr:col>0</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:from>`;
      const picture = file.picture(drawing, "xdr", index + 1, page.png, { x: 0, y: 0, cx, cy });
      anchors.push(
        `<xdr:oneCellAnchor>${from}${xmlElement("xdr:ext", { cx, cy })}${picture}<xdr:clientData/></xdr:oneCellAnchor>`,
      );
      row += rowsPerPicture;
    }
    // A page that gave nothing leaves no empty row either.
    if (page.blocks.length || page.png) row++;
  }
  const cols = widths.map((width, index) =>
    xmlElement("col", { min: index + 1, max: index + 1, width, customWidth: 1 }),
  );
  // The format fixes the order: columns, rows, merged cells, drawing. Empty lists are not allowed
  // in it, so each is written only when it has entries.
  let content = `<sheetFormatPr defaultColWidth="${usualWidth}" defaultRowHeight="${lineHeight}"/>${cols.length ? xmlElement("cols", {}, cols.join("")) : ""}<sheetData>${rows.join("")}</sheetData>`;
  if (merged.length)
    content += xmlElement(
      "mergeCells",
      {},
      merged.map(ref => xmlElement("mergeCell", { ref })).join(""),
    );
  if (anchors.length) {
    const namespaces = { ...pictureNamespaces, "xmlns:xdr": `${drawingSchema}/spreadsheetDrawing` };
    file.put(drawing, "drawing", xmlElement("xdr:wsDr", namespaces, anchors.join("")));
    content += xmlElement("drawing", {
      "xmlns:r": relationsSchema,
      "r:id": file.relate(sheet, "drawing", drawing),
    });
  }
  // Cells name a style by its place in this list, counted from 0. `rowOf` writes 1, which is right
  // only while the template has exactly one style before this.
  file.edit(styles, "cellXfs", list => appendContent(list, severalLines));
  file.edit(sheet, "worksheet", xml => replaceContent(xml, content));
  return file.bytes();
}

/** In signs: wide enough for the widest of all tables. */
function widthsOf(blocks: readonly Block[]): number[] {
  const widths: number[] = [];
  for (const block of blocks) {
    if (block.kind === "line") continue;
    for (const [index, left] of block.xs.slice(0, -1).entries()) {
      const width = ((block.xs[index + 1] ?? left) - left) / pointsPerSign;
      // The width found so far is the lower limit, so a column only grows, from at least 6 to at
      // most 80. One of 53 points gives 10 signs, and a narrower one in a later table leaves it at
      // 10.
      widths[index] = clamp(width, widths[index] ?? 6, 80);
    }
  }
  return widths;
}

/** A text that is too long for the given widths takes several lines. */
function rowOf(
  row: number,
  texts: readonly (Pick<Cell, "column" | "text"> & Partial<Cell>)[],
  widths: readonly number[] = [],
): string {
  let height = 1;
  const cells = texts.map(({ column, text, columns = 1, rows = 1 }) => {
    const r = `${columnLetters(column)}${row}`;
    if (plainNumber.test(text)) return `<c r="${r}"><v>${typedNumber(text)}</v></c>`;
    // Without widths the sum is 0 and becomes Infinity, so that each line of the text counts as
    // one.
    const width = sum(widths.slice(column, column + columns)) || Infinity;
    // 50 signs in a width of 22 take 3 lines. An empty line still takes one.
    const lines = sum(text.split("\n").map(line => Math.max(1, Math.ceil(line.length / width))));
    // A cell over several rows shares its lines among them: 6 lines over 2 rows ask for 3 in this
    // one.
    height = Math.max(height, lines / rows);
    const s = lines > 1 ? 1 : undefined;
    // Excel holds at most 32767 characters in a cell. The cut comes before escaping, which could
    // otherwise be split in the middle of an entity.
    const content = `<is><t xml:space="preserve">${escapeXmlText(text.slice(0, 32767))}</t></is>`;
    return xmlElement("c", { r, s, t: "inlineStr" }, content);
  });
  // 3 lines give 45 points; 409 is the highest row Excel allows.
  const ht = height > 1 ? clamp(height * lineHeight, lineHeight, 409) : undefined;
  return xmlElement("row", { r: row, ht, customHeight: ht && 1 }, cells.join(""));
}
