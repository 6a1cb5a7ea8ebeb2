/*
 * Deletes rows or columns from small workbooks and compares the formulas that remain, and the
 * questions asked, with those expected. Running balances have to close up over the gap. Other
 * formulas that read a deleted cell turn into #REF! once the user has agreed, and names, input
 * limits, conditional formats and charts stop the step with an error. Cells are read back at their
 * places after the deletion, while messages name the places before it.
 */
import { expect, test, vi } from "vitest";
import { inputAt } from "../cell-texts.ts";
import { Question } from "../consent.ts";
import { changeLines } from "../lines.ts";
import { type Book, type Layout, type Sheet, withLayout, withSheet } from "../model.ts";
import { removeLines } from "../structure.ts";
import { at, bookOfRows, cellsOf, openBook, range } from "../testing.ts";

/**
 * Hoisted so that the global stands before the imported modules are evaluated. The questions and
 * errors expected below are in Vietnamese, as the language given here.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

const sheetOf = (book: Book, index = 0) => book.sheets[index] as Sheet;
/**
 * Takes row numbers as a sheet shows them, from 1 and with `end` included; `removeLines` counts
 * from 0.
 */
const without = (book: Book, start: number, end = start) =>
  removeLines(book, sheetOf(book), "row", { start: start - 1, end: end - 1 });
const shows = (book: Book, refs: string, index = 0) =>
  refs.split(" ").map(ref => inputAt(book, sheetOf(book, index), at(ref)));

/**
 * Row 2 holds the typed opening balance, rows 3 to 6 the entries, and row 7 only repeats the last
 * balance.
 */
const cashBook = `Thu | Chi | Tồn
  0 | 0 | 900
  500 | 0 | =C2+A3-B3
  0 | 200 | =C3+A4-B4
  100 | 0 | =C4+A5-B5
  0 | 50 | =C5+A6-B6
  Tồn cuối kỳ | | =C6`;

// Without row 4, the old C5, `=C4+A5-B5`, has to read C3 instead; moved up one row, it is
// `=C3+A4-B4`.
test.each([
  ["in the middle", 4, 4, ["=C2+A3-B3", "=C3+A4-B4", "=C4+A5-B5", "=C5"]],
  ["and the next", 4, 5, ["=C2+A3-B3", "=C3+A4-B4", "=C4"]],
  ["right below the opening balance", 3, 3, ["=C2+A3-B3", "=C3+A4-B4", "=C4+A5-B5", "=C5"]],
  ["at the end", 6, 6, ["=C2+A3-B3", "=C3+A4-B4", "=C4+A5-B5", "=C5"]],
])("a balance runs on without an entry %s", async (_, start, end, balances) => {
  const book = without(await bookOfRows(host, cashBook), start, end);
  expect(shows(book, balances.map((_, i) => `C${i + 3}`).join(" "))).toEqual(balances);
});

test("a balance runs on through an entry that a filter has hidden between two that go", async () => {
  const book = await bookOfRows(host, cashBook);
  // Lines count from 0 here, so 3 is row 4. It outlives the deletion of rows 3 to 5: the old rows
  // 4, 6 and 7 end up as 3, 4 and 5.
  const hidden = changeLines(sheetOf(book), {
    ...{ kind: "set-rows-hidden", start: 3, end: 3, hidden: true },
  });
  expect(shows(without(withSheet(book, hidden), 3, 5), "C3 C4 C5")).toEqual([
    ...["=C2+A3-B3", "=C3+A4-B4", "=C4"],
  ]);
});

test.each([
  ["with what was there before", "=D1+A2-B2"],
  ["with nothing", "=A2-B2"],
  ["with another check", "=(A2-B2)*E2"],
])("where the first entry goes, the next begins the balance %s", async (_, first) => {
  // The old C3 would lose C2, which it reads, so it takes over the form of the first formula for
  // its own row.
  const rows = `Thu | Chi | Tồn | 900\n 5 | 1 | ${first}\n 6 | 2 | =C2+A3-B3\n 7 | 3 | =C3+A4-B4`;
  expect(shows(without(await bookOfRows(host, rows), 2), "C2 C3")).toEqual([first, "=C2+A3-B3"]);
});

/** What is left once the user has said yes, and what she was asked. */
function agreed(book: Book, step: (book: Book) => Book): [after: Book, questions: string] {
  // The step gets this same set on each try, so a message added after one question counts as
  // agreed on the next. The loop ends only when nothing more is asked.
  const questions = new Set<string>();
  for (;;)
    try {
      return [step({ ...book, agreed: questions }), [...questions].join(" ")];
    } catch (error) {
      if (!(error instanceof Question)) throw error;
      questions.add(error.message);
    }
}

/**
 * Each share reads its own row and the fixed total, so these close up by themselves. B7 and C7
 * pick out single classes: without row 4, B7 has nothing left to read.
 */
const statistic = `Lớp | Số em | Đạt\n Khối | =SUM(B3:B6) | =C3/B3\n 6A | 40 | =B3/B$2\n 6B | 41 | =B4/B$2
  6C | 39 | =B5/B$2\n 6D | 42 | =B6/B$2\n Tỉ lệ 6B | =B4/B2 | =B3/B2`;
/**
 * Each amount reads the one above, but by a different formula, so this is no running column to be
 * joined.
 */
const steps = `Lương | 100\n Phụ cấp | =B1*10%\n Thuế | =B2*5%`;

test.each<[what: string, rows: string, row: number, reads: Record<string, string>, asked: string]>([
  [
    "the share of a class that goes",
    statistic,
    4,
    { B2: "=SUM(B3:B5)", C4: "=B4/B$2", B6: "=#REF!/B2", C6: "=B3/B2" },
    "1 công thức đọc hàng này, như B7, và sẽ hiện #REF!",
  ],
  ["a sum of nobody", "Tên | 5\n Tổng | =SUM(B1)", 1, { B1: "=SUM(#REF!)" }, "như B2"],
  ["one step after another", steps, 2, { B2: "=#REF!*5%" }, "như B3"],
  ["a sum of the two above", "1\n 1\n =A1+A2\n =A2+A3\n =A3+A4", 4, { A4: "=A3+#REF!" }, "như A5"],
  ["a typed opening balance", cashBook, 2, { C2: "=#REF!+A2-B2", C3: "=C2+A3-B3" }, "như C3"],
  [
    "an opening balance from elsewhere",
    "5 | 7 | =B1\n 6 | | =C1+A2\n 7 | | =C2+A3",
    1,
    { C1: "=#REF!+A1" },
    "C2",
  ],
  ["the years after the first", "2024\n =A1+1\n =A2+1", 1, { A1: "=#REF!+1" }, "như A2"],
  ["the years after another", "2024\n =A1+1\n =A2+1", 2, { A2: "=#REF!+1" }, "như A3"],
  ["the rates after another", "100\n =A1*2\n =A2*2", 2, { A2: "=#REF!*2" }, "như A3"],
  ["a balance far below", `${cashBook}\n\n Quỹ | =C6`, 6, { C6: "=C5", B8: "=#REF!" }, "như B9"],
])("%s is not guessed", async (_, rows, row, reads, asked) => {
  // `row` counts from 1. The keys of `reads` are places after the deletion, so what the question
  // calls B7 is checked at B6.
  const [book, question] = agreed(await bookOfRows(host, rows), now => without(now, row));
  expect(shows(book, Object.keys(reads).join(" "))).toEqual(Object.values(reads));
  expect(question).toContain(asked);
});

const lists = () =>
  openBook(host, {
    Lop: cellsOf("Tên | TB\n An | 8\n Bình | 5\n Chi | 6\n | =MAX(B2:B4)"),
    "Cả năm": {
      ...{ A2: "=Lop!A2", A3: "=Lop!A3", A4: "=Lop!A4", C3: '=IF(Lop!A3="",0,Lop!B3)' },
      ...{ B6: "=COUNTA(A2:A4)", C6: "=SUM(Lop!B2:B4)", D6: "=Lop!B5" },
    },
  });

test.each<
  [
    what: string,
    axis: "row" | "column",
    index: number,
    reads: Record<string, string>,
    asked: string,
  ]
>([
  [
    "a pupil",
    "row",
    2,
    { A3: "=Lop!#REF!", A4: "=Lop!A3", C3: '=IF(Lop!#REF!="";0;Lop!#REF!)', C6: "=SUM(Lop!B2:B3)" },
    "2 công thức đọc hàng này, như 'Cả năm'!A3, và",
  ],
  ["a column", "column", 1, { A3: "=Lop!A3", C6: "=SUM(Lop!#REF!)" }, "3 công thức đọc cột này"],
  ["the best mark", "row", 4, { C6: "=SUM(Lop!B2:B4)", D6: "=Lop!#REF!" }, "như 'Cả năm'!D6"],
])("another sheet loses %s", async (_, axis, index, reads, asked) => {
  // `index` counts from 0 here: row 2 is Bình, in row 3. Lines go from the first sheet, and the
  // formulas are read from the second.
  const [book, question] = agreed(await lists(), now =>
    removeLines(now, sheetOf(now), axis, { start: index, end: index }),
  );
  expect(shows(book, Object.keys(reads).join(" "), 1)).toEqual(Object.values(reads));
  expect(question).toContain(asked);
});

const ranges = [range("D2:D9")];
/**
 * One array serves as both rules and validations, hence the cast. It covers D2:D9 but reads B3,
 * which goes with row 3.
 */
const ruled = [{ ranges, formulas: ["$B$3"] }] as unknown as Layout["rules"] &
  Layout["validations"];
const series = [{ name: "Điểm", valuesRef: "Lop!$B$3:$B$3" }];
const anchor = { fromRow: 4, fromColumn: 4, toRow: 9, toColumn: 9 };

test.each<[who: string, layout: Partial<Layout>, names?: Record<string, string>]>([
  ["Tên “Nhì”", {}, { Nhì: "Lop!$B$3" }],
  ["Giới hạn nhập ở D2", { validations: ruled }],
  ["Định dạng có điều kiện ở D2", { rules: ruled }],
  ["Biểu đồ “Xếp loại”", { visuals: [{ anchor, chart: { title: "Xếp loại", series } } as never] }],
])("%s keeps its cells from being deleted", async (who, layout, names) => {
  const book = await openBook(host, { Lop: cellsOf("Tên | TB\n An | 8\n Bình | 5") }, names);
  const used = withSheet(book, withLayout(sheetOf(book), layout));
  expect(() => without(used, 3)).toThrow(`${who} đang dùng các ô này`);
});
