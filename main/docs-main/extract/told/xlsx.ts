/*
 * Makes tiny workbooks, each showing one sort of content. The xlsx files are zipped from
 * handwritten XML, with styles, comments or drawings added as parts by their path. The xls files
 * are written by the library from a single row of values.
 */
import { utils, write } from "@e965/xlsx";
import { writeZip } from "../../../common/archive/zip.ts";
import { book, cells, relationships, rels1 } from "../../../workbook/testing/books.ts";
import type { ToldFiles } from "./sorts.ts";

/**
 * Further parts are named by their path in the package; all parts are turned from text into bytes
 * before zipping.
 */
const smallXlsx = (sheetData: string, parts: Readonly<Record<string, string>> = {}) =>
  writeZip(
    Object.entries(book({ "6A": sheetData }, parts)).map(([path, xml]) => [path, Buffer.from(xml)]),
  );

/** A cell of runs, each of a text and its properties. */
const rich = (...runs: readonly (readonly [text: string, properties?: string])[]) =>
  `<is>${runs.map(([text, rPr = ""]) => `<r><rPr>${rPr}</rPr><t xml:space="preserve">${text}</t></r>`).join("")}</is>`;
/**
 * Lowers too, when the height is "subscript".
 */
const raised = (height: string) => `<vertAlign val="${height}"/>`;
/**
 * The cell's s="1" picks the second xf, whose format 164 shows 0.875 with one decimal as a
 * percentage.
 */
const percent =
  '<styleSheet><numFmts><numFmt numFmtId="164" formatCode="0.0%"/></numFmts><cellXfs><xf/><xf numFmtId="164"/></cellXfs></styleSheet>';

/**
 * The font comes from style 0, which holds for a cell that names no style, and not from runs
 * within the text.
 */
const inOldFont = (font: string, text: string) =>
  smallXlsx(cells({ A1: `<is><t>${text}</t></is>` }), {
    "xl/styles.xml": `<styleSheet><fonts><font><name val="${font}"/></font></fonts><cellXfs><xf fontId="0"/></cellXfs></styleSheet>`,
  });

/**
 * Signs are given as the Latin letters with their codes: "Þ" is DE and "ü" is FC. The table leaves
 * B1 out altogether, and the reader has to notice the gap between A1 and C1. A picture is reached
 * from the sheet's relationships to the drawing, and from the drawing's own to the image.
 */
export const xlsx: ToldFiles = {
  "raised and lowered signs": () =>
    smallXlsx(
      cells({
        A1: rich(["10"], ["5", raised("superscript")], [" H"], ["2", raised("subscript")], ["O"]),
      }),
    ),
  "signs of symbol fonts": () =>
    smallXlsx(
      cells({
        A1: rich(
          ["A "],
          ["Þ", '<rFont val="Symbol"/>'],
          [" B "],
          ["ü", '<rFont val="Wingdings"/>'],
        ),
      }),
    ),
  "a table with empty cells": () => smallXlsx(cells({ A1: "<is><t>An</t></is>", C1: 9 })),
  "numbers as shown": () =>
    smallXlsx('<sheetData><row r="1"><c r="A1" s="1"><v>0.875</v></c></row></sheetData>', {
      "xl/styles.xml": percent,
    }),
  "a note": () =>
    smallXlsx(cells({ A1: 9 }), {
      [rels1]: relationships(["comments", "../comments1.xml"]),
      "xl/comments1.xml":
        '<comments><commentList><comment ref="A1"><text><t>xem đề cũ</t></text></comment></commentList></comments>',
    }),
  "letters in an older encoding": () => inOldFont(".VnTime", "NguyÔn"),
  "letters of today in an older font": () => inOldFont("VNI-Times", "Hoàng Thị Loan"),
  "a picture": () =>
    smallXlsx("", {
      [rels1]: relationships(["drawing", "../drawing1.xml"]),
      "xl/drawing1.xml":
        '<wsDr xmlns:d="http://schemas.openxmlformats.org/drawingml/2006/main"><oneCellAnchor><from/><ext cx="9" cy="9"/><pic><blipFill><d:blip r:embed="rId1"/></blipFill></pic></oneCellAnchor></wsDr>',
      "xl/_rels/drawing1.xml.rels": relationships(["image", "a.png"]),
      "xl/a.png": "PNG",
    }),
};

/**
 * A null leaves its cell out, while an object with t, v and z is taken as a ready cell with its
 * number format.
 */
const smallXls = (...row: readonly unknown[]): Buffer =>
  write(utils.book_new(utils.aoa_to_sheet([[...row]]), "6A"), { type: "buffer", bookType: "xls" });

export const xls: ToldFiles = {
  "a table with empty cells": () => smallXls("An", null, 9),
  "numbers as shown": () => smallXls({ t: "n", v: 0.875, z: "0.0%" }),
};
