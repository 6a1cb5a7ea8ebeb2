/*
 * Feeds small workbooks, written as snippets of XML, to the reader and compares its answers with
 * the records expected. `book` takes sheets by name and further parts by path, and `opened`
 * returns what holds for the whole workbook along with `read`, which answers for one range.
 * Sheets, styles, names and visuals are therefore checked on the result of opening, and cells,
 * merges and rules on that of `read`. Where a test needs the session itself, it passes `sessionId`
 * to the shared `sidecar`. `toMatchObject` leaves unnamed properties unchecked, while `toEqual` is
 * used where nothing more may come.
 */
import { expect, test } from "vitest";
import {
  book,
  cells,
  range,
  relationships,
  rels1,
  sheet1,
} from "../../main/workbook/testing/books.ts";
import { fileOf, opened, packageOf, sidecar } from "./testing.ts";

/**
 * Cells name these texts by position. The empty `<si/>` must keep its place, or 東 would no longer
 * be number 2, and the reading aid in `rPh` must not be added to that text. Number 3 consists of
 * two runs, which give both a joined value and `rich`.
 */
const sharedTexts = {
  "xl/sharedStrings.xml":
    '<sst><si><t>An &amp; Bình</t></si><si/><si><t>東</t><rPh><t>ひがし</t></rPh></si><si><r><t>H</t></r><r><rPr><b/><vertAlign val="subscript"/></rPr><t>2</t></r></si></sst>',
};
/**
 * The row has no `r`, so its place follows from its order alone.
 */
const oneRow = (xml: string) =>
  book({ S: `<sheetData><row>${xml}</row></sheetData>` }, sharedTexts);

// Cells without `r` also go by order: after an empty `<c/>` the next one has column 1. Noon on
// 2024-09-05 is day 45540 and a half. The shared formula moves one column to the right, so
// `$A2+A2` becomes `$A2+B2`, its fixed column staying. The last case has a formula with an empty
// value beside a 4, and must come as 8.
test.each([
  ['<c r="A1"><v>8.5</v></c>', { value: 8.5 }],
  ['<c r="A1" t="s"><v>0</v></c>', { value: "An & Bình" }],
  ['<c r="A1" t="s"><v>2</v></c>', { value: "東" }],
  ['<c t="s"><v>3</v></c>', { value: "H2", rich: [{}, { bold: true, vertAlign: "subscript" }] }],
  ["<c/><c t='b' >\n<v>1</v>\n</c>", { column: 1, value: true }],
  ['<c t="e" r="C1"><v>#N/A</v></c>', { column: 2, value: "#N/A" }],
  ['<c t="d"><v>2024-09-05T12:00:00</v></c>', { value: 45_540.5 }],
  ['<c t="inlineStr"><is><t>007_x000B_</t></is></c>', { value: "007\v" }],
  [
    '<c t="inlineStr"><is><r><rPr><color rgb="FFFF0000"></color></rPr><t>đỏ</t></r></is></c>',
    { value: "đỏ", rich: [{ color: "#FF0000" }] },
  ],
  ['<c t="str"><f>_xlfn.IFS(1&lt;2,"")</f><v></v></c>', { value: "", formula: '=IFS(1<2,"")' }],
  ['<c><f t="array" ref="A1:A2">B1:B2</f><v>1</v></c>', { formula: "=B1:B2", arrayRef: "A1:A2" }],
  [
    '<c><f t="shared" si="0">$A2+A2</f><v>1</v></c><c><f t="shared" si="0"/><v>1</v></c>',
    { formula: "=$A2+B2" },
  ],
  ["<c><v>4</v></c><c><f>A1*2</f><v/></c>", { value: 8 }],
])("the cell %s", async (xml, cell) => {
  const { read } = await opened(oneRow(xml));
  // Only the last cell is compared, so a case may put cells before it that it depends on.
  expect((await read("A1:C1")).cells.at(-1)).toMatchObject(cell);
});

test("a sheet with prefixes and a wrong extent is read like any other", async () => {
  const xml =
    '<x:worksheet xmlns:x="m"><x:dimension ref="A1"/><x:sheetData><x:row r="3" ht="30" hidden="1"><x:c r="B3"><x:v>1</x:v></x:c></x:row></x:sheetData><x:mergeCells><x:mergeCell ref="B3:C4"/></x:mergeCells></x:worksheet>';
  const { sheets, read } = await opened(book({ S: "" }, { [sheet1]: xml }));
  // The size comes from the cell B3, giving 3 rows and 2 columns. The stated extent would give 1
  // and 1, and counting the merge up to C4 would give 4 and 3.
  expect(sheets).toMatchObject([{ rowCount: 3, columnCount: 2 }]);
  // Rows and columns count from 0 here, so B3 is row 2, column 1.
  expect(await read("A1:B3")).toMatchObject({
    cells: [{ row: 2, column: 1, value: 1 }],
    rows: [{ row: 2, height: 30, hidden: true }],
    merges: [range("B3:C4")],
  });
});

test("a merge beyond the last cell comes with the range at its edge", async () => {
  const merge = '<mergeCells><mergeCell ref="D12:E13"/></mergeCells>';
  const { read } = await opened(book({ S: cells({ A1: 1, B9: 2 }) + merge }));
  // This range holds both the last used row, 9, and the last used column, B, so the merge outside
  // them comes along.
  expect((await read("A5:B9")).merges).toEqual([range("D12:E13")]);
  // The first of these reaches only the last column and the second only the last row, which is not
  // enough.
  for (const inner of ["A1:B4", "A5:A9"]) expect((await read(inner)).merges).toEqual([]);
});

test("a sheet that is a chart takes no cells", async () => {
  const { read } = await opened(book({ S: "" }, { "xl/worksheets/sheet1.xml": "<chartsheet/>" }));
  // The part holds no protection element; the sheet is reported as locked with a password all the
  // same, which keeps edits out.
  expect((await read("A1")).sheetProtection).toEqual({ protected: true, hasPassword: true });
});

test("a long sheet answers its first range, with what stands behind the rows, before the rest is read", async () => {
  // The letter ễ takes three bytes in UTF-8, so a chunk of the stream may end in the middle of
  // one. The number in each text equals the row counted from 0, which lets the rows be checked
  // against their own values below.
  const rows = Array.from(
    { length: 40_000 },
    (_, i) =>
      `<row r="${i + 1}"><c r="A${i + 1}" t="inlineStr"><is><t>Nguyễn ${i}</t></is></c></row>`,
  );
  const xml = `<dimension ref="A1:A40000"/><sheetData>${rows.join("")}</sheetData><mergeCells><mergeCell ref="A1:B1"/></mergeCells>`;
  const { sheets, read, sessionId } = await opened(book({ S: xml }));
  expect(sheets[0]?.rowCount).toBe(40_000);
  // The merge stands behind all the rows, yet it must be in this first answer although the rows
  // are still being read.
  expect(await read("A1:A9")).toMatchObject({ indexingComplete: false, merges: [range("A1:B1")] });
  // This range is the second half, so the answer has to wait for its rows; one lost or garbled at
  // a cut would lower the count of 20,000.
  const rest = await read("A20001:A40000");
  expect(rest.cells.filter(({ row, value }) => value === `Nguyễn ${row}`)).toHaveLength(20_000);
  await sidecar.close(sessionId);
  await expect(read("A1")).rejects.toThrow("Unknown workbook session.");
});

test("formats come with their colours resolved, and with the computer's short date", async () => {
  // Theme colour 1 is black here, and a tint of 0.5 takes it halfway to white, which gives
  // #808080. Format 14 has no code of its own in the sheet of styles, so the short date fills it
  // in. In a `dxf` the fill is taken from `bgColor`, whereas a solid cell fill uses `fgColor`.
  const stylesheet = `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="0.0"/></numFmts>
    <fonts><font><name val="Arial"/></font><font><b/><i val="0"/><sz val="13"/><color theme="1" tint="0.5"/></font></fonts>
    <fills><fill/><fill><patternFill patternType="solid"><fgColor indexed="13"/></patternFill></fill></fills>
    <borders><border/><border><top style="thin"><color rgb="FF112233"/></top></border></borders>
    <cellXfs><xf numFmtId="14"/><xf numFmtId="164" fontId="1" fillId="1" borderId="1"><alignment horizontal="center" textRotation="0" wrapText="1"/></xf></cellXfs>
    <dxfs><dxf><fill><patternFill><bgColor rgb="FFFFC7CE"/></patternFill></fill></dxf></dxfs></styleSheet>`;
  expect(await opened(book({ S: "" }, { "xl/styles.xml": stylesheet }))).toMatchObject({
    normalFontName: "Arial",
    styles: [
      { numberFormat: "dd/mm/yyyy" },
      {
        numberFormat: "0.0",
        bold: true,
        italic: false,
        fontColor: "#808080",
        fontColorTheme: 1,
        fillColor: "#FFFF00",
        borderTop: { style: "thin", color: "#112233" },
        horizontalAlignment: "center",
        wrapText: true,
      },
    ],
    dxfStyles: [{ fillColor: "#FFC7CE" }],
  });
});

test("what a sheet says beside its cells arrives, cut to the bounds of the records", async () => {
  const sparkline = "<sparkline><f>S!A1:C1</f><sqref>D1</sqref></sparkline>";
  // Several values lie just past a bound: 501 sparklines and 501 header letters are cut to 500,
  // and columns 2 to 20000 become 1 to 16383, counted from 0. The `top10` filter and the break
  // without `man` do not appear in the results.
  const xml = `<sheetViews><sheetView showGridLines="0"><pane ySplit="2" state="frozen"/></sheetView></sheetViews>
    <cols><col min="2" max="20000" width="9" style="0"/></cols>${cells({ A1: 1 })}
    <sheetProtection sheet="1" password="CC1A"/><autoFilter ref="A1:C9">
      <filterColumn colId="0"><filters blank="1"><filter val="An"/></filters></filterColumn>
      <filterColumn colId="1"><customFilters><customFilter operator="lessThan" val="5"/></customFilters></filterColumn>
      <filterColumn colId="2"><top10 val="3"/></filterColumn></autoFilter>
    <conditionalFormatting sqref="A:A C1"><cfRule type="cellIs" operator="lessThan" dxfId="0" priority="1" stopIfTrue="1"><formula>5</formula></cfRule></conditionalFormatting>
    <dataValidations><dataValidation type="decimal" sqref="Z9"><formula1>0</formula1><formula2>10</formula2></dataValidation></dataValidations>
    <hyperlinks><hyperlink ref="A1:A9" r:id="rId1"/><hyperlink ref="B1" location="S!C3"/></hyperlinks>
    <pageSetup orientation="landscape" scale="0"/><headerFooter><oddHeader>${"x".repeat(501)}</oddHeader></headerFooter>
    <rowBreaks><brk id="5" man="1"/><brk id="50"/></rowBreaks>
    <extLst><ext><sparklineGroup type="column"><sparklines>${sparkline.repeat(501)}</sparklines></sparklineGroup></ext></extLst>`;
  // Targets are resolved from the folder of the sheet, so `../notes.xml` leads to `xl/notes.xml`,
  // while one with a leading slash starts at the root of the package.
  const parts = {
    [rels1]: relationships(
      ["hyperlink", "https://example.org/"],
      ["comments", "../notes.xml"],
      ["table", "/xl/table.xml"],
      ["pivotTable", "../pivot.xml"],
    ),
    "xl/notes.xml":
      '<comments><authors><author>Lan</author></authors><commentList><comment ref="B2" authorId="0"><text><r><t>Vắng</t></r></text></comment></commentList></comments>',
    "xl/table.xml":
      '<table displayName="T" ref="A1:A3"><tableColumns><tableColumn name="Điểm"/></tableColumns><tableStyleInfo name="TableStyleMedium2" showRowStripes="1"/></table>',
    "xl/pivot.xml":
      '<pivotTableDefinition name="Marks"><location ref="F1:G4"/></pivotTableDefinition>',
  };
  const names =
    '<definedNames><definedName name="_xlnm.Print_Area" localSheetId="0">S!$A$1:$C$9</definedName><definedName name="Own" hidden="1">1</definedName><definedName name="Hs">2</definedName></definedNames>';
  const { sheets, definedNames, read } = await opened(book({ S: xml }, parts, names));
  // The print area goes to its sheet instead, and the hidden name is left out.
  expect(definedNames).toEqual([{ name: "Hs", formula: "2" }]);
  expect(sheets[0]).toMatchObject({
    freeze: { frozenRows: 2, frozenColumns: 0 },
    showGridLines: false,
    columnWidths: [{ startColumn: 1, endColumn: 16_383, width: 9 }],
    comments: [{ row: 1, column: 1, author: "Lan", text: "Vắng" }],
    tables: [{ name: "T", columns: ["Điểm"], headerRowCount: 1, headerFill: "#4472C4" }],
    pivotRanges: [range("F1:G4")],
    pivotTables: [{ path: "xl/pivot.xml", cachePath: null, name: "Marks" }],
    sparklines: [{ type: "column", cells: { length: 500 } }],
    printArea: "S!$A$1:$C$9",
  });
  // The rule for Z9 comes although only A1:B1 is read. Whole columns are written out to the last
  // row, and a link inside the workbook gets a `#` before its place.
  expect(await read("A1:B1")).toMatchObject({
    hyperlinks: [{ target: "https://example.org/" }, { column: 1, target: "#S!C3" }],
    conditionalRules: [
      { ranges: [range("A1:A1048576"), range("C1")], formulas: ["5"], stopIfTrue: true },
    ],
    dataValidations: [{ ruleType: "decimal", formulas: ["0", "10"] }],
    autoFilter: range("A1:C9"),
    filterColumns: [
      { colId: 0, values: ["An"], blank: true },
      { colId: 1, customs: { filters: [{ operator: "lessThan", val: 5 }] } },
    ],
    sheetProtection: { protected: true, hasPassword: true },
    pageSetup: { orientation: "landscape", oddHeader: "x".repeat(500) },
    rowBreaks: [5],
  });
});

test("pictures, charts and the shapes of a group are found at their anchors", async () => {
  const from = "<from><col>1</col><colOff>10</colOff><row>2</row><rowOff>0</rowOff></from>";
  const anchor = (object: string) =>
    `<oneCellAnchor>${from}<ext cx="200" cy="100"/>${object}</oneCellAnchor>`;
  const box = (x: number, cx: number) => `<d:off x="${x}" y="0"/><d:ext cx="${cx}" cy="10"/>`;
  // The first anchor is empty and gives no visual, but it still counts, so the picture has index
  // 1. Its right edge is 10 + 200 = 210. The group is 20 wide inside and 200 outside, so the
  // shape's x of 10 becomes 100, and with the offset of 10 its left edge is at 110. Of its 201
  // paragraphs, 200 are kept.
  const drawing = `<wsDr xmlns:d="http://schemas.openxmlformats.org/drawingml/2006/main">${[
    "",
    '<pic><blipFill><d:blip r:embed="rId1"/></blipFill></pic>',
    '<graphicFrame><c:chart r:id="rId2"/></graphicFrame>',
    `<grpSp><grpSpPr><d:xfrm><d:chExt cx="20" cy="10"/></d:xfrm></grpSpPr><sp><spPr><d:xfrm>${box(10, 10)}</d:xfrm><d:solidFill><d:schemeClr val="accent2"/></d:solidFill></spPr><txBody>${"<d:p><d:r><d:t>a</d:t></d:r></d:p>".repeat(201)}</txBody></sp></grpSp>`,
  ]
    .map(anchor)
    .join("")}</wsDr>`;
  // Only the middle one of three points is stored, so the others are filled with 0. The bars lie
  // flat, which makes the value axis with its maximum of 10 the x axis.
  const chart = `<chartSpace><chart><plotArea><barChart><barDir val="bar"/><ser><tx><v>Toán</v></tx>
    <val><numRef><f>S!A1:A3</f><numCache><ptCount val="3"/><pt idx="1"><v>7</v></pt></numCache></numRef></val></ser>
    <axId val="1"/><axId val="2"/></barChart><catAx><axId val="1"/></catAx><valAx><axId val="2"/><scaling><max val="10"/></scaling></valAx></plotArea></chart></chartSpace>`;
  const parts = {
    [rels1]: relationships(["drawing", "../drawings/d.xml"]),
    "xl/drawings/d.xml": drawing,
    "xl/drawings/_rels/d.xml.rels": relationships(["image", "../a.JPG"], ["chart", "../c.xml"]),
    "xl/a.JPG": "picture",
    "xl/c.xml": chart,
  };
  const { visuals, sessionId } = await opened(book({ S: "" }, parts));
  expect(visuals).toMatchObject([
    { kind: "image", drawingIndex: 1, anchor: { fromRow: 2, toColumn: 1, toColumnOffset: 210 } },
    {
      chartPath: "xl/c.xml",
      chart: {
        chartTypes: ["barChart"],
        series: [{ name: "Toán", values: [0, 7, 0], valuesRef: "S!A1:A3" }],
        xAxis: { max: 10 },
      },
    },
    { fillColor: "#ED7D31", anchor: { fromColumnOffset: 110 }, paragraphs: { length: 200 } },
  ]);
  // A shape inside a group shares its anchor with the group, and carries no index.
  expect(visuals[2]).not.toHaveProperty("drawingIndex");
  expect(await sidecar.readMedia({ sessionId, visualId: visuals[0]?.id ?? "" })).toEqual({
    mediaType: "image/jpeg",
    base64: btoa("picture"),
  });
});

// Each case fails at a different stage: no archive at all, the signature of a compound file, an
// archive without the main part, and a sheet that breaks off within its rows.
test.each([
  ["is not a workbook", () => fileOf("name,mark")],
  ["password", () => fileOf(Buffer.from("d048f4bd4db907b6", "hex"))],
  ["missing xl/workbook.xml", () => packageOf({ "word/document.xml": "<a/>" })],
  ['"S" cannot be read', () => packageOf(book({ S: "" }, { [sheet1]: "<a><sheetData><row>" }))],
])("a file is refused with %s", async (message, file) => {
  // The text only has to occur somewhere in the error's message.
  await expect(opened(await file())).rejects.toThrow(message);
});
