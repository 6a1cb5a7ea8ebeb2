/*
 * Checks that quoted words are found across the lines of a page and can be replaced there:
 * placesOf gives the stretches, and textsWith builds the new lines from them.
 */
import { expect, test } from "vitest";
import { placesOf, textsWith } from "./quotes.ts";

/**
 * Raised digits are lines of their own here, so "10⁵" runs over two of them.
 */
const lines = ["Câu 1. Tính 10", "5", "+ x", "2", "− 4", "2x = 4 \uf0de x", "An", "8", "Hết 4"].map(
  text => ({ text }),
);

test.each([
  ["Tính", ["Tính"]],
  ["10⁵ + x² − 4", ["10", "5", "+ x", "2", "− 4"]],
  ["4 ⇒ x", ["4 \uf0de x"]],
  ["An | 8", ["An", "8"]],
  ["Hết", ["Hết"]],
  ["Xong", undefined],
  ["A ⇒ n", undefined],
  ["x² + 4", undefined],
])("%s is found in the lines of the page", (words, found) => {
  const [stretches] = placesOf(lines, words);
  expect(stretches?.map(({ line, from, to }) => line.text.slice(from, to))).toEqual(found);
});

test.each([
  ["4", "5", ["− 5", "2x = 5 \uf0de x", "Hết 5"]],
  ["x² − 4", "x³ − 9", ["+ x", "3", "− 9"]],
  ["x² − 4", "y", undefined],
])("%s becomes %s wherever it stands", (words, others, texts) => {
  const corrected = textsWith(placesOf(lines, words), others);
  expect(corrected && lines.flatMap(line => corrected.get(line) ?? [])).toEqual(texts);
});
