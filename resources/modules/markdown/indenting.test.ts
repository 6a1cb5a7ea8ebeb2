/*
 * Checks indented on plain strings, with no field or undo history involved. The first table moves
 * lines in and then out again, and the second moves a single line one way, for cases such as
 * renumbering and lines that must stay.
 */
import { expect, test } from "vitest";
import { indented } from "./indenting.ts";

/** Lines by their numbers. Shift+Tab takes back what Tab does. */
test.each([
  ["- a\n- b\n- c", [0, 2], "- a\n    - b\n    - c"],
  ["- a\n- b\n  - c\n- d", [1, 2], "- a\n    - b\n      - c\n- d"],
  ["- a\n  - b\n- [ ] c", [2, 2], "- a\n  - b\n  - [ ] c"],
  ["> - a\n> - ", [1, 1], "> - a\n>     - "],
  ["1. a\n2. b\n\n   - x\n3. c", [1, 1], "1. a\n    1. b\n\n       - x\n2. c"],
  ["1. a\n1. b\n1. c", [1, 1], "1. a\n    1. b\n1. c"],
  ["12. a\n20. b\n- x\n23. c", [2, 2], "12. a\n20. b\n    - x\n23. c"],
  ["100. a\n101. b", [1, 1], "100. a\n        1. b"],
  ["```\nx\n\ty", [1, 2], "```\n\tx\n\t\ty"],
])("%j goes in and out again", (text, [first = 0, last = 0], inside) => {
  // For "100. a" the words begin at column 5, which takes two levels of four, so "101. b" goes in
  // by 8 columns and counts from 1.
  expect(indented(text, first, last, false)).toBe(inside);
  expect(indented(inside, first, last, true)).toBe(text);
});

// Where "9. c" becomes "10. c", its label is one column wider, so the list within it moves from 3
// columns to 4.
test.each([
  ["no item above it", "a\n- b\n  - c", 2, false, "a\n- b\n  - c"],
  ["no item", "a\n\nb", 2, false, "a\n\nb"],
  ["words further in", "      a", 0, true, "  a"],
  ["code of an item", "- a\n\n  ```\n    b\n  ```", 3, true, "- a\n\n  ```\n  b\n  ```"],
  ["others below it", "- a\n  1. b\n  2. c\n\n  d", 1, true, "- a\n1. b\n   1. c\n\n   d"],
  ["others that tell who is who", "12. a\n15. b\n20. c", 1, false, "12. a\n    1. b\n20. c"],
  ["a number of its own, further in", "  12. a\n  15. b", 0, true, "12. a\n  15. b"],
  ["one that goes on", "12. a\n20. b\n    1. c\n23. d", 2, true, "12. a\n20. b\n21. c\n23. d"],
  ["a number that grows", `8. a\n   1. b\n9. c\n   - d`, 1, true, "8. a\n9. b\n10. c\n    - d"],
])("a line with %s: %j", (_, text, line, isBack, changed) => {
  expect(indented(text, line, line, isBack)).toBe(changed);
});
