/*
 * Types a number into A1 and a text with a doubtful mark into A2 below it, to hold how the
 * neighbour and the cell's number format decide whether that mark parts decimals or thousands.
 */
import { expect, test, vi } from "vitest";
import { valueAt } from "./cells.ts";
import type { Sheet } from "./model.ts";
import { formatCells } from "./styles.ts";
import { at, openBook, range } from "./testing.ts";
import { typeInto } from "./writing.ts";

const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

// Three digits after a point are the doubtful case: below 8,5 "7.125" is 7125, but "7.25" and
// "0.125" cannot be thousands. In a percent format 12.345 means 12.345%, stored as 0.12345.
test.each<[above: string, numberFormat: string, input: string, value: number]>([
  ["320,5", "General", "350.000", 350_000],
  ["5%", "General", "25.450", 25_450],
  ["8,5", "0.0", "7.125", 7125],
  ["8,5", "0.0", "7.25", 7.25],
  ["5%", "0.00%", "12.345", 0.12345],
  ["8,5", "General", "0.125", 0.125],
  ["8,5", "General", "250,000", 250_000],
])("below %s, in the format %s, %s is %d", async (above, numberFormat, input, value) => {
  const book = await openBook(host, { So: { H1: 1 } });
  const sheet = typeInto(book, book.sheets[0] as Sheet, at("A1"), above);
  const formatted = formatCells(sheet, range("A2"), { numberFormat });
  expect(valueAt(typeInto(book, formatted, at("A2"), input), at("A2"))).toBe(value);
});
