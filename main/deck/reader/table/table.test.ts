/*
 * Puts small tables, written as XML text, through readTable and checks the cells that come out, or
 * asks resolveTableStyle and tableGridOffsets directly. The tests give only cells and flags; a
 * helper wraps them in a table with its grid, and another finds a built-in style by family and
 * accent. Expected colours depend on one theme, which is parsed once and shared by the tests.
 * Fills and lines are reduced to a colour before they are compared.
 */
import { expect, test } from "vitest";
import { parseXml } from "../../../common/xml/tree.ts";
import type { Fill, Stroke, TableCell, TableElement } from "../../model/index.ts";
import { themeXml } from "../../testing/small-deck.ts";
import { parseTheme } from "../theme/theme.ts";
import { BUILTIN_TABLE_STYLES, type TableStyleFamily } from "./builtin-styles.ts";
import { readTable, tableGridOffsets } from "./table.ts";
import { ADDED_TABLE_STYLES, resolveTableStyle } from "./table-style.ts";

const theme = parseTheme(themeXml());

/**
 * The accent is compared even when it is left out, so a call with the family alone finds only the
 * style that has no accent.
 */
function styleId(family: TableStyleFamily, accent?: string): string {
  const found = [...BUILTIN_TABLE_STYLES].find(
    ([, style]) => style.family === family && style.accent === accent,
  );
  return found?.[0] ?? "";
}

/** A table of cells given by row, each with its attributes and what is in it. */
function read(rows: string[][], { id = "", flags = "", tableStyles = "" } = {}): TableElement {
  // The first row decides the width of the grid, so a test with a wide cell has to list the
  // covered cells there too, or the grid comes out too narrow.
  const columns = "<a:gridCol w='100'/>".repeat(rows[0]?.length ?? 0);
  const cells = rows.map(row => `<a:tr h="50">${row.join("")}</a:tr>`).join("");
  const table = `<a:tbl><a:tblPr ${flags}><a:tableStyleId>${id}</a:tableStyleId></a:tblPr><a:tblGrid>${columns}</a:tblGrid>${cells}</a:tbl>`;
  const anchor = { spIndex: 0, originalXml: "", range: [0, 0] as [number, number] };
  // The cast holds as long as a test passes at least one cell, since readTable gives undefined
  // only without rows or columns. The frame is empty, so position and name are not covered here.
  return readTable(parseXml("<p:graphicFrame/>"), parseXml(table), anchor, {
    theme,
    tableStyles,
    masterTextStyles: { other: { levels: [{ fontSize: 14 }] } },
  }) as TableElement;
}
/**
 * What is in `inner` lands in a:tcPr, where fills and lines belong, while spans and merge marks go
 * on the a:tc itself. The single run gives the tests a place to look for text colour and weight.
 */
const cell = (inner = "", attributes = "") =>
  `<a:tc ${attributes}><a:txBody><a:p><a:r><a:t>x</a:t></a:r></a:p></a:txBody><a:tcPr>${inner}</a:tcPr></a:tc>`;
const plain = (rows: number, columns: number) =>
  Array.from({ length: rows }, () => Array.from({ length: columns }, () => cell()));

/**
 * Gives undefined for a missing fill and for one that is not solid, so the tests cannot tell these
 * two apart.
 */
const fillColor = (fill: Fill | undefined) => (fill?.type === "solid" ? fill.color : undefined);
const lineColor = (line: Stroke | undefined) => fillColor(line?.fill);
const colorsOf = (table: TableElement) =>
  table.rows.map(row => row.map(({ fill }) => fillColor(fill)));

test("a built-in style colours header, bands and lines, and makes the header bold", () => {
  const table = read(plain(4, 2), {
    id: styleId("medium2", "accent1"),
    flags: `firstRow="1" bandRow="1"`,
  });
  // Bands are counted from below the header: rows 1 and 3 share a colour, and row 2 has the other
  // one.
  expect(colorsOf(table).map(([color]) => color)).toEqual([
    "#4472C4",
    "#B4C7E7",
    "#DAE3F3",
    "#B4C7E7",
  ]);
  expect(table.styleFlags).toEqual({ firstRow: true, bandRow: true });
  const run = (row: number) => table.rows[row]?.[0]?.text?.paragraphs[0]?.runs[0];
  // Body text is expected to be explicitly not bold, since toEqual tells false from undefined
  // here.
  expect([run(0)?.bold, run(0)?.color, run(1)?.bold, run(1)?.color]).toEqual([
    true,
    "#FFFFFF",
    false,
    "#000000",
  ]);
  expect(lineColor(table.rows[1]?.[0]?.borders?.b)).toBe("#FFFFFF");
});

// Four rows and three columns leave cells in the middle that no special row or column touches, as
// well as corners where two of them meet. A cell without a fill is taken to stand on white. Only
// equal colours fail, so poor contrast would go unnoticed.
test("text shows on its fill wherever the parts of a style meet", () => {
  const flags = ["firstRow", "lastRow", "firstCol", "lastCol", "bandRow"];
  for (const [id, { family, accent }] of BUILTIN_TABLE_STYLES)
    for (const { fill, text } of read(plain(4, 3), {
      id,
      flags: flags.map(name => `${name}="1"`).join(" "),
    }).rows.flat())
      expect(text?.paragraphs[0]?.runs[0]?.color, `${family} ${accent}`).not.toBe(
        fillColor(fill) ?? "#FFFFFF",
      );
});

// Each expected list holds the fill of the whole table, the fill of the first band, the left outer
// line and the text colour. An undefined entry means that the style sets nothing there.
test.each<[TableStyleFamily, string | undefined, (string | undefined)[]]>([
  ["themed1", undefined, [undefined, undefined, undefined, "#000000"]],
  ["themed2", "accent1", ["#4472C4", "#698ED0", "#A2B9E2", "#FFFFFF"]],
  ["dark1", "accent1", ["#0E1727", "#1B2E4E", undefined, "#FFFFFF"]],
  ["dark1", undefined, ["#CCCCCC", "#999999", undefined, "#000000"]],
  ["medium3", "accent2", ["#FFFFFF", "#CCCCCC", undefined, "#000000"]],
  ["dark2", "accent3", ["#EDEDED", "#DBDBDB", undefined, "#000000"]],
  ["light1", undefined, [undefined, "#CCCCCC", undefined, "#000000"]],
])("style %s with %s", (family, accent, expected) => {
  const style = resolveTableStyle(styleId(family, accent), "", theme);
  expect([
    fillColor(style?.wholeTbl?.fill),
    fillColor(style?.band1H?.fill),
    lineColor(style?.outer?.l),
    style?.wholeTbl?.textColor,
  ]).toEqual(expected);
});

test("every id of the built-in styles is there", () => {
  expect(BUILTIN_TABLE_STYLES.size).toBe(74);
  expect(styleId("medium2", "accent1")).toBe("{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}");
  // This id gives an empty style rather than undefined, which is the answer for an unknown id.
  expect(resolveTableStyle("{2D5ABB26-0587-4C30-8999-92F81FD0307D}", undefined, theme)).toEqual({});
});

const custom = (inner: string) =>
  `<a:tblStyleLst def="{0}"><a:tblStyle styleId="{C}">${inner}</a:tblStyle></a:tblStyleLst>`;
const solid = (color: string) => `<a:solidFill>${color}</a:solidFill>`;

test("a deck's own styles hide the built-in ones, those that we add do not", () => {
  const builtin = styleId("medium2", "accent1");
  const text = custom(
    `<a:wholeTbl><a:tcTxStyle b="on"><a:schemeClr val="accent1"/></a:tcTxStyle><a:tcStyle><a:tcBdr><a:insideH><a:ln w="0">${solid(`<a:prstClr val="black"/>`)}</a:ln></a:insideH></a:tcBdr></a:tcStyle></a:wholeTbl>` +
      `<a:firstRow><a:tcTxStyle b="off"/><a:tcStyle><a:fill>${solid(`<a:srgbClr val="FF0000"/>`)}</a:fill></a:tcStyle></a:firstRow>`,
  );
  // The text defines a style whose id lacks the prefix of added ones, so the search ends before
  // the built-in styles.
  expect(resolveTableStyle(builtin, text, theme)).toBeUndefined();
  const added = text.replace("{C}", `${ADDED_TABLE_STYLES}000000000001}`);
  expect(resolveTableStyle(builtin, added, theme)).toBeDefined();
  // A list that defines no style at all does not hide the built-in ones either.
  expect(resolveTableStyle(builtin, "<a:tblStyleLst def='x'/>", theme)).toBeDefined();
  // The inner line is written inside a:wholeTbl but ends up on the style itself. Its width of 0
  // counts as not set and becomes 12,700 EMU, and `b="off"` leaves no `bold` behind.
  expect(resolveTableStyle("{C}", text, theme)).toEqual({
    wholeTbl: { bold: true, textColor: "#4472C4" },
    firstRow: { fill: { type: "solid", color: "#FF0000" } },
    insideH: { fill: { type: "solid", color: "#000000" }, width: 12_700 },
  });
  // Without its closing tag the list must lead to undefined and not to an exception.
  expect(resolveTableStyle("{C}", custom("").replace("</a:tblStyle>", ""), theme)).toBeUndefined();
});

test("edges belong to one cell each, and the outer ones to the frame", () => {
  const table = read(plain(3, 2), {
    id: styleId("light3", "accent1"),
    flags: `firstRow="1" lastRow="1"`,
  });
  // Each string holds the sorted letters of the sides that have a line. The middle row has no `t`,
  // because the line above it is the `b` of the header, and the second column has no `l` for the
  // same reason.
  expect(
    table.rows.map(row =>
      row.map(({ borders }) =>
        Object.keys(borders ?? {})
          .sort()
          .join(""),
      ),
    ),
  ).toEqual([
    ["blrt", "brt"],
    ["blr", "br"],
    ["blrt", "brt"],
  ]);
});

test("a merged cell takes the outer edges that it reaches", () => {
  const merged = [
    [cell("", `rowSpan="2"`), cell()],
    [cell("", `vMerge="1"`), cell()],
  ];
  // The first cell covers rows 0 and 1 of two, so it gets the bottom edge of the frame. It ends in
  // column 0 of two, so it gets no right one.
  const [[first]] = read(merged, { id: styleId("light2") }).rows as [[TableCell]];
  expect(Object.keys(first.borders ?? {}).sort()).toEqual(["b", "l", "t"]);
});

test("a cell's own fill and lines win over its style, also when they are none", () => {
  // The a:noFill inside a:lnB removes only that line; the last one is a child of a:tcPr and
  // removes the fill of the cell.
  const none = `<a:lnB><a:noFill/></a:lnB><a:lnR w="5">${solid(`<a:srgbClr val="00FF00"/>`)}</a:lnR><a:noFill/>`;
  const [first, second] =
    read(
      [
        [cell(none), cell(solid(`<a:srgbClr val="FF0000"/>`))],
        [cell(), cell()],
      ],
      {
        id: styleId("medium2"),
        flags: `bandRow="1" firstRow="true"`,
      },
    ).rows[0] ?? [];
  expect(first?.fill).toBeUndefined();
  expect(first?.borders).not.toHaveProperty("b");
  expect(first?.borders?.r?.width).toBe(5);
  expect(fillColor(second?.fill)).toBe("#FF0000");
});

// In the last case the second wide cell spans three columns but lists one covered cell instead of
// two. It therefore moves on by its full span, from 2 to 5.
test.each([
  ["a wide cell and the one it covers", [{ gridSpan: 2 }, { merged: true }, {}], [0, 1, 2]],
  ["a wide cell alone", [{ gridSpan: 2 }, {}], [0, 2]],
  [
    "two wide cells",
    [{ gridSpan: 2 }, { merged: true }, { gridSpan: 3 }, { merged: true }],
    [0, 1, 2, 5],
  ],
])("cells find their column: %s", (_, cells, offsets) => {
  expect(tableGridOffsets(cells)).toEqual(offsets);
});

test("a cell's text may be turned, and has the master's format for other text", () => {
  // The direction is set on a:tcPr, not on the text body. The size of 14 comes from the master
  // styles that the helper passes in.
  const turned = cell().replace("<a:tcPr", `<a:tcPr vert="vert270"`);
  expect(read([[turned]]).rows[0]?.[0]?.text).toMatchObject({
    vert: "vert270",
    paragraphs: [{ runs: [{ fontSize: 14 }] }],
  });
});

test("merged cells, margins and anchors are read", () => {
  const [first, covered] =
    read([[cell("", `gridSpan="2" rowSpan="1"`), cell("", `hMerge="1"`)]]).rows[0] ?? [];
  expect(first).toMatchObject({
    gridSpan: 2,
    text: { insets: { l: 91440, t: 45720, r: 91440, b: 45720 } },
  });
  // A span of 1 says the same as none, so the key itself has to be gone.
  expect(first).not.toHaveProperty("rowSpan");
  expect(covered?.merged).toBe(true);
});
