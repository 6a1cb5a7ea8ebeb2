/*
 * Checks how a text body in XML becomes paragraphs and runs, from single attributes up to
 * inherited list styles and the box around the text. Most tests wrap a fragment in the smallest
 * body that holds it and read it through `readTextBody`, so parsing, inheritance and conversion of
 * units are tested together. The tables of cases compare only the fields that they name, except
 * the one for the box, which compares the whole body.
 */
import { expect, test } from "vitest";
import { parseXml } from "../../../common/xml/tree.ts";
import type { Paragraph, TextRun } from "../../model/index.ts";
import { only } from "../../testing/only.ts";
import { themeXml } from "../../testing/small-deck.ts";
import type { SlideReadContext } from "../context.ts";
import { parseTheme } from "../theme/theme.ts";
import { mergeLevelStyles, parseListStyle } from "./list-style.ts";
import { readTextBody } from "./text-body.ts";

/**
 * Shared by all tests. It knows one link target, `rId1`, so any other id is a broken link, and it
 * has no `writeEquation`, so equations are not read.
 */
const ctx: SlideReadContext = {
  theme: parseTheme(themeXml()),
  hlinkRels: new Map([["rId1", "https://example.org/"]]),
};
/**
 * Gives undefined when the levels set nothing, which `readText` turns into an empty list of
 * inherited styles.
 */
const listStyle = (levels: string) =>
  parseListStyle(parseXml(`<a:lstStyle>${levels}</a:lstStyle>`), ctx.theme);

/** The text of a body under inherited levels. */
function readText(xml: string, levels = "") {
  const style = listStyle(levels);
  return readTextBody(parseXml(`<p:txBody>${xml}</p:txBody>`), ctx, style ? [style] : []);
}
function paragraphOf(inner: string, levels?: string): Paragraph {
  return readText(`<a:p>${inner}</a:p>`, levels).paragraphs[0] as Paragraph;
}
/**
 * The properties go in front of the text as a complete a:rPr element, or as an empty string for a
 * run without any.
 */
function runOf(properties: string, text = "x", levels?: string): TextRun {
  const run = `<a:r>${properties}<a:t>${text}</a:t></a:r>`;
  return paragraphOf(run, levels).runs[0] as TextRun;
}

// The break is written bold but read as not bold, because a break keeps nothing but its size. The
// text must be decoded exactly once: `&amp;#65;` becomes `&#65;` and stops there, while `&#65;`
// becomes `A`. Spaces around `007` stay, and a run without a:t still counts, as an empty text.
test("runs, fields and breaks keep their order and their text", () => {
  const { runs } = paragraphOf(
    `<a:r><a:t> 007 </a:t></a:r><a:fld type="slidenum"><a:rPr b="1"/><a:t>3</a:t></a:fld><a:br><a:rPr b="1"/></a:br>` +
      `<a:r><a:t>&amp;#65; &#65;</a:t></a:r><a:r/>`,
  );
  expect(runs.map(({ text, field, bold }) => [text, field, bold])).toEqual([
    [" 007 ", undefined, false],
    ["3", "slidenum", true],
    ["\n", undefined, false],
    ["&#65; A", undefined, false],
    ["", undefined, false],
  ]);
});

test("a break has its own size, and runs the format that their paragraph gives them all", () => {
  const { runs } = paragraphOf(
    `<a:pPr><a:defRPr sz="900" b="1"><a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill></a:defRPr></a:pPr>` +
      `<a:r><a:rPr sz="2800"/><a:t>x</a:t></a:r><a:br><a:rPr sz="1200"/></a:br>`,
  );
  // The run's own 2800 beats the paragraph's 900, while bold and white come from the paragraph.
  // The break takes its own 1200.
  expect(runs).toMatchObject([{ fontSize: 28, bold: true, color: "#FFFFFF" }, { fontSize: 12 }]);
});

test("a bullet that is written twice shows once", () => {
  expect(paragraphOf(`<a:pPr><a:buChar char="••"/></a:pPr>`).bullet?.char).toBe("•");
});

test("an empty paragraph keeps the format in which typing goes on, but not instead of a field", () => {
  const end = `<a:endParaRPr sz="2400"/>`;
  expect(paragraphOf(end).runs).toMatchObject([{ text: "", fontSize: 24 }]);
  // The size is written in a:endParaRPr, so it counts as the run's own and the flag is left out
  // altogether.
  expect(paragraphOf(end).runs[0]).not.toHaveProperty("fontSizeImplicit");
  // A run with empty text does not make the paragraph count as filled: it is replaced by one with
  // the format of the end.
  expect(paragraphOf(`<a:r><a:t/></a:r>${end}`).runs).toMatchObject([{ fontSize: 24 }]);
  // A field is kept even with an empty text, and the end's format does not replace it.
  expect(paragraphOf(`<a:fld type="slidenum"><a:t/></a:fld>${end}`).runs).toMatchObject([
    { field: "slidenum" },
  ]);
  // An end that says nothing is ignored, so the paragraph has no runs at all.
  expect(paragraphOf("<a:endParaRPr/>").runs).toEqual([]);
});

const accent = `<a:schemeClr val="accent2"/>`;
const link = `<a:hlinkClick r:id="rId1" tooltip="" action="go"/>`;
/**
 * Every case in the next table inherits this level, so a run must say `b="0"` or `cap="none"` to
 * be rid of its bold and capitals.
 */
const inheritedColor = `<a:lvl1pPr><a:defRPr b="1" cap="all"><a:solidFill>${accent}</a:solidFill></a:defRPr></a:lvl1pPr>`;

// Each case has a name, the run's a:rPr and the fields to compare; undefined there means that the
// field must not have a value. In the scaled case 1250 becomes 12.5 points, a spacing of -150
// becomes -1.5, and a `kern` that is no number becomes 0. The gradient has two stops, so the
// second one, at index 1, gives the run its colour.
test.each<[string, string, Partial<TextRun>]>([
  [
    "inherits",
    "",
    { bold: true, cap: "all", color: "#ED7D31", colorFollowsTheme: true, colorInherited: true },
  ],
  [
    "keeps its own",
    `<a:rPr b="0" cap="none"><a:solidFill><a:srgbClr val="010203"/></a:solidFill></a:rPr>`,
    {
      bold: false,
      cap: undefined,
      color: "#010203",
      colorFollowsTheme: undefined,
      colorInherited: undefined,
    },
  ],
  [
    "follows the theme",
    `<a:rPr><a:solidFill>${accent}</a:solidFill></a:rPr>`,
    { colorFollowsTheme: true, colorInherited: undefined },
  ],
  [
    "is a link",
    `<a:rPr>${link}</a:rPr>`,
    {
      hyperlink: "https://example.org/",
      hyperlinkAction: "go",
      hyperlinkTooltip: undefined,
      underline: true,
      underlineImplicit: true,
      color: "#0563C1",
    },
  ],
  [
    "is a plain link",
    `<a:rPr u="none">${link}</a:rPr>`,
    { underline: undefined, underlineStyle: undefined, underlineImplicit: undefined },
  ],
  [
    "is a broken link",
    `<a:rPr><a:hlinkClick r:id="rId9"/></a:rPr>`,
    { hyperlinkRId: "rId9", hyperlink: undefined, underline: undefined },
  ],
  [
    "is scaled",
    `<a:rPr sz="1250" spc="-150" kern="x" baseline="30000" u="dbl" strike="sngStrike"/>`,
    {
      fontSize: 12.5,
      fontSizeImplicit: undefined,
      letterSpacing: -1.5,
      kern: 0,
      baseline: 30,
      underline: true,
      underlineStyle: "dbl",
      strike: true,
      strikeStyle: "sngStrike",
    },
  ],
  [
    "is outlined and marked",
    `<a:rPr><a:ln><a:solidFill>${accent}</a:solidFill></a:ln><a:highlight><a:srgbClr val="FFFF00"/></a:highlight><a:effectLst><a:reflection/></a:effectLst></a:rPr>`,
    { outline: { color: "#ED7D31", widthEmu: 9525 }, highlight: "#FFFF00", reflection: true },
  ],
  [
    "is a gradient",
    `<a:rPr><a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="000000"/></a:gs><a:gs pos="100000">${accent}</a:gs></a:gsLst><a:path/></a:gradFill></a:rPr>`,
    {
      color: "#ED7D31",
      gradient: {
        stops: [
          { pos: 0, color: "#000000" },
          { pos: 1, color: "#ED7D31" },
        ],
      },
    },
  ],
])("a run %s", (_, properties, expected) => {
  const run = runOf(properties, "x", inheritedColor);
  expect(only(run, expected)).toEqual(expected);
});

/**
 * The character set is a signed byte: -122 & 0xff is 134, which stands for simplified Chinese in
 * the hints. It counts only when the language gives no hint, as with `en-US`.
 */
const fonts = `<a:latin typeface="L"/><a:ea typeface="E" charset="-122"/><a:cs typeface="C"/>`;

// Each case gives the run's properties, its text, the expected family and the expected hint.
// Traditional Chinese has only a Latin font to fall back on, yet keeps its hint, because the hint
// depends on the characters and the language. The symbol case ends in a space, which must not keep
// the text from counting as symbols only.
test.each([
  ["latin", `<a:rPr>${fonts}</a:rPr>`, "abc", "L", undefined],
  ["Japanese by language", `<a:rPr lang="ja-JP">${fonts}</a:rPr>`, "日本", "E", "ja"],
  ["Chinese by character set", `<a:rPr lang="en-US">${fonts}</a:rPr>`, "中文", "E", "sc"],
  ["traditional Chinese", `<a:rPr lang="zh-TW"><a:latin typeface="L"/></a:rPr>`, "中", "L", "tc"],
  ["Arabic", `<a:rPr>${fonts}</a:rPr>`, "سلام", "C", undefined],
  [
    "Arabic without a font for it",
    `<a:rPr><a:latin typeface="L"/><a:ea typeface="E"/></a:rPr>`,
    "سلام",
    "L",
    undefined,
  ],
  ["symbols", `<a:rPr>${fonts}<a:sym typeface="S"/></a:rPr>`, "\uf0a7 ", "S", undefined],
  ["nothing set", "", "abc", "Calibri", undefined],
  [
    "a theme font",
    `<a:rPr><a:latin typeface="+mj-lt"/></a:rPr>`,
    "abc",
    "Calibri Light",
    undefined,
  ],
])("the font follows the script: %s", (_, properties, text, fontFamily, fontScriptHint) => {
  // No levels are passed, so a run that sets nothing ends at the theme's minor font, `Calibri`.
  const run = runOf(properties, text);
  expect([run.fontFamily, run.fontScriptHint]).toEqual([fontFamily, fontScriptHint]);
});

// Each case gives the paragraph's own properties, the inherited levels and the expected fields. A
// bullet colour alone does not make a bullet of the paragraph's own, so the inherited one is taken
// unchanged and without the red. An alignment that is written but not known still hides the
// inherited one. Levels count from zero: `lvl="1"` reads a:lvl2pPr.
test.each<[string, string, string, Partial<Paragraph>]>([
  [
    "own distance in points hides one in percent",
    `<a:pPr><a:spcBef><a:spcPts val="600"/></a:spcBef></a:pPr>`,
    `<a:lvl1pPr><a:spcBef><a:spcPct val="20000"/></a:spcBef></a:lvl1pPr>`,
    { spaceBefore: 6, spaceBeforePct: undefined, pPrExplicit: { spcBef: true } },
  ],
  [
    "inherited bullet stays whole",
    `<a:pPr><a:buClr><a:srgbClr val="FF0000"/></a:buClr></a:pPr>`,
    `<a:lvl1pPr marL="9" indent="-9"><a:buChar char="•"/></a:lvl1pPr>`,
    { bullet: { type: "char", char: "•" }, marL: 9, indent: -9, pPrExplicit: {} },
  ],
  [
    "own numbers",
    `<a:pPr marL="5"><a:buSzPct val="50000"/><a:buFont typeface="+mj-lt"/><a:buAutoNum type="arabicPeriod" startAt="3"/></a:pPr>`,
    "",
    {
      bullet: { type: "number", numType: "arabicPeriod", startAt: 3, font: "+mj-lt", sizePct: 50 },
      pPrExplicit: { bullet: true, marL: true },
    },
  ],
  ["no bullet", `<a:pPr><a:buNone/><a:buChar char="x"/></a:pPr>`, "", { bullet: { type: "none" } }],
  [
    "unknown alignment is not inherited",
    `<a:pPr algn="dist"/>`,
    `<a:lvl1pPr algn="ctr"/>`,
    { align: undefined, pPrExplicit: { align: true } },
  ],
  [
    "a deeper level",
    `<a:pPr lvl="1"/>`,
    `<a:lvl1pPr algn="ctr"/><a:lvl2pPr algn="r"><a:lnSpc><a:spcPct val="90000"/></a:lnSpc></a:lvl2pPr>`,
    { level: 1, align: "right", lineHeight: 90 },
  ],
])("a paragraph: %s", (_, properties, levels, expected) => {
  expect(only(paragraphOf(properties, levels), expected)).toEqual(expected);
});

// The own style has no second level, so its first one answers: its size of 20 beats the layout's
// 18. Its distance in percent also hides the layout's distance in points, so the two never appear
// together. What it leaves open, such as italic and the margin of 7, comes from the layout.
test("the first style that sets a value wins, and its first level stands in for a missing one", () => {
  const own = listStyle(
    `<a:lvl1pPr><a:spcBef><a:spcPct val="20000"/></a:spcBef><a:buNone/><a:defRPr sz="2000"/></a:lvl1pPr>`,
  );
  const layout = listStyle(
    `<a:lvl2pPr marL="7"><a:spcBef><a:spcPts val="600"/></a:spcBef><a:buChar char="x"/><a:defRPr sz="1800" i="true" cap="none"/></a:lvl2pPr>`,
  );
  expect(mergeLevelStyles([own, undefined, layout], 1)).toEqual({
    fontSize: 20,
    italic: true,
    cap: "none",
    spaceBeforePct: 20,
    bullet: { type: "none" },
    marL: 7,
  });
  expect(mergeLevelStyles([layout], 0)).toBeUndefined();
  // Neither a:defPPr nor a level without content counts as a style.
  expect(listStyle(`<a:defPPr algn="ctr"/><a:lvl1pPr/>`)).toBeUndefined();
});

// Insets are merged side by side, so `lIns="0"` changes only the left one. Percentages become
// shares: 62500 gives 0.625. The values `horz` and one column are the usual state and leave no
// field behind.
test.each([
  [
    "the usual box",
    "<a:bodyPr/>",
    { insets: { l: 91440, t: 45720, r: 91440, b: 45720 }, autofit: "none", wrap: true },
  ],
  [
    "shrunk text",
    `<a:bodyPr anchor="ctr" lIns="0" wrap="none" vert="vert270" numCol="2" spcCol="5"><a:normAutofit fontScale="62500" lnSpcReduction="20000"/></a:bodyPr>`,
    {
      anchor: "middle",
      insets: { l: 0, t: 45720, r: 91440, b: 45720 },
      autofit: "shrink",
      fontScale: 0.625,
      lnSpcReduction: 0.2,
      wrap: false,
      vert: "vert270",
      numCol: 2,
      spcCol: 5,
    },
  ],
  [
    "one column that grows",
    `<a:bodyPr wrap="square" vert="horz" numCol="1"><a:spAutoFit/></a:bodyPr>`,
    { insets: { l: 91440, t: 45720, r: 91440, b: 45720 }, autofit: "resize", wrap: true },
  ],
])("a text body: %s", (_, bodyPr, expected) => {
  // Compares the whole body, so a field with a value that the case does not list makes it fail. No
  // a:p is written, hence no paragraphs.
  expect(readText(bodyPr)).toEqual({ paragraphs: [], ...expected });
});
