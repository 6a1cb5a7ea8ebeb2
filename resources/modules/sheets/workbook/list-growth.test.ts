// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { ConditionalRuleMeta } from "../../../../main/workbook/records/index.ts";
import { compactRangeRef } from "../../../../main/workbook/references/index.ts";
import { pasteText } from "../grid/clipboard.ts";
import { Session } from "../session.ts";
import { inputAt } from "./cell-texts.ts";
import { layoutOf, type Table, withLayout } from "./model.ts";
import { shiftLines } from "./structure.ts";
import { at, cellsOf, openBook, range } from "./testing.ts";
import { typeInto } from "./writing.ts";

/**
 * Hoisted because the imports are evaluated before the rest of the module, and the globals must
 * stand by then. The language set here is Vietnamese: books are opened with commas between
 * arguments, while the texts that the tests expect back have semicolons.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  // Object.assign hands back globalThis itself, so "host" is the very object that the global
  // "tavri" refers to, not a copy of it.
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

/** Three pupils with their ranks in a table, a list beside it, and a summary that reads both. */
async function marks(totalsRowCount = 0): Promise<Session> {
  // Ends at the last pupil, just like the ranges in the formulas, so that a test can see the
  // limits grow with the list.
  const rule = { ruleType: "cellIs", ranges: [range("B2:B4")], formulas: ["5"], cfvos: [] };
  // Row 1 is the heading and rows 2 to 4 are the pupils. With a totalsRowCount of 1, row 4 counts
  // as the totals instead, and nobody may join below it.
  const table = { range: range("A1:C4"), name: "Lop6A", headerRowCount: 1, totalsRowCount };
  const look = { showRowStripes: true, showColumnStripes: false };
  // The list in E:F ends in row 4 too, with the empty column D between. Whatever grows the table
  // by whole rows of the sheet, and not by its columns alone, would show in the sum of F2:F4.
  const book = await openBook(
    host,
    {
      Lop: {
        ...{ A1: "Tên", B1: "Điểm", C1: "Hạng", E1: "Tổ", F1: "Số" },
        ...{ A2: "An", B2: 8, C2: "=RANK(B2,$B$2:$B$4)", E2: "Một", F2: 4 },
        ...{ A3: "Bình", B3: 5, C3: "=RANK(B3,$B$2:$B$4)", E3: "Hai", F3: 3 },
        ...{ A4: "Chi", B4: 9, C4: "=RANK(B4,$B$2:$B$4)", E4: "Ba", F4: 5 },
      },
      Tong: { A1: "=AVERAGE(Lop!B2:B4)", A2: "=SUM(Lop!F2:F4)" },
    },
    { DIEM: "Lop!$B$2:$B$4" },
    { conditionalRules: [rule as unknown as ConditionalRuleMeta] },
    { tables: [{ ...table, ...look }] },
  );
  return new Session(book);
}

/**
 * Gives the text that a cell offers for typing, formulas included, and "" for an empty cell. The
 * index picks the sheet in the order of the book: 0 is the class, 1 the summary.
 */
const shown = ({ book }: Session, refs: string, index = 0) =>
  refs.split(" ").map(ref => inputAt(book, book.sheets[index] as never, at(ref)));
const tableOf = ({ sheet }: Session) =>
  layoutOf(sheet).tables.map(table => compactRangeRef(table.range));

// The last entry is the range of the table after the paste. A7 gets the average in the third case,
// so the table stops at row 6 though three rows came in at once. A6 is not next to row 4, so a
// name there leaves a gap and joins nothing. E5 lies outside the table's columns, where the row
// right below it stays empty.
test.each<[what: string, place: string, text: string, table: string]>([
  ["a name", "A5", "Dũng", "A1:C5"],
  ["two pupils", "A5", "Dũng\t7\nEm\t6", "A1:C6"],
  ["two pupils and their average", "A5", "Dũng\t7\nEm\t6\nTrung bình lớp\t7", "A1:C6"],
  ["another class", "A5", "Tên\tĐiểm\tHạng\nDũng\t7\t1", "A1:C4"],
  ["an average", "B5", "=AVERAGE(B2:B4)", "A1:C4"],
  ["an average by the table's name", "B5", "=AVERAGE(Lop6A[Điểm])", "A1:C4"],
  ["an average by the sheet's name", "A5", "Lớp\t=AVERAGE(Lop!B2:B4)", "A1:C4"],
  ["an average by a name", "A5", "Lớp\t=AVERAGE(DIEM)", "A1:C4"],
  ["what an average will stand behind", "A5", "Trung bình", "A1:C4"],
  ["a note", "A5", "Vắng: An", "A1:C4"],
  ["a name further down", "A6", "Dũng", "A1:C4"],
  ["a name below the list beside it", "E5", "Bốn", "A1:C4"],
])("%s, put in below a table", async (_, place, text, table) => {
  const session = await marks();
  session.selectRange(range(place));
  await pasteText(session, text);
  expect(tableOf(session)).toEqual([table]);
  // One undo has to take back both the pasted text and the growth, so the two must be a single
  // step of the session.
  await session.travel("undo");
  expect(tableOf(session)).toEqual(["A1:C4"]);
});

test("a pupil who is typed below a table has its formulas, and is read by all that read it", async () => {
  const session = await marks();
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("A5"), "Dũng"));
  // The fixed range grows in the row that was there and in the one that is filled in, while the
  // mark that is ranked moves on by a row: B4 in C4, B5 in C5.
  expect(shown(session, "C4 C5")).toEqual(["=RANK(B4;$B$2:$B$5)", "=RANK(B5;$B$2:$B$5)"]);
  expect(shown(session, "A1 A2", 1)).toEqual(["=AVERAGE(Lop!B2:B5)", "=SUM(Lop!F2:F4)"]);
  expect(layoutOf(session.sheet).rules).toMatchObject([{ ranges: [range("B2:B5")] }]);
});

// The index counts from 0, so 3 puts the row in above row 4. The old D4, "=D3+1", moves to D5 and
// must then read D4, or two pupils would have the same number. At index 1 the new row comes above
// the typed 1, which is no formula to be carried on, so D2 stays empty.
test.each<[row: number, formulas: string[]]>([
  [3, ["1", "=D2+1", "=D3+1", "=D4+1"]],
  [2, ["1", "=D2+1", "=D3+1", "=D4+1"]],
  [1, ["", "1", "=D3+1", "=D4+1"]],
])(
  "a pupil who is put into a table at row %d+1 is numbered and ranked",
  async (index, formulas) => {
    const session = await marks();
    // The table is widened to column D before anything is typed, so the numbers are its own
    // column. Each call of typeInto starts from the sheet that the last one returned.
    await session.changeCells((sheet, _, book) =>
      [
        ["D2", "1"],
        ["D3", "=D2+1"],
        ["D4", "=D3+1"],
        ["D1", "STT"],
      ].reduce(
        (now, [ref = "", text = ""]) => typeInto(book, now, at(ref), text),
        withLayout(sheet, {
          tables: layoutOf(sheet).tables.map(one => ({ ...one, range: range("A1:D4") })),
        }),
      ),
    );
    await session.changeBook((book, sheet) =>
      shiftLines(book, sheet, { kind: "insert-rows", index, count: 1 }),
    );
    expect(shown(session, "D2 D3 D4 D5")).toEqual(formulas);
    expect(shown(session, `C${index + 1}`)).toEqual([`=RANK(B${index + 1};$B$2:$B$5)`]);
  },
);

// A range follows if it takes in all pupils, or if its end is fixed. "B$2:B4" in C4 ends in its
// own row and is a running sum: were it to grow, it would count those who come after. "B3:B4"
// leaves out the first pupil and stays as it is.
test.each<[what: string, place: string, formula: string, followed: string]>([
  ["a sum of all", "E5", "=SUM(B2:B4)", "=SUM(B2:B6)"],
  ["a sum of all and an empty row", "E6", "=SUM(B2:B5)", "=SUM(B2:B6)"],
  ["a sum of the last two", "E6", "=SUM(B3:B4)", "=SUM(B3:B4)"],
  ["a pupil and the next", "C3", "=SUM(B3:B4)", "=SUM(B3:B4)"],
  ["the pupils from one on", "C3", "=SUM(B3:B$4)", "=SUM(B3:B$6)"],
  ["the pupils up to one", "C4", "=SUM(B$2:B4)", "=SUM(B$2:B4)"],
])("%s, when two pupils join the table", async (_, place, formula, followed) => {
  // Two pupils pasted together and two pasted one after the other must come to the same. The
  // second round starts from ranges that have already grown once, and still a single operation may
  // be left on the sheet.
  for (const isAtOnce of [true, false]) {
    const session = await marks();
    const put = async (ref: string, text: string) => {
      session.selectRange(range(ref));
      await pasteText(session, text);
    };
    await put(place, formula);
    if (isAtOnce) await put("A5", "Dũng\t7\nEm\t6");
    else for (const ref of ["A5", "A6"]) await put(ref, "Dũng\t7");
    expect(shown(session, place)).toEqual([followed]);
    expect(session.sheet.operations).toHaveLength(1);
  }
});

// A formula that stands in one row alone, as in B4, is not handed on to the new pupil, but the
// rank that the whole column has is. With a sum in B4 the last row is one of totals, and then
// nothing is filled in, not even the rank.
test.each<[what: string, typed: Record<string, string>, row: string, expected: string[]]>([
  ["the mark of one", { B4: "=(7+9)/2" }, "Dũng", ["Dũng", "", "=RANK(B5;$B$2:$B$5)"]],
  [
    "the pupils above",
    { C4: "=MAX(C$1:C3)+1" },
    "Dũng\t7\t=MAX(C$1:C4)+1",
    ["Dũng", "7", "=MAX(C$1:C4)+1"],
  ],
  [
    "what each has",
    { C3: "=MAX(Lop6A[Điểm])", C4: "=MAX(Lop6A[Điểm])" },
    "Dũng",
    ["Dũng", "", "=MAX(Lop6A[Điểm])"],
  ],
  ["totals in the table", { B4: "=SUM(B2:B3)" }, "Dũng", ["Dũng", "", ""]],
])("a pupil who joins a table after %s", async (_, typed, row, expected) => {
  const session = await marks();
  for (const [ref, text] of Object.entries(typed))
    await session.changeCells((sheet, _, book) => typeInto(book, sheet, at(ref), text));
  session.selectRange(range("A5"));
  await pasteText(session, row);
  expect(shown(session, "A5 B5 C5")).toEqual(expected);
});

test("a row put in above the totals of a small table has no sum of its own", async () => {
  const session = await marks();
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("B4"), "=SUM(B2:B3)"));
  await session.changeBook((book, sheet) =>
    shiftLines(book, sheet, { kind: "insert-rows", index: 2, count: 1 }),
  );
  expect(shown(session, "B3 B5")).toEqual(["", "=SUM(B2:B4)"]);
});

// F7 is a gap between formulas of the other table, in a row that the first table takes in. C7 must
// be filled and F7 must not.
test("a table that grows fills nothing in one beside it", async () => {
  const session = await marks();
  await session.changeCells((sheet, _, book) => {
    const [own] = layoutOf(sheet).tables;
    const beside = { ...own, range: range("E1:F9"), name: "To" } as Table;
    const counts = ["F5", "F6", "F8"].reduce(
      (now, ref) => typeInto(book, now, at(ref), `=ROW(E${ref.slice(1)})`),
      sheet,
    );
    return withLayout(counts, { tables: [beside, ...layoutOf(sheet).tables] });
  });
  session.selectRange(range("A5"));
  await pasteText(session, "Dũng\t7\nEm\t6\nGiang\t9");
  expect(shown(session, "C7 F7")).toEqual(["=RANK(B7;$B$2:$B$7)", ""]);
});

/** Three pupils with their average right below; another sheet counts them. */
const classWithAverage = async () =>
  new Session(
    await openBook(host, {
      Lop: {
        ...{ A1: "STT", B1: "Tên", C1: "TX", A2: 1, B2: "An", C2: 8, A3: 2, B3: "Bình", C3: 5 },
        ...{ A4: 3, B4: "Chi", C4: 9, B5: "Trung bình lớp", C5: "=AVERAGE(C2:C4)" },
      },
      Tong: { A1: "=COUNTA(Lop!B2:B4)" },
    }),
  );

// The row counts from 1, and "reads" holds the first and last row that both formulas read in the
// end. A row put in at 2 first pushes the range down to 3:5, and only a name brings it back to
// 2:5. The typed 22 is 8 + 5 + 9, the sum of the marks above, so that row is a total though its
// label does not say so.
test.each<[what: string, row: number, typed: [string, string][], reads: string]>([
  ["nothing", 5, [], "2:4"],
  ["a name", 5, [["B5", "Dũng"]], "2:5"],
  [
    "a mark before the name",
    5,
    [
      ["C5", "7"],
      ["B5", "Dũng"],
    ],
    "2:5",
  ],
  ["a name above the first one", 2, [["B2", "Dũng"]], "2:5"],
  ["a name between two pupils", 3, [["B3", "Dũng"]], "2:5"],
  [
    "the lowest mark",
    5,
    [
      ["B5", "Thấp nhất"],
      ["C5", "=MIN(C2:C4)"],
    ],
    "2:4",
  ],
  [
    "what turns out to be a statistic",
    5,
    [
      ["B5", "Đề khó"],
      ["C5", "=MIN(C2:C4)"],
    ],
    "2:4",
  ],
  [
    "a typed sum",
    5,
    [
      ["B5", "Gộp lại"],
      ["C5", "22"],
    ],
    "2:4",
  ],
  ["the name of a group", 2, [["A2", "Tổ 1"]], "3:5"],
])("a row that is put in and takes %s joins the class or not", async (_, row, typed, reads) => {
  const session = await classWithAverage();
  await session.changeBook((book, sheet) =>
    shiftLines(book, sheet, { kind: "insert-rows", index: row - 1, count: 1 }),
  );
  // Each text is a step of its own, so a row may join with its name and has to leave again once
  // its number shows a total.
  for (const [ref, text] of typed)
    await session.changeCells((sheet, _, book) => typeInto(book, sheet, at(ref), text));
  const [from, to] = reads.split(":");
  expect(shown(session, "C6")).toEqual([`=AVERAGE(C${from}:C${to})`]);
  expect(shown(session, "A1", 1)).toEqual([`=COUNTA(Lop!B${from}:B${to})`]);
});

const numbered = "STT | Tên | TX\n1 | An | 8\n2 | Bình | 5\n3 | Chi | 9";
const named = "Tên | TX\nAn | 8\nBình | 5\nChi | 9";

// There is one expected range for each text typed, in the same order. A lone name at the end is
// held back, as a note could begin like that. In the list without numbers, row 6 is complete with
// its mark and brings in row 5 above it, whose mark is still to come.
test.each<[what: string, rows: string, typed: string, reads: string[]]>([
  ["a name, then a mark", numbered, "B5 Dũng C5 7", ["C2:C4", "C2:C5"]],
  ["a number, then a name", numbered, "A5 4 B5 Dũng", ["C2:C5", "C2:C5"]],
  ["a name, then a mark, in a list without numbers", named, "A5 Dũng B5 7", ["B2:B4", "B2:B5"]],
  [
    "two names, and the mark of the lower first",
    numbered,
    "B5 Dũng B6 Em C6 7 C5 8",
    ["C2:C4", "C2:C4", "C2:C4", "C2:C6"],
  ],
  [
    "two names without numbers, and the mark of the lower first",
    named,
    "A5 Dũng A6 Em B6 7 B5 8",
    ["B2:B4", "B2:B4", "B2:B6", "B2:B6"],
  ],
  [
    "a name behind an empty code, then a mark",
    "STT | Mã | Tên | TX\n1 | A01 | An | 8\n2 | A02 | Bình | 5\n3 | A03 | Chi | 9",
    "C5 Dũng D5 7",
    ["D2:D4", "D2:D5"],
  ],
  [
    "a name, then a class, in a list of words",
    "Tên | Lớp | Quê\nAn | 9A | Huế\nBình | 9B | Vinh\nChi | 9A | Huế",
    "A5 Dũng B5 9A",
    ["A2:A4", "A2:A5"],
  ],
  ["how many are good", numbered, "B5 Giỏi C5 1", ["C2:C4", "C2:C4"]],
  ["a formula alone", numbered, "C5 =C2/2", ["C2:C4"]],
])("%s, typed right below a class that another sheet reads", async (_, rows, typed, reads) => {
  // The letter comes from the first expected range, "C" from "C2:C4". The rows are set to 2 to 4,
  // so each case needs its three pupils there.
  const column = reads[0]?.[0];
  const book = await openBook(host, {
    Lop: cellsOf(rows),
    Tong: { A1: `=AVERAGE(Lop!${column}2:${column}4)` },
  });
  const session = new Session(book);
  const found: string[] = [];
  // Takes the words in pairs of place and text, so no typed text may hold a space.
  for (const [, ref = "", text = ""] of typed.matchAll(/(\S+) (\S+)/g)) {
    await session.changeCells((sheet, _, now) => typeInto(now, sheet, at(ref), text));
    found.push(...shown(session, "A1", 1));
  }
  expect(found).toEqual(reads.map(read => `=AVERAGE(Lop!${read})`));
});

// The second case replaces the first line break alone: row 2 is empty and the pupils stand in rows
// 3 to 5. Putting in a row at index 2 makes B3:B5 into B4:B6, and the name typed in B3 must bring
// the start back to 3.
test.each<[what: string, rows: string, index: number, reads: string]>([
  ["above a note right below the last", `${numbered}\n| Danh sách gồm 3 học sinh`, 1, "B2:B5"],
  ["below an empty row", numbered.replace("\n", "\n\n"), 2, "B3:B6"],
])("who is put in as the first pupil, %s, counts", async (_, rows, index, reads) => {
  const [first, last] = [index + 1, index + 3];
  const book = await openBook(host, {
    Lop: cellsOf(rows),
    Tong: { A1: `=COUNTA(Lop!B${first}:B${last})` },
  });
  const session = new Session(book);
  await session.changeBook((now, sheet) =>
    shiftLines(now, sheet, { kind: "insert-rows", index, count: 1 }),
  );
  await session.changeCells((sheet, _, now) => typeInto(now, sheet, at(`B${first}`), "Mới"));
  expect(shown(session, "A1", 1)).toEqual([`=COUNTA(Lop!${reads})`]);
});

test("who is put in above the first pupil is ranked also behind a column that is still empty", async () => {
  const book = await openBook(host, {
    Lop: {
      ...{ A1: "Tên", B1: "TX", C1: "CK", D1: "TB", E1: "Hạng" },
      ...{ A2: "An", B2: 8, D2: "=SUM(B2:C2)", E2: "=RANK(D2,D$2:D$3)" },
      ...{ A3: "Bình", B3: 6, D3: "=SUM(B3:C3)", E3: "=RANK(D3,D$2:D$3)" },
    },
  });
  const session = new Session(book);
  await session.changeBook((now, sheet) =>
    shiftLines(now, sheet, { kind: "insert-rows", index: 1, count: 1 }),
  );
  await session.changeCells((sheet, _, now) => typeInto(now, sheet, at("A2"), "Mới"));
  expect(shown(session, "E3")).toEqual(["=RANK(D3;D$2:D$4)"]);
});

test("of two rows that are put in, the lower one may be filled in first", async () => {
  const session = await classWithAverage();
  await session.changeBook((book, sheet) =>
    shiftLines(book, sheet, { kind: "insert-rows", index: 4, count: 2 }),
  );
  // The average has moved from C5 to C7. With B6 filled first, row 5 is still empty between the
  // new pupil and the others, and both must count in the end.
  for (const ref of ["B6", "B5"])
    await session.changeCells((sheet, _, book) => typeInto(book, sheet, at(ref), "Dũng"));
  expect(shown(session, "C7")).toEqual(["=AVERAGE(C2:C6)"]);
});

test("headings that a list is given above its first row count as nobody", async () => {
  const names = { A2: "An", A3: "Bình", A4: "Chi", C1: "=COUNTA(A2:A4)" };
  const session = new Session(await openBook(host, { Lop: names }));
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("A1"), "Họ tên"));
  expect(shown(session, "C1")).toEqual(["=COUNTA(A2:A4)"]);
});

test("what is typed below a table and turns out to be its total leaves it again", async () => {
  // The marks 8, 5 and 9 make 22. The last two labels do not speak of a total, so there the number
  // or the formula has to tell. C5 must be empty at the end: a rank that the table has filled in
  // may not stay beside a total.
  for (const [label, sum] of [
    ["Tổng thu", "22"],
    ["Gộp lại", "22"],
    ["Gộp lại", "=SUM(B2:B4)"],
  ] as const) {
    const session = await marks();
    for (const [ref, text] of [
      ["A5", label],
      ["B5", sum],
    ] as const)
      await session.changeCells((sheet, _, book) => typeInto(book, sheet, at(ref), text));
    expect(tableOf(session)).toEqual(["A1:C4"]);
    expect(shown(session, "A5 C5")).toEqual([label, ""]);
    expect(shown(session, "A1", 1)).toEqual(["=AVERAGE(Lop!B2:B4)"]);
  }
});

test("nobody joins a table below its totals", async () => {
  const session = await marks(1);
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("A5"), "Dũng"));
  expect(tableOf(session)).toEqual(["A1:C4"]);
});

// Put in at row 4, the old C4 moves to C5 and would still read C3, passing over the new entry.
// With its balance typed, C5 must read C4 instead. With an amount alone there is no balance to go
// on from, so C5 keeps reading C3.
test.each([
  ["in the middle", 4, "C4", "=C3+A4-B4", ["=C4+A5-B5", "=C5"]],
  ["right below the first entry", 3, "C3", "=C2+A3-B3", ["=C3+A4-B4", "=C4+A5-B5", "=C5"]],
  ["at the end", 5, "C5", "=C4+A5-B5", ["=C5"]],
  ["with an amount alone", 4, "A4", "5", ["=C3+A5-B5", "=C5"]],
])(
  "an entry that is put into a cash book %s counts in its balance",
  async (_, row, ref, text, below) => {
    const cashBook = `Thu | Chi | Tồn\n 9 | 0 | =A2\n 0 | 2 | =C2+A3-B3\n 4 | 0 | =C3+A4-B4\n Tồn | | =C4`;
    const session = new Session(await openBook(host, { Quy: cellsOf(cashBook) }));
    await session.changeBook((book, sheet) =>
      shiftLines(book, sheet, { kind: "insert-rows", index: row - 1, count: 1 }),
    );
    await session.changeCells((sheet, _, book) => typeInto(book, sheet, at(ref), text));
    // The closing balance ends up in row 6, so the expected formulas are counted back from there:
    // two of them are C5 and C6.
    const places = below.map((_, i) => `C${6 - below.length + 1 + i}`);
    expect(shown(session, places.join(" "))).toEqual(below);
  },
);

// The cell beside "Tồn tháng 9" names its month and keeps to the balance it showed, D5, when an
// entry is added at the end. B1 names none and moves on to D6. Where a row is put in further up,
// that same balance itself moves to D6, so both read it there.
test.each<[what: string, row: number, balance: string, month: string]>([
  ["typed at the end", 6, "=D5+B6-C6", "=Quy!D5"],
  ["put in below the opening balance", 3, "=D2+B3-C3", "=Quy!D6"],
  ["put into a table", 4, "", "=Quy!D6"],
  ["typed below a table", 6, "", "=Quy!D5"],
])("an entry that is %s counts in what other sheets show", async (_, row, balance, month) => {
  const rows = `Nội dung | Thu | Chi | Tồn\n Đầu kỳ | | | 900\n Quỹ | 5 | | =D2+B3-C3
    Phấn | | 3 | =D3+B4-C4\n Sách | | 1 | =D4+B5-C5`;
  const others = { A1: "=SUM(Quy!B3:B5)", B1: "=Quy!D5", A3: "Tồn tháng 9", B3: "=Quy!D5" };
  const session = new Session(await openBook(host, { Quy: cellsOf(rows), Tong: others }));
  // An empty balance stands for the cases with a table, which has to fill in the formula of column
  // D by itself.
  if (!balance)
    await session.changeSheet(sheet =>
      withLayout(sheet, {
        tables: [{ range: range("A1:D5"), name: "So", headerRowCount: 1 } as Table],
      }),
    );
  // Row 6 is the free one right below the last entry, so nothing has to be put in there.
  if (row < 6)
    await session.changeBook((book, sheet) =>
      shiftLines(book, sheet, { kind: "insert-rows", index: row - 1, count: 1 }),
    );
  for (const [column, text] of Object.entries({ A: "Giấy vụn", B: "7", D: balance }))
    if (text)
      await session.changeCells((sheet, _, book) =>
        typeInto(book, sheet, at(`${column}${row}`), text),
      );
  expect(shown(session, "A1 B1 B3", 1)).toEqual(["=SUM(Quy!B3:B6)", "=Quy!D6", month]);
  // Each balance must read the one right above it, from the opening 900 in D2 down to D6, with no
  // entry passed over.
  const balances = [3, 4, 5, 6].map(at => `=D${at - 1}+B${at}-C${at}`);
  expect(shown(session, "D3 D4 D5 D6")).toEqual(balances);
});
