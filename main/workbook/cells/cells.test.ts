/*
 * Saves a workbook of one sheet with edits, fills, results, heights or moved rows, and compares
 * the sheet's XML that comes out. The tests hand a fragment of a sheet to `saved`, so they check
 * the steps of a save as they work together and not one function alone.
 */
import { expect, test } from "vitest";
import { elementXml } from "../../common/xml/patch.ts";
import type { WorkbookEdits } from "../records/index.ts";
import { at, book, cells, range, save, sheet1, write } from "../testing/books.ts";

const saved = async (sheet: string, edits: WorkbookEdits) =>
  (await save(book({ S: sheet }), edits))[sheet1] as string;
const fill = (ref: string, value: number | null) => ({ sheetId: "S", ...range(ref), value });
const run = {
  text: "a",
  bold: true,
  italic: false,
  underline: false,
  strikethrough: false,
  color: "#ff0000",
  size: 10.5,
};

// A1 starts with style 3 and the shared string 7. A new value drops t="s" but keeps the style, and
// a formula is stored without the value given beside it. In the last case no value is written, so
// the string stays and just the style becomes 0. Text that looks like an escape, _x0041_, gets its
// underscore escaped, or it would be read back as a letter.
test.each([
  [write("A1", -0), '<c r="A1" s="3"><v>0</v></c>'],
  [write("A1", true), '<c r="A1" s="3" t="b"><v>1</v></c>'],
  [write("A1", null), '<c r="A1" s="3"/>'],
  [
    write("A1", "a<\v_x0041_😀"),
    '<c r="A1" s="3" t="inlineStr"><is><t xml:space="preserve">a&lt;_x000B__x005F_x0041_😀</t></is></c>',
  ],
  [
    write("A1", "a", { rich: [run] }),
    '<r><rPr><b/><sz val="10.5"/><color rgb="FFFF0000"/></rPr><t xml:space="preserve">a</t></r>',
  ],
  [write("A1", 1, { formula: "=ifs(B1<2,1)" }), '<c r="A1" s="3"><f>_xlfn.IFS(B1&lt;2,1)</f></c>'],
  [
    write("A1", 1, { formula: "MAX(LEN(B1:B2))" }),
    '<c r="A1" s="3"><f t="array" ref="A1">MAX(LEN(B1:B2))</f></c>',
  ],
  [write("A1", 1, { writeValue: false, styleReset: true }), '<c r="A1" s="0" t="s"><v>7</v></c>'],
])("a cell is written, case %#", async (edit, expected) => {
  expect(
    await saved('<sheetData><row r="1"><c r="A1" s="3" t="s"><v>7</v></c></row></sheetData>', {
      edits: [edit],
    }),
  ).toContain(expected);
});

test("rows and cells land in order; the later fill wins, and an edit wins over both", async () => {
  // B5 lies in both fills and takes the later 3; C5 has 3 too, until its edit makes it 4. The
  // emptying fill removes D3, but not E10, which an edit writes. A2 leaves no cell and yet widens
  // the dimension.
  const xml = await saved(`<dimension ref="B3:C9"/>${cells({ B3: 1, D3: 1, C9: 1 })}`, {
    bulkConstantFills: [fill("A5:B5", 2), fill("B5:C5", 3), fill("D1:XFD1048576", null)],
    edits: [write("E10", 5), write("C5", 4), write("C3", 6), write("A2", null)],
  });
  expect(xml).toContain(
    `<dimension ref="A2:E10"/>${cells({ B3: 1, C3: 6, A5: 2, B5: 3, C5: 4, C9: 1, E10: 5 })}`,
  );
});

test("rows and cells that do not say where they stand are counted", async () => {
  const xml = await saved(
    "<sheetData><row><c><v>1</v></c></row><row><c><v>2</v></c><c><v>3</v></c></row></sheetData>",
    { edits: [write("A2", null)] },
  );
  // Once A2 is gone, the cell after it would be counted as A2, so it now has to say B2. Row 1 is
  // not touched and stays without refs.
  expect(xml).toContain(
    '<dimension ref="A1:B2"/><sheetData><row><c><v>1</v></c></row><row><c r="B2"><v>3</v></c></row>',
  );
});

test("the cells that shared a formula keep it when its first cell is overwritten, and only then is it written out", async () => {
  const sheet = cells({
    B1: '<f t="shared" ref="B1:B3" si="0">A1*2</f>',
    B2: '<f t="shared" si="0"/>',
    B3: '<f t="shared" si="0"/>',
  });
  // A1*2 goes down by one row for B2 and by two for B3.
  expect(elementXml(await saved(sheet, { edits: [write("B1", 5)] }), "sheetData")).toBe(
    cells({ B1: 5, B2: "=A2*2", B3: "=A3*2" }),
  );
  // B2 only borrows the formula, and B1 is merely restyled, so the sharing stays.
  expect(
    await saved(sheet, {
      edits: [write("B2", 5), write("B1", 0, { writeValue: false, styleReset: true })],
    }),
  ).toContain('ref="B1:B3"');
});

test("results go into formula cells, and nowhere else", async () => {
  // B1 holds a constant and keeps it, and D1 and A7 do not exist and are not made. C1 gets its
  // formula in the same save, so results must go in after the edits.
  const formulaValues = Object.entries({ A1: "x", B1: 9, C1: 2, D1: 4, A7: 1 }).map(
    ([ref, value]) => ({ ...at(ref), value }),
  );
  const xml = await saved(cells({ A1: "<f>1</f><v>1</v>", B1: 1 }), {
    edits: [write("C1", null, { formula: "2" })],
    formulaValues,
  });
  expect(xml).toContain(
    '<row r="1"><c r="A1" t="str"><f>1</f><v>x</v></c><c r="B1"><v>1</v></c><c r="C1"><f>2</f><v>2</v></c></row></sheetData>',
  );
});

test("a row is fitted anew at the place to which it has moved, also one that a fill has emptied", async () => {
  // Row indexes count from 0 and mean places after the insertion: row 2 is the one that now says
  // r="3", formerly r="2".
  const xml = await saved('<sheetData><row r="1" ht="15"/><row r="2" ht="60.5"/></sheetData>', {
    structuralOps: [{ sheetId: "S", kind: "insert-rows", index: 0, count: 1 }],
    bulkConstantFills: [fill("A1:A200", null)],
    fittedRows: [{ sheetId: "S", row: 2, height: 30.754 }],
  });
  expect(xml.match(/<row[^>]*>/g)).toEqual(['<row r="2" ht="15"/>', '<row r="3" ht="30.75"/>']);
});

test("a fill that no file could hold is refused at once", async () => {
  // The range has 1,048,576 × 16,384 cells, about 17 billion, at 22 characters or more for each.
  await expect(saved("", { bulkConstantFills: [fill("A1:XFD1048576", 1)] })).rejects.toThrow(
    "too large to save",
  );
});

test("a new cell takes the format of its row, or else of its column; one that stands keeps its own", async () => {
  // B1 takes 7 from its row before 4 from its column. Row 2 has an s without customFormat, which
  // does not count, so B2 takes 4, while C2 stands already and gets nothing.
  const xml = await saved(
    '<cols><col min="2" max="3" style="4"/></cols><sheetData><row r="1" s="7" customFormat="1"/>' +
      '<row r="2" s="7"><c r="C2"><v>0</v></c></row></sheetData>',
    {
      bulkConstantFills: [fill("A2:C2", 2)],
      edits: [write("B1", 1), write("B3", 3, { styleReset: true }), write("C3", 3)],
    },
  );
  expect(xml.match(/(?<=<c r=")[^>]*/g)?.map(tag => tag.replaceAll('"', ""))).toEqual([
    "B1 s=7",
    "A2",
    "B2 s=4",
    "C2",
    "B3 s=0",
    "C3 s=4",
  ]);
});
