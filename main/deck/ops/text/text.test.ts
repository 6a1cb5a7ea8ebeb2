/*
 * Applies text ops to small decks and compares the XML that is written back, so that an edit is
 * shown to change what it names and to leave the rest alone. Short helpers build paragraphs, runs
 * and ops. A table of cases runs every op twice, on a shape of the slide and on the same shape
 * inside a group. The tests after it chain several edits on one deck, to check what a later edit
 * finds after an earlier one, along with animations, links and the frame. The last table holds
 * edits that must be refused.
 */
import { expect, test } from "vitest";
import { childXmls, elementXml } from "../../../common/xml/patch.ts";
import type { ShapeElement } from "../../model/index.ts";
import {
  connector,
  deckOf,
  edit,
  edited,
  elementOf,
  firstSlide,
  group,
  refusal,
  run,
  shape,
  table,
  writtenXml,
} from "../../testing/edited-deck.ts";
import { readSlideAnimations, setNormAutofit } from "../../writers/index.ts";
import type { EditOp } from "../index.ts";

const p = (...content: string[]) => `<a:p>${content.join("")}</a:p>`;
const setText = (...paragraphs: object[]) => ({ op: "setText", paragraphs });
/**
 * The text is "a" unless the fields bring their own, because they are spread last.
 */
const setRun = (fields: object) => setText({ runs: [{ text: "a", ...fields }] });
const format = (fields: object) => ({ op: "setParagraphFormat", format: fields });
const solid = (color: string) => `<a:solidFill>${color}</a:solidFill>`;
/**
 * Holds a language, a theme colour and an effect list, so a test can see whether an edit rebuilt
 * the properties or kept them.
 */
const themed = `<a:rPr b="0" i="0" lang="vi">${solid(`<a:schemeClr val="accent1"/>`)}<a:effectLst/></a:rPr>`;
const bare = `<a:rPr b="0" i="0"/>`;
const red = solid(`<a:srgbClr val="FF0000"/>`);
/**
 * A family is written to three slots, in this order; the comparison is by text, so the order
 * counts.
 */
const fonts = (face: string) =>
  ["latin", "ea", "cs"].map(slot => `<a:${slot} typeface="${face}"/>`).join("");
const field = `<a:fld id="{1}" type="slidenum">${bare}<a:t>1</a:t></a:fld>`;

// Some inputs are chosen for their traps. "$&" is a pattern in JavaScript's replace and must come
// out as plain text, while "\0" must vanish. A baseline of 30 against a stored 20000 has the same
// sign and changes nothing. In the last case an indentDelta of 20 stops at level 8, and the margin
// goes from 10 to 90, ten for each of the eight levels, while the indent stays at -10. Attributes
// that are set come first in the expected XML, in a fixed order.
test.each<[what: string, text: string, op: EditOp, expected: string]>([
  [
    "words change, all else stays",
    p(run("a", themed)),
    setRun({ text: "<&$&\0", color: "#c43e1cff" }),
    p(run("&lt;&amp;$&amp;", themed)),
  ],
  [
    "a new colour leaves the outline",
    p(run("a", `<a:rPr b="0" i="0"><a:ln>${solid(`<a:srgbClr val="000000"/>`)}</a:ln></a:rPr>`)),
    setRun({ color: "#FF0000" }),
    p(
      run(
        "a",
        `<a:rPr b="0" i="0"><a:ln>${solid(`<a:srgbClr val="000000"/>`)}</a:ln>${red}</a:rPr>`,
      ),
    ),
  ],
  [
    "a line break cuts a run, which stays not bold",
    p(run("a")),
    setRun({ text: "a\vb\n" }),
    p(run("a", bare), "<a:br/>", run("b", bare), "<a:br/>"),
  ],
  [
    "a line break takes the size of its words",
    p(run("a", bare), `<a:br><a:rPr sz="4000"/></a:br>`),
    { op: "setFont", font: { fontSizePt: 12 } },
    p(run("a", `<a:rPr sz="1200" b="0" i="0"/>`), `<a:br><a:rPr sz="1200"/></a:br>`),
  ],
  [
    "an alignment is written",
    p(run("a", bare)),
    setText({ runs: [{ text: "a" }], align: "right" }),
    p(`<a:pPr algn="r"/>`, run("a", bare)),
  ],
  [
    "a run that moves to another paragraph",
    p(run("a"), run("b")) + p(),
    setText({ runs: [{ text: "a" }] }, { runs: [{ text: "b" }] }),
    p(run("a", bare)) + p(run("b", "<a:rPr/>")),
  ],
  [
    "a new paragraph keeps what the model does not know",
    p(`<a:pPr rtl="1"><a:tabLst/></a:pPr>`, run("ab", themed)),
    setText({ runs: [{ text: "a" }] }, { runs: [{ text: "b" }], srcPara: 0, align: "right" }),
    p(`<a:pPr rtl="1"><a:tabLst/></a:pPr>`, run("a", themed)) +
      p(`<a:pPr algn="r" rtl="1"><a:tabLst/></a:pPr>`, run("b", themed)),
  ],
  [
    "an empty line keeps its end mark beside a new one",
    p(`<a:endParaRPr b="0" i="0" sz="900"/>`),
    setText({ runs: [{ text: "" }] }, { runs: [{ text: "b" }], srcPara: 0 }),
    p(`<a:endParaRPr b="0" i="0" sz="900"/>`) + p(run("b", `<a:rPr b="0" i="0" sz="900"/>`)),
  ],
  [
    "paragraphs that change places",
    p(`<a:pPr lvl="1"/>`) + p(),
    setText({ runs: [], srcPara: 1 }, { runs: [], srcPara: 0 }),
    p() + p(`<a:pPr lvl="1"/>`),
  ],
  ["no paragraphs are one empty one", p(run("a")) + p(run("b")), setText(), p()],
  [
    "a baseline of the same sign stays",
    p(run("a", `<a:rPr b="0" i="0" baseline="20000"/>`)),
    setRun({ baseline: 30 }),
    p(run("a", `<a:rPr b="0" i="0" baseline="20000"/>`)),
  ],
  [
    "another name of a family is no change",
    p(run("a", `<a:rPr b="0" i="0"><a:latin typeface="宋体"/></a:rPr>`)),
    setRun({ fontFamily: "SimSun" }),
    p(run("a", `<a:rPr b="0" i="0"><a:latin typeface="宋体"/></a:rPr>`)),
  ],
  [
    "a family goes before a link",
    p(run("a", `<a:rPr b="0" i="0"><a:hlinkClick r:id=""/></a:rPr>`)),
    { op: "setFont", font: { fontFamily: "A&B" } },
    p(run("a", `<a:rPr b="0" i="0">${fonts("A&amp;B")}<a:hlinkClick r:id=""/></a:rPr>`)),
  ],
  [
    "fields and empty paragraphs are formatted in place",
    p(field) + p(`<a:endParaRPr lang="vi"/>`),
    { op: "setFont", font: { bold: true } },
    p(field.replace(`b="0"`, `b="1"`)) + p(`<a:endParaRPr i="0" b="1" lang="vi"/>`),
  ],
  [
    "a number hangs, in the place of a picture",
    p(`<a:pPr lvl="1"><a:buBlip/><a:tabLst/></a:pPr>`),
    format({ bullet: "number", lineSpacingPct: 150 }),
    p(
      `<a:pPr indent="-228600" marL="457200" lvl="1"><a:lnSpc><a:spcPct val="150000"/></a:lnSpc><a:buAutoNum type="arabicPeriod"/><a:tabLst/></a:pPr>`,
    ),
  ],
  [
    "a margin steps with the level",
    p(`<a:pPr marL="10" indent="-10"/>`),
    format({ indentDelta: 20 }),
    p(`<a:pPr lvl="8" marL="90" indent="-10"/>`),
  ],
])("%s", (_, text, op, expected) => {
  // Cuts out the paragraphs alone, so the body properties and list style around them play no part.
  const paragraphsOf = (xml: string) =>
    childXmls(elementXml(xml, "p:txBody") ?? "", "a:p").join("");
  expect(paragraphsOf(writtenXml(edited(deckOf(shape(2, { text })), op)))).toBe(expected);
  // The same op, now naming the group that holds the shape; the paragraphs must come out alike.
  const child = { ...op, group: "e_9" };
  expect(paragraphsOf(writtenXml(edited(deckOf(group(9, shape(2, { text }))), child)))).toBe(
    expected,
  );
});

// After the first edit the paragraph holds the runs a, a and b with a break between the first two.
// In the model the cut run is still one, so srcRun 1 has to mean the themed "b" and not the second
// "a".
test("a run behind one that line breaks cut in several finds its own look again", () => {
  const opened = edited(
    deckOf(shape(2, { text: p(run("a", bare), run("b", themed)) })),
    setText({ runs: [{ text: "a\na" }, { text: "b" }] }),
    setText({ runs: [{ text: "b", srcRun: 1 }] }),
  );
  expect(writtenXml(opened)).toContain(p(run("b", themed)));
});

// One line break comes from a replacement and the other stands raw in the text of a run. After the
// formatting each half carries the full properties with italic set, and the tab list and the
// unknown element keep their places.
test("line breaks in a run cost a text nothing when it is formatted", () => {
  const tabs = `<a:pPr><a:tabLst/></a:pPr>`;
  const text = p(tabs, run("a", themed), "<a14:x/>") + p(run("c\nd", themed));
  const opened = edited(
    deckOf(shape(2, { text })),
    { op: "findReplace", find: "a", replace: "a\nb" },
    { op: "setFont", font: { italic: true } },
  );
  const slanted = themed.replace(`i="0"`, `i="1"`);
  const lines = (one: string, other: string) => `${run(one, slanted)}<a:br/>${run(other, slanted)}`;
  expect(writtenXml(opened)).toContain(p(tabs, lines("a", "b"), "<a14:x/>") + p(lines("c", "d")));
});

test("animations follow their paragraphs, go with them, and take in those that are added below", () => {
  const words = (...texts: string[]) => texts.map(text => ({ runs: [{ text }] }));
  // Makes the entry for one paragraph of shape 2, which the animations know as "e_2".
  const appears = (paragraph: number) => ({
    ...{ sourceId: "e_2", effect: "appear", trigger: "onClick", durationMs: 0, delayMs: 0 },
    paragraph,
  });
  const text = ["a", "b", "c"].map(one => p(run(one))).join("");
  for (const [edits, played] of [
    [words("b", "c"), [0, 1]],
    [words("new", "a", "b", "c"), [1, 2, 3]],
    [words("a", "b", "b2", "", "c", "d"), [0, 1, 2, 4, 5]],
    [words("x", "y", "z").map(one => ({ ...one, srcPara: 0 })), [0, 1, 2]],
    [words("a", "changed", "c"), [0, 1, 2]],
    [words("c", "a").map((one, i) => ({ ...one, srcPara: [2, 0][i] })), [1, 0]],
    [[], [0]],
  ] as const) {
    const opened = deckOf(shape(2, { text }));
    // The animations have to be set before the text, as the text edit is what moves them.
    edited(opened, { op: "setAnimations", items: [0, 1, 2].map(appears) }, setText(...edits));
    expect(readSlideAnimations(firstSlide(opened)).map(one => one.paragraph)).toEqual(played);
  }
});

// The shape starts without a text body. The one that is made must follow the shape properties,
// anchored and aligned to the centre.
test("the first text of a shape stands in its middle", () => {
  expect(writtenXml(edited(deckOf(shape(2, { text: "" })), setRun({})))).toContain(
    `</p:spPr><p:txBody><a:bodyPr anchor="ctr"/><a:lstStyle/><a:p><a:pPr algn="ctr"/>`,
  );
});

test("a change of level reads the slide again", () => {
  const opened = deckOf(shape(2));
  // Kept from before the edit: a different id afterwards is the sign that the slide was read
  // again, so the element must be fetched anew.
  const { id } = elementOf(opened);
  expect(edit(opened, setText({ runs: [{ text: "b" }], level: 1 })).records).toMatchObject([
    { before: "a", after: { levelDirty: true } },
  ]);
  expect(elementOf(opened).id).not.toBe(id);
  expect(elementOf<ShapeElement>(opened).text?.paragraphs[0]?.level).toBe(1);
});

test("a word's link brings its relationship and takes it along", () => {
  const opened = deckOf(shape(2));
  // The slide has one relationship before any link is set; it is cut off, which leaves those of
  // the links.
  const targets = () =>
    [...opened.archive.readRels("ppt/slides/slide1.xml").values()].slice(1).map(rel => rel.target);
  edited(opened, setRun({ link: { kind: "url", url: "https://a?b&c" } }));
  expect(targets()).toEqual(["https://a?b&c"]);
  // Removing the link must drop its relationship as well, so only the slide link is left. Slide
  // indexes count from 0, so index 0 is slide1.xml.
  edited(opened, setRun({ link: null }), setRun({ link: { kind: "slide", slideIndex: 0 } }));
  expect([targets(), writtenXml(opened).includes("hlinksldjump")]).toEqual([["slide1.xml"], true]);
  // No slide stands at index 5, so the run ends up without a link, and the earlier relationship
  // goes too.
  edited(opened, setRun({ link: { kind: "slide", slideIndex: 5 } }));
  expect([targets(), writtenXml(opened).includes("hlinkClick")]).toEqual([[], false]);
});

test("the frame of a text keeps what an edit does not name", () => {
  const xml = shape(2).replace(
    "<a:bodyPr/>",
    `<a:bodyPr vert="vert" rot="1"><a:prstTxWarp/><a:spAutoFit/></a:bodyPr>`,
  );
  // Horizontal is written by leaving the vert attribute out, and an inset of -5 becomes 0. The
  // rotation and the warp are not named and must stay.
  const props = { vert: "horz", autofit: "shrink", insets: { l: -5 } };
  const opened = edited(
    deckOf(xml),
    { op: "setTextBodyProps", props },
    { op: "setTextAnchor", anchor: "bottom" },
  );
  // A line spacing reduction of 0.2 is written as 20000, in thousandths of a percent; a font scale
  // of 1 leaves no attribute.
  expect(elementXml(setNormAutofit(writtenXml(opened), 1, 0.2), "a:bodyPr")).toBe(
    `<a:bodyPr anchor="b" lIns="0" rot="1"><a:prstTxWarp/><a:normAutofit lnSpcReduction="20000"/></a:bodyPr>`,
  );
});

// The table case sends no paragraphs at all, which would empty the cell, and is still refused
// because of the equation in it.
test.each<[string, EditOp, string]>([
  [connector(2), setRun({}), "is a connector, which cannot hold text."],
  [
    shape(2, { text: p("<a14:m></a14:m>") }),
    { op: "setFont", font: { bold: true } },
    "holds an equation",
  ],
  [
    table(2, ["a"]).replace("<a:p>", "<a:p><a14:m></a14:m>"),
    { op: "setTableCell", row: 0, col: 0, paragraphs: [] },
    "holds an equation",
  ],
  [
    shape(2, { text: "" }),
    { op: "setFont", font: { bold: true } },
    "has no editable text to format.",
  ],
  [shape(2), format({ bulletColor: "#FF0000" }), "has no paragraphs to format."],
  [
    shape(2),
    { op: "setTextBodyProps", props: { vert: "up" } },
    `"vert" must be horz/eaVert/vert/vert270/wordArtVert.`,
  ],
])("an edit that does not fit is refused: %#", (xml, op, message) => {
  // Compares a part of the message only, so the wording around it may change.
  expect(refusal(deckOf(xml), op)).toContain(message);
});
