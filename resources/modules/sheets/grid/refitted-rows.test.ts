// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { withCells } from "../workbook/cells.ts";
import { changeLines } from "../workbook/lines.ts";
import { type Book, type Sheet, type StyleDelta, withSheet } from "../workbook/model.ts";
import { type Shifting, shiftLines } from "../workbook/structure.ts";
import { formatCells, plain } from "../workbook/styles.ts";
import { at, openBook, range } from "../workbook/testing.ts";
import { typeInto } from "../workbook/writing.ts";
import { geometryOf } from "./geometry.ts";

/**
 * Hoisted above the imports, so that both globals exist before any imported module runs. The host
 * is returned because `openBook` needs it.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  /** Lines break where the words say so. */
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 1 }) });
  }
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

const lines = (count: number) => Array(count).fill("Khá").join("\n");

/** Rows that are fitted to four lines, and to one; low on purpose, the second with a remark; and set by hand. */
async function opened(): Promise<Book> {
  // In points, as a file has them, while the table below expects pixels: 15 here are 20 there.
  const heights = [60, 15, 9, 15, 60];
  const rows = heights.map((height, row) => ({
    row,
    height,
    hidden: false,
    customHeight: row > 3,
  }));
  // C1 has two lines beside the four of B1, so when B1 shrinks to one, C1 decides the height of
  // the first row.
  const remarks = { B1: lines(4), C1: lines(2), B2: "Khá", B4: lines(4), B5: lines(4) };
  const stored = { A1: 8, A2: 8, A3: 8, A4: 8, A5: 8, ...remarks };
  const book = await openBook(host, { Lop: stored }, {}, { rows });
  // Wrapping has to be on in the style that cells fall back to. Without it `neededHeight` would
  // count one line for each text, whatever breaks it has.
  return { ...book, file: { ...book.file, styles: [{ ...plain, wrapText: true }] } };
}

type Step = (book: Book) => Book;
/**
 * Takes the sheet from the book it is given, not from the one first opened, so that each step
 * builds on those before it.
 */
const onSheet =
  (change: (sheet: Sheet, book: Book) => Sheet): Step =>
  book =>
    withSheet(book, change(book.sheets[0] as Sheet, book));
const type = (ref: string, text: string) =>
  onSheet((sheet, book) => typeInto(book, sheet, at(ref), text));
const format = (ref: string, style: StyleDelta) =>
  onSheet(sheet => formatCells(sheet, range(ref), style));
/** What a formula of the row says since one of its marks was typed. */
const result = (ref: string, value: string | number) =>
  onSheet(sheet => withCells(sheet, [[at(ref), { value, formula: "A1", computed: true }]]));
const hide = onSheet(sheet =>
  changeLines(sheet, { kind: "set-rows-hidden", start: 0, end: 0, hidden: true }),
);
/**
 * Goes through the whole book rather than `onSheet`, as `shiftLines` returns a book.
 */
const shift =
  (kind: "insert-rows" | "insert-cols" | "remove-cols", index: number): Step =>
  book =>
    shiftLines(book, book.sheets[0] as Sheet, { kind, index, count: 1 } as Shifting);

// Each case has its steps and then the refitted rows, counted from 0, with their pixels; an empty
// record means that the file's heights hold. Several plain lines need 20 each and 1 more, so two
// give 41, three 61 and five 101. A single one falls back to the usual 20.
test.each<[string, Step[], Record<number, number>]>([
  ["marks", ["A1", "A2", "A3", "A4"].map(ref => type(ref, "9")), {}],
  ["a colour", [format("A1:C5", { fillColor: "#ffff00" })], {}],
  ["a remark as long as before", [type("B1", `${lines(3)}\nGiỏi`)], {}],
  ["one that is a line shorter", [type("B1", lines(3))], { 0: 61 }],
  ["one that is shorter than that beside it", [type("B1", "Khá")], { 0: 41 }],
  [
    "one that just fits its line",
    [type("B1", "Em học tốt hơn, đọc to và rõ hơn nhiều rồi"), type("C1", "")],
    { 0: 41 },
  ],
  ["the end of both", [type("B1", ""), type("C1", "")], { 0: 20 }],
  ["longer ones", ["B1", "B2", "B3"].map(ref => type(ref, lines(5))), { 0: 101, 1: 101, 2: 101 }],
  ["a shorter one in a row that was set by hand", [type("B5", "Khá")], {}],
  ["a shorter one in a row that is hidden then", [type("B1", "Khá"), hide], { 0: 41 }],
  ["a row above", [shift("insert-rows", 0), type("B2", "Khá"), type("A4", "9")], { 1: 41 }],
  ["a column before", [shift("insert-cols", 0), type("C1", "Khá"), type("B3", "9")], { 0: 41 }],
  ["the loss of the remarks' column", [shift("remove-cols", 1)], { 0: 41 }],
  ["the loss of another column", [shift("remove-cols", 0)], {}],
  ["longer and shorter results", [result("D2", lines(3)), result("B1", "Khá")], { 0: 41, 1: 61 }],
  ["larger letters", [format("A2", { fontSize: 20 })], { 1: 34 }],
  ["their end", [format("A2", { fontSize: 20 }), type("A2", "")], { 1: 34 }],
])("rows are fitted to their words after %s", async (_, steps, expected) => {
  const book = steps.reduce((now, step) => step(now), await opened());
  const { refitted } = geometryOf(book, book.sheets[0] as Sheet);
  // Compares the whole map, so a row that was refitted without need fails the test as well as one
  // that was missed.
  expect(Object.fromEntries(refitted)).toEqual(expected);
});
