/*
 * Checks which rows and columns count as one list when a cell or a range of a sheet is selected.
 * Sheets are sketched as text, a line for each row and bars between the cells, and built by
 * sheetOf. Then listIn looks at such a sheet as the sole one of its book, while tests that need
 * defined names or a second sheet hand listAt a book of their own. Results are mostly compared as
 * references: headed gives the last heading row with the pupils below it, and rows the pupils of
 * one group. References count rows from 1, plain row numbers from 0.
 */
import { expect, test, vi } from "vitest";
import { compactRangeRef } from "../../../../../main/workbook/references/index.ts";
import { isFilled } from "../cells.ts";
import { newChart } from "../charts.ts";
import { type Book, type CellRange, type Sheet, withLayout } from "../model.ts";
import { numbers, placesIn, rangeBetween } from "../ranges.ts";
import { bookOfRows, openBook, range } from "../testing.ts";
import { headed, listAt, runningColumns } from "./list.ts";

/**
 * vi.hoisted runs before the imports are evaluated, so the global tavri is there by the time the
 * modules under test load. Object.assign returns globalThis itself, which makes host the very
 * object that the global holds and not a copy.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

/** Rows of cells parted by "|": a mark book as one would sketch it. */
async function sheetOf(rows: string, merges: string[] = []): Promise<Sheet> {
  const [sheet] = (await bookOfRows(host, rows)).sheets;
  // Merges are laid over the finished sheet, so the sketch must still leave a place for each
  // covered cell: with C1:D1 merged, the part for D1 is there but empty.
  return withLayout(sheet as Sheet, { merges: merges.map(range) });
}

/**
 * The book has this one sheet and no names, so nothing outside the sheet can bear on the result.
 * The cast goes through unknown because the other fields of a book are left out.
 */
const listIn = (sheet: Sheet, selection: CellRange) =>
  listAt({ sheets: [sheet], names: [] } as unknown as Book, sheet, selection);

/**
 * The upper row leaves A and B empty and has its words in C and E; D1 is empty because the group
 * in C1 stands above both TX1 and TX2. With the pupils joined on, the headings are rows 1 and 2
 * and the marks begin in row 3.
 */
const groups = `|  | Thường xuyên |     | Cuối kỳ
             STT | Tên | TX1 | TX2 | CK`;
const pupils = `1 | An | 8 | 7 | 9
                2 | Bình | 6 | 5 | 7`;

// Each case gives its name, the sketch, the expected range and, where needed, the merges. The
// range begins in the last heading row, not the first: two heading rows above two pupils give
// A2:E4. Where nothing above the pupils is a heading, it begins with the first pupil, as in A1:E2.
// Totals, notes and signatures below must stay out of it, while rows that merely look like them,
// such as an event whose name begins with "Tổng", must stay in.
test.each<[string, string, string, string[]?]>([
  ["groups above the headings", `${groups}\n${pupils}`, "A2:E4", ["C1:D1"]],
  ["groups that are not merged", `${groups}\n${pupils}`, "A2:E4"],
  ["a pupil without marks above the first", `${groups}\n| Mới\n${pupils}`, "A2:E5", ["C1:D1"]],
  [
    "headings merged downwards, and a title right above them",
    `LỚP 9A\nSTT | Tên | Thường xuyên | | CK\n | | TX1 | TX2 |\n| Mới\n${pupils}`,
    "A3:E6",
    ["A1:E1", "A2:A3", "B2:B3", "C2:D2", "E2:E3"],
  ],
  ["a name in two columns", "Họ và tên | | Lớp\nLê | An | 9A\nVũ | Bình | 9A", "A1:C3", ["A1:B1"]],
  ["columns without headings", "| | Toán | Văn\n1 | An | 8 | 7\n2 | Bình | 6 | 5", "A1:D3"],
  ["days as headings", "STT | Tên | 1 | 2\n1 | An | x | P\n2 | Bình | x | x", "A1:D3"],
  [
    "days above those of the week",
    "STT | Tên | Ngày\n | | 1 | 2 | 3\n | | T2 | T3 | T4\n1 | An | | P |\n| Số em vắng | 0 | 1 | 0",
    "A3:E4",
  ],
  ["years as headings", "Lớp | 2023 | 2024 | 2025\n6A | 35 | 36 | 34\n6B | 30 | 31 | 32", "A1:D3"],
  ["numbered columns", `STT | Tên | TX1 | TX2 | CK\nA | B | 1 | 2 | 3\n${pupils}`, "A2:E4"],
  [
    "words on the class right above",
    `Lớp | 9A | Sĩ số | 2\nSTT | Tên | TX | CK\n${pupils}`,
    "A2:E4",
  ],
  ["the name of a group above its pupils", `STT | Tên | TX\nTổ 1\n${pupils}`, "A1:E4"],
  ["no headings", pupils, "A1:E2"],
  ["totals without words", "Tên | TX\nAn | 8\nBình | 6\n| =SUM(B2:B3)\n| =B4/2", "A1:B3"],
  ["typed totals", "Tên | TX\nAn | 8\nBình | 6\nTổng cộng | 14\nTrung bình lớp | 7", "A1:B3"],
  ["a typed total that is wrong", "Việc | Chi\nVở | 9\nBút | 5\nTổng chi | 15", "A1:B3"],
  ...["kết năm học", "duyệt", "vệ sinh", "dọn trường", "ôn tập"].map(
    (event): [string, string, string] => [
      `"Tổng ${event}" as its last event`,
      `Việc | Ngày | Chi\nKhai giảng | 5 | 9\nCắm trại | 26 | 7\nTổng ${event} | 25 | 4`,
      "A1:C4",
    ],
  ),
  [
    "typed statistics",
    "Name | Quiz | Final\nAn | 8 | 7\nBinh | 6 | 5\nChi | 9 | 9\nClass average | 7.7 | 7\nHighest | 9 | 9",
    "A1:C4",
  ],
  [
    "mostly absent pupils",
    "Tên | TX | CK\nAn | v | v\nBình | vắng | v\nChi | 8 | 7\nEm | v | vắng\nHà | v | v",
    "A1:C6",
  ],
  [
    "pupils who are numbered on",
    "STT | Tên | TX | CK\n1 | An | 8 | 9\n2 | Bình | 6 | 7\n3 | Chi | Chuyển trường | Nghỉ\n4 | Em | miễn | hoãn",
    "A1:D5",
  ],
  [
    "signatures right below words",
    "Thứ | Sáng | Chiều\nHai | Nam | Hoa\nBa | Lan | Nam\nNgười lập | Hiệu trưởng",
    "A1:C3",
  ],
  [
    "an absent pupil at its end who has her average",
    "Tên | TX | TB\nAn | 8 | =SUM(B2)/1\nBình | 6 | =SUM(B3)/1\nChi | vắng cả kỳ | =SUM(B4)/1",
    "A1:C4",
  ],
  [
    "an absent pupil at its end, and a column that few have filled",
    "Tên | TX | GK | CK | TB\nAn | 8 | 7 | 5 | =SUM(B2)/1\nBình | 6 | 5 | | =SUM(B3)/1\nChi | vắng | vắng | | =SUM(B4)/1",
    "A1:E4",
  ],
  ["counts", "Nội dung | Số\nSố học sinh nam | 8\nSố học sinh nữ | 6", "A1:B3"],
  ["ratings", "Loại | Số em\nKhá | 8\nTrung bình | 6", "A1:B3"],
  ["a class of one", "Tên | TX\nAn | 8\nTB | =AVERAGE(B2:B2)", "A1:B2"],
  ["a row without content", "Tên | TX\nAn | 8\n|\nBình | 6\nTB | =SUM(B2:B4)", "A1:B4"],
  ["a first row without content", "Tên | TX\n|\nAn | 8\nBình | 6\n| =SUM(B2:B4)", "A1:B4"],
  [
    "notes below",
    `STT | Tên | TX\n1 | An | 8\n2 | Bình | 6\n3 | Chi | 9\nP: có phép\nK: không`,
    "A1:C4",
  ],
  ["one column, and an absent pupil first", "| TX\n| v\n| 8\n| 6", "B1:B4"],
  ["its size below", "Tên | Lớp\nAn | 9A\nBình | 9A\nTổng số học sinh: 2", "A1:B3"],
  [
    "a pupil without a number, who is counted",
    "STT | Tên | TX\n1 | An | 8\n2 | Bình | 6\n| Mới\n| =COUNTA(B2:B4)",
    "A1:C4",
  ],
  [
    "the national head, numbered columns and a total by words right around it",
    `PHÒNG GD | | CỘNG HOÀ\nTRƯỜNG A | | Độc lập\nSỔ ĐIỂM\nSTT | Tên | TX | GK | CK\n(1) | (2) | (3) | (4) | (5)\n${pupils}\n| Tất cả | 14 | 12 | 16`,
    "A5:E7",
    ["A1:B1", "C1:E1", "A2:B2", "C2:E2", "A3:E3"],
  ],
  ["numbers that count on as data", "A | B | C\n1 | 2 | 3\n4 | 6 | 5\n9 | 7 | 8", "A1:C4"],
  [
    "facts above words alone",
    "Tỉ giá | 25400\nTên | Lớp | Quê\nAn | 9A | Huế\nChi | 9B | Vinh",
    "A2:C4",
  ],
  ["a note among its names", "Tên | TX\nAn | 8\nBình | 6\nGhi chú: chưa đủ", "A1:B3"],
  ["an entry called a total", "Ngày | Việc | Chi\n1 | Mua vở | 9\n2 | Tổng vệ sinh | 5", "A1:C3"],
  [
    "lessons that go on",
    "Tiết | T2 | T3\n1 | Văn | Toán\n2 | | Sử\n3 | Lý | Anh",
    "A1:C4",
    ["B2:B3"],
  ],
  [
    "a count that runs down the list",
    "Tên | Lần\nAn | =COUNTIF(A$1:A1,A2)\nBình | =COUNTIF(A$1:A2,A3)\nAn | =COUNTIF(A$1:A3,A4)",
    "A1:B4",
  ],
])("a list with %s", async (_, rows, expected, merges) => {
  const sheet = await sheetOf(rows, merges);
  const { endRow } = range(expected);
  // The selection is one cell: column B in the last row of the expected range, so B4 for A2:E4.
  // From there the search has to find the headings upwards and also stop at once below. Being one
  // column wide, the selection does not cut the list that listAt returns.
  const found = listIn(sheet, { ...range("B1"), startRow: endRow, endRow });
  expect(compactRangeRef(headed(found))).toBe(expected);
});

// Words that could open a total stand here between ordinary entries. A list that broke off at one
// of them would give different ranges from above and from below it.
test.each([
  "Việc | Chi\nVở | 9\nTổng vệ sinh | 5\nBút | 4\nTổng kết năm học | 7\nQuà | 3",
  "Việc | Chi\nTổng vệ sinh | 5\nVở | 9\nBút | 4\nTổng số quà | 18\nQuà | 3",
  "Việc | Chi | Còn\nVở | 9 | 9\nTổng | 5 | 1\nCao nhất | 9 | 9\nKhá | 7 | 5\nQuà | 3 | 5",
  "Việc | Chi\nTổng vệ sinh | =2*5\nTổng kết | =3*5\nVở | =9*5\nTổng số quà | =1*5\nQuà | =8*5",
])("no word ends a list in its middle, from whichever row: %s", async rows => {
  const sheet = await sheetOf(rows);
  // Rows 1 to 5 counted from 0 are rows 2 to 6 of the sheet, so each entry is the starting point
  // once.
  const found = numbers(1, 5).map(row => listIn(sheet, rangeBetween({ row, column: 0 })));
  // The set leaves one range if all five starting points agree, and a second one would fail the
  // comparison below. The sketch with "Còn" has a third column, hence its wider range.
  const ranges = new Set(found.map(list => compactRangeRef(list.rows)));
  expect([...ranges]).toEqual([rows.includes("Còn") ? "A2:C6" : "A2:B6"]);
});

// D3 has only empty neighbours, C3 among them. The walk to the left reaches B3, and the block
// around that cell takes in D3 too, because the headings in row 1 join all four columns.
test("a remark behind empty columns is of the list in whose rows it stands", async () => {
  const sheet = await sheetOf("STT | Tên | Ký | Ghi chú\n1 | An\n2 | Bình | | vắng\n3 | Chi");
  expect(compactRangeRef(headed(listIn(sheet, range("D3"))))).toBe("A1:D4");
});

// All six cells of the column are words, so nothing in the sheet itself sets the title apart from
// the heading or the heading from the names. The COUNTA on the second sheet reads A4:A6, which
// makes row 4 the first pupil and row 3 the heading. That is why listAt gets the whole book here.
test("what another sheet reads tells where a list of words begins", async () => {
  const rows = ["HỌ TÊN HỌC SINH", "Lớp 9A", "Họ tên", "An", "Bình", "Chi"];
  const cells = Object.fromEntries(rows.map((text, i) => [`A${i + 1}`, text]));
  const book = await openBook(host, { Lop: cells, Tong: { A1: "=COUNTA(Lop!A4:A6)" } });
  const list = listAt(book, book.sheets[0] as Sheet, range("A5"));
  expect(compactRangeRef(headed(list))).toBe("A3:A6");
});

test("of a list with subtotals, one group is sorted and all are filtered", async () => {
  const sheet = await sheetOf(
    "STT | Tên | Tiền\nTổ 1\n1 | An | 5\n2 | Bình | 6\n| Cộng | =SUM(C3:C4)\nTổ 2\n1 | Chi | 7\n2 | Em | 9\n| Cộng | =SUM(C7:C8)\n| Tất cả | =C5+C9",
  );
  const rowsAt = (ref: string) => compactRangeRef(listIn(sheet, range(ref)).rows);
  // B5 is the subtotal of the first group and gives that group, rows 3 and 4. B10 is the total of
  // everything and gives the group nearest above it, rows 7 and 8.
  expect(["B4", "B5", "B7", "B10"].map(rowsAt)).toEqual(["A3:C4", "A3:C4", "A7:C8", "A7:C8"]);
  const list = listIn(sheet, range("B8"));
  // The headed range runs over both groups and so has the subtotal and the second group's name
  // inside it; whoever uses it has to reckon with rows that are no pupils. The first subtotal is
  // row 5 of the sheet, counted from 0 as 4.
  expect([compactRangeRef(headed(list)), list.subtotal]).toEqual(["A1:C8", 4]);
});

// No subtotals part these groups, just a row with a name. In each sketch the names are in rows 2
// and 5 and the pupils in rows 3 to 4 and 6 to 7, so that one expectation fits all of them; a row
// 8, where there is one, belongs to no group.
test.each<[names: string, rows: string]>([
  [
    "Tổ 1 and Tổ 2",
    "STT | Tên | TX\n| Tổ 1\n1 | An | 8\n2 | Bình | 6\n| Tổ 2\n3 | Chi | 9\n4 | Em | 5",
  ],
  [
    "Tổ 1 and Tổ 2, behind a column of codes",
    "Mã | Lớp | Tên\n| | Tổ 1\n1 | 6A | An\n2 | 6B | Bình\n| | Tổ 2\n3 | 6A | Chi\n4 | 6B | Em\n| | GVBM",
  ],
  [
    "Nam and Nữ, and ranks over all",
    "STT | Tên | TX\n| Nam\n1 | An | =RANK(D3,D$3:D$7)\n2 | Bình | =RANK(D4,D$3:D$7)\n| Nữ\n3 | Chi | =RANK(D6,D$3:D$7)\n4 | Em | =RANK(D7,D$3:D$7)",
  ],
  [
    "any words, and an average over all",
    "STT | Tên | TX\n| Học bồi dưỡng\n1 | An | 8\n2 | Bình | 6\n| Học phụ đạo\n3 | Chi | 9\n4 | Em | 5\n| | =AVERAGE(C3:C7)",
  ],
])("groups that are called %s are sorted one by one", async (_, rows) => {
  const sheet = await sheetOf(rows);
  // B2 and B5 lie in the rows of the group names and must lead to the pupils below them, not to
  // the group above. In the sketch with codes the names are in column C, so there the search even
  // starts from an empty cell.
  const found = ["B2", "B3", "B5", "B7"].map(ref => listIn(sheet, range(ref)));
  expect(found.map(list => compactRangeRef(list.rows))).toEqual([
    "A3:C4",
    "A3:C4",
    "A6:C7",
    "A6:C7",
  ]);
  // Whichever group is found, the range for a filter is the same and spans both.
  expect(new Set(found.map(list => compactRangeRef(headed(list))))).toEqual(new Set(["A1:C7"]));
});

test.each([
  "Danh sách gồm 2 học sinh",
  "GVBM | | TTCM",
  "Xác nhận của nhà trường",
  "Năm học trước | 7.1",
  "Điểm chuẩn | 5 | 5",
  "Trung bình khối | 6.8",
  "Giỏi | 1",
])("%s, right below the last pupil, is none", async note => {
  // The bar before the note leaves A4 empty, so the note stands below the names while the running
  // numbers have already ended. In the second sheet it begins in A4, where no missing number can
  // tell it from a pupil.
  const numbered = await sheetOf(
    `STT | Tên | TX | CK\n1 | An | 8 | 7\n2 | Bình | 6 | 5\n| ${note}`,
  );
  const named = await sheetOf(`Tên | TX | CK\nAn | 8 | 7\nBình | 6 | 5\n${note}`);
  // The search starts in the note's own row, and for some notes from an empty B4. It still has to
  // give the two pupils above.
  expect([numbered, named].map(sheet => compactRangeRef(listIn(sheet, range("B4")).rows))).toEqual([
    "A2:D3",
    "A2:C3",
  ]);
});

// The numbers start again at 1 in row 7, and just the first section has a total, 5 + 6 = 11 in row
// 5. Neither may end the list: the group is rows 7 and 8, but the headings are still those of row
// 1.
test("sections that are numbered I and II are groups of one list", async () => {
  const sheet = await sheetOf(
    "TT | Việc | Tiền\nI | Thu\n1 | Quỹ | 5\n2 | Quà | 6\n | Cộng thu | 11\nII | Chi\n1 | Chổi | 7\n2 | Nước | 9",
  );
  const list = listIn(sheet, range("B7"));
  expect([compactRangeRef(list.rows), compactRangeRef(headed(list))]).toEqual(["A7:C8", "A1:C8"]);
});

// Below each other, the second title and its headings in rows 6 to 8 end the first list. Beside
// each other, it is column C that parts them, empty in all three rows; the title in row 1 is not
// merged here and so does not bridge it.
test("two classes below each other, and beside each other under one title, are two lists", async () => {
  const below = await sheetOf(`LỚP A\n${groups}\n${pupils}\nLỚP B\n${groups}\n${pupils}`);
  const beside = await sheetOf("HAI LỚP | | | | 9B\nTên | TX | | Tên | TX\nAn | 8 | | Chi | 7");
  const found = [
    listIn(below, range("B4")),
    listIn(below, range("B10")),
    listIn(beside, range("D3")),
  ];
  expect(found.map(list => compactRangeRef(headed(list)))).toEqual(["A3:E5", "A8:E10", "D2:E3"]);
});

// Years are numbers, yet they must become names and not values, so the series begin in row 2. In
// the second sketch row 2 merely numbers the columns: the names come from row 1 and the values
// begin in row 3.
test.each([
  ["Lớp | 2023 | 2024 | 2025\n6A | 35 | 36 | 34", "2023 $B$2 2024 $C$2 2025 $D$2"],
  ["STT | Tên | TX | CK\n(1) | (2) | (3) | (4)\n1 | An | 8 | 7", "TX $C$3 CK $D$3"],
])("a chart calls the columns by their names", async (rows, expected) => {
  const book = await bookOfRows(host, rows);
  const { series } = newChart(book, book.sheets[0] as Sheet, range("A1:D3"), "column", "").chart;
  // Splitting at "!" and ":" takes the first cell out of a reference to values: a sheet's
  // $B$2:$B$3 gives $B$2, enough to see where the series begins.
  const found = series.map(({ name, valuesRef }) => `${name} ${valuesRef?.split(/[!:]/)[1]}`);
  expect(found.join(" ")).toBe(expected);
});

// The cells are bare numbers that hint at no heading or total, so the result can come from the
// table's own counts alone. One header row and one totals row off A1:B4 leave A2:B3, and the
// heading is row 0. The selected B4 is the totals row itself; overlapping the table is enough.
test("a table says itself where its headings and totals are", async () => {
  const sheet = await sheetOf("1 | 2\n3 | 4\n5 | 6\n7 | 8");
  const counts = { headerRowCount: 1, totalsRowCount: 1 };
  const table = { range: range("A1:B4"), ...counts, showRowStripes: true, showColumnStripes: true };
  const found = listIn(withLayout(sheet, { tables: [table] }), range("B4"));
  expect(found).toMatchObject({ headings: 0, rows: range("A2:B3") });
});

// The first filter ends in row 4, one short of the pupil in row 5; the second reaches down to the
// average in row 6. Both must end in row 5, although the average itself reads no further than row
// 4. The row with a name and no mark stays inside.
test("a filter takes in who was added right below it, and leaves its totals out", async () => {
  const sheet = await sheetOf("Tên | TX\nAn | 8\nlạ\nBình | 6\nChi | 9\nTB | =AVERAGE(B2:B4)");
  for (const filtered of ["A1:B4", "A1:B6"]) {
    const filter = { range: range(filtered), columns: [] };
    // The last character of the reference is its row, which works as long as that has one digit:
    // A1:B6 gives A6, the row of the average.
    const last = range(`A${filtered.at(-1)}`);
    expect(headed(listIn(withLayout(sheet, { filter }), last))).toEqual(range("A1:B5"));
  }
});

/** Three marks, weighed by a row of the head or of the foot. */
const weighed = (row: number, weights = "$C$2:$E$2") => `=SUMPRODUCT(${weights},C${row}:E${row})`;

// The expected text is the range of the pupils and then the row that names the columns, counted
// from 1. Rows that the formulas hold fixed, such as weights in row 2, are no pupils, so the
// pupils begin in row 3. In the last case the fixed row has the same formula as the rest and
// therefore is a pupil: A2:C4.
test.each<[what: string, rows: string, expected: string, merges?: string[]]>([
  [
    "weights",
    `STT | Tên | TX | GK | CK | TB\n| Hệ số | 1 | 2 | 3\n1 | An | 8 | 7 | 9 | ${weighed(3)}\n2 | Bình | 6 | 5 | 7 | ${weighed(4)}`,
    "A3:F4 1",
  ],
  [
    "weights below headings that are merged downwards",
    `STT | Tên | TX | GK | CK | TB\n| | 1 | 2 | 3\n1 | An | 8 | 7 | 9 | ${weighed(3)}\n2 | Bình | 6 | 5 | 7 | ${weighed(4)}`,
    "A3:F4 1",
    ["A1:A2", "B1:B2", "F1:F2"],
  ],
  [
    "weights with a name",
    `STT | Tên | TX | GK | CK | TB\n| Hệ số | 1 | 2 | 3\n1 | An | 8 | 7 | 9 | ${weighed(3, "HE_SO")}\n2 | Bình | 6 | 5 | 7 | ${weighed(4, "HE_SO")}`,
    "A3:F4 1",
  ],
  [
    "weights below the last pupil",
    `STT | Tên | TX | GK | CK | TB\n1 | An | 8 | 7 | 9 | ${weighed(2, "$C$4:$E$4")}\n2 | Bình | 6 | 5 | 7 | ${weighed(3, "$C$4:$E$4")}\n| Hệ số | 1 | 2 | 3`,
    "A2:F3 1",
  ],
  [
    "prices",
    "Tên | Vở | Bút | Tiền\nĐơn giá | 8 | 3\nAn | 2 | 1 | =B3*B$2+C3*C$2\nBình | 6 | 5 | =B4*B$2+C4*C$2",
    "A3:D4 1",
  ],
  [
    "answers and weights",
    "Tên | Câu 1 | Câu 2 | Điểm\nĐáp án | A | B\nĐiểm tối đa | 4 | 6\nAn | A | C | =SUM((B4:C4=B$2:C$2)*B$3:C$3)\nBình | D | B | =SUM((B5:C5=B$2:C$2)*B$3:C$3)",
    "A4:D5 1",
  ],
  [
    "the marks of the first pupil, who has the same formula",
    "Tên | Cao | So với An\nAn | 150 | =B2/B$2\nBình | 160 | =B3/B$2\nChi | 155 | =B4/B$2",
    "A2:C4 1",
  ],
])(
  "%s, which all pupils work with: from every row, the list is the same",
  async (_, rows, expected, merges) => {
    const sheet = await sheetOf(rows, merges);
    // One case reads its weights through the name HE_SO, which stands for C2:E2; without it in the
    // book, nothing would link the formulas to that row.
    const book = { sheets: [sheet], names: [{ name: "HE_SO", formula: "Lop!$C$2:$E$2" }] };
    const found = rows.split("\n").map((_, row) => {
      const list = listAt(book as unknown as Book, sheet, rangeBetween({ row, column: 1 }));
      // Without a row of names the number is -1 + 1 = 0, which no case expects, so a missing one
      // shows up as a failure.
      return `${compactRangeRef(list.rows)} ${(list.names ?? -1) + 1}`;
    });
    expect([...new Set(found)]).toEqual([expected]);
  },
);

test.each<[merges: string, rows: string, lists: string]>([
  ["A1:D1", "DANH SÁCH\n\nTên | TX\nAn | 8\nBình | 6", "A1 A3:B5"],
  [
    "A1:E1 D2:E2",
    "HAI LỚP\n9A | | | 9B\nTên | TX | | Tên | TX\nAn | 8 | | Chi | 7\nBình | 6 | | Em | 9",
    "A3:B5 D3:E5",
  ],
])(
  "with titles merged as %s, each cell finds a list: that of its columns, or itself",
  async (merges, rows, lists) => {
    const sheet = await sheetOf(rows, merges.split(" "));
    // A1:E5 covers both sketches. Empty cells are left out, as they need not belong to a list.
    const places = [...placesIn(range("A1:E5"))].filter(place => isFilled(sheet, place));
    const found = places.map(place => compactRangeRef(headed(listIn(sheet, rangeBetween(place)))));
    // Sorting makes the text independent of the order in which the cells were visited. In the
    // first sketch the title, parted from the list by an empty row, finds just itself, A1.
    expect([...new Set(found)].sort().join(" ")).toBe(lists);
  },
);

/**
 * Headings are in row 3, four equal pupils in rows 4 to 7 and the total in row 8.
 */
const class9 = `Lớp 9A\n\nSTT | Tên | TX | CK\n${"1 | An | 8 | 7\n".repeat(4)}| TB | =SUM(C4:C7)`;

// One column stands for the whole list, so C4:C6 gives A3:D7. B5:C6 keeps its columns but takes
// all rows, as no heading is selected. B3:D5 has the heading and a pupil, so it also ends the list
// at row 5. A3:D3 has the heading but no pupil and cuts no rows. A:C is whole columns, which limit
// the columns alone.
test.each([
  ["D5", "A3:D7"],
  ["C4:C6", "A3:D7"],
  ["A3:D3", "A3:D7"],
  ["B5:C6", "B3:C7"],
  ["B3:D5", "B3:D5"],
  ["A1:D12", "A3:D7"],
  ["A:C", "A3:C7"],
])("the selection %s means the list %s", async (selected, expected) => {
  const found = listIn(await sheetOf(class9), range(selected));
  expect(compactRangeRef(headed(found))).toBe(expected);
});

test("running numbers and balances belong to the rows, marks and counts to the pupils", async () => {
  const sheet = await sheetOf(
    "1 | 5 | 8 | =B1\n=A1+1 | 6 | =C1+1 | =D1+B2\n | 4 | 6 |\n=A2+1 | 7 | 9 | =D2+B4",
  );
  // A column runs if more than half of its filled cells after the first read their own column
  // further up. In A both of two do, A4 across the gap in row 3, and likewise in D. In C it is one
  // of three, and 2 * 1 is not more than 3; B has no formula at all.
  expect(runningColumns(sheet, range("A1:D4"))).toEqual([0, 3]);
});
