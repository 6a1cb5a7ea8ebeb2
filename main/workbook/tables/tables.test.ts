/*
 * Saves a small workbook of two sheets through the whole edit path and compares the resulting
 * parts as text. A valid default table is varied per case, and the outcome of one save serves as
 * the source of the next where a table must exist before its headers are typed over.
 */
import { expect, test } from "vitest";
import type { TableAddition } from "../records/index.ts";
import { book, cells, range, save, sheet1, sheet2, write } from "../testing/books.ts";

const table = (more: Partial<TableAddition> = {}) => ({
  sheetId: "S",
  area: range("A1:C3"),
  name: "Sales",
  columnNames: ["Name", "Q1", "Q\n2"],
  bandedRows: true,
  ...more,
});
/**
 * The filter and the merged cells lie clear of A1:C3, so the default table fits. The formula on T
 * names the table in two ways, beside another table and a text that must both stay as they are.
 */
const source = book(
  {
    S: '<autoFilter ref="H1:H9"/><mergeCells><mergeCell ref="L1:L2"/></mergeCells>',
    T: cells({ A1: '=SUM(sales[Q1],Sales[[#All],[Name]],Other[Q1])&"Sales[Q1]"' }),
  },
  {},
  '<definedNames><definedName name="Total">1</definedName></definedNames>',
);
/**
 * Reads column names only for ids of one digit, and gives null when there are none.
 */
const columnsOf = (xml = "") => xml.match(/(?<=<tableColumn id="\d" name=")[^"]+/g);

test("tables get ids, parts and their place in the sheet", async () => {
  const saved = await save(source, {
    tableAdditions: [table(), table({ name: "Costs", area: range("A5:C6") })],
  });
  expect(saved[sheet1]).toContain(
    '</mergeCells><tableParts count="2"><tablePart r:id="rId1"/><tablePart r:id="rId2"/></tableParts>',
  );
  expect(saved["xl/tables/table2.xml"]).toContain(
    'id="2" name="Costs" displayName="Costs" ref="A5:C6"',
  );
  expect(columnsOf(saved["xl/tables/table1.xml"])).toEqual(["Name", "Q1", "Q_x000a_2"]);
});

// Cases that change only the name keep the area of the first table, so they also show that the
// name is checked before the area.
test.each<[Partial<TableAddition>, string]>([
  [{ area: range("A5:C5") }, "needs a header row plus at least one data row"],
  [{ area: range("A5:B6") }, "spans 2 columns but has 3 column names"],
  [{ columnNames: ["Name", "name ", "x"] }, 'has duplicate column name "name "'],
  [{ name: "SALES" }, "is already taken"],
  [{ name: "TOTAL" }, "collides with a defined name"],
  [{ name: "Q1" }, "is not valid"],
  [{ area: range("C3:E4") }, "overlaps an existing table (A1:C3)"],
  [{ area: range("F1:H2") }, "overlaps the sheet auto-filter (H1:H9)"],
  [{ area: range("J1:L2") }, "overlaps merged cells (L1:L2)"],
])("a second table is refused: %j", async (more, message) => {
  await expect(
    save(source, { tableAdditions: [table(), table({ name: "Second", ...more })] }),
  ).rejects.toThrow(message);
});

test("typing over headers renames the columns, in formulas too, and keeps them filled and distinct", async () => {
  // "no. #" equals "No. #" but for case and so gets a 2 appended. The emptied third header falls
  // back to its position, Column3.
  const saved = await save(await save(source, { tableAdditions: [table()] }), {
    edits: [write("A1", "No. #"), write("B1", "no. #"), write("C1", null)],
  });
  expect(columnsOf(saved["xl/tables/table1.xml"])).toEqual(["No. #", "no. #2", "Column3"]);
  expect(saved[sheet1]?.match(/(?<=preserve">)[^<]+/g)).toEqual(["No. #", "no. #2", "Column3"]);
  // Inside brackets "#" has a special meaning, so it is escaped with an apostrophe. The table name
  // keeps the case the formula had.
  expect(saved[sheet2]).toContain(
    `SUM(sales[no. '#2],Sales[[#All],[No. '#]],Other[Q1])&amp;"Sales[Q1]"`,
  );
});

test("a total that leaves out the name of its table follows a renamed column; another workbook does not", async () => {
  // The table is the only one on its sheet, so a bare `[Q1]` means its column. The second `[Q1]`
  // stands right before a sheet name and therefore names a workbook.
  const parts = book({ S: cells({ A1: "Q1", A4: "=SUBTOTAL(101,[Q1])+[Q1]T!A1" }) });
  const tabled = await save(parts, {
    tableAdditions: [table({ area: range("A1:A3"), columnNames: ["Q1"] })],
  });
  const saved = await save(tabled, { edits: [write("A1", "TX")] });
  expect(saved[sheet1]).toContain("SUBTOTAL(101,[TX])+[Q1]T!A1");
});
