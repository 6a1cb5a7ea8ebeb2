/*
 * Edits small tables through ops and checks that cells, column widths, row heights and the frame
 * still agree. Tables are mostly read from the reopened deck, so a case covers the written XML as
 * well as the model. Other cases look at the XML itself, where the order of tags or untouched
 * formatting matters. Refusals are tried on a table that a first op has already changed.
 */
import { expect, test } from "vitest";
import { elementXml } from "../../../common/xml/patch.ts";
import type { TableElement } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import {
  deckOf,
  edited,
  elementOf,
  refusal,
  reopened,
  table,
  writtenXml,
} from "../../testing/edited-deck.ts";
import { packageFaults } from "../../testing/soundness.ts";
import { TABLE_STYLE_PRESETS } from "../../writers/index.ts";
import type { EditOp } from "../index.ts";

/**
 * Each string is a row and each letter a cell. The columns are 100, 200 and 300 wide and the rows
 * 50 high, from which the numbers below follow.
 */
const twoByThree = (properties?: string) => deckOf(table(2, ["abc", "def"], properties));
const tableOf = async (opened: OpenedDeck) => elementOf<TableElement>(await reopened(opened));
/**
 * Without before, a new row or column goes behind the one at the index.
 */
const structure = (kind: string, index: number, before?: boolean) => ({
  op: "tableStructure",
  kind,
  index,
  before,
});
const merge = (kind: string, row = 0, col = 0) => ({ op: "tableMerge", kind, row, col });

/** Rows apart by "/", cells by ","; a covered cell is "-". */
function sketch({ rows }: TableElement): string {
  // Paragraphs are joined without a sign between them, so a cell that took in the one below reads
  // "be".
  const cells = rows.map(row =>
    row.map(({ merged, text }) =>
      merged ? "-" : text?.paragraphs.map(({ runs }) => runs[0]?.text).join(""),
    ),
  );
  // Joining turns each inner row into text with commas, and a cell without text into nothing, as
  // in ",,".
  return cells.join("/");
}

// New rows and columns copy the size of their neighbour: a third row makes 150, and a copied
// middle column adds 200. Splitting leaves the joined text in the upper cell. A width of 0 becomes
// 1, and a frame 1,000 wide shares itself out over 100, 200 and 300 as 167, 333 and 500, with rows
// no lower than 1 each.
test.each<[ops: EditOp[], cells: string, widths: number[], height: number]>([
  [[structure("insert-row", 0, true)], ",,/a,b,c/d,e,f", [100, 200, 300], 150],
  [[structure("delete-row", 0)], "d,e,f", [100, 200, 300], 50],
  [[structure("insert-col", 1)], "a,b,,c/d,e,,f", [100, 200, 200, 300], 100],
  [[structure("delete-col", 2)], "a,b/d,e", [100, 200], 100],
  [[merge("merge-right"), merge("merge-right")], "abc,-,-/d,e,f", [100, 200, 300], 100],
  [[merge("merge-down", 0, 1), merge("split", 0, 1)], "a,be,c/d,,f", [100, 200, 300], 100],
  [
    [{ op: "setTableCell", row: 1, col: 2, paragraphs: [{ runs: [{ text: "<" }] }] }],
    "a,b,c/d,e,<",
    [100, 200, 300],
    100,
  ],
  [
    [
      { op: "setTableColWidth", col: 0, wEmu: 0 },
      { op: "setTableRowHeight", row: 1, hEmu: 70 },
    ],
    "a,b,c/d,e,f",
    [1, 200, 300],
    120,
  ],
  [
    [{ op: "setTransform", box: { x: 0, y: 0, cx: 1000, cy: 0 }, resizeTableGrid: true }],
    "a,b,c/d,e,f",
    [167, 333, 500],
    2,
  ],
])("the cells, the grid and the frame change together: %j", async (ops, cells, widths, cy) => {
  const read = await tableOf(edited(twoByThree(), ...ops));
  expect([sketch(read), read.colWidths]).toEqual([cells, widths]);
  expect(read.transform.offset).toMatchObject({
    cx: widths.reduce((sum, width) => sum + width),
    cy,
  });
});

test("a cell that is edited again keeps its link, with one relationship", async () => {
  const opened = twoByThree();
  const write = (paragraphs: unknown) =>
    edited(opened, { op: "setTableCell", row: 0, col: 0, paragraphs });
  const shown = async () => (await tableOf(opened)).rows[0]?.[0]?.text?.paragraphs;
  write([{ runs: [{ text: "a", hyperlink: "https://a", hyperlinkRId: "rId1" }] }]);
  // What was read is written back, as an editor does when a cell is opened again. The slide's
  // layout takes one of the two relationships counted below, so the link still has a single one
  // after both writes.
  write(await shown());
  expect(await shown()).toMatchObject([{ runs: [{ hyperlink: "https://a" }] }]);
  expect(opened.archive.readRels("ppt/slides/slide1.xml").size).toBe(2);
});

test("letters in a new row and a new column look like those beside them, without their link", async () => {
  const look = `<a:rPr sz="2400"><a:latin typeface="Arial"/><a:hlinkClick r:id="rId1"/></a:rPr>`;
  const opened = deckOf(table(2, ["a"]).replace("<a:t>", `${look}<a:t>`));
  const { rows } = await tableOf(
    edited(opened, structure("insert-row", 0), structure("insert-col", 0)),
  );
  // One cell grows to four, of which the first is the original. The other three must be empty and
  // keep the font and the size, 2400 hundredths or 24 points.
  const looks = rows.flat().map(({ text }) => {
    const [run] = text?.paragraphs[0]?.runs ?? [];
    return [run?.text, run?.fontSize, run?.fontFamily, run?.hyperlinkRId];
  });
  expect(looks.slice(1)).toEqual(Array(3).fill(["", 24, "Arial", undefined]));
});

test("a copied column gets an id of its own", () => {
  const ids = writtenXml(edited(twoByThree(), structure("insert-col", 1))).match(
    /<a16:colId .*?>/g,
  );
  // Three columns and the copy make four ids; an id copied along with the column would leave three
  // in the set.
  expect(new Set(ids).size).toBe(4);
});

test("rows without ids get those of their places, and a new one its own, by which they stay known", async () => {
  const grown = edited(twoByThree(), structure("insert-row", 0));
  const { rowKeys = [] } = await tableOf(grown);
  // The old rows keep 0 and 1 although the new one stands between them. After the first row is
  // deleted the others aren't numbered again, so a key goes on naming the same row.
  expect(rowKeys).toEqual([0, expect.any(Number), 1]);
  expect((await tableOf(edited(grown, structure("delete-row", 0)))).rowKeys).toEqual(
    rowKeys.slice(1),
  );
});

test("a table that runs from right to left keeps its right edge", async () => {
  const read = await tableOf(
    edited(twoByThree(`<a:tblPr rtl="1"/>`), { op: "setTableColWidth", col: 0, wEmu: 150 }),
  );
  // The width grows from 600 to 650, so the left edge moves to -50 and the right one stays at 600.
  expect(read.transform.offset).toMatchObject({ x: -50, cx: 650 });
});

// The first op must succeed and sets up the refusal: a merged cell can't be joined in the other
// direction, a covered cell counts as missing, and the last row can't be deleted. The final case
// has a second element behind the table properties, which would otherwise get into the XML.
test.each<[first: EditOp, op: EditOp, message: string]>([
  [merge("merge-right"), merge("merge-down"), "merge-down is not possible at (0, 0)"],
  [merge("merge-right"), structure("insert-row", 1), "insert-row at index 1 failed"],
  [
    merge("merge-right"),
    { op: "setTableCell", row: 0, col: 1, paragraphs: [] },
    "cell (0, 1) does not exist",
  ],
  [structure("delete-row", 0), structure("delete-row", 0), "delete-row at index 0 failed"],
  [structure("delete-row", 0), structure("remove", 0), `needs "kind" and "index".`],
  [
    structure("delete-row", 0),
    { op: "setTableStyle", edit: { tblPrXml: "<a:tblPr/><a:tr/>" } },
    `needs "edit"`,
  ],
])("an edit that does not fit is refused: %#", (first, op, message) => {
  expect(refusal(edited(twoByThree(), first), op)).toContain(message);
});

test("a preset's style is defined once in the deck, and shows", async () => {
  const { tblPrXml, styleId, styleDefXml } = TABLE_STYLE_PRESETS.zebraBlue;
  const op = { op: "setTableStyle", edit: { tblPrXml }, stylePart: { styleId, styleDefXml } };
  // The same op runs twice, and the second run must find the style that the first one defined.
  const read = await reopened(edited(twoByThree(), op, op));
  expect(packageFaults(read.archive)).toEqual([]);
  expect(read.archive.readText("ppt/tableStyles.xml")?.match(/styleId/g)).toHaveLength(1);
  expect(elementOf<TableElement>(read).rows.map(([cell]) => cell?.fill)).toMatchObject([
    { color: "#4472C4" },
    { color: "#D6E4F0" },
  ]);
});

test("lines go before the fill of the cells that are meant, and keep their own fills", () => {
  // The table has no column 5, so the second entry is passed over and doesn't fail the op.
  const cells = [
    { row: 0, col: 0 },
    { row: 0, col: 5 },
  ];
  const style = (edit: object) => ({ op: "setTableStyle", edit: { ...edit, cells } });
  const xml = writtenXml(
    edited(
      twoByThree(),
      style({ shadingColor: "#00FF00" }),
      style({ borderPreset: "all", borderColor: "#ff0000" }),
      style({ shadingColor: "none" }),
    ),
  );
  const lines = [..."LRTB"].map(
    side =>
      `<a:ln${side} w="12700"><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></a:ln${side}>`,
  );
  // The format wants border lines before the fill, although the fill was set first here. The last
  // step removes the colour but leaves the lines, and the other five cells keep their empty
  // properties.
  expect(elementXml(xml, "a:tcPr")).toBe(`<a:tcPr>${lines.join("")}<a:noFill/></a:tcPr>`);
  expect(xml.match(/<a:tcPr\/>/g)).toHaveLength(5);
});

test("typing in a cell keeps the look of its run, and another format replaces it", () => {
  const look = `<a:rPr b="0" i="0" cap="all" lang="vi"><a:solidFill><a:schemeClr val="accent1"/></a:solidFill></a:rPr>`;
  const opened = deckOf(table(2, ["a"]).replace("<a:t>", `${look}$&`));
  const [paragraph] = elementOf<TableElement>(opened).rows[0]?.[0]?.text?.paragraphs ?? [];
  // The known run comes second, so its look can't be matched by position. It keeps its properties
  // to the letter, also the theme colour and the language, while the run that states only italic
  // gets nothing else.
  const runs = [
    { text: "new", italic: true },
    { ...paragraph?.runs[0], text: "ab" },
  ];
  edited(opened, { op: "setTableCell", row: 0, col: 0, paragraphs: [{ ...paragraph, runs }] });
  expect(writtenXml(opened)).toContain(
    `<a:p><a:r><a:rPr i="1"/><a:t>new</a:t></a:r><a:r>${look}<a:t>ab</a:t></a:r></a:p>`,
  );
});
