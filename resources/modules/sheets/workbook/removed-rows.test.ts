/*
 * Checks how formulas get over the deletion of rows they read. Running balances close the gap,
 * lines of another sheet keep what they showed of a deleted pupil, and other readers stop the
 * deletion with an error that names them. The tests delete rows through one helper and compare the
 * formulas or values that the cells then show.
 */
import { expect, test, vi } from "vitest";
import { inputAt } from "./cell-texts.ts";
import type { Book, Sheet } from "./model.ts";
import { removeLines } from "./structure.ts";
import { at, bookOfRows, openBook } from "./testing.ts";

const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

const sheetOf = (book: Book, index = 0) => book.sheets[index] as Sheet;
/**
 * Takes row numbers as the sheet shows them, from 1, while removeLines counts from 0.
 */
const without = (book: Book, start: number, end = start) =>
  removeLines(book, sheetOf(book), "row", { start: start - 1, end: end - 1 });
const shows = (book: Book, refs: string, index = 0) =>
  refs.split(" ").map(ref => inputAt(book, sheetOf(book, index), at(ref)));

const cashBook = `Thu | Chi | Tồn
  0 | 0 | 900
  500 | 0 | =C2+A3-B3
  0 | 200 | =C3+A4-B4
  100 | 0 | =C4+A5-B5
  0 | 50 | =C5+A6-B6
  Tồn cuối kỳ | | =C6`;

// Without row 3, the formula of row 4 first reads C2 instead of C3 and then moves up, which gives
// =C2+A3-B3. Without row 6, the closing balance reads C5.
test.each([
  ["in the middle", 4, 4, ["=C2+A3-B3", "=C3+A4-B4", "=C4+A5-B5", "=C5"]],
  ["and the next", 4, 5, ["=C2+A3-B3", "=C3+A4-B4", "=C4"]],
  ["right below the opening balance", 3, 3, ["=C2+A3-B3", "=C3+A4-B4", "=C4+A5-B5", "=C5"]],
  ["at the end", 6, 6, ["=C2+A3-B3", "=C3+A4-B4", "=C4+A5-B5", "=C5"]],
])("a balance runs on without an entry %s", async (_, start, end, balances) => {
  const book = without(await bookOfRows(host, cashBook), start, end);
  expect(shows(book, balances.map((_, i) => `C${i + 3}`).join(" "))).toEqual(balances);
});

test.each([
  ["with what was there before", "=D1+A2-B2"],
  ["with nothing", "=A2-B2"],
])("where the first entry goes, the next begins the balance %s", async (_, first) => {
  // The new first entry can't go on reading C2, which is gone, so it takes the form of the old
  // first one.
  const rows = `Thu | Chi | Tồn | 900\n 5 | 1 | ${first}\n 6 | 2 | =C2+A3-B3\n 7 | 3 | =C3+A4-B4`;
  expect(shows(without(await bookOfRows(host, rows), 2), "C2 C3")).toEqual([first, "=C2+A3-B3"]);
});

test.each([
  ["the opening balance", 2, "Lop!C3"],
  ["a number that one other cell reads", 6, "Lop!E1"],
])("%s cannot be deleted", async (_, row, user) => {
  // The added formula lands in E1, the only reader of A6.
  const book = await bookOfRows(host, cashBook.replace("Tồn\n", "Tồn | | =A6*2\n"));
  expect(() => without(book, row)).toThrow(user.replace("Lop!", ""));
});

const twoSheets = () =>
  openBook(host, {
    Lop: {
      ...{ A1: "Tên", A2: "An", A3: "Bình", A4: "Chi", B2: "=C2*2", B3: "=C3*2", B4: "=C4*2" },
      ...{ C2: 4, C3: 5, C4: 6, B5: "=AVERAGE(B2:B4)", B6: "=MAX(B2:B4)" },
    },
    DiemDanh: {
      ...{ A3: "=Lop!A2", A4: "=Lop!A3", A5: "=Lop!A4", B4: "v", C4: '=COUNTIF(B4,"v")' },
      ...{ D3: '=IF(Lop!A2="","",Lop!A2)', D4: '=IF(Lop!A3="","",Lop!A3)', E3: "=Lop!B2" },
      E4: "=Lop!B3",
    },
    Tong: { A1: "=Lop!B5", A2: "=Lop!B6" },
  });

test("a line of another sheet stays, with the name of the pupil who is gone", async () => {
  const book = without(await twoSheets(), 3);
  // A4 takes the typed name from the deleted row. D4 and E4 are no plain references to typed
  // cells, so they keep their own last values.
  expect(shows(book, "A3 A4 A5 B4 C4 D4 E4", 1)).toEqual([
    ...["=Lop!A2", "Bình", "=Lop!A3", "v", '=COUNTIF(B4;"v")', "13", "13"],
  ]);
  expect(shows(book, "A1 A2", 2)).toEqual(["=Lop!B4", "=Lop!B5"]);
});

test("an average of the class stays while another sheet reads it", async () => {
  const book = await twoSheets();
  // B5 is unlike the formulas above and below it, so its reader is not taken for a pupil's line.
  expect(() => without(book, 5)).toThrow("Tong!A1");
});
