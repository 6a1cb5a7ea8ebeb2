/*
 * Builds small text contents by hand and checks which lines come out of them, and which lines show
 * in a page's area. The last test takes the longer way: lines are read, found to overlap, split at
 * the drawn gaps and read again.
 */
import type { TextContent } from "pdfjs-dist/types/src/display/api.d.ts";
import { expect, test } from "vitest";
import { hasFilledGaps, withGaps } from "./gaps.ts";
import { isInSight, linesOf } from "./lines.ts";

type Item = readonly [text: string, x: number, width: number, y?: number];

/**
 * Upright text of size 10, so a distance of 1 is a tenth of the size that the limits for gaps are
 * measured in.
 */
const contentOf = (items: readonly Item[]) =>
  ({
    items: items.map(([str, x, width, y = 100]) => ({
      str,
      width,
      transform: [10, 0, 0, 10, x, y],
      fontName: "f",
    })),
    styles: {},
  }) as unknown as TextContent;

// biome-ignore format: a table
test.each<[string, Item[], string[]]>([
  ["words are one line, and a cell is another", [["Câu", 0, 18], [" ", 18, 2], ["một", 20, 18], ["8", 60, 5]], ["Câu một", "8"]],
  ["letters of another font are drawn after the rest, into their gaps",
    [["TR", 0, 13], [" ", 13, 0], ["NG THCS LÊ L", 28, 70], [" ", 98, 0], ["I", 106, 4], ["ƯỜ", 13, 15], [" ", 28, 0], ["Ợ", 98, 8]],
    ["TRƯỜNG THCS LÊ LỢI"]],
  ["a word of such letters stands between blanks", [["ăn", 0, 10], [" ", 10, 0], ["nhà", 21, 15], ["ở", 13, 5.5]], ["ăn ở nhà"]],
  ["a line that is drawn twice stays two", [["Bài", 0, 15], ["Bài", 0.3, 15]], ["Bài", "Bài"]],
  ["a line below is another", [["a", 0, 5], ["b", 5, 5, 88], ["c", 5, 5]], ["ac", "b"]],
])("%s", (_, items, wanted) => {
  expect(linesOf(contentOf(items), () => "").map(({ text }) => text)).toEqual(wanted);
});

// What counts is the middle of the letters, 3.5 above the baseline at size 10: -5 comes to -1.5,
// and 105 on its side to 101.5, both outside.
test.each([
  ["on the page", 50, 50, 0, true],
  ["that reaches over its edge", -50, 50, 0, true],
  ["that was cropped off below", 50, -5, 0, false],
  ["that was cropped off beside a page on its side", 105, 50, 90, false],
])("a line %s shows, or does not", (_, x, y, angle, shows) => {
  expect(isInSight({ origin: [x, y], angle, size: 10, width: 80 }, [0, 0, 100, 100])).toBe(shows);
});

test("a text shows in a size that fits its letters, whatever its font counts in", () => {
  // Seven characters of 500 each are wider than four times the size of 10, so twice their mean
  // width is taken.
  const content = contentOf([["Câu một", 0, 3500]]);
  expect(linesOf(content, () => "")).toMatchObject([{ size: 1000 }]);
});

test("a gap that was read as a blank is found where the page draws it", () => {
  const content = contentOf([
    ["Th i gian là", 0, 60],
    ["ờ", 10, 5],
  ]);
  const drawn = [..."Thi gian là"].map(unicode => ({ unicode, width: 500 }));
  // A negative number leads forward: "i" starts at 1500 instead of 1000. The 6000 drawn span a
  // width of 60, which leaves 10 to 15 free for "ờ".
  const texts = [drawn.toSpliced(2, 0, -500 as never), [{ unicode: "ờ", width: 500 }]];
  const read = (from: typeof content) => linesOf(from, () => "");
  expect(hasFilledGaps(read(content))).toBe(true);
  expect(read(withGaps(content, texts)).map(({ text }) => text)).toEqual(["Thời gian là"]);
});
