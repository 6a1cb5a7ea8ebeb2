/*
 * Checks that otherLettersIn finds the stretches of a paragraph written unlike the rest of the
 * document in the same font. Each case reads a small document made of the tested paragraph and
 * other lines, then compares the text at the ranges found.
 */
import { expect, test } from "vitest";
import { p, say, smallDocx, w } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "./looks.ts";
import { otherLettersIn } from "./other-letters.ts";

const old = w("rFonts", 'ascii=".VnTime"');
const oldLines = p(say("KiÓm tra häc k×, líp chÝn", old));
const names = p(say("Nguyễn Thị Hường, Trần Văn Đức", old));

test.each([
  ["a name in an old paper", "Trần Văn Bình", oldLines, ["Trần", "Văn", "Bình"]],
  ["a lone one", "Bình", oldLines, ["Bình"]],
  ["nothing else", "líp 9 Nam", oldLines, []],
  ["an old heading of a new list", "Hä vµ tªn", names, ["Hä vµ tªn"]],
  ["no name in it", "Lê Thanh Tùng", names, []],
])("%s has letters of its own", async (_, written, others, found) => {
  // The tested paragraph goes first, so that the next line finds it.
  const { doc, source } = await readSource(await smallDocx(p(say(written, old)) + others));
  const paragraph = doc.firstChild?.firstChild;
  const words = paragraph ? otherLettersIn(paragraph, new Looks(source)) : [];
  expect(words.map(({ from, to }) => paragraph?.textBetween(from, to))).toEqual(found);
});
