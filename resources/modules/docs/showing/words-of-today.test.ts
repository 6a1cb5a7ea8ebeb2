/*
 * Writes one paragraph in an old Vietnamese font, reads it back as a document and compares the
 * words found in it, cut out again by their positions, with those expected.
 */
import { expect, test } from "vitest";
import { p, say, smallDocx, w } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "./looks.ts";
import { wordsOfTodayIn } from "./words-of-today.ts";

const old = w("rFonts", 'ascii=".VnTime"');

test.each([
  ["a name that was filled in", "Trần Văn Bình", ["Trần", "Văn", "Bình"]],
  ["a lone one", "Bình", ["Bình"]],
  ["nothing else", "líp 9 Nam", []],
])("in an old paper %s is drawn in letters of today", async (_, written, found) => {
  // Both runs name the old font, so only the letters can tell the words apart.
  const paper = p(say("Hä vµ tªn häc sinh: ", old), say(written, old));
  const { doc, source } = await readSource(await smallDocx(paper));
  const paragraph = doc.firstChild?.firstChild;
  const words = paragraph ? wordsOfTodayIn(paragraph, new Looks(source)) : [];
  expect(words.map(({ from, to }) => paragraph?.textBetween(from, to))).toEqual(found);
});
