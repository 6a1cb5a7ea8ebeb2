/*
 * Runs slide ops on small decks built in memory and compares what the model, the parts or the
 * reopened file then show. Most cases build a deck, pass ops to the edited helper in the order
 * they should apply, and look at slides, part names or effects. Where references between parts are
 * at stake, packageFaults must come back empty. The last table takes the ops that must be refused
 * and looks for a piece of each message.
 */
import { expect, test } from "vitest";
import type { ChartElement } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import {
  deckOf,
  edited,
  elementOf,
  firstSlide,
  group,
  IMAGE_REL,
  picture,
  refusal,
  reopened,
  run,
  shape,
  table,
  writtenXml,
  xfrm,
} from "../../testing/edited-deck.ts";
import { placeholderXml, rectangleXml, schoolDeck } from "../../testing/school-deck.ts";
import { packageFaults } from "../../testing/soundness.ts";
import * as writers from "../../writers/index.ts";

const layout = (number: number) => `ppt/slideLayouts/slideLayout${number}.xml`;
/**
 * Lists the files directly in a folder, so the relationship files one level deeper don't count.
 * The folder is put into a pattern, which lets a caller pass alternatives such as
 * (media|notesSlides).
 */
const partsIn = ({ archive }: OpenedDeck, folder: string) =>
  [...archive.entries.keys()].filter(path => new RegExp(`^ppt/${folder}/[^/]+$`).test(path));
/**
 * Slides count from 0, and an op without a target acts on slide 0, as the refusals at the end
 * show.
 */
const on = (slide: number) => ({ target: { slide } });
/**
 * A rectangle over the full 12,192,000 by 6,858,000 slide, which hides whatever is under it, the
 * background included.
 */
const cover = (id: number, color: string) => rectangleXml(id, [0, 0, 12_192_000, 6_858_000], color);
/**
 * One list per slide, each comment written as initials, number and text, such as "AM2 b".
 */
const commentsOf = ({ archive, deck }: OpenedDeck) =>
  deck.slides.map(({ path }) =>
    writers
      .readComments(archive, path)
      .map(({ initials, idx, text }) => `${initials}${idx} ${text}`),
  );

test("a new slide has the placeholders of its layout, also those that stand where the master says", () => {
  const { deck } = edited(schoolDeck([{}, {}]), {
    op: "addSlideWithLayout",
    layoutPath: layout(1),
  });
  // No slide is named, so the new one follows slide 0 and is found at index 1.
  expect(deck.slides[1]?.elements).toMatchObject([
    { placeholder: "title", transform: { offset: { y: 365_125 } } },
    { placeholder: "body", transform: { offset: { y: 1_825_625 } } },
  ]);
});

test("a deck without slides gets its first", async () => {
  const opened = schoolDeck([]);
  // The list may be written empty or filled, and both forms are cut out. The op then has to create
  // the list itself and not just add an entry to it.
  const list = /<p:sldIdLst\/>|<p:sldIdLst>.*<\/p:sldIdLst>/;
  const path = "ppt/presentation.xml";
  opened.archive.entries.set(
    path,
    Buffer.from(`${opened.archive.readText(path)}`.replace(list, "")),
  );
  edited(opened, { op: "addSlideWithLayout", layoutPath: layout(1) });
  expect((await reopened(opened)).deck.slides).toMatchObject([{ layoutPath: layout(1) }]);
  expect(packageFaults(opened.archive)).toEqual([]);
});

test("another layout adds what the slide lacks; a reset gives placeholders their inherited places", () => {
  // The slide has only a title, at an x of 1, so both other placeholders of layout 2 must be
  // added. The title keeps its own place through the change of layout and loses it only in the
  // reset, which goes without a layoutPath.
  const opened = schoolDeck([
    { layout: 3, elements: placeholderXml(2, `type="title"`, { place: [1, 2, 3, 4] }) },
  ]);
  const xs = () => firstSlide(opened).elements.map(({ transform }) => transform.offset.x);
  edited(opened, { op: "setSlideLayout", layoutPath: layout(2) });
  expect(xs()).toEqual([1, 838_200, 6_172_200]);
  edited(opened, { op: "setSlideLayout" });
  expect(xs()).toEqual([838_200, 838_200, 6_172_200]);
});

test("a built-in layout is offered, made once, and fitted to the slide", () => {
  const { archive } = deckOf("");
  // These slides are narrower than 12,192,000, and the offer must follow: the title's x of
  // 1,143,000 is an eighth of 9,144,000.
  const size = { cx: 9_144_000, cy: 6_858_000 };
  expect(writers.onlyBuiltinLayouts(writers.listLayouts(archive))).toBe(true);
  // A layout whose name the deck already has is left out, so passing Blank leaves the first offer
  // and 4 others.
  const [offer, ...others] = writers.builtinLayoutOffers(size, new Set(["Blank"]));
  expect([offer?.path, offer?.placeholders[0]?.x, others.length]).toEqual([
    "builtin:titleSlide",
    1_143_000,
    4,
  ]);
  // The second call must find the layout that the first one made; a repeated build would come back
  // with another path.
  for (const _ of [1, 2])
    expect(writers.ensureBuiltinLayout(archive, size, "titleSlide")).toBe(layout(2));
  expect(writers.listLayouts(archive)[1]).toEqual({ ...offer, path: layout(2) });
  const master = "ppt/slideMasters/slideMaster1.xml";
  // Layout ids share one range with master ids, which begins at 2 ** 31, or 2,147,483,648. The new
  // layout must get a number there that is still free.
  expect(archive.readText(master)).toContain(`id="2147483650"`);
  expect(packageFaults(archive)).toEqual([]);

  // Some programs delete a layout from the list alone.
  writers.editPart(archive, master, xml => xml.replace(/<p:sldLayoutId id="2147483650".*?\/>/, ""));
  // Only the entry in the master was cut and the layout's part is still in the package, so the
  // listing has to follow the master and not the files.
  expect(writers.listLayouts(archive).map(({ path }) => path)).toEqual([layout(1)]);
});

test("a deleted slide leaves no link, show entry, notes or picture behind, and other links follow their slides", async () => {
  const link = (id: string) => run("go", `<a:rPr><a:hlinkClick r:id="${id}"/></a:rPr>`);
  // The first link leads to the slide that is deleted, the second to the one behind it.
  const text = `<a:p>${link("rId2")}${link("rId3")}</a:p>`;
  const opened = deckOf(
    [shape(2, { text }), ["rId2", "slide", "slide2.xml"], ["rId3", "slide", "slide3.xml"]],
    [picture(2), IMAGE_REL],
    "",
  );
  const show = `<p:custShowLst><p:custShow name="s" id="0"><p:sldLst><p:sld r:id="rId3"/></p:sldLst></p:custShow></p:custShowLst>`;
  // The replacement puts the show list in front of the closing tag, and $& writes that tag back.
  writers.editPart(opened.archive, writers.PRESENTATION_PATH, xml =>
    xml.replace("</p:presentation>", `${show}$&`),
  );
  edited(opened, { op: "setNotes", ...on(1), text: "n" }, { op: "deleteSlide", ...on(1) });
  // The third slide has moved up to index 1, and the second link must say so, while the first run
  // keeps just its text.
  expect(elementOf(opened)).toMatchObject({
    text: { paragraphs: [{ runs: [{ text: "go" }, { hyperlink: "slide:1" }] }] },
  });
  expect(partsIn(opened, "(media|notesSlides)")).toEqual([]);
  expect(packageFaults((await reopened(opened)).archive)).toEqual([]);
});

test("a slide pasted with its own look brings its master once, under ids that the deck does not use", () => {
  const source = edited(
    schoolDeck([{ layout: 2 }]),
    { op: "setNotes", text: "n" },
    { op: "addComment", text: "c", author: "A" },
  );
  const paste = {
    op: "pasteSlide",
    afterIndex: -1,
    mode: "source",
    bundle: writers.exportSlideClip(source, 0),
  };
  // An afterIndex of -1 puts a slide in front of all others, so both pasted slides stand before
  // the deck's own.
  const opened = edited(deckOf(""), paste, paste);
  // The two parts are the deck's own master and the one that was pasted. A second copy of that
  // master would raise the number, and so would the notes or the comment of the source, which
  // don't come along.
  expect(partsIn(opened, "(slideMasters|notesSlides|comments)")).toHaveLength(2);
  expect(opened.deck.slides.map(({ decorations }) => decorations?.length)).toEqual([
    12,
    12,
    undefined,
  ]);
  const texts = [writers.PRESENTATION_PATH, ...partsIn(opened, "slideMasters")].map(path =>
    opened.archive.readText(path),
  );
  // Master ids stand in the presentation part and layout ids in the master parts, yet they must
  // differ from each other. The set drops repeats, so a clash would bring its size below 6.
  expect(new Set(texts.join().match(/id="21474\d+"/g)).size).toBe(6);
  expect(packageFaults(opened.archive)).toEqual([]);
});

test("what is pasted keeps the look that only its deck described, and other tables keep theirs", () => {
  const styled = (id: string) =>
    `<a:tblPr firstRow="1"><a:tableStyleId>${id}</a:tableStyleId></a:tblPr>`;
  const styleId = "{11111111-2222-4333-8444-555555555555}";
  const source = schoolDeck([{ elements: shape(2) + table(3, ["a"], styled(styleId)) }]);
  // The preset's definition is stored under an id that the receiving deck can't know, so the table
  // keeps its look only if the definition travels with it.
  const { styleDefXml = "", styleId: ours = "" } = writers.TABLE_STYLE_PRESETS.zebraBlue;
  writers.upsertTableStylePart(source.archive, styleId, styleDefXml.replace(ours, styleId));
  // Sizes are in hundredths of a point, so 4000 is the fontSize of 40 expected below. It stands in
  // the presentation part, outside the slide, and would be lost if only the slide were copied.
  const look = `<p:defaultTextStyle><a:lvl1pPr><a:defRPr sz="4000"/></a:lvl1pPr></p:defaultTextStyle>`;
  writers.editPart(source.archive, writers.PRESENTATION_PATH, xml =>
    xml.replace("</p:presentation>", `${look}$&`),
  );
  const headed = (color: string) => ({ rows: [[{ fill: { color } }]] });
  const usual = table(2, ["b"], styled(writers.DEFAULT_TABLE_STYLE_ID));
  const items = [writers.copyElementPayload(source, firstSlide(source), elementOf(source, 3))];
  // The deck's own table comes first and must keep its colour although a style was added beside
  // its own.
  expect(
    firstSlide(edited(deckOf(usual), { op: "pasteElements", items, dx: 0, dy: 0 })).elements,
  ).toMatchObject([headed("#C43E1C"), headed("#4472C4")]);
  const bundle = writers.exportSlideClip(source, 0);
  const paste = { op: "pasteSlide", afterIndex: 0, mode: "source", bundle };
  expect(edited(deckOf(""), paste).deck.slides[1]?.elements).toMatchObject([
    { text: { paragraphs: [{ runs: [{ fontSize: 40 }] }] } },
    headed("#4472C4"),
  ]);
});

test("a slide pasted in the deck's look takes its own layout there, else the one of its name", () => {
  // Copies the last slide of a deck. The position 99 is beyond the end and so means after the last
  // slide.
  const paste = (from: OpenedDeck, mode?: string) => ({
    op: "pasteSlide",
    afterIndex: 99,
    mode,
    bundle: writers.exportSlideClip(from, from.deck.slides.length - 1),
  });
  const opened = schoolDeck([{}]);
  const other = schoolDeck([{ layout: 3 }], { ornaments: 1 });
  edited(opened, paste(other), paste(other, "source"));
  // This needs a call of its own, because the bundle is made as soon as paste is called. Here it
  // copies the slide that was just pasted with its own look, whose layout is already in the deck
  // and must win over layout 3 of the same name.
  edited(opened, paste(opened));
  const [, named, own, again] = opened.deck.slides.map(({ layoutPath }) => layoutPath);
  expect([named, own === named, again]).toEqual([layout(3), false, own]);
});

test("a pasted placeholder for which the deck has no place stays where it stood", async () => {
  // This title states no place and takes it from its source deck. The receiving deck has none to
  // give, so both ways of pasting must write the place into the element.
  const source = schoolDeck([{ elements: placeholderXml(2, `type="title"`) }]);
  const items = [writers.copyElementPayload(source, firstSlide(source), elementOf(source))];
  const opened = edited(
    deckOf(""),
    { op: "pasteElements", items, dx: 0, dy: 0 },
    { op: "pasteSlide", afterIndex: 0, bundle: writers.exportSlideClip(source, 0) },
  );
  const kept = { elements: [{ transform: elementOf(source).transform }] };
  expect((await reopened(opened)).deck.slides).toMatchObject([kept, kept]);
});

// Going from a width of 12,192,000 to 9,144,000 at the same height gives a factor of 0.75. What is
// fitted is then 5,143,500 high and is centred by moving it down (6,858,000 - 5,143,500) / 2 =
// 857,250.
test("what comes from wider slides is fitted in evenly with its letters, and its master once", async () => {
  const label = shape(2, { at: xfrm(8_000_000, 1_000_000, 4_000_000, 2_000_000) });
  const elements = label + table(3, ["ab"]) + placeholderXml(4, `type="title"`, { text: "t" });
  const source = schoolDeck([{ elements }]);
  const items = [2, 3].map(id =>
    writers.copyElementPayload(source, firstSlide(source), elementOf(source, id)),
  );
  const bundle = writers.exportSlideClip(source, 0);
  const paste = { op: "pasteSlide", afterIndex: 0, mode: "source", bundle };
  const opened = edited(
    deckOf(""),
    { op: "setSlideSize", cx: 9_144_000, cy: 6_858_000 },
    { op: "pasteElements", items, dx: 0, dy: 0 },
    { ...paste, mode: "picture", png: "AAAA", size: source.deck.size },
    paste,
    paste,
  );
  // The label's x goes from 8,000,000 to 6,000,000 and its y from 1,000,000 to 750,000 + 857,250 =
  // 1,607,250. Letters, insets and columns shrink by the same 0.75.
  const fitted = [
    {
      transform: { offset: { x: 6_000_000, y: 1_607_250, cx: 3_000_000, cy: 1_500_000 } },
      text: { insets: { l: 68_580 }, paragraphs: [{ runs: [{ fontSize: 13.5 }] }] },
    },
    { colWidths: [75, 150] },
  ];
  const title = { transform: { offset: { x: 628_650, cx: 7_886_700 } } };
  expect((await reopened(opened)).deck.slides.map(({ elements }) => elements)).toMatchObject([
    [...fitted, { transform: { offset: { x: 0, y: 857_250, cx: 9_144_000, cy: 5_143_500 } } }],
    [...fitted, title],
    [...fitted, title],
  ]);
  expect(partsIn(opened, "slideMasters")).toHaveLength(2);
});

test("a generated page replaces a slide: its covers become its background, its chart and picture come along, its link does not", async () => {
  const linked = shape(4, {
    text: `<a:p>${run("x", `<a:rPr><a:hlinkClick r:id="rId3"/></a:rPr>`)}</a:p>`,
  });
  // The blue cover lies over the white one, so blue is what the page shows and what the background
  // must become. Both covers then go, which leaves the linked shape, the picture and the chart.
  const page = edited(
    deckOf([
      cover(2, "FFFFFF") + cover(3, "0000FF") + linked + picture(5),
      IMAGE_REL,
      ["rId3", "hyperlink", "https://example.org/", "External"],
    ]),
    {
      op: "addChart",
      kind: "pie",
      categories: ["a"],
      series: [{ name: "s", values: [7] }],
      offset: { x: 0, y: 0, cx: 9, cy: 9 },
    },
  );
  const source = await writers.extractFirstSlidePayload(await writers.serializeDeck(page));
  const opened = await reopened(
    edited(schoolDeck([{}, {}]), { op: "insertSlidePptx", source, at: 0, replace: true }),
  );
  expect(opened.deck.slides.map(writers.slideKey)).toEqual(["s_3", "s_2"]);
  expect(firstSlide(opened)).toMatchObject({
    background: { color: "#0000FF" },
    elements: [{}, { mediaRef: "ppt/media/merged1.png" }, {}],
  });
  // The chart was added after shapes 2 to 5 and so has the number 6. Its values are read to prove
  // that its data came along and not just its frame.
  expect(elementOf<ChartElement>(opened, 6).chart.series[0]?.values).toEqual([7]);
  expect(writtenXml(opened)).not.toContain("hlinkClick");
  expect(packageFaults(opened.archive)).toEqual([]);
});

test("a background recolours what would hide it, and a reset shows the master's again", () => {
  const opened = edited(schoolDeck([{ elements: cover(2, "FFFFFF") }]), {
    op: "setBackground",
    kind: "solid",
    color: "#112233",
  });
  // A full-size white rectangle would hide the new background, so it takes the same fill. An image
  // can't be matched like that, and the rectangle then loses its fill to let it through.
  const blue = { type: "solid", color: "#112233" };
  expect(firstSlide(opened)).toMatchObject({ background: blue, elements: [{ fill: blue }] });
  edited(opened, {
    op: "setBackground",
    kind: "image",
    source: { bytes: Uint8Array.of(1), ext: "png" },
    tile: true,
  });
  expect(firstSlide(opened)).toMatchObject({
    background: { type: "image", mode: "tile" },
    elements: [{ fill: { type: "none" } }],
  });
  edited(
    opened,
    { op: "setBackground", kind: "reset" },
    { op: "setBackground", kind: "graphics", hidden: true },
  );
  const { background, bgOwn, decorations } = firstSlide(opened);
  expect([background, bgOwn, decorations]).toEqual([
    { type: "solid", color: "#FFFFFF" },
    undefined,
    undefined,
  ]);
  // Nothing shows the image after the reset, so its file must be gone from the package.
  expect(partsIn(opened, "media")).toEqual([]);
});

/**
 * Both times are off on purpose, to show that they are corrected to 500 and 0 and not refused.
 */
const fade = (sourceId: string) => ({
  sourceId,
  effect: "fade",
  trigger: "onClick",
  durationMs: 499.5,
  delayMs: -1,
});

test("animations name elements and the children of groups by their keys", () => {
  // Element e_4 is found only inside the group, and gone is found nowhere and drops out without
  // failing the op.
  const opened = edited(deckOf(shape(2) + group(3, shape(4))), {
    op: "setAnimations",
    items: ["e_4", "gone", "e_2"].map(fade),
  });
  expect(writers.readSlideAnimations(firstSlide(opened))).toMatchObject([
    { spid: 4, durationMs: 500, delayMs: 0 },
    { spid: 2 },
  ]);
});

test("a new group plays what its members played, and a list that cannot show an effect leaves it", () => {
  const opened = edited(
    deckOf(shape(2) + shape(3) + shape(4) + group(5, shape(6))),
    { op: "setAnimations", items: ["e_2", "e_6", "e_3"].map(fade) },
    { op: "groupElements", els: ["e_2", "e_3"] },
  );
  const played = () => writers.readSlideAnimations(firstSlide(opened)).map(({ spid }) => spid);
  // The group gets the number 7 and takes over the effects of 2 and 3 where they stood, around the
  // effect of 6.
  expect(played()).toEqual([7, 6, 7]);
  edited(opened, { op: "setAnimations", items: ["e_7", "e_7", "e_4"].map(fade) });
  expect(played()).toEqual([7, 6, 7, 4]);
  // Shape 6 is inside a group and no item names it, so even an empty list leaves its effect alone.
  edited(opened, { op: "setAnimations", items: [] });
  expect(played()).toEqual([6]);
});

test("a strict document gets its new comments beside the old ones", () => {
  const comment = { op: "addComment", author: "A", text: "b" };
  const opened = edited(deckOf(""), comment);
  // Strict documents name relationship types differently. If the old comments were not recognised
  // by the strict name, the second comment would land in a new part and the count below would be
  // 2.
  writers.editPart(opened.archive, "ppt/slides/_rels/slide1.xml.rels", xml =>
    xml
      .replaceAll("schemas.openxmlformats.org/office", "purl.oclc.org/ooxml/office")
      .replaceAll("/2006/", "/"),
  );
  expect(commentsOf(edited(opened, comment))).toEqual([["A1 b", "A2 b"]]);
  expect(partsIn(opened, "comments")).toHaveLength(1);
});

test("what plays a film is no effect, and stays when the effects change", () => {
  const opened = edited(deckOf(shape(2) + shape(3)), {
    op: "setAnimations",
    items: ["e_2", "e_3"].map(fade),
  });
  const slide = firstSlide(opened);
  // Only the first match is replaced, so the effect on shape 2 becomes one that plays media, while
  // that on shape 3 stays an ordinary effect. The next list drops the latter and keeps the former.
  slide.bodySuffix = slide.bodySuffix.replace(`presetClass="entr"`, `presetClass="mediacall"`);
  edited(opened, { op: "setAnimations", items: [fade("e_2")] });
  const [control, ...effects] = writers.readSlideAnimations(slide);
  expect([control?.isControl, effects.map(({ spid }) => spid)]).toEqual([true, [2]]);
});

test("notes keep their lines, also the breaks and empty paragraphs of other programs", () => {
  const opened = edited(
    deckOf(""),
    { op: "setNotes", text: "old" },
    { op: "setNotes", text: "a <&>\n\nb\n\n" },
  );
  const { archive } = opened;
  const read = () => writers.readSpeakerNotes(archive, "ppt/slides/slide1.xml");
  expect(read()).toBe("a <&>\n\nb\n\n");
  // The first paragraph gets a break and the letter c, and an empty paragraph follows it. Breaks
  // and paragraph ends both read as one newline, which gives one after the first line and three
  // after c.
  writers.editPart(archive, "ppt/notesSlides/notesSlide1.xml", xml =>
    xml.replace("</a:r></a:p>", `</a:r><a:br/>${run("c")}</a:p><a:p/>`),
  );
  expect(read()).toBe("a <&>\nc\n\n\nb\n\n");
  expect(packageFaults(archive)).toEqual([]);
  // Text of nothing but newlines is still text and must not be taken for no notes.
  edited(opened, { op: "setNotes", text: "\n\n" });
  expect(read()).toBe("\n\n");
});

test("comments count by author across the deck, and those of a copied slide are its own", () => {
  const comment = (slide: number, author: string, text: string) => ({
    op: "addComment",
    ...on(slide),
    author,
    text,
  });
  const opened = edited(deckOf(""), comment(0, "ana maria", "<&>"), { op: "duplicateSlide" });
  edited(opened, comment(1, "ana maria", "b"), comment(1, "đạt", "c"));
  // The copy keeps number 1, and the next comment by the same author is 2 although it is on
  // another slide. A new author starts at 1 again.
  expect(commentsOf(opened)).toEqual([["AM1 <&>"], ["AM1 <&>", "AM2 b", "Đ1 c"]]);
  edited(
    opened,
    { op: "deleteComment", authorId: 0, idx: 1 },
    { op: "deleteComment", ...on(1), authorId: 1, idx: 1 },
  );
  // Deleting number 1 on slide 0 leaves its twin on slide 1. The comments part of slide 0 goes
  // along with its last comment, so one part remains.
  expect(commentsOf(opened)).toEqual([[], ["AM1 <&>", "AM2 b"]]);
  expect(partsIn(opened, "comments")).toHaveLength(1);
});

// Each op meets a deck of one slide with one shape, which is why the delete fails: the last slide
// can't be removed. The path of the presentation part does exist but is no layout, and the bundle
// holds XML that is never closed.
test.each([
  [{ op: "deleteSlide" }, "slide 0 could not be removed."],
  [{ op: "moveSlide", to: 5 }, "cannot move slide 0 to 5."],
  [
    { op: "setSlideLayout", layoutPath: "ppt/presentation.xml" },
    "could not be applied to slide 0.",
  ],
  [
    {
      op: "pasteSlide",
      afterIndex: 0,
      bundle: { slideXml: "<p:sld>", rels: [], parts: {}, contentTypes: {} },
    },
    `needs "bundle"`,
  ],
  [{ op: "setBackground", kind: "solid", color: "red" }, `op "setBackground" solid needs "color".`],
  [
    { op: "setBackground", kind: "image", source: { mediaPath: "ppt/media/no.png" } },
    "the image could not be landed.",
  ],
  [{ op: "setTransition", kind: "spin" }, `needs "kind".`],
  [{ op: "setAnimations", items: [{ ...fade("e_2"), trigger: "never" }] }, `needs "items".`],
  [{ op: "setAnimations", items: [fade("sp_elsewhere")] }, "no item names an element"],
  [{ op: "deleteComment", authorId: 0, idx: 1 }, "no comment (author 0, #1) on slide 0."],
])("refused: %j", (op, reason) => {
  expect(refusal(deckOf(shape(2)), op)).toContain(reason);
});
