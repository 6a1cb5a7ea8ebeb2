/*
 * Checks the text that toldCell gives for cells whose missing result, font, format or digits call
 * for special care.
 */
import { expect, test } from "vitest";
import type { CellData, CellStyle } from "../records/index.ts";
import { toldCell } from "./told.ts";

// biome-ignore format: a table
test.each<[string, Partial<CellData>, Partial<CellStyle>, string]>([
  ["a formula that never had a result", { value: null, formula: "=A1" }, {}, "⟦not computed⟧"],
  ["a pupil who has left", { value: "Trần An" }, { strikethrough: true }, "~~Trần An~~"],
  ["a tick", { value: "ü" }, { fontFamily: "Wingdings" }, "✓"],
  ["a number that its format hides", { value: 8 }, { numberFormat: ";;;" }, ""],
  ["a day of a workbook that counts from 1904", { value: 0 }, { numberFormat: "dd/mm/yyyy" }, "01/01/1904"],
  ["a number of many digits", { value: 7.249999999999 }, {}, "7,25"],
])("%s", (_, cell, style, text) => {
  // The workbook counts from 1904 in each case, so the value 0 is the first day of that year.
  expect(toldCell({ value: null, ...cell }, style, true)).toBe(text);
});
