/*
 * Checks that page lists keep their written order and that invalid ones give undefined.
 */
import { expect, test } from "vitest";
import { pagesIn } from "./page-range.ts";

test.each([
  ["3, 1-2; 5 – 5", [2, 0, 1, 4]],
  ["4-6", undefined],
  ["0", undefined],
  ["3-1", undefined],
  ["1 2", undefined],
])("of five pages, %j names %j", (text, pages) => {
  expect(pagesIn(text, 5)).toEqual(pages);
});
