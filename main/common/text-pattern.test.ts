/*
 * A match comes back as the text spells it, however its accents are composed, and a plain "e"
 * finds neither "ê" nor "é".
 */
import { expect, test } from "vitest";
import { textPattern } from "./text-pattern.ts";

/**
 * Circumflexes are joined to their letters, tones stand apart.
 */
const halfway = "Tiê\u0301ng Viê\u0323t";

test.each([
  ["Tiếng Việt", halfway, [halfway]],
  [halfway, "TIẾNG VIỆT".normalize("NFD"), ["TIẾNG VIỆT".normalize("NFD")]],
  ["Đợi", "đơ\u0323i", ["đơ\u0323i"]],
  ["e", "ê é".normalize("NFD"), null],
  ["한", "한".normalize("NFD"), ["한".normalize("NFD")]],
  ["8.5-$&😀", "875 8.5-$&😀", ["8.5-$&😀"]],
])("%j in %j", (wanted, text, found) => {
  expect(text.match(textPattern(wanted))).toEqual(found);
});
