/*
 * Checks which addresses `navTarget` turns into a number and which stay text, decoded where
 * possible.
 */
import { expect, test } from "vitest";
import { navTarget } from "./nav-target.ts";

// A missing number gives 0, as `Number("")` does.
test.each([
  ["docnav://block/7", 7],
  ["docnav://block/", 0],
  ["pdfnav://page/12", 12],
  ["mdnav://block/x", "mdnav://block/x"],
  ["docnav://heading/7", "docnav://heading/7"],
  ["sheetnav://7", "sheetnav://7"],
  ["sheetnav://B%E1%BA%A3ng%201!A1", "sheetnav://Bảng 1!A1"],
  ["sheetnav://100%", "sheetnav://100%"],
])("%s leads to %s", (address, target) => {
  expect(navTarget(address)).toBe(target);
});
