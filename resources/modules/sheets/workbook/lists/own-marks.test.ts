/*
 * Checks that marks typed beside names stay with the right pupil when the names come from another
 * sheet and that sheet is changed. The first sheet, HK1, holds the pupils; list builds further
 * sheets that show their names by formula and have typed text next to them. An entry of steps
 * changes HK1 and returns a new book, in which the typed texts must have followed their names.
 * Where they cannot follow, a Question has to be thrown instead. Later tests cover chains of
 * sheets, sorting just part of the columns and how far a row reaches.
 */
import { expect, test, vi } from "vitest";
import { compactRangeRef } from "../../../../../main/workbook/references/index.ts";
import { cellAt } from "../cells.ts";
import { Question } from "../consent.ts";
import { type Book, type Sheet, type Table, withLayout } from "../model.ts";
import { moveCells } from "../moving.ts";
import { numbers } from "../ranges.ts";
import { removeLines, shiftLines } from "../structure.ts";
import { at, bookOfRows, cellsOf, openBook, range } from "../testing.ts";
import { listAt } from "./list.ts";
import { sortRows, wholeRows } from "./sorting.ts";

const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

/** Six pupils from row 3 on, the last with the best mark and the first with the next. */
const names = ["An", "Bình", "Chi", "Dũng", "Em", "Giang"];
/**
 * Column A begins with 1 and then counts on by formula, so A4 is =A3+1. The marks are 8, 4, 5, 6,
 * 7 and 9 from row 3 down, which makes the falling order Giang, An, Em, Dũng, Chi, Bình.
 */
const pupils = {
  ...{ A2: "STT", B2: "Họ tên", C2: "TB" },
  ...Object.fromEntries(
    names.flatMap((name, i) => [
      [`A${i + 3}`, i ? `=A${i + 2}+1` : 1],
      [`B${i + 3}`, name],
      [`C${i + 3}`, [8, 4, 5, 6, 7, 9][i] ?? 0],
    ]),
  ),
};

/** A list from row 3 on, with so many lines; "#" stands for the row, and each has a mark of its own. */
const list = (lines: number, cells: Record<string, string | number>, marks = "C") => ({
  ...{ A2: "STT", B2: "Họ tên", [`${marks}2`]: "HK2" },
  ...Object.fromEntries(
    numbers(3, lines + 2).flatMap(row => [
      ...Object.entries(cells).map(([column, text]) => [
        `${column}${row}`,
        typeof text === "number" ? text + row : text.replaceAll("#", String(row)),
      ]),
      [`${marks}${row}`, names[row - 3] ? `điểm ${names[row - 3]}` : ""],
    ]),
  ),
});
/**
 * In list a number is added to the row, so -2 gives 1 in row 3. A reference follows the cell it
 * points to when rows are put in or taken out.
 */
const byReference = { A: -2, B: "=HK1!B#" };
const byNumber = { A: -2, B: '=IFERROR(INDEX(HK1!$B$3:$B$8,A#),"")' };

const steps = {
  sorted: (book: Book) => sortRows(book, first(book), range("A3:C8"), 2, "falling"),
  // Index 3 is row 4, so the empty row comes between the first and the second pupil.
  grown: (book: Book) => shiftLines(book, first(book), { kind: "insert-rows", index: 3, count: 1 }),
  // The same index takes out the second pupil, whose mark on the other sheet has to go too.
  shrunk: (book: Book) => removeLines(book, first(book), "row", { start: 3, end: 3 }),
  "cut and pasted": (book: Book) => {
    const grown = steps.grown(book);
    // After the insertion row 4 is empty and Chi stands in row 6. Moving that name and mark to B4
    // puts Chi second and leaves the gap in row 6.
    return moveCells(grown, { sheet: first(grown), range: range("B6:C6") }, at("B4"));
  },
  // Row 3 is put before what was row 5, which swaps the first two pupils.
  exchanged: (book: Book) =>
    shiftLines(book, first(book), { kind: "move-rows", index: 2, count: 1, before: 4 }),
};
const first = (book: Book) => book.sheets[0] as Sheet;
/**
 * Reads rows 3 to 10, more than any list here has, and gives an empty text for an empty cell.
 * Joined with spaces, a gap among the pupils shows as two spaces in a row.
 */
const marksIn = (sheet: Sheet | undefined, column: number) =>
  numbers(2, 9).map(row => {
    const value = sheet && cellAt(sheet, { row, column })?.value;
    return typeof value === "string" ? value.replace("điểm ", "") : "";
  });

// Inserting a row tells the two kinds of names apart: by reference the lines stay as they were,
// without a gap, while by number the second line turns empty and the marks below it move down one.
// That needs a seventh line to take the last pupil.
test.each<[string, keyof typeof steps, Record<string, string | number>, string]>([
  ["names by reference", "sorted", list(6, byReference), "Giang An Em Dũng Chi Bình"],
  [
    "names by reference, behind an empty column,",
    "sorted",
    list(6, byReference, "D"),
    "Giang An Em Dũng Chi Bình",
  ],
  ["names by number", "sorted", list(6, byNumber), "Giang An Em Dũng Chi Bình"],
  ["names by number, and a line left", "grown", list(7, byNumber), "An  Bình Chi Dũng Em Giang"],
  ["names by number", "shrunk", list(6, byNumber), "An Chi Dũng Em Giang"],
  ["names by number", "cut and pasted", list(7, byNumber), "An Chi Bình  Dũng Em Giang"],
  ["names by number", "exchanged", list(6, byNumber), "Bình An Chi Dũng Em Giang"],
  ["names by reference", "grown", list(6, byReference), "An Bình Chi Dũng Em Giang"],
])(
  "marks beside %s stay with their pupils when the other list is %s",
  async (_, step, HK2, marks) => {
    const book = await openBook(host, { HK1: pupils, HK2 });
    const after = steps[step](book);
    // A mark in D3 means that the marks are behind an empty column. The spaces cut off at the end
    // come from the unused rows that marksIn reads.
    expect(
      marksIn(after.sheets[1], HK2.D3 ? 3 : 2)
        .join(" ")
        .trimEnd(),
    ).toBe(marks);
    // The running number in A4 must still be 2: the numbers belong to the lines and do not travel
    // with the marks.
    expect(cellAt(after.sheets[1] as Sheet, { row: 3, column: 0 })?.value).toBe(2);
  },
);

test("marks that happen to count on are those of the pupils, and no numbers of the lines", async () => {
  // The marks 7, 8 and 5, 6 each go up by one like running numbers, yet they must move. After the
  // swap of the first two pupils, C3 and C4 are 8 and 7.
  const marks = Object.fromEntries([7, 8, 5, 6, 9, 4].map((mark, i) => [`C${i + 3}`, mark]));
  const book = await openBook(host, { HK1: pupils, HK2: { ...list(6, byNumber), ...marks } });
  const HK2 = steps.exchanged(book).sheets[1] as Sheet;
  expect([2, 3].map(row => cellAt(HK2, { row, column: 2 })?.value)).toEqual([8, 7]);
});

// Neither sheet has headings, so the pupils begin in the first row and there is none above it to
// go by. Column B of HK1 counts 1 to 6, and sorting it falling turns the order round.
test("marks stay with the pupil who comes to the first row of a sheet", async () => {
  const lines = (cells: (name: string, row: number) => Record<string, string | number>) =>
    Object.assign({}, ...names.map((name, i) => cells(name, i + 1)));
  const book = await openBook(host, {
    HK1: lines((name, row) => ({ [`A${row}`]: name, [`B${row}`]: row })),
    HK2: lines((name, row) => ({ [`A${row}`]: `=HK1!A${row}`, [`B${row}`]: `của ${name}` })),
  });
  const [, HK2] = sortRows(book, first(book), range("A1:B6"), 1, "falling").sheets;
  const marks = numbers(0, 5).map(row => HK2 && cellAt(HK2, { row, column: 1 })?.value);
  expect(marks).toEqual(names.map(name => `của ${name}`).reverse());
});

// In each case some typed text would lose its name: its pupil moves to a line that the list does
// not have, or the lines show scattered cells that have no common order to follow.
test.each<[string, keyof typeof steps, Record<string, string | number>]>([
  ["lacks a pupil", "sorted", list(5, byReference)],
  ["has half of them, as an exam room", "sorted", list(3, byReference)],
  ["has no line left for the last", "grown", list(6, byNumber)],
  [
    "shows some here and there",
    "sorted",
    { A2: "Phó", B2: "=HK1!B4", A3: "Trưởng", B3: "=HK1!B7" },
  ],
  ["shows two marks", "sorted", { A2: "Cao nhất", B2: "=HK1!C3", A3: "Thấp nhất", B3: "=HK1!C8" }],
])("the user is asked before a list that %s parts marks from their names", async (_, step, HK2) => {
  const book = await openBook(host, { HK1: pupils, HK2 });
  const ask = () => steps[step](book);
  // Each expectation calls ask anew and so runs the step again on the same book. The second one
  // checks that the message names the sheet whose texts are at stake.
  expect(ask).toThrow(Question);
  expect(ask).toThrow("“HK2”");
});

test("nobody is asked before a price goes that others look up by its name", async () => {
  // The names here are typed on this sheet and the lookup searches by them, so removing a row of
  // HK1 shifts nothing beside them.
  const sales = cellsOf(
    "An | 2 | =VLOOKUP(A1,HK1!$B$3:$C$8,2,0)\nEm | 5 | =VLOOKUP(A2,HK1!$B$3:$C$8,2,0)",
  );
  const book = await openBook(host, { HK1: pupils, Ban: sales });
  expect(() => removeLines(book, first(book), "row", { start: 2, end: 2 })).not.toThrow();
});

test("marks stay with their pupils in a second list beside, and on sheets that read one another", async () => {
  // This list is on HK1 itself: E repeats the names in B, and the marks typed in F lie outside the
  // sorted A3:C8.
  const beside = list(6, { E: "=B#" }, "F");
  // HK1 reads the marks of HK2, which reads the names of HK1, so the sheets refer to each other
  // although no cell depends on itself. CN gets its names through HK2, two steps from where they
  // are sorted.
  const book = await openBook(host, {
    HK1: {
      ...beside,
      ...pupils,
      ...Object.fromEntries(numbers(3, 8).map(row => [`G${row}`, `=HK2!C${row}`])),
    },
    HK2: list(6, byReference),
    CN: list(6, { A: -2, B: "=HK2!B#", C: "=HK2!C#" }, "D"),
  });
  const [HK1, HK2, CN] = steps.sorted(book).sheets;
  const sorted = "Giang An Em Dũng Chi Bình";
  expect(
    [marksIn(HK1, 5), marksIn(HK2, 2), marksIn(CN, 3)].map(all => all.join(" ").trim()),
  ).toEqual([sorted, sorted, sorted]);
});

/** What a cell shows through references, and lookups by the names beside it. */
function shownAt(book: Book, sheet: Sheet | undefined, row: number, column: number): string {
  const { formula = "", value } = (sheet && cellAt(sheet, { row, column })) ?? {};
  // Just a plain reference such as HK2!C3 matches, without dollar signs. Any other formula is
  // taken for a lookup by name in HK2, so new cases must keep to these two forms.
  const reference = formula.match(/^(\w+)!([A-Z]\d+)$/);
  const from = book.sheets.find(({ name }) => name === (reference?.[1] ?? "HK2"));
  if (!formula) return String(value ?? "");
  if (reference)
    return shownAt(book, from, at(`${reference[2]}`).row, at(`${reference[2]}`).column);
  // The name is what column B of the same row shows, itself perhaps through a reference. It is
  // then sought in rows 3 to 8 of HK2, whose column C gives the mark.
  const name = shownAt(book, sheet, row, 1);
  const found = numbers(2, 7).find(row => shownAt(book, from, row, 1) === name) ?? -1;
  return shownAt(book, from, found, 2);
}

test.each<[step: string, sheet: number, HK2: Record<string, string>, marks: string, notes?: true]>([
  ["the first term, and the second has names of its own", 0, {}, "=HK2!C#"],
  ["the first term, and the second has names of its own", 0, {}, "=HK2!C#", true],
  ["the first term, and the second shows its names", 0, { B: "=HK1!B#" }, "=HK2!C#", true],
  ["the second term", 1, {}, "=HK2!C#"],
  ["the second term, which shows the names of the first", 1, { B: "=HK1!B#" }, "=HK2!C#", true],
  ["the first term, and marks are looked up", 0, {}, "=VLOOKUP(B#,HK2!$B$3:$C$8,2,0)", true],
])(
  "a year has each pupil's own marks after a sorting of %s",
  async (_, sheet, HK2, marks, notes) => {
    const typed = Object.fromEntries(names.map((name, i) => [`B${i + 3}`, name]));
    const book = await openBook(host, {
      HK1: pupils,
      HK2: { ...typed, ...list(6, { A: -2, ...HK2 }) },
      CN: list(6, { A: -2, B: "=HK1!B#", C: marks }, notes ? "D" : "E"),
    });
    const after = sortRows(book, book.sheets[sheet] as Sheet, range("A3:C8"), 2, "falling");
    // HK2 is sorted by texts such as "điểm An", so falling means the names backwards. HK1 is
    // sorted by its numbers.
    const order = sheet ? names.toReversed() : ["Giang", "An", "Em", "Dũng", "Chi", "Bình"];
    const year = after.sheets[2];
    const shown = numbers(2, 7).map(row =>
      [1, 2, 3].map(column => shownAt(after, year, row, column)),
    );
    // Without notes the typed texts are in E, and the empty D has to stay empty.
    expect(shown).toEqual(order.map(name => [name, `điểm ${name}`, notes ? `điểm ${name}` : ""]));
  },
);

// The third value is the range left behind that the question must mention. Numbers left behind
// need no question, since they count lines.
test.each([
  ["names without their marks", "B3:B8", "C3:C8"],
  ["marks without their names", "C3:C8", "B3:B8"],
  ["names and marks without their numbers", "B3:C8", undefined],
])("sorting %s asks first where a pupil would get what is another's", async (_, area, others) => {
  const numbered = Object.fromEntries(names.map((_, i) => [`A${i + 3}`, i + 1]));
  const book = await openBook(host, { HK1: { ...pupils, ...numbered } });
  const sort = () => sortRows(book, first(book), range(area), range(area).endColumn, "falling");
  if (others) expect(sort).toThrow(others);
  else expect(sort).not.toThrow();
});

// Rising by B, the row with 4 comes first and would stand beside 2019 instead of 2020. The pupils'
// numbers are formulas of this kind too, but are sorted above without a question.
test.each([
  ["years", "2019 | 5\n=A1+1 | 4\n=A2+1 | 6"],
  ["rates", "100 | 5\n=A1*1.1 | 4\n=A2*1.1 | 6"],
])("sorting asks first where %s that go on would stand beside others", async (_, rows) => {
  const book = await bookOfRows(host, rows);
  expect(() => sortRows(book, first(book), range("A1:B3"), 1, "rising")).toThrow("A1:A3");
});

test.each<[columns: string, tables: string[]]>([
  ["A2:F3", ["A1:C3"]],
  ["A2:E3", ["A1:C3", "F1:F3"]],
])("rows are sorted whole: %s, with tables at %s", async (columns, tables) => {
  const rows =
    "Tên | TX | CK | | Phụ huynh | SĐT | | Khác\nAn | 8 | 7 | | Ông Ba | 9 | | x\nChi | 9 | 6";
  // The heading in D1 joins the empty column D to the rows, while G has neither heading nor
  // content and keeps H out.
  const book = await openBook(host, { Lop: { ...cellsOf(rows), D1: "Ký tên" } });
  const sheet = withLayout(first(book), {
    tables: tables.map(area => ({ range: range(area), headerRowCount: 1 }) as Table),
  });
  const { rows: own, names } = listAt(book, sheet, range("A2"));
  // The list ends with its table at column C; wholeRows widens it to F, or to E where F belongs to
  // another table.
  expect(compactRangeRef(wholeRows(sheet, own, names))).toBe(columns);
});
