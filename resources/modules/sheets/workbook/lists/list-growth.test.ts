// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { ConditionalRuleMeta } from "../../../../../main/workbook/records/index.ts";
import { compactRangeRef } from "../../../../../main/workbook/references/index.ts";
import { pasteText } from "../../grid/clipboard.ts";
import { Session } from "../../session.ts";
import { inputAt } from "../cell-texts.ts";
import { clearContents, mapCells } from "../cells.ts";
import { layoutOf, type Table, withLayout } from "../model.ts";
import { shiftLines } from "../structure.ts";
import { restyled, styleAt } from "../styles.ts";
import { at, cellsOf, openBook, range } from "../testing.ts";
import { typeInto } from "../writing.ts";

/**
 * Vitest runs a hoisted block before the static imports, so modules that look for `tavri` or
 * `OffscreenCanvas` while they load find these globals. The block returns the same `tavri` object
 * that it puts on globalThis, and the tests hand it to `openBook` as the host. The canvas measures
 * any text as zero wide.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

/** Three pupils with their ranks in a table, a list beside it, and a summary that reads both. */
async function marks(totalsRowCount = 0): Promise<Session> {
  // The rule covers exactly the marks B2:B4, so a test can see it stretch to B5 with the table. It
  // carries just a few fields, hence the cast through unknown below.
  const rule = { ruleType: "cellIs", ranges: [range("B2:B4")], formulas: ["5"], cfvos: [] };
  const table = { range: range("A1:C4"), name: "Lop6A", headerRowCount: 1, totalsRowCount };
  const look = { showRowStripes: true, showColumnStripes: false };
  // The summary on the second sheet reads a column of the table (B2:B4) and one of the list beside
  // it (F2:F4). When the table grows, the first has to follow and the second has to stay.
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
 * Takes cell references parted by spaces and gives their texts as one would edit them. Index 0 is
 * the sheet with the list, 1 the summary. Formulas that the fixtures write with commas between
 * arguments come back with semicolons.
 */
const shown = ({ book }: Session, refs: string, index = 0) =>
  refs.split(" ").map(ref => inputAt(book, book.sheets[index] as never, at(ref)));
const tableOf = ({ sheet }: Session) =>
  layoutOf(sheet).tables.map(table => compactRangeRef(table.range));

// The last column is the range of the table afterwards. Of three pasted rows where the third
// averages B2:B6, two join and the range ends at row 6, not 7. A formula over the table's own
// marks is a total and stays outside, whether it names them by cells, table, sheet or defined
// name. =SUM(F2:F4) reads the other list, so that row is a pupil. A6 leaves row 5 empty between,
// and E5 lies outside the table's columns.
test.each<[what: string, place: string, text: string, table: string]>([
  ["a name", "A5", "Dũng", "A1:C5"],
  ["two pupils", "A5", "Dũng\t7\nEm\t6", "A1:C6"],
  ["two pupils and their average", "A5", "Dũng\t7\nEm\t6\nLớp\t=AVERAGE(B2:B6)", "A1:C6"],
  ["an average", "B5", "=AVERAGE(B2:B4)", "A1:C4"],
  ["an average by the table's name", "B5", "=AVERAGE(Lop6A[Điểm])", "A1:C4"],
  ["an average by the sheet's name", "A5", "Lớp\t=AVERAGE(Lop!B2:B4)", "A1:C4"],
  ["an average by a name", "A5", "Lớp\t=AVERAGE(DIEM)", "A1:C4"],
  ["a part of a sum beside it", "A5", "Dũng\t=SUM(F2:F4)", "A1:C5"],
  ["a name further down", "A6", "Dũng", "A1:C4"],
  ["a name below the list beside it", "E5", "Bốn", "A1:C4"],
])("%s, put in below a table", async (_, place, text, table) => {
  const session = await marks();
  session.selectRange(range(place));
  await pasteText(session, text);
  expect(tableOf(session)).toEqual([table]);
  // A single undo has to take back both the paste and the growth, so the two must belong to one
  // step.
  await session.travel("undo");
  expect(tableOf(session)).toEqual(["A1:C4"]);
});

test("a pupil who is typed below a table has its formulas, and is read by all that read it", async () => {
  const session = await marks();
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("A5"), "Dũng"));
  // Just A5 was typed. C5 gets its formula from the row above with B4 moved to B5, while the fixed
  // end $B$4 becomes $B$5 in the old rows as well as in the new one.
  expect(shown(session, "C4 C5")).toEqual(["=RANK(B4;$B$2:$B$5)", "=RANK(B5;$B$2:$B$5)"]);
  expect(shown(session, "A1 A2", 1)).toEqual(["=AVERAGE(Lop!B2:B5)", "=SUM(Lop!F2:F4)"]);
  expect(layoutOf(session.sheet).rules).toMatchObject([{ ranges: [range("B2:B5")] }]);
});

// The index counts from 0, so 3 puts in row 4. The new row takes the number formula, and the row
// below, which would still read the pupil above the gap, now reads the new one: =D3+1 moved down
// to D5 becomes =D4+1. At index 1 no number stands above to go on from, so D2 stays empty and the
// 1 moves to D3.
test.each<[row: number, formulas: string[]]>([
  [3, ["1", "=D2+1", "=D3+1", "=D4+1"]],
  [2, ["1", "=D2+1", "=D3+1", "=D4+1"]],
  [1, ["", "1", "=D3+1", "=D4+1"]],
])(
  "a pupil who is put into a table at row %d+1 is numbered and ranked",
  async (index, formulas) => {
    const session = await marks();
    // The table is widened to column D first, so the numbers are typed into a column of its own.
    // The reduce hands the sheet from one `typeInto` to the next, which makes all four texts one
    // step.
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
    // With index 1 the new row lies above the first mark, where shifting alone would leave
    // $B$3:$B$5. The range has to start at $B$2 so that the new pupil is ranked too.
    expect(shown(session, `C${index + 1}`)).toEqual([`=RANK(B${index + 1};$B$2:$B$5)`]);
  },
);

// A range follows the table when it covers all marks, and it then ends at the last pupil: B2:B5,
// which had an empty row to spare, becomes B2:B6 and not B2:B7. A range over a part stays. Inside
// the table the fixed end decides: B3:B$4 means down to the last pupil and grows to B$6, while
// B3:B4 is a pupil and the next, and B$2:B4 runs up to its own row.
test.each<[what: string, place: string, formula: string, followed: string]>([
  ["a sum of all", "E5", "=SUM(B2:B4)", "=SUM(B2:B6)"],
  ["a sum of all and an empty row", "E6", "=SUM(B2:B5)", "=SUM(B2:B6)"],
  ["a sum of the last two", "E6", "=SUM(B3:B4)", "=SUM(B3:B4)"],
  ["a pupil and the next", "C3", "=SUM(B3:B4)", "=SUM(B3:B4)"],
  ["the pupils from one on", "C3", "=SUM(B3:B$4)", "=SUM(B3:B$6)"],
  ["the pupils up to one", "C4", "=SUM(B$2:B4)", "=SUM(B$2:B4)"],
])("%s, when two pupils join the table", async (_, place, formula, followed) => {
  // Two rows in one paste and two pastes of one row must end alike. In the second case the formula
  // has to be recognised again after it was already stretched once, from B4 to B5 and then to B6.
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
    // Growing twice by one row leaves as many operations on the sheet as growing once by two.
    expect(session.sheet.operations).toHaveLength(1);
  }
});

// Which formulas are handed down depends on whether they belong to the column. =(7+9)/2 is the
// mark of one pupil, so B5 stays empty. =MAX(Lop6A[Điểm]) stands in two rows alike, so C5 gets it
// unchanged. The pasted =MAX(C$1:C4)+1 reads all rows above it, yet it numbers a row and is no
// total, so its row joins and keeps it.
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
])("a pupil who joins a table after %s", async (_, typed, row, expected) => {
  const session = await marks();
  for (const [ref, text] of Object.entries(typed))
    await session.changeCells((sheet, _, book) => typeInto(book, sheet, at(ref), text));
  session.selectRange(range("A5"));
  await pasteText(session, row);
  expect(shown(session, "A5 B5 C5")).toEqual(expected);
});

// The table has no totals row of its own here; B4 is a total just by its formula. The row put in
// at index 2 becomes row 3 and the total moves to B5, reading B2:B4. B3 must stay empty, for a
// copied sum would be counted twice.
test("a row put in above the totals of a small table has no sum of its own", async () => {
  const session = await marks();
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("B4"), "=SUM(B2:B3)"));
  await session.changeBook((book, sheet) =>
    shiftLines(book, sheet, { kind: "insert-rows", index: 2, count: 1 }),
  );
  expect(shown(session, "B3 B5")).toEqual(["", "=SUM(B2:B4)"]);
});

test("a table that grows fills nothing in one beside it", async () => {
  const session = await marks();
  await session.changeCells((sheet, _, book) => {
    const [own] = layoutOf(sheet).tables;
    // The second table overlaps the new rows 5 to 7 and leaves a gap at F7 below two formulas that
    // are alike. It is also listed before the table that grows, so a mix-up of the two would show
    // as a formula in F7.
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

/** Types what `typed` tells, as "A5 4 B5 Dũng", cell by cell, after rows were put in above those of `insert`. */
async function sessionAfter(
  rows: Record<string, string>,
  typed: string,
  insert: readonly number[] = [],
): Promise<Session> {
  const sheets = Object.entries(rows).map(([name, lines]) => [name, cellsOf(lines)]);
  const session = new Session(await openBook(host, Object.fromEntries(sheets)));
  // Each row is put in as a step of its own before anything is typed, so the references in `typed`
  // count the new rows already. Row numbers start at 1 here and indexes at 0.
  for (const row of insert)
    await session.changeBook((book, sheet) =>
      shiftLines(book, sheet, { kind: "insert-rows", index: row - 1, count: 1 }),
    );
  // A text runs until a space, another reference and a space, or until the end: "A5 Còn lại B5
  // 1600000" gives A5 "Còn lại" and B5 "1600000". A text must therefore hold no lone reference
  // between spaces. An empty string types nothing.
  for (const [, ref = "", text = ""] of typed.matchAll(/([A-Z]\d+) (.+?)(?= [A-Z]\d+ |$)/g)) {
    session.selectRange(range(ref));
    // The arrows stand for tab and line break, so "A5 4⇥Mực⇥7" fills A5 to C5 in one paste, while
    // "A5 4 B5 Mực C5 7" takes three. Whether a row joins is thus judged after each paste, with
    // the row half filled.
    await pasteText(session, text.replaceAll("⇥", "\t").replaceAll("⏎", "\n"));
  }
  return session;
}

const above = "Việc | Chi\nVở | 8\nBút | 5\nPhấn | 9";
const beside = "Việc | Chi | | Tổng | =SUM(B2:B4)\nVở | 8\nBút | 5\nPhấn | 9";
const numbered = "TT | Việc | Chi | | =SUM(C2:C4)\n1 | Vở | 8\n2 | Bút | 5\n3 | Phấn | 9";

// The last column names the total's cell and its formula afterwards. Above a total, a plain amount
// in its column counts, even after an empty row (B6 gives B2:B6). A share such as =B6*8% would
// make the total read itself, and a row that another total reads already stays out of this one.
// Beside a total, the row must carry the next number: 4 after 3 joins, but 7 does not, nor does
// 2024 after 2023.
test.each<[what: string, rows: string, typed: string, total: string]>([
  ["in the total's column, above it", `${above}\n\n\n| =SUM(B2:B4)`, "B5 7", "B7 =SUM(B2:B5)"],
  ["there, a row further down", `${above}\n\n\n| =SUM(B2:B4)`, "B6 7", "B7 =SUM(B2:B6)"],
  ["there, as two rows", `${above}\n\n\n| =SUM(B2:B4)`, "A5 a⇥1⏎b⇥2", "B7 =SUM(B2:B6)"],
  ["in another column there", `${above}\n\n| =SUM(B2:B4)`, "A5 Mực", "B6 =SUM(B2:B4)"],
  [
    "there, where the next group has its own",
    `${above}\n\n| =SUM(B2:B4)\nMực | 2\nGạo | 3\n| =SUM(B7:B8)`,
    "B5 7",
    "B6 =SUM(B2:B5)",
  ],
  ["there, as a share of the total", `${above}\n\n| =SUM(B2:B4)`, "B5 =B6*8%", "B6 =SUM(B2:B4)"],
  ["there, as their highest", `${above}\n\n| =SUM(B2:B4)`, "B5 =MAX(B2:B4)", "B6 =SUM(B2:B4)"],
  [
    "there, where a year has the other half",
    `${above}\n\n\n| =SUM(B2:B4)\n| =SUM(B2:B6)`,
    "B5 7",
    "B7 =SUM(B2:B4)",
  ],
  ["below a list with its total beside", beside, "A5 Còn lại B5 1600000", "E1 =SUM(B2:B4)"],
  ["there, with the next number", numbered, "A5 4 B5 Mực C5 7", "E1 =SUM(C2:C5)"],
  ["there, with the next two", numbered, "A5 4⇥Mực⇥7⏎5⇥Gạo⇥6", "E1 =SUM(C2:C6)"],
  ["there, with another number", numbered, "A5 7 B5 Mực C5 7", "E1 =SUM(C2:C4)"],
  ["there, with the next number and a tax", numbered, "A5 4⇥Thuế⇥=E1*8%", "E1 =SUM(C2:C4)"],
  ["there, with the number first, then a tax", numbered, "A5 4 C5 =E1*8%", "E1 =SUM(C2:C4)"],
  [
    "below years, which number no rows",
    numbered.replace("1 |", "2021 |").replace("2 |", "2022 |").replace("3 |", "2023 |"),
    "A5 2024 C5 7",
    "E1 =SUM(C2:C4)",
  ],
  [
    "where the next month has its own total",
    numbered.replace("2 | Bút | 5", "2 | Bút | 5 | | =SUM(C5:C9)"),
    "A5 4 C5 7",
    "E1 =SUM(C2:C4)",
  ],
])("what is typed %s joins the list or not", async (_, rows, typed, total) => {
  const session = await sessionAfter({ Chi: rows, Tong: "=SUM(Chi!B2:B4)" }, typed);
  // The split falls on the space before the equals sign and keeps the sign, so "B7 =SUM(B2:B5)"
  // gives "B7" and "=SUM(B2:B5)".
  const [ref = "", formula] = total.split(/ (?==)/);
  expect(shown(session, ref)).toEqual([formula]);
  // The pattern picks the digit of the last row, 5 from B2:B5, and the sum on the other sheet must
  // contain it. That sheet reads column B in each case, so just the row is compared; this works
  // while the last row has one digit.
  expect(shown(session, "A1", 1)[0]).toContain(formula?.match(/:.(.)/)?.[1]);
});

// Row 4 touches both sums: it comes right after B1:B3 and right before what has moved to B5:B6. As
// either could claim it, neither may grow, though its number 4 fits between 3 and 5.
test("a month that is put in between two quarters is of neither", async () => {
  const months = "1 | 5 | =SUM(B1:B3)\n2 | 6 | =SUM(B4:B5)\n3 | 7\n5 | 8\n6 | 9";
  const session = await sessionAfter({ Thu: months }, "A4 4⇥7", [4]);
  expect(shown(session, "C1 C2")).toEqual(["=SUM(B1:B3)", "=SUM(B5:B6)"]);
});

// Rows 3 and 4 fall inside C2:C4, which stretches to C2:C5 by the shift alone, whatever is typed
// there. Row 2 falls above the range, which moves to C3:C5; a number in the first column pulls its
// start back to C2, a name alone does not.
test.each<[what: string, row: number, typed: string, reads: string]>([
  ["nothing, between two others", 3, "", "C2:C5"],
  ["the name of a group, between two others", 3, "B3 Tổ 2", "C2:C5"],
  ["their sum so far, between two others", 4, "C4 =SUM(C2:C3)", "C2:C5"],
  ["a number, above the first", 2, "A2 1", "C2:C5"],
  ["a name, above the first", 2, "B2 Mực", "C3:C5"],
])("a row that is put in and takes %s counts or not", async (_, row, typed, reads) => {
  const session = await sessionAfter({ Chi: numbered }, typed, [row]);
  expect(shown(session, "E1")).toEqual([`=SUM(${reads})`]);
});

const ranked = `TT | Tên | TX | CK | TB | Hạng
  1 | An | 8 | 7 | =SUM(C2:D2)/2 | =RANK(E2,E$2:E$6)
  =A2+1 | Bình | 5 | 6 | =SUM(C3:D3)/2 | =RANK(E3,E$2:E$6)
  =A3+1 | Chi | 9 | 9 | =SUM(C4:D4)/2 | =RANK(E4,E$2:E$6)
  =A4+1 | Dũng | 7 | 8 | =SUM(C5:D5)/2 | =RANK(E5,E$2:E$6)
  =A5+1 | Em | 7 | 9 | =SUM(C6:D6)/2 | =RANK(E6,E$2:E$6)
  | TB | =AVERAGE(C2:C6)`;

// An empty row gets nothing. A name brings the running number, but the average and rank wait for a
// mark, so a pupil without marks is not ranked. The row at 4 has just two pupils above it and gets
// no formulas. The expected texts are those of columns A, B, C, E and F.
test.each<[what: string, row: number, typed: string, expected: string]>([
  ["nothing", 6, "", " |  |  |  | "],
  ["a name", 6, "B6 Hà", "=A5+1 | Hà |  |  | "],
  ["a name, then a mark", 6, "B6 Hà C6 6", "=A5+1 | Hà | 6 | =SUM(C6:D6)/2 | =RANK(E6;E$2:E$7)"],
  ["a mark, at the end", 7, "C7 6", "=A6+1 |  | 6 | =SUM(C7:D7)/2 | =RANK(E7;E$2:E$7)"],
  ["a mark, below two others", 4, "C4 6", " |  | 6 |  | "],
])("a row that is put in and takes %s has the formulas above", async (_, row, typed, expected) => {
  const session = await sessionAfter({ Lop: ranked }, typed, [row]);
  const cells = ["A", "B", "C", "E", "F"].map(column => `${column}${row}`).join(" ");
  expect(shown(session, cells).join(" | ")).toBe(expected);
  // The numbering around the new row, as a reference and its formula. Once row 6 is in use, the
  // pupil below counts on from it (A7 =A6+1); while it is empty, A7 goes on reading A5. At row 4
  // no number was filled in, so A5 still reads A3.
  const next = { 4: "A5 =A3+1", 6: typed ? "A7 =A6+1" : "A7 =A5+1", 7: "A6 =A5+1" }[row] ?? "";
  expect(shown(session, next.slice(0, 2))).toEqual([next.slice(3)]);
});

// The mark in C6 brings the average and rank. Once these are cleared, a second mark in the same
// row must not bring them back, or nobody could leave them out.
test("a formula that was taken out of a new row does not come back", async () => {
  const session = await sessionAfter({ Lop: ranked }, "C6 6", [6]);
  await session.changeCells(clearContents, range("E6:F6"));
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("D6"), "7"));
  expect(shown(session, "C6 D6 E6 F6")).toEqual(["6", "7", "", ""]);
});

// The mark goes into the empty column between the others and the total. A2:B2 becomes A2:C2, and
// the row below follows although its own C3 is empty. With weights both ranges grow together, as
// SUMPRODUCT needs them equal in size. Where the formula reads C2 already, or C3 was filled before
// and its sum left it out, nothing changes.
test.each<[what: string, rows: string, expected: string[]]>([
  [
    "a sum",
    "Văn | Sử | Sinh | Tổng\n8 | 7 | | =SUM(A2:B2)\n5 | 6 | | =SUM(A3:B3)",
    ["=SUM(A2:C2)", "=SUM(A3:C3)"],
  ],
  [
    "marks with weights",
    "1 | 2 | 3 | Tổng\n8 | 7 | | =SUMPRODUCT($A$1:$B$1,A2:B2)\n5 | 6",
    ["=SUMPRODUCT($A$1:$C$1;A2:C2)", ""],
  ],
  ["a sum that has it already", "a | b | c | d\n8 | 7 | | =SUM(A2:B2)+C2", ["=SUM(A2:B2)+C2", ""]],
  [
    "a sum beside a column that some have filled",
    "a | b | c | d\n8 | 7 | | =SUM(A2:B2)\n5 | 6 | 1 | =SUM(A3:B3)",
    ["=SUM(A2:B2)", "=SUM(A3:B3)"],
  ],
])("a mark that is typed between others and %s counts there or not", async (_, rows, expected) => {
  expect(shown(await sessionAfter({ Lop: rows }, "C2 9"), "D2 D3")).toEqual(expected);
});

// A1 touches the start of A2:A4, but a heading taken for a name would make the count 4 instead of
// 3.
test("headings that a list is given above its first row count as nobody", async () => {
  const names = { A2: "An", A3: "Bình", A4: "Chi", C1: "=COUNTA(A2:A4)" };
  const session = new Session(await openBook(host, { Lop: names }));
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("A1"), "Họ tên"));
  expect(shown(session, "C1")).toEqual(["=COUNTA(A2:A4)"]);
});

test("what is typed below a table and turns out to be its total leaves it again", async () => {
  const session = await marks();
  const type = (ref: string, text: string) =>
    session.changeCells((sheet, _, book) => typeInto(book, sheet, at(ref), text));
  await type("A5", "Gộp lại");
  expect(tableOf(session)).toEqual(["A1:C5"]);
  await type("B5", "=SUM(B2:B4)");
  expect(tableOf(session)).toEqual(["A1:C4"]);
  // The row was taken for a pupil until its sum arrived. On leaving, it loses the rank that it got
  // on joining, as that is alike to the one above, and keeps what was typed. The average on the
  // other sheet shrinks back to B4.
  expect(shown(session, "A5 B5 C5")).toEqual(["Gộp lại", "=SUM(B2:B4)", ""]);
  expect(shown(session, "A1", 1)).toEqual(["=AVERAGE(Lop!B2:B4)"]);
});

// Row 4 is the totals row here, so A5 is not next to the last pupil.
test("nobody joins a table below its totals", async () => {
  const session = await marks(1);
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("A5"), "Dũng"));
  expect(tableOf(session)).toEqual(["A1:C4"]);
});

// The last column lists the balances from below the new entry down to C6. A balance typed into row
// 4 is taken up by the next one: =C3+A5-B5 becomes =C4+A5-B5. An amount without a balance leaves
// that chain as it was, since C4 would be empty.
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
    // After the insertion the book ends at row 6, so two expected formulas stand in C5 and C6, and
    // three in C4 to C6.
    const places = below.map((_, i) => `C${6 - below.length + 1 + i}`);
    expect(shown(session, places.join(" "))).toEqual(below);
  },
);

/** Three rows were put in above its last entry before the file was saved. */
const cashBook = `Ngày | Việc | Thu | Chi | Tồn
  45901 | Đầu kỳ | | | 900
  45902 | Quỹ | 5 | | =E2+C3-D3
  45903 | Phấn | | 3 | =E3+C4-D4
  45904 | Sách | | 1 | =E4+C5-D5



  45905 | Vở | | 2 | =E5+C9-D9`;

// Each part names the balance that rows 6 to 9 go on from, and a blank means no formula. With "D6
// 4" row 6 reads E5 and row 9 now reads E6. The order of typing must not matter: filling rows 8,
// 7, 6 ends in the same chain as filling 6, 7, 8. A row without an amount is skipped, so E7 reads
// E5 past an empty E6.
test.each<[typed: string, balances: string]>([
  ["", " |  |  | E5"],
  ["D6 4", "E5 |  |  | E6"],
  ["A6 45904 B6 Mực D6 4 C7 5 D8 6", "E5 | E6 | E7 | E8"],
  ["D8 6 D7 4 C6 5", "E5 | E6 | E7 | E8"],
  ["C7 4 D8 6", " | E5 | E7 | E8"],
  ["A6 45904⇥Trống⏎45904⇥Mực⇥⇥4", " | E5 |  | E7"],
  ["E7 =E5+C7-D7", " | E5 |  | E7"],
])("entries in rows between those of a cash book: %s", async (typed, balances) => {
  const session = await sessionAfter({ Quy: cashBook }, typed);
  const expected = balances
    .split(" | ")
    .map((above, i) => above && `=${above}+C${6 + i}-D${6 + i}`);
  expect(shown(session, "E6 E7 E8 E9")).toEqual(expected);
});

// Nothing is typed into the total's column. First D5 has to get =B5*C5 from the rows above, and
// just then is there something in D for the total to take in, so the joining is looked at again
// after the filling.
test("a total below a list counts what the formulas of a new row work out", async () => {
  const rows = `Hàng | SL | Giá | Tiền\n Gạo | 2 | 20 | =B2*C2\n Muối | 3 | 10 | =B3*C3
    Đường | 4 | 15 | =B4*C4\n\n\n Cộng | | | =SUM(D2:D4)`;
  const session = await sessionAfter({ Kho: rows }, "A5 Bột B5 2 C5 5");
  expect(shown(session, "D5 D7")).toEqual(["=B5*C5", "=SUM(D2:D5)"]);
});

test("the balance of a new entry looks like the one above", async () => {
  const session = await sessionAfter({ Quy: cashBook }, "");
  // The format is set on E5 alone, and E6 has to take it along with the formula that typing D6
  // brings.
  await session.changeCells(
    sheet => mapCells(sheet, range("E5"), cell => restyled(cell, { numberFormat: "#,##0" })),
    range("E5"),
  );
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("D6"), "4"));
  expect(styleAt(session.book, session.sheet, at("E6")).numberFormat).toBe("#,##0");
});

// An entry below needs both the next value in column A and an amount, in either order. Column A
// alone, amounts alone, a word there such as that of a total, or an empty row between bring no
// balance. D6 and D7 are joined, so the case in row 7 also shows that row 6 stays blank.
test.each<[typed: string, balance: string]>([
  ["A6 45905 C6 4", "=D5+B6-C6"],
  ["C6 4 A6 45905", "=D5+B6-C6"],
  ["A6 45905", ""],
  ["A6 Cộng B6 5 C6 6", ""],
  ["B6 5 C6 6", ""],
  ["A7 45905 C7 4", ""],
])("an entry below a cash book without numbers: %s", async (typed, balance) => {
  const rows = `Ngày | Thu | Chi | Tồn\n 45901 | | | 900\n 45902 | 5 | | =D2+B3-C3
    45903 | | 3 | =D3+B4-C4\n 45904 | | 1 | =D4+B5-C5`;
  const session = await sessionAfter({ Quy: rows }, typed);
  expect(shown(session, "D6 D7").join("")).toBe(balance);
});

// The row put in at 5 moves the last balance to C6, still reading C4. A text, a difference of its
// own row or a maximum does not carry the balance on, so C6 must not be turned to C5.
test.each([
  ["a heading", "C5 Tháng 10"],
  ["a subtotal", "C5 =A5-B5"],
  ["their highest", "C5 =MAX(C2:C4)"],
])("a balance goes on past %s that is put into its column", async (_, typed) => {
  const cashBook = `Thu | Chi | Tồn\n | | 900\n 9 | 0 | =C2+A3-B3\n 0 | 2 | =C3+A4-B4\n 4 | 0 | =C4+A5-B5`;
  expect(shown(await sessionAfter({ Quy: cashBook }, typed, [5]), "C6")).toEqual(["=C4+A6-B6"]);
});

// B3 moves to B4 and reads B2. These two formulas take different shares, 10% and 5%, and are no
// repeated step, so the 5 typed between them is not put in place of B2.
test("what is put in between two steps of a sum changes neither", async () => {
  const rows = "Lương | 100\n Phụ cấp | =B1*10%\n Thuế | =B2*5%";
  const session = new Session(await openBook(host, { Luong: cellsOf(rows) }));
  await session.changeBook((book, sheet) =>
    shiftLines(book, sheet, { kind: "insert-rows", index: 2, count: 1 }),
  );
  await session.changeCells((sheet, _, book) => typeInto(book, sheet, at("B3"), "5"));
  expect(shown(session, "B4")).toEqual(["=B2*5%"]);
});

// A single cell that is read from elsewhere is no range that could grow. Both references stay on
// D4, though a newer balance stands in D5.
test("who reads the balance of one entry goes on reading that", async () => {
  const rows = `Việc | Thu | Chi | Tồn\n Đầu kỳ | | | 900\n Quỹ | 5 | | =D2+B3-C3\n Phấn | | 3 | =D3+B4-C4`;
  const shows = { Quy: rows, Tong: "Tồn nay | =Quy!D4\nCuối T9 | =Quy!D4" };
  const session = await sessionAfter(shows, "A5 Gạo⇥⇥7⇥=D4+B5-C5");
  expect(shown(session, "B1 B2", 1)).toEqual(["=Quy!D4", "=Quy!D4"]);
});

// The sum over B3:B5 takes in the new row in both cases. The single reference to D5 just follows
// its own entry: to D6 when a row is put in above it, and nowhere when one is typed below.
test.each<[what: string, row: number, last: string]>([
  ["put into", 4, "=Quy!D6"],
  ["typed below", 6, "=Quy!D5"],
])(
  "an entry that is %s a table counts in its balance and in sums elsewhere",
  async (_, row, last) => {
    const rows = `Việc | Thu | Chi | Tồn\n Đầu kỳ | | | 900\n Quỹ | 5 | | =D2+B3-C3
    Phấn | | 3 | =D3+B4-C4\n Sách | | 1 | =D4+B5-C5`;
    const others = { A1: "=SUM(Quy!B3:B5)", B1: "=Quy!D5" };
    const session = new Session(await openBook(host, { Quy: cellsOf(rows), Tong: others }));
    const table = { range: range("A1:D5"), name: "So", headerRowCount: 1 } as Table;
    await session.changeSheet(sheet => withLayout(sheet, { tables: [table] }));
    if (row < 6)
      await session.changeBook((book, sheet) =>
        shiftLines(book, sheet, { kind: "insert-rows", index: row - 1, count: 1 }),
      );
    session.selectRange(range(`A${row}`));
    await pasteText(session, "Giấy vụn\t7");
    expect(shown(session, "A1 B1", 1)).toEqual(["=SUM(Quy!B3:B6)", last]);
    // From row 3 to 6 each balance reads the row above, which covers both the formula filled into
    // the new row and the one below that had to be turned to it. Here `at` is a row number and
    // hides the imported function.
    const balances = [3, 4, 5, 6].map(at => `=D${at - 1}+B${at}-C${at}`);
    expect(shown(session, "D3 D4 D5 D6")).toEqual(balances);
  },
);
