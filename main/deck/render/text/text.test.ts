/*
 * Checks text layout mostly from the outside: a case builds a small text body, `layOut` sends it
 * through `layoutTextBody` with even metrics, and the lines that come back are compared as strings
 * or as positions. Since widths and heights are round numbers, expected values can be worked out
 * by hand from the box size. Only the writing of numbers and the estimated character widths are
 * tested by direct calls. Most cases stand in tables whose first column or format string names the
 * rule they hold.
 */
import { describe, expect, test } from "vitest";
import type { Paragraph, TextBody } from "../../model/index.ts";
import { body, emu, evenMetrics, paragraph, run } from "../../testing/models.ts";
import { FallbackMetrics, layoutTextBody, type TextLayout } from "../index.ts";
import type { TextFrame } from "./frame.ts";
import { autoNumberText } from "./numbering.ts";

/** Characters are 10 pixels wide, lines 24 high. */
function layOut(
  text: TextBody,
  boxWidthPx = 100,
  boxHeightPx = 100,
  more: Partial<TextFrame> = {},
): TextLayout {
  // At scale 1 a point is 4/3 of a pixel, so 6 points give 8. `more` comes last and can replace
  // the metrics or add frame options.
  const vp = { widthPx: 1280, heightPx: 720, scale: 1 };
  return layoutTextBody({ body: text, boxWidthPx, boxHeightPx, metrics: evenMetrics, vp, ...more });
}
/**
 * Runs are joined in the order in which they stand on the line, so reordered text shows up here.
 * Bullets and numbers are runs too; spaces at a line's end are not.
 */
const texts = ({ lines }: TextLayout) =>
  lines.map(({ runs }) => runs.map(({ text }) => text).join(""));
/**
 * Words and the spaces between them are separate runs, so "aa bb" gives three positions. A
 * bullet's position comes first.
 */
const starts = ({ lines }: TextLayout) =>
  lines.map(({ runs }) => runs.map(({ x }) => Math.round(x)));
const one = (text: string, more: Partial<Paragraph>) => body([paragraph(text, more)]);

describe("breaking lines", () => {
  // In "abcd efgh" at 30 pixels, "d" is what remains of a split word: the space may follow it, but
  // "efgh" may not. In the case of the closing mark, three characters fill the line and the fourth
  // may not begin the next, so the third goes along with it.
  test.each([
    ["at spaces, which hang past the edge", "aaaaa bbb c d", 50, ["aaaaa", "bbb c", "d"]],
    ["inside a word that is too wide", "abcdefg h", 30, ["abc", "def", "g", "h"]],
    ["with no empty line after such a word", "abcd efgh\ni", 30, ["abc", "d", "efg", "h", "i"]],
    ["never at a no-break space", "aa b\u00A0cc", 50, ["aa", "b cc"]],
    ["at line breaks, also the last", "a\n\nb\n", 50, ["a", "", "b", ""]],
    ["not before a closing mark", "テスト。", 30, ["テス", "ト。"]],
    ["not after an opening one", "テス（ト", 30, ["テス", "（ト"]],
    ["between Thai words", "สวัสดีครับ", 70, ["สวัสดี", "ครับ"]],
    [
      "never between a letter and its marks",
      "e\u0302\u0301e\u0302\u0301",
      20,
      ["e\u0302\u0301", "e\u0302\u0301"],
    ],
  ])("%s", (_, text, width, expected) => {
    expect(texts(layOut(body([text]), width))).toEqual(expected);
  });

  // At 70 pixels "aa b" and "bb" fit, but "cdd" does not. If all look the same, the break moves
  // back to the space; a bold second run allows one between "b" and "bb", while "cdd" still sticks
  // to "bb".
  test.each([
    ["not in a word whose runs look the same", {}, ["aa", "bbbcdd"]],
    ["at a change of look", { bold: true }, ["aa b", "bbcdd"]],
  ])("%s", (_, second, expected) => {
    const runs = [run("aa b"), run("bb", second), run("cdd", second)];
    expect(texts(layOut(body([{ runs }]), 70))).toEqual(expected);
  });

  // The box is far narrower than the text, which shows that its width plays no part in breaking.
  test("without wrapping only line breaks end lines", () => {
    expect(texts(layOut(body(["aaaa bbbb\nc"], { wrap: false }), 20))).toEqual(["aaaa bbbb", "c"]);
  });

  // Levels are set for the whole paragraph before it is broken, which is why a second line that
  // starts with Latin letters still runs from right to left.
  test.each([
    ["abc שלום def", ["abc שלום def"]],
    ["שלום abc def", ["abc def שלום"]],
    // The second line keeps the direction of its paragraph.
    ["שלום\nabc עולם", ["שלום", "עולם abc"]],
  ])("%j is ordered by its first letter", (text, expected) => {
    expect(texts(layOut(body([text]), 500))).toEqual(expected);
  });

  // Symbol text is mapped and its capitals setting ignored, so the letters become small Greek
  // ones. "ß" stays because its capital form has two characters.
  test.each([
    [{ fontFamily: "Symbol", cap: "all" }, "abc\uF061", "αβχα"],
    [{ cap: "small" }, "straße", "STRAßE"],
  ])("a run with %j shows other characters", (format, text, shown) => {
    expect(texts(layOut(body([{ runs: [run(text, format)] }])))).toEqual([shown]);
  });
});

describe("placing lines", () => {
  // The negative indent cancels the margin, so the bullet stands at the column's edge and the text
  // at 20.
  const hanging = { marL: emu(20), indent: emu(-20), bullet: { type: "char" } } as const;
  // With an indent of 48 only 52 pixels are left for the first line, too few for the 70 of "aaa
  // bbb". In the justified cases the free room goes into the gaps: 50 pixels into one space, or 70
  // shared by the two gaps between three characters, which puts them at 0, 45 and 90.
  test.each<[string, string, Partial<Paragraph>, number[][]]>([
    ["right-aligned whatever its indent", "ab", { align: "right", indent: emu(30) }, [[80]]],
    ["hanging no further than the margin", "ab", { marL: emu(10), indent: emu(-30) }, [[0]]],
    ["centred", "ab", { align: "center" }, [[40]]],
    ["right to left without an alignment", "של", {}, [[80]]],
    ["a level without a margin", "", { level: 2 }, [[96]]],
    ["an indent wraps the first line earlier", "aaa bbb", { indent: emu(48) }, [[48], [0]]],
    ["a hanging bullet", "aaaaa bbbbb", hanging, [[0, 20], [20]]],
    ["a bullet wider than its margin", "a", { ...hanging, marL: emu(4) }, [[0, 10]]],
    [
      "justified at spaces, but for the last line",
      "aa bb ccccc d",
      { align: "justify" },
      [
        [0, 20, 80],
        [0, 50, 60],
      ],
    ],
    ["justified between characters", "一二三 aaaaaaa", { align: "justify" }, [[0, 45, 90], [0]]],
  ])("%s", (_, text, format, expected) => {
    expect(starts(layOut(one(text, format)))).toEqual(expected);
  });

  // Plain spacing puts the baseline one descent above the bottom: 24 - 4 = 20. Any other spacing
  // takes 0.88 / 1.2 of the height, so 36 gives 26.4. Exactly 20 points are 26.67 pixels, whatever
  // the font size.
  test.each([
    [{}, 24, 20],
    [{ lineHeight: 150 }, 36, 26.4],
    [{ lineExact: 20 }, 26.67, 19.56],
  ])("spacing %j gives height %d and baseline %d", (spacing, height, baseline) => {
    const [line] = layOut(one("a", spacing)).lines;
    expect([line?.height, line?.runs[0]?.baselineY]).toEqual([
      expect.closeTo(height),
      expect.closeTo(baseline),
    ]);
  });

  // The three raised digits take 20 pixels instead of 30, so "y" starts at 30.
  test("a power takes only the room of its small letters", () => {
    const runs = [run("x"), run("123", { baseline: 30 }), run("y")];
    expect(starts(layOut(body([{ runs }])))).toEqual([[0, 10, 30]]);
  });

  // The second line starts at 24 + 12 + 8 = 44 and ends at 68. The last space of 12 makes 80,
  // unless the edge is trimmed.
  test("no space stands before the first paragraph, nor in a cell after the last", () => {
    const spaced = paragraph("a", { spaceBefore: 6, spaceAfterPct: 50 });
    const text = body([spaced, spaced]);
    expect(layOut(text).lines.map(({ top }) => top)).toEqual([0, 44]);
    expect([
      layOut(text).contentHeight,
      layOut(text, 100, 100, { trimEdgeSpacing: true }).contentHeight,
    ]).toEqual([80, 68]);
  });

  // Two lines are 48 high in a box of 8, and half of the missing 40 lies above.
  test("text that overflows rises by half above a middle anchor", () => {
    expect(layOut(body(["a", "b"], { anchor: "middle" }), 100, 8).lines[0]?.top).toBe(-20);
  });

  // The gap of 20 leaves two columns of 40, so the second starts at 60. The third line would end
  // at 72, past the height of 50, and moves over; the fifth ends at 72 as well but has no further
  // column.
  test("the last column takes all that remains", () => {
    const { lines } = layOut(body([..."abcde"], { numCol: 2, spcCol: emu(20) }), 100, 50);
    expect(lines.map(({ runs, top }) => `${runs[0]?.x},${top}`)).toEqual([
      "0,0",
      "0,24",
      "60,0",
      "60,24",
      "60,48",
    ]);
  });

  // In "eaVert" the column of 24 starts at 76, so the turned word gets 76 + 22 and the upright
  // character 76 + 7. In "wordArtVert" it starts at 0 and each character stands 20 below the one
  // before.
  test.each([
    [
      "vert",
      [
        { text: "ab", x: 96, baselineY: 16, rotate90: true },
        { text: "字", x: 96, baselineY: 36 },
      ],
    ],
    [
      "vert270",
      [
        { text: "ab", x: 4, baselineY: 116, rotate270: true },
        { text: "字", x: 4, baselineY: 96 },
      ],
    ],
    [
      "eaVert",
      [
        { text: "ab", x: 98, baselineY: 16, rotate90: true },
        { text: "字", x: 83, baselineY: 36 },
      ],
    ],
    [
      "wordArtVert",
      [
        { text: "a", x: 7, baselineY: 16 },
        { text: "b", baselineY: 36 },
        { text: "字", baselineY: 56 },
      ],
    ],
  ] as const)("%s", (vert, runs) => {
    // Only the listed fields are compared, so a case can leave out what it does not test.
    expect(layOut(body(["ab字"], { vert })).lines[0]?.runs).toMatchObject(runs);
  });
});

describe("shrinking to fit", () => {
  // Two lines need 48 pixels: 47 is within the tolerance and 46 is not. Sizes are rounded to whole
  // points, so at 0.925 a font of 15 points becomes 14 and the lines need 44.8. A stored scale is
  // kept even in a box 2 high, unless a new fit is asked for.
  test.each([
    ["2 % too much is tolerated", 47, {}, false, [1, undefined]],
    ["more takes the first step that fits", 46, {}, false, [0.925, undefined]],
    ["later steps close the lines up", 38, {}, false, [0.85, 0.1]],
    ["the last step stays when none fits", 2, {}, false, [0.25, 0.2]],
    ["a stored scale holds", 2, { fontScale: 0.7 }, false, [0.7, undefined]],
    ["a new fit goes on from it", 25, { fontScale: 0.7 }, true, [0.625, 0.2]],
    ["and never grows", 500, { fontScale: 0.7 }, true, [0.7, undefined]],
  ])("%s", (_, height, stored, refitAutofit, expected) => {
    const layout = layOut(body(["a", "b"], { autofit: "shrink", ...stored }), 100, height, {
      refitAutofit,
    });
    expect([layout.fontScale, layout.lnSpcReduction]).toEqual(expected);
  });
});

describe("numbers", () => {
  // Each item repeats the same start, which continues the list instead of restarting it. The empty
  // item does not use up 4, and the plain "c" ends the list.
  test("count past empty paragraphs and restart after plain ones", () => {
    const item = (text: string) => paragraph(text, { bullet: { type: "number", startAt: 3 } });
    expect(texts(layOut(body([item("a"), item(""), item("b"), "c", item("d")])))).toEqual([
      "3.a",
      "",
      "4.b",
      "c",
      "3.d",
    ]);
  });

  // Each item is a level followed by a key of `bullets`: "1a" is a lettered paragraph on level 1.
  // After "05 05" the plain "0#" takes over the start of its list and goes on with 7.
  test.each([
    ["a dash one level deeper", "0# 1- 0#", "1. - 2."],
    ["letters one level deeper, which begin anew", "0# 1a 1a 0# 1a", "1. a) b) 2. a)"],
    ["two levels", "0# 1# 2# 1# 0#", "1. 1. 1. 2. 2."],
    ["another scheme", "0# 0a 0#", "1. a) 1."],
    ["a start of its own", "0# 05 05 0#", "1. 5. 6. 7."],
    ["plain text of its own level", "0# 0- 0#", "1. - 1."],
    ["plain text of a shallower level", "1# 0- 1#", "1. - 1."],
  ])("count level by level past %s", (_, list, marks) => {
    const bullets = {
      "#": { type: "number" },
      a: { type: "number", numType: "alphaLcParenR" },
      5: { type: "number", startAt: 5 },
      "-": { type: "char", char: "-" },
    } as const;
    const items = list
      .split(" ")
      .map(([level, mark]) =>
        paragraph("x", { level: Number(level), bullet: bullets[mark as keyof typeof bullets] }),
      );
    // Each paragraph's text is a single "x", so cutting off the last character leaves its mark.
    const shown = texts(layOut(body(items), 1000)).map(text => text.slice(0, -1));
    expect(shown.join(" ")).toBe(marks);
  });

  // Letters go on after "z" with "aa", so 28 is "ab". Circled numbers end at 20 and become plain
  // digits after that. A scheme that is not known gets digits and a period.
  test.each([
    ["alphaLcParenR", 28, "ab)"],
    ["romanUcPeriod", 14, "XIV."],
    ["arabicParenBoth", 2, "(2)"],
    ["arabicDbPlain", 12, "１２"],
    ["circleNumWdBlackPlain", 11, "⓫"],
    ["circleNumDbPlain", 21, "21"],
    ["ea1ChsPeriod", 21, "二十一."],
    ["hebrew2Minus", 1, "1."],
  ])("%s writes %d as %s", (scheme, n, text) => expect(autoNumberText(n, scheme)).toBe(text));
});

// The flag consists of two code points but comes to one em, which is 10 pixels at this size.
test.each([
  ["Wi", 11],
  ["e\u0301", 5.2],
  ["🇻🇳", 10],
  ["字 ", 13.2],
])("%j is estimated at %d pixels", (text, width) => {
  const style = { fontFamily: "", fontSizePx: 10, bold: false, italic: false };
  expect(new FallbackMetrics().measure(text, style)).toBeCloseTo(width);
});

// Kerning starts at 12 points by default, so 10 is too small, and a `kern` of 0 turns it off at
// any size. A substituted font loses it even where the size would allow it.
test.each([
  [{}, false, undefined],
  [{ fontSize: 10 }, false, true],
  [{ kern: 0 }, false, true],
  [{}, true, true],
])("kerning of %j, substituted %s: off is %s", (format, substituted, off) => {
  const metrics = { ...evenMetrics, substituted: () => substituted };
  expect(
    layOut(body([{ runs: [run("a", format)] }]), 100, 100, { metrics }).lines[0]?.runs[0]
      ?.kerningOff,
  ).toBe(off);
});
