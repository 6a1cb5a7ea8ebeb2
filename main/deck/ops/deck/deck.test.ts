/*
 * Checks the ops that act on the whole deck: sections, size, replaced text, footers and themes. A
 * test builds a small deck, applies ops through `edited` and looks at the open model, at the
 * written XML or at the deck read again from it, since a change can be right in one and wrong in
 * another. The theme tests chain several changes on one deck, and there the order counts. The last
 * test gathers refusals with their reasons.
 */
import { expect, test } from "vitest";
import type { OpenedDeck } from "../../reader/index.ts";
import {
  deckOf,
  edited,
  firstSlide,
  group,
  refusal,
  reopened,
  run,
  shape,
  table,
  writtenXml,
} from "../../testing/edited-deck.ts";
import { placeholderXml, rectangleXml, schoolDeck } from "../../testing/school-deck.ts";
import {
  editPart,
  PRESENTATION_PATH,
  readHeaderFooter,
  readSections,
  slideKey,
} from "../../writers/index.ts";

/** The numbers of the slides' parts, section by section. */
const outline = (opened: OpenedDeck) =>
  readSections(opened)
    .map(
      ({ name, slideIndices }) =>
        `${name}:${slideIndices.map(i => opened.deck.slides.map(slideKey)[i]?.slice(2)).join("")}`,
    )
    .join(" ");

const sections = [
  { id: "A", name: "A", slideIndices: [0, 1] },
  { id: "B", name: "B", slideIndices: [2, 3, 4] },
];

// The digits are part numbers, so a slide keeps its digit when it moves. A section added at 3
// splits B; one added at 2, where B begins, leaves B empty. The slides of a removed section go to
// its neighbour, a place of 9 means the end, and the new blank slide has part 6.
test.each([
  [{ op: "addSection", atSlideIndex: 3, name: "C" }, "A:12 B:3 C:45"],
  [{ op: "addSection", atSlideIndex: 2, name: "C" }, "A:12 B: C:345"],
  [{ op: "renameSection", id: "B", name: "<&>" }, "A:12 <&>:345"],
  [{ op: "removeSection", id: "A" }, "B:12345"],
  [{ op: "removeSection", id: "B" }, "A:12345"],
  [{ op: "moveSection", id: "B", dir: "up" }, "B:345 A:12"],
  [{ op: "moveSlide", target: { slide: 4 }, to: 0 }, "A:512 B:34"],
  [{ op: "moveSlide", to: 9 }, "A:2 B:3451"],
  [{ op: "addBlankSlide", target: { slide: 1 } }, "A:126 B:345"],
  [{ op: "deleteSlide" }, "A:2 B:345"],
])("sections follow %j", async (op, expected) => {
  // The outline is taken from the open deck and again from the written one, and both have to
  // agree.
  const opened = edited(deckOf("", "", "", "", ""), { op: "setSections", sections }, op);
  expect([outline(opened), outline(await reopened(opened))]).toEqual([expected, expected]);
});

test("the first section has a default one before it, and the last leaves no trace", () => {
  const opened = deckOf("", "", "");
  const before = opened.archive.readText(PRESENTATION_PATH);
  expect(outline(edited(opened, { op: "addSection", atSlideIndex: 2, name: "B" }))).toBe(
    "Default Section:12 B:3",
  );
  // The second call finds no sections left and must still leave the text exactly as it was at
  // first.
  edited(opened, { op: "setSections", sections: [] }, { op: "setSections", sections: [] });
  expect(opened.archive.readText(PRESENTATION_PATH)).toBe(before);
});

test("a new size stretches slides and masters, and what inherits its place only once", () => {
  const opened = schoolDeck([
    {
      elements:
        rectangleXml(2, [100, 7, 101, 9]) + placeholderXml(3, `type="title"`) + table(4, ["ab"]),
    },
  ]);
  const { elements, decorations } = firstSlide(
    edited(opened, { op: "setSlideSize", cx: 9_144_000, cy: 6_858_000 }),
  );
  // The width shrinks to 3/4 and the height stays: x 100 becomes 75, and cx 101 gives 75.75,
  // rounded to 76. The title inherits its place; scaled twice, its x would be 471,488 instead of
  // 628,650.
  expect([...elements, decorations?.[1]].map(element => element?.transform.offset)).toMatchObject([
    { x: 75, y: 7, cx: 76, cy: 9 },
    { x: 628_650, cx: 7_886_700 },
    { cx: 225, cy: 50 },
    { x: 7144 },
  ]);
  // The columns in the grid shrink too, and still add up to the table's 225.
  expect(writtenXml(opened).match(/(?<=gridCol w=")\d+/g)).toEqual(["75", "150"]);
});

// `$&` must arrive as it stands, though String.replace would read it as the match itself. The
// field's axb stays in each case, capitals are ignored unless matchCase is set, and e_5 is the
// table, which holds the last two texts.
test.each([
  [{}, "$&-$&|axb|$&|$&|$&"],
  [{ matchCase: true }, "$&-A|axb|$&|$&|$&"],
  [{ firstOnly: true }, "$&-A|axb|a|a|a"],
  [{ elementId: "e_5" }, "a-A|axb|a|$&|$&"],
])("replacing with %j", (options, expected) => {
  const field = `<a:fld type="datetime"><a:t>axb</a:t></a:fld>`;
  const opened = deckOf(
    shape(2, { text: `<a:p>${run("a-A")}${field}</a:p>` }) + group(3, shape(4)) + table(5, ["aa"]),
  );
  edited(opened, { op: "findReplace", find: "a", replace: "$&", ...options });
  const texts = [...writtenXml(opened).matchAll(/<a:t>(.*?)</g)].map(([, text]) => text);
  expect(texts.join("|").replaceAll("&amp;", "&")).toBe(expected);
});

test("words are replaced across runs and in groups of groups, in the look in which they begin", () => {
  const bold = `<a:rPr b="1"/>`;
  const field = `<a:fld type="slidenum"><a:t>ng</a:t></a:fld>`;
  // The first word spans two runs and takes the bold of the one in which it begins. The second
  // begins in the plain run and leaves the third run empty. The last would need letters from the
  // field, so it stays.
  const text = `<a:p>${run("Trư", bold)}${run("ờng, tr")}${run("ường")}${run("trườ")}${field}</a:p>`;
  const opened = deckOf(group(3, group(4, shape(2, { text })) + shape(5)));
  edited(opened, { op: "findReplace", find: "trường", replace: "lớp" });
  const texts = [...writtenXml(opened).matchAll(/(b="1")?\/?>(?:<\/a:rPr>)?<a:t>(.*?)</g)];
  expect(texts.map(([, look = "", text]) => look + text)).toEqual([
    `b="1"lớp`,
    ", lớp",
    "",
    "trườ",
    "ng",
    "a",
  ]);
});

test("footers are replaced, not added to", () => {
  const stamp = (settings: object) => ({ op: "applyHeaderFooter", settings });
  const opened = edited(
    deckOf("", ""),
    stamp({ footer: "old", date: "1/9" }),
    stamp({ footer: "Lớp 5", slideNum: true }),
  );
  expect(readHeaderFooter(firstSlide(opened))).toEqual({
    footer: "Lớp 5",
    slideNum: true,
    date: null,
  });
  // Just two elements: the date of the first stamp is gone, and the number is that of this slide.
  expect(opened.deck.slides[1]?.elements).toMatchObject([
    { transform: { offset: { x: 3_657_600, y: 6_377_940 } } },
    { text: { paragraphs: [{ runs: [{ text: "2", field: "slidenum" }] }] } },
  ]);
  // Settings that name nothing remove all that was stamped.
  expect(firstSlide(edited(opened, stamp({}))).elements).toEqual([]);
});

test("a theme shows at once: near hues share an accent and keep their lightness, greys take the scheme's", () => {
  // #002080 is near #0000FF in hue and has half its lightness, so it gets accent1's green at half
  // lightness, #008000. Red is a hue of its own and gets accent2; the grey gets dk2.
  const colors = ["0000FF", "0000FF", "002080", "FF0000", "808080"];
  const opened = schoolDeck([
    {
      elements:
        colors.map((color, i) => rectangleXml(2 + i, [0, 0, 1, 1], color)).join("") +
        placeholderXml(9, `type="title"`, { text: "t" }),
    },
  ]);
  edited(opened, {
    op: "applyTheme",
    name: "T",
    colors: { accent1: "#00FF00", accent2: "FFFF00", dk2: "#123456" },
    minorFont: "A&B",
  });
  expect(firstSlide(opened).elements).toMatchObject([
    ...["#00FF00", "#00FF00", "#008000", "#FFFF00", "#123456"].map(color => ({ fill: { color } })),
    { text: { paragraphs: [{ runs: [{ fontFamily: "A&B" }] }] } },
  ]);
});

test("a dark theme, and a light one after it, say in the file which colours are the ground and which the words", async () => {
  const fill = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;
  const [look, black] = [fill("FFFFFF"), `<a:rPr>${fill("000000")}</a:rPr>`];
  const pasted = `<a:rPr><a:solidFill><a:prstClr val="black"/></a:solidFill></a:rPr>`;
  // The words get their colour in different ways: inherited in the title, a preset black, the
  // table's, and an RGB black on a white fill. They all have to follow the theme, and the white
  // fill has to become the ground.
  const opened = deckOf(
    placeholderXml(2, `type="title"`, { text: "t" }) +
      shape(3, { text: `<a:p>${run("a", pasted)}</a:p>` }) +
      table(4, ["a"]) +
      shape(5, { look, text: `<a:p>${run("a", black)}</a:p>` }),
  );
  const seen = [];
  // Both themes go onto the same deck, so the light one also has to undo what the dark one turned
  // round.
  for (const [words, ground] of [
    ["#F5F5EE", "#22392F"],
    ["#14213D", "#FFFBF3"],
  ] as const) {
    edited(opened, { op: "applyTheme", name: "T", colors: { dk1: words, lt1: ground } });
    const { archive, deck } = await reopened(opened);
    const text = { paragraphs: [{ runs: [{ color: words }] }] };
    expect(deck.slides[0]?.elements).toMatchObject([
      { text },
      { text },
      { rows: [[{ text }]] },
      { text, fill: { color: ground } },
    ]);
    expect(deck.slides[0]?.background).toMatchObject({ color: ground });
    expect(archive.readText("ppt/slideMasters/slideMaster1.xml")).toContain("<p:bg>");
    // The schema of presentation.xml fixes the order of its children: defaultTextStyle comes after
    // notesSz.
    expect(archive.readText(PRESENTATION_PATH)).toMatch(/<p:notesSz.*<p:defaultTextStyle>/);
    // The file's dk1 must hold the darker colour either way. Under the dark theme that is the
    // ground, although the op gave it as lt1.
    seen.push(
      archive.readText("ppt/theme/theme1.xml")?.match(/(?<=<a:dk1><a:srgbClr val=")\w+/)?.[0],
    );
  }
  // The styles of tables count on it.
  expect(seen).toEqual(["22392F", "14213D"]);
});

/**
 * Gives back a change that is applied later, so that the cases below can list changes in order.
 */
const themed = (colors: object) => (opened: OpenedDeck) =>
  edited(opened, { op: "applyTheme", name: "T", colors });
const chalkboard = themed({ dk1: "#F5F5EE", lt1: "#22392F", dk2: "#DDE5D8", lt2: "#2F4B3F" });
const sea = themed({ dk1: "#14213D", lt1: "#FFFFFF" });
const onPicture = (opened: OpenedDeck) =>
  edited(opened, {
    op: "setBackground",
    kind: "image",
    source: { bytes: Uint8Array.of(1), ext: "png" },
  });
/**
 * The photo covers the whole slide and then goes behind everything. Its id is found by its being
 * the last element right after it was added.
 */
const onPhoto = (opened: OpenedDeck) => {
  const offset = { x: 0, y: 0, ...opened.deck.size };
  edited(opened, { op: "addPicture", bytes: Uint8Array.of(1), ext: "jpg", offset });
  const el = firstSlide(opened).elements.at(-1)?.id ?? "";
  return edited(opened, { op: "reorderElement", target: { slide: 0, el }, dir: "back" });
};
/**
 * Points the master at the second ground colour; with a string as pattern, only the first match is
 * replaced.
 */
const onSecondGround = ({ archive }: OpenedDeck) =>
  editPart(archive, "ppt/slideMasters/slideMaster1.xml", xml =>
    xml.replace(`val="bg1"`, `val="bg2"`),
  );

// Words on a picture stay black through both themes, as the theme's ground is not what lies behind
// them. Elsewhere they take the theme's dk1, and a theme that brings only an accent keeps the dk1
// set before.
test.each([
  ["a picture behind them", [onPicture, chalkboard], "#000000"],
  ["a picture behind them and a light theme again", [onPicture, chalkboard, sea], "#000000"],
  ["a photo behind them", [onPhoto, chalkboard], "#000000"],
  ["new accents on a dark ground", [chalkboard, themed({ accent1: "#FF0000" })], "#F5F5EE"],
  ["a ground of the second colour", [chalkboard, onSecondGround, sea], "#14213D"],
])("words can be read with %s", async (_, changes, color) => {
  const black = `<a:rPr><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:rPr>`;
  const title = placeholderXml(2, `type="title"`, { text: "t" });
  // A deck that mostly stands on pictures would stay light.
  const opened = deckOf(title + shape(3, { text: `<a:p>${run("a", black)}</a:p>` }), "", "");
  for (const change of changes) change(opened);
  const text = { paragraphs: [{ runs: [{ color }] }] };
  const { elements } = firstSlide(await reopened(opened));
  // The photo has no text and drops out, which leaves the title and the shape.
  expect(elements.filter(element => "text" in element)).toMatchObject([{ text }, { text }]);
});

// The words stayed dark on the picture, and chalkboard's ground is dark too. Once the picture
// goes, the slide therefore gets its own background in #F5F5EE, the light colour of that scheme.
test("words that kept their colours on a picture have a ground of their own without it", () => {
  const opened = onPicture(deckOf(placeholderXml(2, `type="title"`, { text: "t" }), "", ""));
  edited(chalkboard(opened), { op: "setBackground", kind: "reset" });
  expect(writtenXml(opened)).toMatch(/<p:bg>.*"F5F5EE"/);
});

// The first size is the one the deck already has. The full stop is searched for literally; as a
// pattern it would match the shape's text.
test.each([
  [{ op: "setSlideSize", cx: 12_192_000, cy: 6_858_000 }, "the deck size could not be changed."],
  [{ op: "setSlideSize", cx: 0, cy: 6_858_000 }, `needs "cx"/"cy" (EMU).`],
  [{ op: "findReplace", find: ".", replace: "" }, `"." was not found anywhere in the deck.`],
  [{ op: "applyHeaderFooter", settings: {} }, "nothing changed"],
  [{ op: "moveSection", id: "none", dir: "up" }, "the section change was rejected."],
  [
    { op: "applyTheme", name: "T", colors: { dk1: "black" } },
    `colors.dk1 must be a "#RRGGBB" string.`,
  ],
])("refused: %j", (op, reason) => {
  expect(refusal(deckOf(shape(2)), op)).toContain(reason);
});
