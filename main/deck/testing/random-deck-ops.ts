/** Makers of the ops that insert things, and of those on slides and whole decks. */
import type { OpenedDeck } from "../reader/index.ts";
import * as writers from "../writers/index.ts";
import {
  aBox,
  aColor,
  anElement,
  aText,
  type OpMakers,
  PIXEL,
  type Scene,
} from "./random-fields.ts";
import { placeholderXml, rectangleXml, schoolDeck } from "./school-deck.ts";

const png = { bytes: PIXEL, ext: "png" };
/**
 * A deck of its own with one slide, so that pasting can also bring content from a deck other than
 * the edited one.
 */
const generatedPage = schoolDeck([
  {
    elements:
      rectangleXml(2, [0, 0, 12_192_000, 6_858_000]) +
      placeholderXml(3, `type="title"`, { text: "Bài" }),
  },
]);
/**
 * Made once when the module loads; the same payload then serves every `insertSlidePptx`.
 */
const page = await writers.extractFirstSlidePayload(await writers.serializeDeck(generatedPage));

/**
 * The edited deck is listed twice, so it holds two of the three places and pasting within one deck
 * comes up more often with an even picker.
 */
const aSource = (s: Scene): OpenedDeck => s.pick(s.opened, s.opened, generatedPage);
const anIndex = ({ pick, opened }: Scene) => pick(...opened.deck.slides.keys());
/**
 * A deck without layouts gives `undefined`, since `pick` has nothing to take; `aSection` does the
 * same for a deck without sections.
 */
const aLayout = ({ pick, opened }: Scene) => pick(...writers.listLayouts(opened.archive))?.path;
const aSection = ({ pick, opened }: Scene) => pick(...writers.readSections(opened))?.id;
const aChartKind = ({ pick }: Scene) => pick(...writers.CHART_KINDS);
/**
 * The lengths differ on purpose of coverage: for three categories the first series has three
 * values with a gap, the second has four.
 */
const chartData = (s: Scene) => ({
  categories: ["1", aText(s), "2.5"],
  series: [
    { name: aText(s), values: [1, null, 3.5] },
    { name: "B", values: [4, 5, 6, 7] },
  ],
});

/**
 * A maker returns the fields without `op`. One that gives no `target` leaves in place the slide
 * that `randomOp` chose.
 */
export const deckOpMakers: OpMakers = {
  addElement: s => ({
    kind: s.pick("textbox", "ellipse", "lineArrow"),
    offset: aBox(s),
    fill: aColor(s),
    paragraphs: [{ runs: [{ text: "Tổ" }] }],
  }),
  addPicture: s => ({ ...png, offset: aBox(s), descr: aText(s) }),
  replacePicture: s => ({ ...anElement(s, ["picture"]), ...png, keepSrcRect: s.pick(true, false) }),
  addTable: s => ({ rows: 2, cols: s.pick(2, 3), offset: aBox(s) }),
  addChart: s => ({
    kind: aChartKind(s),
    ...chartData(s),
    offset: aBox(s),
    title: aText(s),
    barDir: s.pick("bar", "col"),
  }),
  // One of three patches: labels and titles, new data with colors, or a swap of rows and columns.
  // The type argument is needed because their shapes differ.
  setChart: s => ({
    ...anElement(s, ["chart"]),
    patch: s.pick<object>(
      {
        title: aText(s),
        dataLabels: true,
        gridlines: true,
        catAxisTitle: "x",
        valAxisTitle: "y",
        gapWidthPct: 80.5,
      },
      {
        kind: aChartKind(s),
        ...chartData(s),
        colorScheme: [aColor(s)],
        pointColors: { 0: { 1: aColor(s) } },
      },
      { switchRowCol: true, legendPos: s.pick("none", "t") },
    ),
  }),
  // Slicing at 0, 1 or 2 leaves three, two or one items; "<&>" is in each case the last, so there
  // is text to escape every time.
  addSmartArt: s => ({
    layout: s.pick("list", "process", "cycle", "pyramid", "matrix", "venn", "hierarchy"),
    items: ["Một", "Hai", "<&>"].slice(s.pick(0, 1, 2)),
    offset: aBox(s),
  }),
  // The bytes are those of the one-pixel picture, so nothing here can be played; only the kind and
  // the extension vary, one of them in capitals.
  addMedia: s => ({
    ...s.pick({ kind: "video", ext: "MP4" }, { kind: "audio", ext: "wav" }),
    bytes: PIXEL,
    offset: aBox(s),
  }),
  addModel3d: s => ({ bytes: PIXEL, ext: "glb", offset: aBox(s), poster: s.pick(png, undefined) }),
  // Each element is kept or dropped by its own pick, so the list may be empty or complete, and it
  // stays in slide order. The payload must be copied with the same deck and slide that the element
  // came from. The shift of 91,440 EMU is a tenth of an inch.
  pasteElements: s => {
    const from = aSource(s);
    const slide = s.pick(...from.deck.slides);
    const some = slide.elements.filter(() => s.pick(true, false));
    return {
      items: some.map(element => writers.copyElementPayload(from, slide, element)),
      dx: 91_440,
      dy: 0,
    };
  },
  deleteSlide: () => ({}),
  duplicateSlide: s => ({ clearText: s.pick(true, false) }),
  addBlankSlide: () => ({}),
  addSlideWithLayout: s => ({ layoutPath: aLayout(s) }),
  // The clip is exported by slide index, hence the pick from `keys()`. The positions include -1
  // and 99, which is past the end of a small deck, and the picture goes along in all three modes.
  pasteSlide: s => {
    const from = aSource(s);
    const bundle = writers.exportSlideClip(from, s.pick(...from.deck.slides.keys()));
    return {
      afterIndex: s.pick(-1, 0, 99),
      mode: s.pick("source", "theme", "picture"),
      bundle,
      png: PIXEL.toString("base64"),
    };
  },
  // `at` and `replace` come together or not at all.
  insertSlidePptx: s => ({
    source: page,
    ...s.pick({}, { at: anIndex(s), replace: s.pick(true, false) }),
  }),
  moveSlide: s => ({ to: anIndex(s) }),
  setSlideLayout: s => ({ layoutPath: s.pick(aLayout(s), undefined) }),
  setSlideSize: s => ({ cx: s.pick(9_144_000, 10_000_000.5), cy: s.pick(6_858_000, 5_143_500) }),
  // The fields for all kinds are sent at once, so an op often carries some that its kind has no
  // use for.
  setBackground: s => ({
    kind: s.pick("solid", "gradient", "image", "reset", "graphics"),
    color: aColor(s),
    from: aColor(s),
    to: aColor(s),
    angleDeg: -45,
    radial: s.pick(true, false),
    source: png,
    hidden: s.pick(true, false),
  }),
  setHidden: s => ({ hidden: s.pick(true, false) }),
  setTransition: s => ({ kind: s.pick(...writers.TRANSITION_NAMES) }),
  setAdvanceTime: s => ({ ms: s.pick(2500.5, null) }),
  setAnimations: s => {
    // What is read back names its shape by `spid`, whereas the op wants an element id: 7 becomes
    // `e_7`.
    const present = writers
      .readSlideAnimations(s.slide)
      .map(entry => ({ ...entry, sourceId: `e_${entry.spid}` }));
    const added = {
      sourceId: anElement(s).target.el,
      effect: s.pick(...Object.keys(writers.ANIMATION_PRESETS)),
      trigger: s.pick("onClick", "withPrev", "afterPrev"),
      durationMs: 500,
      delayMs: s.pick(0, 250),
    };
    // The new entry goes last or first, or the first present one is dropped; on a slide without
    // animations that last case sends an empty list.
    return { items: s.pick<object[]>([...present, added], [added, ...present], present.slice(1)) };
  },
  findReplace: s => ({ find: s.pick("a", "E"), replace: aText(s), firstOnly: s.pick(true, false) }),
  applyHeaderFooter: s => ({
    settings: {
      footer: aText(s),
      slideNum: s.pick(true, false),
      date: s.pick("", "1/9"),
      dateAuto: true,
    },
  }),
  setSections: s => ({
    sections: s.pick([], [{ name: aText(s), slideIndices: [...s.opened.deck.slides.keys()] }]),
  }),
  addSection: s => ({ atSlideIndex: anIndex(s), name: aText(s) }),
  renameSection: s => ({ id: aSection(s), name: aText(s) }),
  removeSection: s => ({ id: aSection(s) }),
  moveSection: s => ({ id: aSection(s), dir: s.pick("up", "down") }),
  setNotes: s => ({ text: aText(s) }),
  addComment: s => ({ text: aText(s), author: s.pick("Lê Văn An", "A&B") }),
  // On a slide without comments `pick` gives `undefined`, and spreading that adds no fields.
  deleteComment: s => ({ ...s.pick(...writers.readComments(s.opened.archive, s.slide.path)) }),
  applyTheme: s => ({
    name: "A&B",
    colors: { accent1: aColor(s), lt1: s.pick("FFFFFF", "#FFF8E7") },
    majorFont: aText(s),
  }),
};
