/*
 * Checks the merge letter by letter on whole texts. Each row holds the common text, the own
 * version, the other one and the result; where both write in one place, the own letters come
 * first.
 */
import { expect, test } from "vitest";
import { mergeTexts } from "./merged-texts.ts";

// Where "hai" is deleted while " c" is written behind it, only " c" stays, on a line of its own.
test.each([
  ["a word grows where the other writes too", "một h", "một hai", "một h ba", "một hai ba"],
  [
    "both write the same words side by side",
    "lời của",
    "lời của Lan",
    "lời củavà của ",
    "lời của Lanvà của ",
  ],
  ["an accent comes late", "tie", "tiế", "tie b", "tiế b"],
  ["both write the first words", "", "a", "b", "ab"],
  [
    "one deletes a line, and the other writes in it",
    "a\nhai\nb",
    "a\nb",
    "a\nhai c\nb",
    "a\n c\nb",
  ],
  ["each changes a word of its own", "a b c", "x b c", "a b y", "x b y"],
])("%s", (_, before, own, theirs, merged) => {
  expect(mergeTexts(before, own, theirs)).toBe(merged);
});
