/*
 * Checks whole saves from the outside: which parts of a package are added, removed or rewritten,
 * what exact XML comes out, and which requests are refused. Small books are built in memory, then
 * either planned, to see the touched entries, or saved, to see the resulting parts.
 */
import { expect, test } from "vitest";
import { namespaces } from "../package/namespaces.ts";
import type { PivotAddition, TableAddition, WorkbookEdits } from "../records/index.ts";
import {
  anchorOver,
  book,
  cells,
  planOf,
  relationships,
  rels1,
  save,
  sheet1,
  sheet2,
  write,
} from "../testing/books.ts";

test("a save touches only what it must, drops the order of computing and asks for a new one", async () => {
  const source = book(
    { S: "", T: cells({ A1: "=1" }) },
    {
      "xl/_rels/workbook.xml.rels": relationships(
        ["worksheet", `/${sheet1}`],
        ["worksheet", `/${sheet2}`],
        ["calcChain", "/xl/calcChain.xml"],
      ),
      "xl/calcChain.xml": "",
    },
    "<externalReferences/><extLst/>",
  );
  // T gets only a formula result. That alone does not rewrite a sheet, so sheet2 is missing from
  // the touched entries below.
  const plan = await planOf(
    source,
    {
      edits: [write("A1", 1, { style: { bold: true } })],
      formulaValues: [{ sheetId: "T", row: 0, column: 0, value: 1 }],
    },
    [sheet2],
  );
  expect(plan).toMatchObject({
    addedEntries: ["xl/styles.xml"],
    removedEntries: ["xl/calcChain.xml"],
    touchedEntries: [
      "[Content_Types].xml",
      "xl/_rels/workbook.xml.rels",
      "xl/styles.xml",
      "xl/workbook.xml",
      sheet1,
    ],
  });
  // The relationship must go together with the part, or it would point at nothing.
  expect(plan.replaced.get("xl/_rels/workbook.xml.rels")).not.toContain("calcChain");
  // The schema fixes the order of the workbook's children, so calcPr has to land between these
  // two.
  expect(plan.replaced.get("xl/workbook.xml")).toContain(
    '<externalReferences/><calcPr fullCalcOnLoad="1"/><extLst/>',
  );
  // Even an empty save touches the workbook, because the request for recalculation is part of
  // every save.
  expect((await planOf(source, {})).touchedEntries).toEqual(["xl/workbook.xml"]);
});

test("a part whose elements carry a prefix loses it when it is edited, and only then", async () => {
  const prefixed = `<x:worksheet xmlns:x="${namespaces.main}"><x:sheetData/></x:worksheet>`;
  const source = book({ S: "", T: "" }, { [sheet1]: prefixed, [sheet2]: prefixed });
  const saved = await save(source, {
    edits: [write("A1", 1)],
    structuralOps: [{ sheetId: "S", kind: "insert-rows", index: 0, count: 1 }],
  });
  // The row is inserted first and the value written afterwards, so it stands in A1 and not in A2.
  expect(saved[sheet1]).toBe(
    `<worksheet xmlns="${namespaces.main}" xmlns:x="${namespaces.main}"><dimension ref="A1"/>${cells({ A1: 1 })}</worksheet>`,
  );
  expect(saved[sheet2]).toBe(prefixed);
});

test("parts are found however their names are capitalised", async () => {
  const { [sheet1]: xml = "", ...others } = book(
    { S: '<drawing r:id="rId1"/>' },
    { [rels1]: relationships(["drawing", "../drawings/D.xml"]), "xl/drawings/d.xml": "<wsDr/>" },
  );
  // The sheet is stored under a capitalised name, and the relationship names D.xml where the
  // package has d.xml.
  const renamed = "xl/worksheets/Sheet1.xml";
  const plan = await planOf(
    { ...others, [renamed]: xml },
    {
      structuralOps: [{ sheetId: "S", kind: "insert-rows", index: 0, count: 1 }],
      hyperlinkEdits: [{ sheetId: "S", row: 0, column: 0, target: "https://a.example/" }],
    },
  );
  expect(plan.touchedEntries).toEqual(["xl/workbook.xml", renamed, rels1]);
  // The new hyperlink needs a relationship of its own and must leave the drawing's rId1 alone.
  expect(plan.replaced.get(renamed)).toContain('<drawing r:id="rId1"/>');
});

test("what is added to a strict workbook is strict", async () => {
  // Going through JSON swaps the namespace in all parts at once.
  const strict = JSON.stringify(book({ S: "" })).replaceAll(
    namespaces.main,
    "http://purl.oclc.org/ooxml/spreadsheetml/main",
  );
  const { added } = await planOf(JSON.parse(strict), {
    visualAdditions: [{ sheetId: "S", anchor: anchorOver("A1"), shape: { shapeType: "rect" } }],
  });
  // The package relationships namespace is the same in strict files, so it is the one match
  // allowed.
  expect([...added.values()].join().match(/schemas\.openxmlformats\.org[^"]*/g)).toEqual([
    "schemas.openxmlformats.org/package/2006/relationships",
  ]);
});

const insertion = {
  structuralOps: [{ sheetId: "S", kind: "insert-rows", index: 0, count: 1 }],
} satisfies WorkbookEdits;
/**
 * The insertion is on S, the source, so this pivot is refused for its source sheet and not for its
 * own.
 */
const pivotAdditions = [{ sheetId: "T", sourceSheetId: "S" } as PivotAddition];

// The first four cases are refused by the combination check alone; the others fail when a step
// meets the book below, whose T has no sheetData.
test.each<[WorkbookEdits, string]>([
  [
    { pivotAdditions, sheetOps: [{ kind: "reorder-sheets" }] },
    "together with sheet management changes",
  ],
  [{ pivotAdditions, ...insertion }, "row/column changes on its sheets"],
  [{ tableAdditions: [{ sheetId: "S" } as TableAddition], ...insertion }, "save the table first"],
  [{ definedNamesState: { names: [], preserveNames: [] }, ...insertion }, "save one of them first"],
  [{ edits: [write("A1", 1, { sheetId: "X" })] }, "Unknown worksheet X."],
  [{ edits: [write("A1", 1, { sheetId: "T" })] }, "Worksheet has no sheetData element."],
  [
    { chartEdits: [{ chartPath: "xl/charts/a.xml", title: "" }] },
    "Workbook is missing xl/charts/a.xml.",
  ],
  [{ themeState: {} }, "The workbook has no theme part"],
])("refusal %#", async (edits, message) => {
  await expect(save(book({ S: "", T: "" }, { [sheet2]: "<worksheet/>" }), edits)).rejects.toThrow(
    message,
  );
});
