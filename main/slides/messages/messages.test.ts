/*
 * Checks that each registered language agrees with English in its keys and in the parts of a text
 * that must not be translated.
 */
import { expect, test } from "vitest";
import { slidesMessages } from "./index.ts";

const fixed =
  /\{\w+\}|mode:"replace"|replace_at|insert_at|atIndex|HTML|\.?pptx?|PowerPoint|Style Skill/g;
/**
 * Sorting lets a language use its own word order, yet repeats still count: "{n} {n}" differs from
 * "{n}". A text without matches gives null, hence the empty list. Entries keep their order, so
 * keys must follow the English sequence.
 */
const fixedIn = (texts: object) =>
  Object.entries(texts).map(([key, text]) => [key, ...(text.match(fixed) ?? []).sort()]);

test("twenty languages hold the same texts, with the placeholders and names that programs read", () => {
  expect(Object.keys(slidesMessages)).toHaveLength(20);
  for (const [language, texts] of Object.entries(slidesMessages))
    expect(fixedIn(texts), language).toEqual(fixedIn(slidesMessages.en));
});
