/*
 * Checks which formulas travel with a row and which belong to the place it leaves. Each test opens
 * a small book from rows of text, sorts it or moves one row, and compares what the cells hold as
 * typed. Ordinary formulas follow their row, while balances and running numbers stay where they
 * are, as do references to them from another sheet.
 */
import { expect, test, vi } from "vitest";
import { inputAt } from "../cell-texts.ts";
import type { Book, Sheet } from "../model.ts";
import { shiftLines } from "../structure.ts";
import { at, cellsOf, openBook, range } from "../testing.ts";
import { sortRows } from "./sorting.ts";

/**
 * Hoisted, so that the global `tavri` is there before the imported modules load.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

const first = (book: Book) => book.sheets[0] as Sheet;
/**
 * Indexes count from 0: sheet row 4 goes above row 3, so Phấn passes Quỹ and Chi passes Bình.
 */
const up = (book: Book) =>
  shiftLines(book, first(book), { kind: "move-rows", index: 3, count: 1, before: 2 });

const cashBook = `Việc | Thu | Chi | Tồn
  Đầu kỳ | | | 900
  Quỹ | 5 | | =D2+B3-C3
  Phấn | | 3 | =D3+B4-C4
  Sách | 1 | 2 | =D4+B5-C5`;
const pupils = "Tên | | | TT\n An | | | 1\n Bình | | | =D2+1\n Chi | | | =D3+1\n Dũng | | | =D4+1";

test("two steps of a sum change places with their formulas", async () => {
  const book = await openBook(host, {
    Luong: cellsOf("Lương | 100\n Phụ cấp | =B1*10%\n Thuế | =B2*5%"),
  });
  const after = shiftLines(book, first(book), { kind: "move-rows", index: 2, count: 1, before: 1 });
  const shown = ["A2", "B2", "A3", "B3"].map(ref => inputAt(after, first(after), at(ref)));
  // The tax read row 2, which now stands in row 3, so B2 becomes B3; B1 has not moved.
  expect(shown).toEqual(["Thuế", "=B3*5%", "Phụ cấp", "=B1*10%"]);
});

test.each<[what: string, rows: string, step: (book: Book) => Book, words: string]>([
  [
    "sorted",
    cashBook,
    book => sortRows(book, first(book), range("A2:D5"), 0, "rising"),
    "Đầu kỳ Phấn Quỹ Sách",
  ],
  ["moved", cashBook, up, "Đầu kỳ Phấn Quỹ Sách"],
  ["moved", pupils, up, "An Chi Bình Dũng"],
])("balances and numbers go on from row to row after one is %s", async (_, rows, step, words) => {
  const book = await openBook(host, { So: cellsOf(rows), Tong: { A1: "=So!D4" } });
  const after = step(book);
  const shown = (of: Book, refs: string, index = 0) =>
    refs.split(" ").map(ref => inputAt(of, of.sheets[index] as Sheet, at(ref)));
  expect(shown(after, "A2 A3 A4 A5").join(" ")).toBe(words);
  expect(shown(after, "D2 D3 D4 D5")).toEqual(shown(book, "D2 D3 D4 D5"));
  // Had the reference followed Phấn's row, it would now say D3.
  expect(shown(after, "A1", 1)).toEqual(["=So!D4"]);
});
