/*
 * Checks the way from a text as the engine spells it to the objects that an edit replaces or
 * keeps. Folding comes first, because splicing, locating and keeping all compare folded units and
 * need the way back to characters. The tables then give an engine text, the text as it was read
 * and the text as edited, and expect a result that holds on to the engine's own characters where
 * it can. The last tests build objects by hand to see which of them stay and which font each
 * character takes.
 */
import { expect, test } from "vitest";
import type { PdfColour, PdfPoint, PdfRect, PdfTextEdit } from "../../../bridge/records/pdf.ts";
import { foldMap, norm } from "./fold.ts";
import { locateTextEdit } from "./locate.ts";
import { keepRunsFor } from "./rebuild/keep.ts";
import { withSourceLooks } from "./rebuild/styles.ts";
import { mergeEngineCodepoints, spliceIntoEngine, wsEditClamp } from "./splice.ts";

test("folding keeps the way back to each character", () => {
  // A ligature is one character and two units, so both units point to character 0 and end at 1.
  // `idx` has one entry more than `units`: the length of the text.
  expect(foldMap("ﬁx")).toMatchObject({
    units: ["f", "i", "x"],
    idx: [0, 0, 1, 2],
    end: [1, 1, 2],
  });
  // When blanks are kept, a run of them is a single unit, here from 1 to 3.
  expect(foldMap("a  b", true)).toMatchObject({
    units: ["a", " ", "b"],
    idx: [0, 1, 3, 4],
    end: [1, 2, 4],
  });
  expect(norm("⺁ Ａ⼀⺇⺀")).toBe("厂A一𠘨⺀");
});

// Untouched stretches keep the engine's double blank or ligature, and blanks that it lacks come
// from the user's text. A ligature that loses one of its letters falls apart: "fle" has to be
// spelled plainly.
test.each([
  ["Hello world", "Hello world", "Hello there world", "Hello there world"],
  ["Hello  world", "Hello world", "Hello big world", "Hello  big world"],
  ["Helloworldagain", "Hello world again", "Hello big world again", "Hello big world again"],
  ["a b c", "a b c", "a c", "a c"],
  ["one two", "one two", "onetwo", "onetwo"],
  ["ﬁle", "file", "files", "ﬁles"],
  ["ﬁle", "file", "fle", "fle"],
  ["Việt Nam".normalize("NFD"), "Việt Nam", "Việt Bắc", "Việt Bắc"],
  [
    "ﬁrst linesecond line",
    "first line second line",
    "first line\nsecond line!",
    "ﬁrst line\nsecond line!",
  ],
  ["old ﬁneprint", "old fine print", "new\nfine print", "new\nﬁne print"],
])("%s, read as %s and changed to %j", (engine, old, next, final) => {
  expect(spliceIntoEngine(engine, old, next)).toBe(final);
});

// The ligature survives only while both texts hold the same letters. With one "s" too many in the
// engine's text, the user's text is taken as it is.
test.each([
  ["ﬁne print", "fine print", "fine\nprint", "ﬁne\nprint"],
  ["ﬁne prints", "fine print", "fine\nprint", "fine\nprint"],
])("the paragraph %s, read as %s, takes the user's lines", (engine, old, next, final) => {
  expect(mergeEngineCodepoints(engine, old, next)).toBe(final);
});

// The counts leave out blanks. Joining "one two" leaves three letters on either side, and the one
// next to the gap is given up, hence 2 and 2. Null means that letters changed too, so there is
// nothing to limit.
test.each([
  ["one two", "onetwo", { headNS: 2, tailNS: 2 }],
  ["ab", "a b", { headNS: 0, tailNS: 0 }],
  ["one two", "one three", null],
])("from %s to %s the neighbours of a changed space are drawn anew", (old, next, clamp) => {
  expect(wsEditClamp(old, next)).toEqual(clamp);
});

const at = (text: string, left: number, right: number, bottom = 0) => ({
  text,
  bounds: [left, bottom, right, bottom + 10] as PdfRect,
});
/**
 * Deliberately not in reading order, so that "the cat" is found only once the objects are sorted.
 */
const line = [at("cat", 30, 60), at("the ", 0, 30), at(" sat on", 60, 130)];
const span = (left: number, right: number) => ({ rect: [left, 0, right, 10] as PdfRect });

// biome-ignore format: a case a line
test.each<[string, ReturnType<typeof at>[], Partial<PdfTextEdit>, unknown]>([
  ["whole objects, in the order in which they are read", line, { ...span(0, 60), oldText: "the cat", newText: "the dog" }, ["the dog", true, 2]],
  ["blanks alone delete", line, { ...span(30, 60), oldText: "cat", newText: "  " }, ["", true, 1]],
  ["a part of one object", line, { ...span(70, 95), oldText: "sat", newText: "lay" }, [" lay on", false, 1]],
  ["parts of two objects", line, { ...span(45, 72), oldText: "at s", newText: "ow s" }, ["cow sat on", false, 2]],
  ["no parts of two for a placed edit", line, { ...span(45, 72), oldText: "at s", newText: "x", origin: [0, 0] }, "could not be located"],
  ["one of two texts over each other", [at("ab", 0, 20), at("XY", 1, 21), at("cd", 20, 40)], { ...span(0, 40), oldText: "abcd", newText: "z" }, ["z", true, 2]],
  ["letters of another font in the gaps between the others", [at("TR NG L I", 0, 60), at("ƯỜ Ợ", 10, 50)], { ...span(0, 60), oldText: "TRƯỜNG LỢI", newText: "TRƯỜNG" }, ["TRƯỜNG", true, 2]],
  ["not the same word elsewhere", [at("cat", 0, 30, 50)], { ...span(0, 30), oldText: "cat", newText: "x" }, "could not be located"],
])("locating: %s", (_, objects, edit, outcome) => {
  // A font size of 10 makes the margin around the rectangle 2. The outcome is either a piece of
  // the obstacle's reason, or the new text, whether the match is whole, and the number of objects.
  const found = locateTextEdit(objects, { pageIndex: 0, fontSize: 10, ...edit } as PdfTextEdit);
  if ("reason" in found) expect(found.reason).toContain(outcome);
  else expect([found.newText, found.whole, found.matches.length]).toEqual(outcome);
});

test("an object with a letter of a formula stays, though the engine counts that as two", () => {
  const object = (obj: number, text: string, left: number) => ({
    ...{ obj, text, index: obj, type: 1, font: 1 },
    bounds: [left, 0, left + 20, 10] as PdfRect,
  });
  const matches = [object(1, "old", 0), object(2, "𝑒)", 30)];
  // Splitting at "" cuts the formula's letter into its two UTF-16 halves, so the second object has
  // three characters for two letters. Its geometry must be accepted with either count.
  const characters = [..."old", ..."𝑒)".split("")].map((text, i) => ({
    ...{ obj: i < 3 ? 1 : 2, font: 1, text, isGenerated: false, isNameless: false, width: 5 },
    origin: [5 * i, 0] as PdfPoint,
  }));
  const edit = {
    ...{ pageIndex: 0, fontSize: 10, oldText: "old 𝑒)", newText: "new 𝑒)" },
    rect: [0, 0, 50, 10] as PdfRect,
  };
  const runs = keepRunsFor(characters, matches, "new 𝑒)", undefined, edit);
  expect(runs.map(({ src }) => src.text)).toEqual(["𝑒)"]);
});

test("a blank is drawn with the word before it, whatever colours and fonts a line has", () => {
  const object = (font: number, text: string, left: number) => ({
    ...{ obj: font, text, index: font, type: 1, font },
    bounds: [left, 0, left + 20, 10] as PdfRect,
  });
  const text = "Câu 1. là gì";
  // One style for each character, all of one colour, so that only the source font can tell them
  // apart.
  const coloured = Array.from(text, () => ({ color: [0, 0, 0] as PdfColour }));
  const objects = [object(1, "Câu 1. ", 0), object(2, "là gì", 30)];
  const plan = withSourceLooks(coloured, objects, text, () => 12);
  // The first object has seven characters with its final blank, the second five.
  expect(plan?.map(style => style?.source).join("")).toBe("111111122222");
});
