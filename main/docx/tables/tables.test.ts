/*
 * Reads tables and cells from small WordprocessingML snippets and compares them with the expected
 * model. The `table` helper wraps the content in a `w:tbl`, packs it with the shared styles into a
 * document and runs the full reader on it. The first group of cases looks at whole tables, the
 * second at the only cell of a table. Both use `toMatchObject`, so fields that a case does not
 * name are not checked.
 */
import { expect, test } from "vitest";
import {
  drawing,
  firstBlock,
  p,
  picture,
  pngUrl,
  pPr,
  r,
  rPr,
  say,
  style,
  t,
  tbl,
  tc,
  textBox,
  tr,
  val,
  w,
  within,
} from "../testing.ts";

const [tblPr, trPr, tcPr] = [within("tblPr"), within("trPr"), within("tcPr")];
/**
 * `grid(2000, 3000)` declares two grid columns of those widths in twips.
 */
const grid = (...widths: number[]) =>
  within("tblGrid")(...widths.map(width => w("gridCol", `w="${width}"`)));
/**
 * One cell for each width, with no text in it. The cases set these widths against those of `grid`
 * to see which of them the reader keeps.
 */
const row = (...widths: number[]) => tr(...widths.map(width => tc(tcPr(w("tcW", `w="${width}"`)))));
/**
 * The shading has no pattern, which the reader takes as "clear", so the fill comes out unchanged.
 */
const fill = (color: string) => tcPr(w("shd", `fill="${color}"`));
const special = (type: string, ...content: string[]) =>
  w("tblStylePr", `type="${type}"`, ...content);
/**
 * `Own` is based on `Base` and adds only bold to the first row. A table that names `Own` therefore
 * shows whether fill, band and border come down from the base, and whether both first-row formats
 * are merged.
 */
const styles = within("styles")(
  style(
    "table",
    "Base",
    special("firstRow", fill("111111")),
    special("band1Horz", fill("222222")),
    tblPr(w("tblBorders", "", val("top", "single"))),
  ),
  style("table", "Own", val("basedOn", "Base"), special("firstRow", rPr(w("b")))),
);
/**
 * Gives undefined when the first block has no table, so a case then fails at its comparison.
 */
const table = async (...content: string[]) =>
  (await firstBlock(tbl(...content), { "word/styles.xml": styles })).table;

// biome-ignore format: a table
test.each([
  ["the grid", grid(2000, 3000) + row(2010, 2990), { colWidthsPct: [40, 60], colWidthsTwips: [2000, 3000], autoLayout: true, autoFit: "contents" }],
  ["cells against the grid", grid(9, 9, 9) + row(1000, 2000, 3000), { colWidthsTwips: [1000, 2000, 3000] }],
  ["a repaired grid", grid(1000, 2000, 3000) + row(3000, 3000) + row(3015, 3000) + row(6000), { colWidthsTwips: [3000, 3000], rows: [[{}, {}], [{}, {}], [{ colSpan: 2 }]] }],
  ["a repair that gives up", grid(1000, 2000, 3000) + row(3000, 3000) + row(3000, 15), { colWidthsTwips: [3000, 3000], rows: [[{}, {}], [{}, {}]] }],
  ["spans without bound", grid(5) + tr(trPr(val("gridBefore", 2e9)), tc(tcPr(val("gridSpan", 2e9)))), { colWidthsTwips: [5], rows: [[{ gridGap: true, paras: [] }, {}]] }],
  ["a full width", tblPr(w("tblW", 'type="pct" w="5000"')) + row(1), { widthPct: 100, autoFit: "window" }],
  ["a width in twips", tblPr(w("tblW", 'w="9000"'), val("jc", "end"), w("tblInd", 'w="-5"')) + row(1), { autoFit: "fixed", align: "right", indentTwips: -5 }],
  ["a floating table", tblPr(w("tblpPr", 'tblpXSpec="right" leftFromText="0"')) + row(1), { floatSide: "right", floatPos: { xTwips: 9360, yTwips: 0, distanceTwips: { left: 0 } } }],
  ["rows", tr() + row(1) + tr(trPr(w("trHeight", 'val="40000" hRule="auto"'), w("tblHeader"), w("ins")), tc()), { rowHeightsTwips: [null, 31_680], rowHeightRules: [null, "atLeast"], repeatHeaderRows: [false, true], rowRevisions: [null, { kind: "ins" }] }],
  ["merged cells", tr(tc(tcPr(val("hMerge", "restart"), w("vMerge"))), tc(tcPr(w("hMerge"))), tc(tcPr(w("hMerge")))), { rows: [[{ colSpan: 3, vMerge: "continue" }]] }],
  ["the look", tblPr(w("tblLook", 'val="0200" lastRow="1"')) + row(1), { tableLook: { firstRow: false, lastRow: true, bandedRows: false, bandedColumns: true } }],
  ["a style", tblPr(val("tblStyle", "Own")) + row(1) + row(1) + row(1) + tr(tc(fill("abcdef"))), { borders: { top: { style: "single" } }, rows: [[{ fill: "111111", bold: true }], [{ fill: "222222" }], [expect.not.objectContaining({ fill: "222222" })], [{ fill: "abcdef" }]] }],
  ["the text of properties", tr("<w:trPr ></w:trPr>", tc(tbl(row(7))), tc("<w:tcPr />")) + row(1), { rawTrPrs: ["<w:trPr ></w:trPr>", null], rows: [[expect.not.objectContaining({ rawTcPr: expect.anything() }), { rawTcPr: "<w:tcPr />" }], [{}]] }],
])("a table: %s", async (_, content, expected) => {
  // In the style case the default look has a first row and banded rows. Row 0 gets 111111 and
  // bold, row 1 the first band's 222222, row 2 the second band, which has no fill, and row 3 would
  // be 222222 again but keeps its own abcdef.
  expect(await table(content)).toMatchObject(expected);
});

// biome-ignore format: a table
test.each([
  [tcPr(w("shd", 'val="pct25" color="000000" fill="FFFFFF"')), { fill: "BFBFBF" }],
  [tcPr(w("shd", 'val="solid" color="auto"')), { fill: "000000" }],
  [tcPr(w("tcBorders", "", val("start", "single"), w("left", 'val="double" sz="4"')), w("tcMar", "", w("end", 'w="9"'))), { borders: { left: { style: "double", szEighths: 4 } }, cellMarTwips: { right: 9 } }],
  [p(pPr(val("jc", "center")), say("a", w("b"), val("color", "FF0000"))) + p(), { align: "center", bold: true, color: "FF0000", paras: ["a", ""] }],
  [p(r(t("Total"), "<w:br/>", t("12"))), { paras: ["Total\n12"] }],
  [p() + p(say("a"), drawing(textBox(p(say("b"))), ""), drawing(picture(), "")), { paras: ["", "a"], anchoredBoxAnchors: [1], anchoredBoxes: [{ paras: [{ runs: [{ text: "b" }] }] }], richParas: [{}, { runs: [{}, { image: { dataUrl: pngUrl } }] }] }],
  [p() + tbl(row(1)) + tbl() + p(), { nestedTableAnchors: [1] }],
])("the cell %s", async (content, cell) => {
  // The content becomes the one cell of a one-row table. For the `pct25` case, a quarter of black
  // over white leaves 255 × 0.75 = 191, which is BF in each channel.
  expect((await table(tr(tc(content))))?.rows[0]?.[0]).toMatchObject(cell);
});
