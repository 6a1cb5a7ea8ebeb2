/*
 * Runs whole saves on small workbooks and checks what becomes of their parts when sheets are
 * renamed, added, removed, hidden or copied. The operations address a sheet by its id, which for a
 * sheet of the source book is the name it has there, and sheetOrder lists the ids that remain
 * after the save. Some tests read the saved text, others the plan, to see which entries are
 * removed or touched. A table of cases covers the refusals.
 */
import { expect, test } from "vitest";
import type { SheetOp } from "../records/index.ts";
import {
  type Book,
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

const rename = (sheetId: string, newName: string): SheetOp => ({
  kind: "rename-sheet",
  sheetId,
  newName,
});
const add = (sheetId: string, name: string): SheetOp => ({ kind: "add-sheet", sheetId, name });
const remove = (sheetId: string): SheetOp => ({ kind: "remove-sheet", sheetId });
const hide = (sheetId: string): SheetOp => ({ kind: "set-sheet-hidden", sheetId, hidden: true });
const duplicate: SheetOp = {
  kind: "duplicate-sheet",
  sheetId: "new",
  name: "Copy",
  sourceSheetId: "S",
};
const names = (...xml: string[]) => `<definedNames>${xml.join("")}</definedNames>`;
/**
 * The index counts places in the workbook's sheet list, so a scoped name has to be renumbered when
 * a sheet before its own goes.
 */
const local = (index: number, name = "L") =>
  `<definedName name="${name}" localSheetId="${index}">1</definedName>`;
const cache = "xl/pivotCache/pivotCacheDefinition1.xml";
const sheet3 = "xl/worksheets/sheet3.xml";

// Renaming one after the other would turn S into T and then both into S, so this holds only if all
// names change in one pass. The formula S!A2-T!A2 must come out as T!A2-S!A2.
test("two sheets swap their names everywhere", async () => {
  const source = book(
    {
      S: `${cells({ A1: "=S!A2-T!A2" })}<hyperlinks><hyperlink ref="A1" location="T!A1"/></hyperlinks>`,
      T: "<extLst><xm:f>S!A1</xm:f></extLst>",
    },
    { "xl/charts/chart1.xml": "<c:f>S!A1</c:f>", [cache]: '<worksheetSource sheet="s"/>' },
    names('<definedName name="N">T!A1</definedName>'),
  );
  expect(
    await save(source, { sheetOps: [rename("S", "T"), rename("T", "S")], sheetOrder: ["S", "T"] }),
  ).toMatchObject({
    [sheet1]: expect.stringMatching(/T!A2-S!A2.*location="S!A1"/),
    [sheet2]: expect.stringContaining("<xm:f>T!A1"),
    "xl/charts/chart1.xml": "<c:f>T!A1</c:f>",
    [cache]: '<worksheetSource sheet="T"/>',
    "xl/workbook.xml": expect.stringMatching(/name="T" sheetId="1".*name="S" sheetId="2".*>S!A1</),
  });
});

test("a new sheet takes the name of a renamed one, and each keeps its edits and its references", async () => {
  const saved = await save(book({ S: cells({ A1: "=S!C1" }) }), {
    sheetOps: [
      rename("S", "Data"),
      add("new", "Draft"),
      rename("new", "S"),
      add("gone", "X"),
      remove("gone"),
    ],
    sheetOrder: ["new", "S"],
    edits: [
      write("B1", null, { formula: "=S!A1" }),
      write("A1", 2, { sheetId: "new" }),
      write("A1", 3, { sheetId: "gone" }),
    ],
    pageSetupStates: [{ sheetId: "S", printArea: "A1:B2" }],
  });
  // The stored formula follows the old sheet to Data, while the one written in this save keeps its
  // S, since it means the new sheet.
  expect(saved[sheet1]).toContain(cells({ A1: "=Data!C1", B1: "=S!A1" }));
  expect(saved[sheet2]).toContain(cells({ A1: 2 }));
  // A sheet added and removed in one save gets no part, and the write to it is dropped without an
  // error.
  expect(saved[sheet3]).toBeUndefined();
  // The old sheet moves from place 0 to place 1, so the active tab and the print area's
  // localSheetId both become 1.
  expect(saved["xl/workbook.xml"]).toMatch(
    /activeTab="1".*<sheet name="S" sheetId="2" r:id="rId2"\/><sheet name="Data".*localSheetId="1">'Data'!\$A\$1:\$B\$2/,
  );
});

test("a removed sheet takes along its names and the parts that only it uses", async () => {
  const source = book(
    { S: "", T: "" },
    {
      [rels1]: relationships(["drawing", "../drawings/a.xml"]),
      "xl/worksheets/_rels/sheet2.xml.rels": relationships(["image", "/xl/media/both.png"]),
      "xl/drawings/a.xml": "",
      "xl/drawings/_rels/a.xml.rels": relationships(
        ["image", "../media/both.png"],
        ["chart", "../charts/own.xml"],
      ),
      "xl/charts/own.xml": "<c:f>S!A1</c:f>",
      "xl/media/both.png": "",
    },
    names(local(0), local(1, "Kept")),
  );
  const plan = await planOf(source, { sheetOps: [remove("S")], sheetOrder: ["T"] });
  // The image is not in this list because the second sheet also uses it. The chart's own formula
  // S!A1 does not block the deletion, as the chart leaves too.
  expect(plan.removedEntries).toEqual([
    "xl/charts/own.xml",
    "xl/drawings/_rels/a.xml.rels",
    "xl/drawings/a.xml",
    rels1,
    sheet1,
  ]);
  // "Kept" belonged to place 1, which becomes place 0; the name scoped to the removed sheet is
  // gone.
  expect(plan.replaced.get("xl/workbook.xml")).toContain(names(local(0, "Kept")));
  expect([...plan.replaced.values()].join()).not.toContain("sheet1.xml");
});

test("a copy keeps its links, and is neither selected nor tied to a printer", async () => {
  const source = book(
    {
      S: '<sheetViews><sheetView tabSelected="1"/></sheetViews><sheetData/><pageSetup r:id="rId2"/>',
    },
    { [rels1]: relationships(["hyperlink", "https://a.example"], ["printerSettings", "p.bin"]) },
  );
  const saved = await save(source, { sheetOps: [duplicate], sheetOrder: ["S", "new"] });
  // The printer relationship is not copied, so the r:id that pointed to it has to go from
  // pageSetup as well.
  expect(saved[sheet2]).toContain("<sheetView/></sheetViews><sheetData/><pageSetup/>");
  expect(saved["xl/worksheets/_rels/sheet2.xml.rels"]).toBe(
    relationships(["hyperlink", "https://a.example"]),
  );
});

test.each<[string, Parameters<typeof save>[1]]>([
  ["deleted", { structuralOps: [{ sheetId: "T", kind: "remove-rows", index: 0, count: 1 }] }],
  ["overwritten", { edits: [write("A1", 5, { sheetId: "T" })] }],
  ["removed with its sheet", { sheetOps: [remove("T")], sheetOrder: ["S"] }],
])("a formula that is %s does not hold up the deletion of its cells", async (_, edits) => {
  const source = book({ S: cells({ A1: 1, A2: 2 }), T: cells({ A1: "=S!A1", A2: "=S!A2" }) });
  const deletion = { sheetId: "S", kind: "remove-rows", index: 0, count: 1 } as const;
  // Alone, the deletion is refused because T!A1 would lose its cell, which shows that the extra
  // edit is what lets the next save through.
  await expect(save(source, { structuralOps: [deletion] })).rejects.toThrow("deleted range");
  const structuralOps = [deletion, ...(edits.structuralOps ?? [])];
  const saved = await save(source, { ...edits, structuralOps });
  // Deleting the first row of S turns S!A2 into S!A1, the one formula left in the first two cases.
  // In the third, T has no part any more, so the optional chain gives undefined.
  expect(saved[sheet2]?.match(/<f>.*?<\/f>/g)).toEqual(
    edits.sheetOps ? undefined : ["<f>S!A1</f>"],
  );
});

test("the active sheet that is hidden is no longer active or selected", async () => {
  const source = book({
    S: '<sheetViews><sheetView tabSelected="1"/></sheetViews><sheetData/>',
    T: "",
  });
  const saved = await save(source, { sheetOps: [hide("S")], sheetOrder: ["S", "T"] });
  // The sheet at place 0 is now hidden, so the active tab moves to the first visible one, at place
  // 1.
  expect(saved["xl/workbook.xml"]).toMatch(/activeTab="1".*<sheet state="hidden" name="S"/);
  expect(saved[sheet1]).toContain("<sheetView/>");
});

const two = (second = "", parts: Book = {}, after = "") => book({ S: "", T: second }, parts, after);
const withTable = {
  [rels1]: relationships(["table", "../tables/t.xml"]),
  "xl/tables/t.xml": '<table displayName="Sales"/>',
};

// Each row holds the book, the operations, the sheet order and a piece of the expected message.
// The new name "t" clashes with T because names are compared without case.
test.each<[Book, SheetOp[], string[], string]>([
  [two(), [rename("S", "t")], ["S", "T"], "Two sheets would end up with the same name — aborted."],
  [two(), [rename("S", "a:b")], ["S", "T"], "contains a forbidden character"],
  [
    two(),
    [rename("S", "U"), remove("S")],
    ["T"],
    'Sheet "S" cannot be renamed and removed in one save.',
  ],
  [two(), [hide("S"), hide("T")], ["S", "T"], "A workbook needs at least one visible sheet."],
  [two(), [hide("S")], ["S", "S"], "The sheet order does not match the final sheet set."],
  [two(), [hide("U")], ["S", "T"], "Unknown worksheet U."],
  [
    two(cells({ A1: "=S!A1" })),
    [remove("S")],
    ["T"],
    `Another sheet's formulas reference "S" — deleting it is not allowed.`,
  ],
  [
    two("", { "xl/charts/c.xml": "<c:f>S!A1</c:f>" }),
    [remove("S")],
    ["T"],
    "A chart reads its data from",
  ],
  [
    two("", {}, names('<definedName name="N">S!A1</definedName>')),
    [remove("S")],
    ["T"],
    "A workbook defined name references",
  ],
  [
    two("", { [cache]: '<worksheetSource sheet="s"/>' }),
    [remove("S")],
    ["T"],
    "A pivot table reads its source data from",
  ],
  [
    two(cells({ A1: "=SALES[x]" }), withTable),
    [remove("S")],
    ["T"],
    `Another sheet's formulas use table "Sales" on "S"`,
  ],
  [
    two("", { [rels1]: relationships(["pivotTable", "p.xml"]) }),
    [remove("S")],
    ["T"],
    'Sheet "S" carries a pivot table',
  ],
  [
    two("", withTable),
    [duplicate],
    ["S", "T", "new"],
    "carries charts, images, tables, or comments",
  ],
  [two("", {}, names(local(0))), [duplicate], ["S", "T", "new"], "has sheet-scoped defined names"],
])("refusal %#", async (source, sheetOps, sheetOrder, message) => {
  await expect(save(source, { sheetOps, sheetOrder })).rejects.toThrow(message);
});

test("a part too large to load is searched for a name as it is stored", async () => {
  // In the stored formula the ampersand is an XML entity and the apostrophe is doubled, so a
  // search for the plain name would find nothing in the large sheet.
  const name = "R&D's";
  const source = book({ [name]: "", Large: cells({ A1: "='R&amp;D''s'!A1" }), Free: "" });
  const sheetOrder = [name, "Large", "Free"];
  await expect(
    save(source, { sheetOps: [rename(name, "X")], sheetOrder }, [sheet2]),
  ).rejects.toThrow("renaming this sheet cannot be saved");
  await expect(
    save(source, { structuralOps: [{ sheetId: name, kind: "insert-rows", index: 0, count: 1 }] }, [
      sheet2,
    ]),
  ).rejects.toThrow("this structural change cannot be saved");
  // "Free" does not occur in the large part, so its rename goes through and touches the workbook
  // part alone.
  expect(
    (await planOf(source, { sheetOps: [rename("Free", "X")], sheetOrder }, [sheet2]))
      .touchedEntries,
  ).toEqual(["xl/workbook.xml"]);
});
