/*
 * Tests how headers are read from a document built in memory. readHeader supplies the header part,
 * its picture relationship and a Header style, and each row gives the content and the properties
 * that matter. The second table is about which section reference makes a header count, and as
 * what.
 */
import { expect, test } from "vitest";
import { pageCountMarker, pageNumberMarker } from "../model/index.ts";
import {
  drawing,
  edge,
  field,
  instruction,
  p,
  picture,
  pngUrl,
  pPr,
  r,
  read,
  relationships,
  say,
  style,
  tbl,
  tc,
  textBox,
  tr,
  val,
  w,
  within,
} from "../testing.ts";

const tabs = (...stops: [string, number][]) =>
  w("tabs", "", ...stops.map(([kind, pos]) => w("tab", `val="${kind}" pos="${pos}"`)));
/**
 * The type is a whole attribute, so an empty string makes a reference without one.
 */
const reference = (type: string) => within("sectPr")(`<w:headerReference ${type} r:id="h"/>`);
const line = (...texts: string[]) => ({ runs: texts.map(text => ({ text })) });
/**
 * The offset of 9525 EMU is one pixel at 96 to the inch, hence the posYPx of 1 in the row with
 * pictures.
 */
const anchor =
  '<wp:positionV relativeFrom="line"><wp:posOffset>9525</wp:posOffset></wp:positionV><wp:wrapNone/>';

/**
 * The id "h" links the reference in the body to the header part; a test can pass its own body to
 * change the type or the sections.
 */
function readHeader(content: string, body = reference('w:type="default"')) {
  // The style centres its paragraphs and lists its tab stops out of order, 500 before 100. The row
  // about tabs clears 500, adds 900 and expects 100 and 900, which shows that stops are merged
  // with the style's and sorted.
  const parts = {
    "word/h.xml": within("hdr")(content),
    "word/_rels/h.xml.rels": relationships(["own", "image", "media/1.png"]),
    "word/styles.xml": within("styles")(
      style("paragraph", "Header", pPr(val("jc", "center"), tabs(["left", 500], ["left", 100]))),
    ),
  };
  return read(body, parts, ["h", "header", "h.xml"]);
}

// biome-ignore format: a table
test.each([
  ["page X of Y", p(field("PAGE", say("1")), say("/"), w("fldSimple", 'instr="NUMPAGES"', say("9"))), { headerText: `${pageNumberMarker}/${pageCountMarker}`, headerHasPageNumber: true, headerParas: [line(`${pageNumberMarker}/${pageCountMarker}`)] }],
  ["other fields", p(field("PAGEREF a", say("7")), edge("begin"), instruction("page"), edge("end")), { headerText: "7", headerHasPageNumber: false }],
  ["a field that ends outside its link", p(w("hyperlink", "", edge("begin"), instruction("TITLE"), edge("separate")), say("a"), edge("end")), { headerParas: [line("a")] }],
  ["a watermark", p(r('<w:pict><v:textpath string="A&amp;B"/><v:imagedata r:id="own"/></w:pict>')), { watermarkText: "A&B", headerParas: [], headerImages: null }],
  ["tabs", p(pPr(val("pStyle", "Header"), tabs(["right", 900], ["clear", 500])), r("<w:tab/>", w("ptab", 'alignment="right"'))), { headerParas: [{ align: "center", tabStops: [{ pos: 100 }, { pos: 900 }], ptabAligns: [null, "right"] }] }],
  ["a text box", p(drawing(textBox(p(say("a")), p()))), { headerParas: [line("a")] }],
  ["a floating table", tbl(w("tblPr", "", w("tblpPr")), w("tblGrid", "", w("gridCol", 'w="1"'), w("gridCol", 'w="3"')), tr(tc(p())), tr(tc(p(drawing(picture("own")))), tc(p()))) + p(say("a")), { headerImages: null, headerParas: [line("a"), { cells: [{ widthPct: 25, paras: [[{ image: { dataUrl: pngUrl } }]] }, { widthPct: 75 }] }] }],
  ["pictures", p(pPr(val("jc", "right")), r('<w:pict><v:shape style="width:72pt"><v:imagedata r:id="own" gain="1"/></v:shape></w:pict>'), drawing(picture("own"), anchor, 'behindDoc="1"')), { headerImages: [{ floating: true, behind: true, wrap: "none", posYPx: 1, posVRel: "paragraph" }, { widthPx: 96, align: "right", washout: true }] }],
])("a header with %s", async (_, content, expected) => {
  // Only the properties named in a row are compared. In the table row, grid columns of 1 and 3
  // make cells of 25 and 75 percent, and the floating table comes after the paragraph that follows
  // it in the file.
  expect(await readHeader(content)).toMatchObject(expected);
});

// A type of "odd" and a missing one both count as the default header, while "first" fills
// headerFirst and leaves headerText null.
test.each([
  ['w:type="odd"', "a", null],
  ["", "a", null],
  ['w:type="first"', null, { text: "a" }],
])("a later section's reference %j", async (type, headerText, headerFirst) => {
  // The first section ends in the paragraph and has no reference, so the header has to be found
  // through the second section.
  const document = await readHeader(p(say("a")), p(pPr(w("sectPr"))) + reference(type));
  expect(document).toMatchObject({ headerText, headerFirst, footerText: null });
  // The part is kept under its relationship id whichever type refers to it.
  expect(document.hfParts.get("h")?.text).toBe("a");
});
