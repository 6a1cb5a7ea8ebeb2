/*
 * Checks what the markup of a single paragraph is read as, in three tables: its format, the kind
 * of block it becomes, and its runs. Each row pairs markup with the expected object and goes
 * through `paragraph`, which sets it beside one shared set of styles, theme, settings, notes and
 * comments. A change to those shared parts can therefore shift the expected values of rows that do
 * not mention them.
 */
import { expect, test } from "vitest";
import {
  drawing,
  edge,
  field,
  firstBlock,
  instruction,
  p,
  picture,
  pPr,
  r,
  rPr,
  say,
  style,
  t,
  val,
  w,
  within,
} from "../testing.ts";

/**
 * The rows lean on details here. Footnote 5 is the second in its part, so its reference is
 * expected to read `2`, while the endnote with the same id has no part and reads `*`. `Item` has
 * both a list and an outline level, so that a row can take the list away and find the heading
 * beneath. Comment 9 has no range and can mark a run only through its reference.
 */
const parts = {
  "word/styles.xml": within("styles")(
    style("paragraph", "Hidden", rPr(w("vanish"))),
    style("paragraph", "Item", pPr(w("numPr", "", val("numId", 1)), val("outlineLvl", 0))),
    style("character", "Rtl", rPr(w("rtl"))),
  ),
  "word/theme/theme1.xml":
    '<a:clrScheme><a:accent1><a:srgbClr val="4472c4"/></a:accent1></a:clrScheme><a:minorFont><a:latin typeface="Body"/></a:minorFont>',
  "word/settings.xml":
    w("themeFontLang", 'eastAsia="ja-JP"') + w("balanceSingleByteDoubleByteWidth"),
  "word/footnotes.xml": w("footnote", 'id="2"', p()) + w("footnote", 'id="5"', p()),
  "word/comments.xml": within("comments")(w("comment", 'id="9"')),
};
/**
 * The relationship `link` is there for each row, though only the hyperlink row points to it.
 */
const paragraph = (...content: string[]) =>
  firstBlock(p(...content), parts, ["link", "hyperlink", "https://a.example", "External"]);
const styled = (id: string, ...more: string[]) => pPr(val("pStyle", id), ...more);

// biome-ignore format: a table
test.each([
  [w("bidi") + val("jc", "start"), { bidi: true, align: "right" }],
  [val("jc", "thaiDistribute") + val("snapToGrid", "off"), undefined],
  [w("spacing", 'line="276" before="0" afterAutospacing="1"'), { lineRawTwips: 276, lineSpacing: 1.15, lineRule: "auto", spaceBefore: 0, spaceAfterAuto: true }],
  [w("spacing", 'line="240" lineRule="exact"'), { lineRawTwips: 240, lineRule: "exact" }],
  [w("ind", 'left="0" end="-5" hanging="360" firstLine="720"'), { indentRight: -5, indentFirstLine: -360 }],
  [w("keepNext") + val("pageBreakBefore", "Off") + val("widowControl", 0), { keepNext: true, pageBreakBefore: false, widowControl: false }],
  [w("pBdr", "", w("left"), w("top", 'sz="4" color="#FF0000"'), val("bottom", "nil")), { borders: "tl", borderLines: { t: { color: "FF0000", szPt: 0.5 } } }],
  [w("tabs", "", w("tab", 'val="num" pos="9" leader="dot"'), w("tab"), w("tab", 'val="end" pos="90"')), { tabStops: [{ pos: 9, val: "left", leader: "dot" }, { pos: 90, val: "right" }] }],
  [w("framePr", 'dropCap="drop"') + rPr(val("sz", 28)), { dropCap: { type: "drop", lines: 3 }, emptyRunSizeHalfPoints: 28 }],
])("the format of %s", async (properties, format) => {
  // The comparison is strict, so `undefined` means that no format at all is left. Worked values: a
  // line of 276 is 276 / 240 = 1.15; a border size of 4 eighths is 0.5 pt; `hanging` beats
  // `firstLine` and gives -360. A zero in `before` is kept as a value, and a tab without a
  // position is dropped.
  expect((await paragraph(pPr(properties))).format).toStrictEqual(format);
});

/**
 * Two of these in one paragraph are expected to give a single tab stop.
 */
const ptab = r(w("ptab", 'alignment="center"'));
/**
 * A picture with square wrapping. In the row that uses it twice, the one that may not overlap is
 * expected in front, moved down by 52 pixels of 9525 EMU, and the other keeps its wrapping.
 */
const wrapped = (attributes = "") => drawing(picture(), "<wp:wrapSquare/>", attributes);

// biome-ignore format: a table
test.each([
  [styled("Item"), { type: "listItem", list: { kind: "bullet", numId: "1", ilvl: 0 }, rawPPr: styled("Item") }],
  [styled("Item", w("numPr", "", val("numId", 0))), { type: "heading", level: 1 }],
  [styled("HEADING3"), { type: "heading", level: 3 }],
  [styled("Heading3", val("outlineLvl", 9)), { type: "paragraph" }],
  [styled("Hidden") + say("a"), { label: "Hidden paragraph" }],
  [styled("Hidden") + say("a", val("vanish", 0)), { type: "paragraph" }],
  [pPr(rPr(w("vanish"))) + r("<w:tab/>"), { type: "paragraph" }],
  [ptab + ptab, { format: { tabStops: [{ pos: 50, val: "center", rel: "margin" }] } }],
  [w("bookmarkStart", 'name="a"') + w("bookmarkStart", 'name="_b"') + w("commentRangeStart", 'id="1"'), { bookmarks: ["a"], hiddenBookmarks: ["_b"], commentStarts: ["1"] }],
  [pPr(w("pPrChange", 'author="Lan"', styled("Heading2", val("jc", "center")))), { type: "paragraph", pPrChangeInfo: { author: "Lan", old: { type: "docHeading", level: 2, align: "center" } } }],
  [say("a") + wrapped('allowOverlap="0"') + wrapped(), { runs: [{}, { image: { wrap: "front", offsetYEmu: 52 * 9525 } }, { image: { wrap: "square-left" } }] }],
])("the paragraph %s", async (content, block) => {
  // Only the keys that a row names are compared, but lists must match in length, so `{}` holds the
  // place of a run that does not matter. A `numId` of 0 takes the style's list away, and an
  // outline level of 9 turns a heading into a plain paragraph.
  expect(await paragraph(content)).toMatchObject(block);
});

/**
 * Kept as a constant because the same markup is expected back, unchanged, in `fldBeginXml`.
 */
const checkbox = r(
  w("fldChar", 'fldCharType="begin"', w("ffData", "", w("checkBox", "", val("default", 1)))),
);
/**
 * The name completes the element's: a reference, or the start or end of a range. Reference 9 comes
 * before the first run and so has to wait for `a`.
 */
const comment = (name: string, id: number) => w(`comment${name}`, `id="${id}"`);

// biome-ignore format: a table
test.each([
  [r(w("t", "", " a\u00a0 "), "<w:tab/>", w("br", 'type="page"'), w("br", 'type="column"'), "<w:cr/><w:noBreakHyphen/>", t(" b")), [{ text: "a\u00a0\t\f\v\n\u2011 b" }]],
  [r(w("sym", 'font="Symbol" char="F0B7"'), w("sym", 'font="x" char="41"')), [{ text: "•\uF041" }]],
  [say("a", w("b"), val("u", "none"), val("w", 100), w("smallCaps")) + say("b", w("b"), val("u", "none"), val("w", 100), w("smallCaps")) + say("c"), [{ text: "ab", bold: true, underline: false, caps: "small" }, { text: "c" }]],
  [say("a", val("rStyle", "Rtl"), w("bCs"), val("b", 0)), [{ text: "a", styleId: "Rtl", cs: true, bold: true }]],
  [say("a", w("color", 'val="000000" themeColor="accent1" themeShade="BF"')), [{ text: "a", color: "335593" }]],
  [say("a", '<w14:textFill><w14:solidFill><w14:schemeClr w14:val="accent1"><w14:satMod w14:val="150000"/></w14:schemeClr></w14:solidFill></w14:textFill>'), [{ text: "a", color: "2469E4" }]],
  [say("a", w("rFonts", 'ascii="x" asciiTheme="minorHAnsi" eastAsiaTheme="minorEastAsia"')), [{ text: "a", font: "Yu Mincho", fontAscii: "Body", eaSlotEmpty: true }]],
  [say("a b J", w("rFonts", 'ascii="Symbol"')), [{ text: "α β ϑ" }]],
  [say("漢字ab", val("spacing", 20)) + r("<w:br/>") + say("字", val("spacing", 20)), [{ text: "漢字ab", charSpacingTwips: 30 }, { text: "\n" }, { text: "字", charSpacingTwips: 40 }]],
  [say("a", w("rPrChange", 'author="Lan"', rPr(w("i"), val("b", 0)))), [{ text: "a", rPrChange: { author: "Lan", old: { italic: true } } }]],
  [`<w:hyperlink r:id="link">${say("a")}${say("b")}</w:hyperlink>${w("hyperlink", 'anchor="c"', say("c"))}`, [{ text: "ab", link: { href: "https://a.example", rId: "link" } }, { text: "c", link: { href: "#c" } }]],
  [field(' HYPERLINK "x" \\o "tip" ', say("a")), [{ text: "a", link: { href: "x", tooltip: "tip" } }]],
  [field("REF mark \\h") + field(" DATE ") + field('XE "a b"'), [{ text: "mark", refField: "mark", refInstr: "REF mark \\h" }, { text: " ", instrField: "DATE" }, { text: "", xeTerm: "a b" }]],
  [checkbox + instruction("FORMCHECKBOX") + edge("end"), [{ text: "☒", instrField: "FORMCHECKBOX", fldBeginXml: checkbox }]],
  [r(w("footnoteReference", 'id="5"')) + r(w("endnoteReference", 'id="5"')), [{ text: "2", noteRef: { kind: "footnote", id: "5" } }, { text: "*", noteRef: { kind: "endnote", id: "5" } }]],
  [r(comment("Reference", 9)) + say("a") + comment("RangeStart", 1) + say("b") + comment("RangeEnd", 1) + say("c"), [{ text: "a", commentIds: ["9"] }, { text: "b", commentIds: ["1"] }, { text: "c" }]],
  [w("moveTo", 'author="Lan" date="d"', say("a")), [{ text: "a", ins: { author: "Lan", date: "d" } }]],
  [r(w("ruby", "", w("rt", "", say("ji")), w("rubyBase", "", say("字")))), [{ text: "字", ruby: { rt: "ji", xml: expect.stringMatching(/^<w:ruby>/) } }]],
  [`${say("a")}<m:oMath><m:t>x</m:t></m:oMath>`, [{ text: "a" }, { text: "x", math: { omml: "<m:oMath><m:t>x</m:t></m:oMath>" } }]],
])("the runs of %s", async (content, runs) => {
  // `rawRPr` is taken off so that the rows need not repeat it; any other key that a row does not
  // list fails the test. Shade BF is 191 of 255 and scales 68, 114, 196 to 51, 85, 147, which is
  // `335593`. Spacing of 20 is expected as 30 where two of four characters are East Asian, and as
  // 40 where the only one is.
  expect((await paragraph(content)).runs?.map(({ rawRPr, ...run }) => run)).toStrictEqual(runs);
});
