/*
 * Checks how typed text becomes a cell's content through `parseInput` and is written back by
 * `inputOf`, on small workbooks opened through a stubbed host.
 */
import { expect, test, vi } from "vitest";
import { formatFromInput, formatValue, inputOf, parseInput } from "./input.ts";
import { openBook } from "./testing.ts";

/**
 * Hoisted above the imports, so that `tavri` is there before the tested modules load.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "en", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

// Blanks between digits would keep the last one a text, were it not for the cell's own number
// format.
test.each([
  ["1.250.000đ", 1_250_000],
  ["250,000 VNĐ", 250_000],
  ["2đ", "2đ"],
  ["1 250 000", 1_250_000],
])("the amount %s", async (input, value) => {
  const book = await openBook(host, { Thu: { A1: 1 } });
  expect(parseInput(book, input, { numberFormat: "#,##0" }).value).toBe(value);
});

test("in an English window numbers, dates and formulas are written as in a Vietnamese one", async () => {
  const book = await openBook(host, { Diem: { A1: 1 } });
  const typed = ["8,5", "1.250", "5/9/2025", "=ROUND(A1;1)+0,5"].map(input => {
    const content = parseInput(book, input);
    return [content.formula ?? content.value, inputOf(book, content, content)];
  });
  expect(typed).toEqual([
    [8.5, "8,5"],
    [1250, "1250"],
    [45_905, "05/09/2025"],
    ["ROUND(A1,1)+0.5", "=ROUND(A1;1)+0,5"],
  ]);
  expect(formatValue(book, 1250.5, formatFromInput("#.##0,00"))).toBe("1.250,50");
});
