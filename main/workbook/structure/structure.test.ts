/*
 * Checks structural operations at two levels. The first tables run `applyStructuralOps` on a small
 * worksheet string and compare the whole result, or expect a refusal. The later tests save a whole
 * book and look at the parts around the sheet: tables, drawings, charts, pivots, notes, names and
 * controls. Small builders write both the input and the expected XML, so a case differs just in
 * the references that should change.
 */
import { expect, test } from "vitest";
import { escapeXmlText } from "../../common/xml/tags.ts";
import type { StructuralOp, WorkbookEdits } from "../records/index.ts";
import {
  anchorOver,
  at,
  type Book,
  book,
  cells,
  range,
  relationships,
  rels1,
  save,
  sheet1,
  sheet2,
  worksheet,
} from "../testing/books.ts";
import { markerXml } from "../visuals/anchors.ts";
import { applyStructuralOps } from "./index.ts";

const sheetId = "S";
/**
 * Indexes count from zero, so `op("remove-rows", 2)` removes row 3.
 */
const op = (
  kind: "insert-rows" | "remove-rows" | "insert-cols" | "remove-cols",
  index: number,
  count = 1,
) => ({ sheetId, kind, index, count });
/**
 * `before` is counted in the rows as they stand before the move. With `move(0, 1, 3)` row 1 goes
 * in front of the old row 4, and so lands on row 3 while rows 2 and 3 each go up by one.
 */
const move = (index: number, count: number, before: number): StructuralOp => ({
  sheetId,
  kind: "move-rows",
  index,
  count,
  before,
});
const merge = (ref: string, kind: "merge-cells" | "unmerge-cells" = "merge-cells") => ({
  sheetId,
  kind,
  range: range(ref),
});
/**
 * The count is written from the entries, so a case also checks that the list is counted again.
 * Removing rows 3 to 5 takes `A3:B4` away, shrinks `C2:D4` to `C2:D2`, and drops `F2:F3` because a
 * single cell would be left.
 */
const merges = (...refs: string[]) =>
  `<mergeCells count="${refs.length}">${refs.map(ref => `<mergeCell ref="${ref}"/>`).join("")}</mergeCells>`;
/**
 * The ids must come out in rising order. With `move(1, 2, 7)` the break at 2 goes to 6 and the one
 * at 5 goes to 3, so the expected list is 3, 6.
 */
const breaks = (...ids: number[]) =>
  `<rowBreaks count="${ids.length}" manualBreakCount="${ids.length}">${ids.map(id => `<brk id="${id}" man="1"/>`).join("")}</rowBreaks>`;
const scale = (ref: string, bound: string) =>
  `<conditionalFormatting sqref="${ref}"><cfRule><colorScale><cfvo type="num" val="5"/><cfvo type="formula" val="${bound}"/></colorScale></cfRule></conditionalFormatting>`;
/**
 * The formula is written for the first cell of the list. When row 2 of `A2:E9` goes, the old row 3
 * takes its place, so `$E2<5` must still read row 2 and not turn into a lost reference.
 */
const rule = (ref: string, formula: string) =>
  `<conditionalFormatting sqref="${ref}"><cfRule><formula>${escapeXmlText(formula)}</formula></cfRule></conditionalFormatting>`;
/**
 * Extension rules keep their cells in an element instead of an attribute. When column A goes from
 * `A1:A3 D1:D3`, the old D1 becomes the first cell as C1; there the formula had read `D1=$F1`,
 * which is now `C1=$E1`.
 */
const extensionRule = (ref: string, formula: string) =>
  `<extLst><ext><x14:conditionalFormatting><x14:cfRule><xm:f>${formula}</xm:f></x14:cfRule><xm:sqref>${ref}</xm:sqref></x14:conditionalFormatting></ext></extLst>`;
/**
 * The style resolver adds 10 to the style it is given, which shows the base each column had: style
 * 1 becomes 11, and columns without a style become 10.
 */
const apply = (sheet: string, op: StructuralOp) =>
  applyStructuralOps(worksheet(sheet), [op], "S", base => base + 10);
const follower = '<f t="shared" si="0"/>';
const shared = (ref: string, formula: string) => `<f t="shared" ref="${ref}" si="0">${formula}</f>`;
/**
 * A running balance in which each cell reads the one above it. A row inserted inside it gives the
 * followers different distances to what they read, so each formula has to be written out: B3 moves
 * to B4 but still reads B2. A row inserted above everything keeps the distances, and the formula
 * stays shared.
 */
const balance = cells({ B2: shared("B2:B4", "B1+A2"), B3: follower, B4: follower });
const sparkline = (f: string, cell: string) =>
  `<extLst><ext><x14:sparklineGroups><x14:sparklineGroup><x14:colorSeries/><x14:sparklines><x14:sparkline><xm:f>${f}</xm:f><xm:sqref>${cell}</xm:sqref></x14:sparkline></x14:sparklines></x14:sparklineGroup></x14:sparklineGroups></ext></extLst>`;

// Each case gives a name, an operation, and the sheet before and after. Rows that join the list
// above show the finest distinction: after an insert at row 4, `SUM(A2:A3)` below the list and the
// rule's range both stretch to row 4, while the `COUNTIF` inside the list and the merged area keep
// their size. At the edge of the sheet, `A2:A1048576` starts one row lower but cannot grow, and
// `B1048576` is pushed off and dropped.
test.each<[string, StructuralOp, string, string]>([
  [
    "cells and formulas",
    op("insert-rows", 1, 9),
    cells({ A1: "=A2", A2: 2 }),
    cells({ A1: "=A11", A11: 2 }),
  ],
  [
    "rows that join the list above them, which merged cells do not take in",
    { ...op("insert-rows", 3), kind: "insert-rows", joins: "above" },
    cells({ A2: 1, A3: 2, B3: "=COUNTIF(A$2:A3,A3)", A4: "=SUM(A2:A3)" }) +
      merges("C2:C3") +
      rule("A2:B3", "SUM($A$2:$A$3)=3"),
    cells({ A2: 1, A3: 2, B3: "=COUNTIF(A$2:A3,A3)", A5: "=SUM(A2:A4)" }) +
      merges("C2:C3") +
      rule("A2:B4", "SUM($A$2:$A$4)=3"),
  ],
  [
    "removed columns",
    op("remove-cols", 1),
    cells({ A1: "=AA1", B1: 1, AA1: 2 }),
    cells({ A1: "=Z1", Z1: 2 }),
  ],
  [
    "moved rows",
    move(0, 1, 3),
    `<dimension ref="A1:A2"/>${cells({ A1: 1, A2: "=A1" })}`,
    `<dimension ref="A1:A3"/>${cells({ A1: "=A3", A3: 1 })}`,
  ],
  [
    "rows without numbers",
    op("insert-rows", 1),
    "<sheetData><row><c/></row><row><c/></row></sheetData>",
    cells({ A1: "", A3: "" }),
  ],
  [
    "a shared formula that is bent",
    op("insert-rows", 2),
    balance,
    cells({ B2: "=B1+A2", B4: "=B2+A4", B5: "=B4+A5" }),
  ],
  [
    "a shared formula that loses its first cell",
    op("remove-rows", 0),
    cells({ B1: shared("B1:B2", "A1"), B2: follower }),
    cells({ B1: "=A1" }),
  ],
  [
    "a shared formula that moves whole",
    op("insert-rows", 0),
    balance,
    cells({ B3: shared("B3:B5", "B2+A3"), B4: follower, B5: follower }),
  ],
  [
    "merges that shrink and go",
    op("remove-rows", 2, 3),
    merges("A3:B4", "C2:D4", "F2:F3"),
    merges("C2:D2"),
  ],
  [
    "a list that is left empty",
    op("remove-rows", 0),
    '<hyperlinks><hyperlink ref="A1"/></hyperlinks>',
    "",
  ],
  [
    "rules down to the last row",
    op("insert-rows", 0),
    '<conditionalFormatting sqref="A2:A1048576 B1048576"><cfRule><formula>A2&gt;1</formula></cfRule></conditionalFormatting>',
    '<conditionalFormatting sqref="A3:A1048576"><cfRule><formula>A3&gt;1</formula></cfRule></conditionalFormatting>',
  ],
  [
    "a rule whose first row goes",
    op("remove-rows", 1),
    rule("A2:E9", "$E2<5"),
    rule("A2:E8", "$E2<5"),
  ],
  [
    "a rule that compares neighbours",
    op("remove-rows", 1),
    rule("A2:A9", "A2<>A1"),
    rule("A2:A8", "A2<>A1"),
  ],
  [
    "a rule below a new first row",
    op("insert-rows", 1),
    rule("A2:A9", "A2<>A1"),
    rule("A3:A10", "A3<>A2"),
  ],
  [
    "a rule whose first row moves",
    move(1, 1, 4),
    rule("A2:A9", "A2<$B$2"),
    rule("A2:A9", "A2<$B$4"),
  ],
  [
    "a rule that goes with the cells it reads",
    op("remove-rows", 1),
    rule("A2:B2", "$A2>$C$2") + rule("A5", "A5>1"),
    rule("A4", "A4>1"),
  ],
  [
    "a rule of an extension that loses its first range",
    op("remove-cols", 0),
    extensionRule("A1:A3 D1:D3", "A1=$F1"),
    extensionRule("C1:C3", "C1=$E1"),
  ],
  ["a filter with its cells", op("remove-rows", 0, 3), '<autoFilter ref="A1:C3"/>', ""],
  [
    "widths up to the last column",
    op("insert-cols", 0),
    '<cols><col min="2" max="16384" width="5"/></cols><sheetData/>',
    '<cols><col min="3" max="16384" width="5"/></cols><sheetData/>',
  ],
  [
    "the columns of a filter",
    op("insert-cols", 2),
    '<autoFilter ref="B1:C9"><filterColumn colId="1"/></autoFilter>',
    '<autoFilter ref="B1:D9"><filterColumn colId="2"/></autoFilter>',
  ],
  ["a sparkline", op("insert-rows", 0), sparkline("S!A1:C1", "D1"), sparkline("S!A2:C2", "D2")],
  ["a sparkline with its row", op("remove-rows", 0), sparkline("S!A1:C1", "D1"), ""],
  [
    "a merge on a protected sheet",
    merge("A1:B1"),
    "<sheetProtection/><pageMargins/>",
    `<sheetProtection/>${merges("A1:B1")}<pageMargins/>`,
  ],
  ["a merge over another", merge("A1:B2"), merges("B2:C2", "D1:D2"), merges("D1:D2", "A1:B2")],
  ["the last merge undone", merge("A1:B1", "unmerge-cells"), merges("A1:B1"), ""],
  [
    "heights",
    { sheetId, kind: "set-row-size", start: 0, end: 1, size: 12.346 },
    '<sheetData><row r="2" ht="9"/></sheetData>',
    '<sheetData><row r="1" ht="12.35" customHeight="1"/><row r="2" ht="12.35" customHeight="1"/></sheetData>',
  ],
  [
    "showing makes no rows",
    { sheetId, kind: "set-rows-hidden", start: 0, end: 1, hidden: false },
    '<sheetData><row r="2" hidden="1"/></sheetData>',
    '<sheetData><row r="2"/></sheetData>',
  ],
  [
    "column formats",
    { sheetId, kind: "set-col-style", start: 1, end: 99_999, style: {} },
    '<cols><col min="1" max="2" width="5" style="1"/></cols><sheetData/>',
    '<cols><col min="1" max="1" width="5" style="1"/><col min="2" max="2" width="5" style="11"/><col min="3" max="16384" style="10" width="9.140625"/></cols><sheetData/>',
  ],
  [
    "widths that are reset",
    { sheetId, kind: "set-col-size", start: 0, end: 1, size: null },
    '<sheetFormatPr defaultColWidth="12"/><cols><col min="1" max="1" width="5"/><col min="2" max="2" width="5" style="1"/></cols><sheetData/>',
    '<sheetFormatPr defaultColWidth="12"/><cols><col min="2" max="2" style="1" width="12"/></cols><sheetData/>',
  ],
  ["page breaks", op("remove-rows", 4, 2), breaks(2, 5, 9), breaks(2, 7)],
  ["page breaks that change places", move(1, 2, 7), breaks(2, 5), breaks(3, 6)],
  [
    "the bounds of a colour scale",
    op("insert-rows", 0),
    scale("B1", "$A$1*2"),
    scale("B2", "$A$2*2"),
  ],
  [
    "an outline",
    { sheetId, kind: "set-cols-outline", start: 0, end: 0, level: 2 },
    "",
    '<sheetFormatPr defaultRowHeight="15" outlineLevelCol="2"/><cols><col min="1" max="1" outlineLevel="2" width="9.140625"/></cols><sheetData/>',
  ],
])("%s", (_, op, before, after) => expect(apply(before, op)).toBe(worksheet(after)));

// These cases must throw rather than lose or tear something: a value in the last column, XFD, has
// nowhere to go, an array formula would lose the cell that holds it or be split by a move, and
// moving rows 2 and 3 would cut the merged area `A3:A4` in two.
test.each<[StructuralOp, string, string]>([
  [op("insert-cols", 0), cells({ XFD1: 1 }), "off the edge of the sheet"],
  [
    op("remove-rows", 0),
    cells({ A1: '<f t="array" ref="A1:A2">1</f>' }),
    "would remove a shared formula anchor",
  ],
  [move(1, 2, 6), merges("A3:A4"), "A range partially overlaps the moved rows"],
  [
    move(0, 1, 3),
    cells({ A1: '<f t="array" ref="A1:A2">1</f>' }),
    "A shared formula anchor overlaps the moved rows",
  ],
])("refusal %#", (op, sheet, message) => expect(() => apply(sheet, op)).toThrow(message));

const anchor = (ref: string) =>
  `<twoCellAnchor>${markerXml("", "from", anchorOver(ref))}${markerXml("", "to", anchorOver(ref))}</twoCellAnchor>`;
/**
 * The table's filter ends at row 4 because row 5 holds the totals. The chart writes the sheet's
 * name in lower case, so it also checks that names are matched whatever their case.
 */
const parts: Book = {
  [rels1]: relationships(
    ["table", "../tables/t.xml"],
    ["drawing", "../drawings/d.xml"],
    ["pivotTable", "../pivotTables/p.xml"],
  ),
  "xl/tables/t.xml":
    '<table name="T" ref="B2:C5" totalsRowCount="1"><autoFilter ref="B2:C4"/></table>',
  "xl/drawings/d.xml": `<wsDr>${anchor("A3:B4")}${anchor("A1:B9")}</wsDr>`,
  "xl/charts/chart1.xml": "<c:chartSpace><c:f>s!$B$3:$B$9</c:f></c:chartSpace>",
  "xl/pivotTables/p.xml": '<pivotTableDefinition><location ref="H8:I9"/></pivotTableDefinition>',
  "xl/pivotCache/pivotCacheDefinition1.xml":
    '<pivotCacheDefinition><worksheetSource ref="B2:C5" sheet="S"/></pivotCacheDefinition>',
};
/**
 * The ids follow the order of the relationships above: `rId1` is the table and `rId2` the drawing.
 * The shared formula on the other sheet mixes a reference to `S` with one to its own cells, and
 * just the first may move.
 */
const whole = book(
  {
    S: '<drawing r:id="rId2"/><tableParts><tablePart r:id="rId1"/></tableParts>',
    Other: cells({ A1: shared("A1:A2", "SUM(S!A2:A3)+A9"), A2: follower }),
  },
  parts,
  '<definedNames><definedName name="N">S!$A$9</definedName></definedNames>',
);

test("all that names the cells of a sheet follows them", async () => {
  // Notes are first saved into the book, so that the removal below meets comment and drawing parts
  // as a save writes them. Each note's text is its old address, which still tells the notes apart
  // once they have moved.
  const noted = await save(whole, {
    noteStates: [
      { sheetId, notes: ["A3", "A9"].map(ref => ({ ...at(ref), author: "", text: ref })) },
    ],
  });
  // Row 3 goes. On the other sheet `S!A2:A3` shrinks to `S!A2:A2`, while the follower's `S!A3:A4`
  // becomes `S!A3:A3`; these no longer share a pattern, so both are written out. The note at A3
  // disappears and the one at A9 moves to A8, which the drawing stores as row 7, counted from
  // zero. The sheet itself has no cells to shift and must come back unchanged.
  expect(await save(noted, { structuralOps: [op("remove-rows", 2)] })).toMatchObject({
    [sheet2]: worksheet(cells({ A1: "=SUM(S!A2:A2)+A9", A2: "=SUM(S!A3:A3)+A10" })),
    "xl/workbook.xml": expect.stringContaining("S!$A$8"),
    "xl/tables/t.xml":
      '<table name="T" ref="B2:C4" totalsRowCount="1"><autoFilter ref="B2:C3"/></table>',
    "xl/drawings/d.xml": `<wsDr>${anchor("A3:B3")}${anchor("A1:B8")}</wsDr>`,
    "xl/charts/chart1.xml": expect.stringContaining("s!$B$3:$B$8"),
    "xl/pivotTables/p.xml": expect.stringContaining('ref="H7:I8"'),
    "xl/pivotCache/pivotCacheDefinition1.xml": expect.stringContaining('ref="B2:C4"'),
    "xl/comments1.xml": expect.stringMatching(/<commentList><comment ref="A8"[^/]*A9/),
    "xl/drawings/vmlDrawing1.vml": expect.stringMatching(
      /^(?!.*Row>2<).*>1,15,7,2,4,15,11,2<.*Row>7</,
    ),
    [sheet1]: noted[sheet1],
  });
});

// Two rows inserted at index 4 land between the last data row and the totals. The filter's own
// `B2:C4` ends above them and would not grow by a plain shift, yet it has to reach row 6, just
// above the totals in row 7.
test.each<[StructuralOp, string, string]>([
  [op("insert-rows", 4, 2), "B2:C7", "B2:C6"],
  [op("insert-rows", 5), "B2:C5", "B2:C4"],
  [op("remove-rows", 3), "B2:C4", "B2:C3"],
])("a table's filter reaches down to the totals, case %#", async (op, ref, filter) => {
  const { "xl/tables/t.xml": table } = await save(whole, { structuralOps: [op] });
  expect(table).toBe(
    `<table name="T" ref="${ref}" totalsRowCount="1"><autoFilter ref="${filter}"/></table>`,
  );
});

test("print areas and repeated rows lose what is deleted, and stop nothing", async () => {
  const names = (...stored: [string, string][]) =>
    `<definedNames>${stored.map(([name, cells]) => `<definedName name="_xlnm.${name}" localSheetId="0">${cells}</definedName>`).join("")}</definedNames>`;
  // The sheet's name holds a comma and a blank, so an area list cannot simply be split at its
  // commas. Removing rows 1 and 2 takes one area from the first two names, and takes the third
  // name away whole.
  const source = book(
    { "A, B": "" },
    {},
    names(
      ["Print_Area", "'A, B'!$A$1:$C$2,'A, B'!$A$5:$C$9"],
      ["Print_Titles", "'A, B'!$A:$B,'A, B'!$1:$2"],
      ["_FilterDatabase", "'A, B'!$A$1:$C$2"],
    ),
  );
  const ops = { structuralOps: [{ ...op("remove-rows", 0, 2), sheetId: "A, B" }] };
  expect((await save(source, ops))["xl/workbook.xml"]).toContain(
    names(["Print_Area", "'A, B'!$A$3:$C$7"], ["Print_Titles", "'A, B'!$A:$B"]),
  );
});

// The table covers `B2:C5`, so index 1 is its header, 2 and 3 are its data rows and 4 its totals.
// Inserting at column index 2 falls between B and C, and the merge `A1:B2` touches the header cell
// B2.
test.each<[StructuralOp, string]>([
  [op("remove-rows", 1), 'Deleting the header row of table "T"'],
  [op("remove-rows", 4), 'Deleting the totals row of table "T"'],
  [op("remove-rows", 2, 2), 'leave table "T" without data rows'],
  [move(1, 1, 4), 'Moving the header row of table "T"'],
  [op("remove-cols", 2), 'Deleting columns of table "T"'],
  [op("insert-cols", 2), 'Inserting columns inside table "T"'],
  [merge("A1:B2"), 'Merging cells over table "T"'],
])("a table keeps its shape, case %#", async (op, message) => {
  // The save as a whole must fail, so that no book comes back with a table that is out of step
  // with its cells.
  await expect(save(whole, { structuralOps: [op] })).rejects.toThrow(message);
});

/** A list box over some cells of "S", with its linked cell and its entries; on another sheet, a shape that shows that cell. */
function withControl(place: string, link: string, list: string, name = "S"): Book {
  // The same place is written twice, as markers in the worksheet and as a list of numbers in the
  // drawing, and both have to move together.
  const at = anchorOver(place);
  const box = [at.fromColumn, 0, at.fromRow, 0, at.toColumn, 0, at.toRow, 0];
  // The linked cell stands in three parts, with the sheet's name in the last. The bare `$A$2` on
  // the other sheet's shape is the same in every expected book, which checks that a reference
  // without a sheet name stays put there.
  return {
    [sheet1]: worksheet(
      `<legacyDrawing r:id="rId1"/><controls><control><controlPr><anchor>${markerXml("", "from", at)}${markerXml("", "to", at)}</anchor></controlPr></control></controls>`,
    ),
    [rels1]: relationships(["vmlDrawing", "../drawings/v.vml"], ["ctrlProp", "../ctrlProps/c.xml"]),
    "xl/drawings/v.vml": `<xml><v:shape id="a"><x:Anchor>${box}</x:Anchor><x:FmlaLink>${link}</x:FmlaLink></v:shape></xml>`,
    "xl/ctrlProps/c.xml": `<formControlPr fmlaLink="${link}" fmlaRange="${name}!${list}"/>`,
    "xl/drawings/other.xml": `<wsDr><sp textlink="${name}!${link}"/><sp textlink="$A$2"/></wsDr>`,
  };
}

// The box starts over `B5:C6`. Removing row 2 deletes the linked cell, which becomes `#REF!`,
// while the box goes up one row and the entries shrink to `D1:D2`. Moving that row instead puts it
// on row 6, so the link follows to `$A$6` and the entries keep their range. Renaming the sheet
// changes the name and no cell.
test.each<[WorkbookEdits, Book]>([
  [{ structuralOps: [op("insert-rows", 0)] }, withControl("B6:C7", "$A$3", "D2:D4")],
  [{ structuralOps: [op("insert-cols", 2)] }, withControl("B5:D6", "$A$2", "E1:E3")],
  [{ structuralOps: [op("remove-rows", 1)] }, withControl("B4:C5", "#REF!", "D1:D2")],
  [{ structuralOps: [move(1, 1, 6)] }, withControl("B4:C5", "$A$6", "D1:D3")],
  [
    { sheetOps: [{ kind: "rename-sheet", sheetId, newName: "New" }], sheetOrder: [sheetId] },
    withControl("B5:C6", "$A$2", "D1:D3", "New"),
  ],
])("controls and shapes keep their cells, case %#", async (edits, expected) => {
  const source = book({ S: "" }, withControl("B5:C6", "$A$2", "D1:D3"));
  // Just the parts that the helper builds are compared; the save may hold others.
  expect(await save(source, edits)).toMatchObject(expected);
});
