/*
 * Guards the text tables against gaps between the languages, and checks how placeholders are
 * filled.
 */
import { expect, test } from "vitest";
import { fillPlaceholder } from "./fill-placeholder.ts";
import { enStrings, viStrings } from "./tables.ts";

/**
 * Sorted because word order may differ between languages: "{n} of {v}" and "{v}: {n}" both give
 * ["{n}", "{v}"].
 */
const tokens = (text: string) => (text.match(/\{[^}]+\}/g) ?? []).sort();

test("both languages have a text for every key, with the same placeholders, each once", () => {
  for (const [key, vi] of Object.entries(viStrings)) {
    const en = enStrings[key as keyof typeof enStrings];
    expect(vi.trim() && en.trim(), key).not.toBe("");
    expect(tokens(en), key).toEqual(tokens(vi));
    // fillPlaceholder replaces only the first occurrence, so a repeated token would stay visible.
    expect(new Set(tokens(vi)).size, key).toBe(tokens(vi).length);
  }
});

test.each([
  ["Mẫu {ten}", "{ten}", "của {ten}", "Mẫu của {ten}"],
  ["{n} and {n}", "{n}", 2, "2 and {n}"],
  ["Close {ten}", "{ten}", "$& $1", "Close $& $1"],
])("%s with %s = %s", (text, token, value, filled) => {
  expect(fillPlaceholder(text, token, value)).toBe(filled);
});
