/*
 * Covers where a text is taken from when its language lacks the key, and how Apple's key glyphs
 * are written out.
 */
import { expect, test } from "vitest";
import { nameShortcutKeys } from "./shortcut-keys.ts";
import { makeTranslator } from "./translator.ts";

test("a text comes from the language, else English, else Chinese, with its places filled", () => {
  const translate = makeTranslator({
    en: { a: "a", b: "b", n: "{n} of {all}, {constructor}" } as Record<string, string>,
    zh: { a: "甲", c: "丙" },
    vi: { a: "á" },
  });
  expect(["a", "b", "c"].map(key => translate("vi", key))).toEqual(["á", "b", "丙"]);
  expect(translate("xx", "a")).toBe("a");
  // `{all}` has no value and stays as written. So does `{constructor}`, which the values merely
  // inherit.
  expect(translate("vi", "n", { n: 3 })).toBe("3 of {all}, {constructor}");
});

// ⌃ and ⌘ both become Ctrl, written once. "⌘/" keeps its slash, as no word of two letters follows.
test.each([
  ["⇧⌘Z", "Ctrl+Shift+Z"],
  ["⌥⌘I", "Ctrl+Alt+I"],
  ["⌃⌘F", "Ctrl+F"],
  ["⌘⌫", "Ctrl+Backspace"],
  ["⌘F12", "Ctrl+F12"],
  ["Lưu (⌘/Ctrl+S)", "Lưu (Ctrl+S)"],
  ["⌘+click", "Ctrl+click"],
  ["⌘/", "Ctrl+/"],
  ["⌘", "Ctrl"],
  ["⏎", "Enter"],
  ["F5 / a+b", "F5 / a+b"],
])("%s reads %s", (glyphs, names) => {
  expect(nameShortcutKeys(glyphs)).toBe(names);
});
