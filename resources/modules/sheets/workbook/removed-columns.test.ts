/*
 * Checks what inserting, deleting and moving lines does to the rest of a workbook. Deleting a
 * column is refused where it would take along cells of another list or numbers that another sheet
 * sums up. Lookups keep showing the same column when others come or go, and merged cells keep
 * their text when their first row changes. Each test opens a small workbook on a stubbed host and
 * then looks at the error or at the workbook that the step returns.
 */
import { expect, test, vi } from "vitest";
import { inputAt } from "./cell-texts.ts";
import { valueAt } from "./cells.ts";
import type { Book, Sheet } from "./model.ts";
import { numbers } from "./ranges.ts";
import { removeLines, type Shifting, shiftLines } from "./structure.ts";
import { requireColumnsAlone } from "./taken-columns.ts";
import { at, cellsOf, openBook, range } from "./testing.ts";

/**
 * Hoisted so that the global is there before the imported modules are evaluated. The tests pass
 * the same object to openBook.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

const first = (book: Book) => book.sheets[0] as Sheet;

/**
 * Two lists share columns B to D: the marks in A2:E5 and the summary in B7:D10. Deleting column D
 * for one of them therefore hits the other, while column E belongs to the marks alone.
 */
const marks = `Bảng điểm
  STT | Họ tên | TX1 | TX2 | TB
  1 | An | 8 | 7 | =AVERAGE(C3:D3)
  2 | Bình | 5 | 6 | =AVERAGE(C4:D4)
  3 | Chi | 9 | 10 | =AVERAGE(C5:D5)

  | Xếp loại | Số em | Tỉ lệ
  | Giỏi | 2 | 67
  | Khá | 0 | 0
  | Đạt | 1 | 33`;

// The last entry is a part of the expected refusal; undefined means that the deletion is allowed.
test.each([
  ["a column of another list below", "D3", "=HK1!E3", "“Tỉ lệ” (D7:D10)"],
  ["a column of the list above", "D8", "=HK1!E3", "“TX2” (D2:D5)"],
  ["the title in its first cell", "A4", "=HK1!E3", "“Bảng điểm” (A1)"],
  ["what another sheet sums up", "E3", "=SUM(HK1!D3:E3)", "“CN”"],
  ["no result elsewhere that is gone itself", "E3", "=HK1!E3+1", undefined],
  ["nothing, where another sheet looks up a column", "E3", "=VLOOKUP(1,HK1!A3:E5,4,0)", undefined],
])("a column takes along %s", async (_, selected, formula, other) => {
  const book = await openBook(host, { HK1: cellsOf(marks), CN: { A1: formula } });
  const { startColumn } = range(selected);
  const asking = () => requireColumnsAlone(book, first(book), [startColumn], range(selected));
  if (other) expect(asking).toThrow(other);
  else expect(asking).not.toThrow();
});

const columns = (kind: "insert-cols" | "remove-cols", index: number): Shifting => ({
  ...{ kind, index, count: 1 },
});

// Indexes count from 0. A column inserted at 2 widens A:E to A:F, so column number 5 becomes 6
// while 2 stays; inserted at 0 it moves the whole range, and the number stays 5.
test.each([
  ["comes before", "VLOOKUP(A1;HK1!$A$3:$E$5;5;0)", "insert-cols", 2, "$F$5;6;0)"],
  ["comes behind", "VLOOKUP(A1;HK1!$A$3:$E$5;2;0)", "insert-cols", 2, "$F$5;2;0)"],
  ["comes before the list of", "INDEX(HK1!A3:E5;2;5)", "insert-cols", 0, "HK1!B3:F5;2;5)"],
  ["goes before", "INDEX(DIEM;2;5)", "remove-cols", 2, "DIEM;2;4)"],
  [
    "comes before two that are looked up by each other",
    "VLOOKUP(VLOOKUP(A1;HK1!A3:E5;4;0);HK1!A3:E5;5;0)",
    "insert-cols",
    2,
    "HK1!A3:F5;5;0);HK1!A3:F5;6;0)",
  ],
] as const)(
  "a lookup shows the same column when a column %s it",
  async (_, formula, kind, index, end) => {
    const stored = `=${formula.replaceAll(";", ",")}`;
    // The formulas among the marks become plain numbers, leaving the lookup as the only formula in
    // the workbook.
    const cells = { HK1: cellsOf(marks.replaceAll(/=\S+/g, "7")), CN: { B1: stored } };
    const book = await openBook(host, cells, { DIEM: "HK1!$A$3:$E$5" });
    const after = shiftLines(book, first(book), columns(kind, index));
    expect(inputAt(after, after.sheets[1] as Sheet, at("B1"))).toMatch(
      new RegExp(`${RegExp.escape(end)}$`),
    );
  },
);

test("a column that a lookup shows cannot be deleted", async () => {
  const book = await openBook(host, {
    HK1: cellsOf(marks),
    CN: { B1: "=VLOOKUP(A1,HK1!$A$3:$E$5,5,0)" },
  });
  // Index 4 is column E, the fifth of A:E and the very one that the lookup shows.
  expect(() => shiftLines(book, first(book), columns("remove-cols", 4))).toThrow("CN!B1");
});

const timetable = "Buổi | Tiết | Thứ 2\n Sáng | 1 | Toán\n | 2 | Văn\n | 3 | Anh";

test.each<[what: string, step: (book: Book) => Book, lessons: string]>([
  ["first row goes", book => removeLines(book, first(book), "row", { start: 1, end: 1 }), "2 3"],
  [
    "first rows change places",
    book => shiftLines(book, first(book), { kind: "move-rows", index: 2, count: 1, before: 1 }),
    "2 1 3",
  ],
])("a merged cell still says what it said when its %s", async (_, step, lessons) => {
  const merges = [range("A2:A4")];
  const after = step(await openBook(host, { TKB: cellsOf(timetable) }, {}, { merges }));
  const rows = numbers(1, 3).map(row =>
    [0, 1].map(column => valueAt(first(after), { row, column })),
  );
  // The text must sit in the first cell of the merge, whichever row is now there. After the
  // deletion the third row is empty and adds no lesson.
  expect(rows.map(([day]) => day)).toEqual(["Sáng", null, null]);
  expect(rows.flatMap(([, lesson]) => lesson ?? []).join(" ")).toBe(lessons);
});
