/** Ops with random fields that mostly fit the deck they are made for. A module of ops adds its makers here. */
import type { SlideElement } from "../model/index.ts";
import type { EditOp, OpName } from "../ops/index.ts";
import type { OpenedDeck } from "../reader/index.ts";
import { TABLE_STYLE_PRESETS } from "../writers/index.ts";
import { deckOpMakers } from "./random-deck-ops.ts";
import {
  aBox,
  aColor,
  anElement,
  aPoint,
  aText,
  type OpMakers,
  PIXEL,
  type Picker,
  type Scene,
} from "./random-fields.ts";

const SHAPES = ["text", "shape"];

/** `anElement`, or the child of a group. */
function aPlace(scene: Scene, types?: string[]) {
  // Looks one level deep: a group within a group can be chosen itself, but not its children.
  const inside = (group: SlideElement) =>
    (group.type === "group" ? group.children : [])
      .filter(({ type }) => types?.includes(type) ?? true)
      .map(({ id }) => ({ target: { slide: scene.index, el: id }, group: group.id }));
  // This is `undefined` when no group has a fitting child, and the next line then falls back to a
  // second draw among the top elements.
  const child = scene.pick(...scene.slide.elements.flatMap(inside));
  return scene.pick(anElement(scene, types), child ?? anElement(scene, types));
}

/**
 * The inner pick settles on one value first, so `undefined` has one place in two however many
 * values there are. The field is then present with the value `undefined`, not missing.
 */
const maybe = <T>({ pick }: Scene, ...values: T[]) => pick(undefined, pick(...values));
/**
 * Three separate draws, so ids may repeat, as in `e_2`, `e_2`, `e_5`, and are `undefined` when no
 * element fits.
 */
const someIds = (scene: Scene, types?: string[]) =>
  [1, 2, 3].map(() => anElement(scene, types).target.el);
/**
 * The type argument lets `pick` take values of different shapes; `null` is one of the choices.
 */
const aLink = ({ pick }: Scene) =>
  pick<object | null>(
    { kind: "url", url: "https://example.org/?a=1&b=2" },
    { kind: "slide", slideIndex: 0 },
    null,
  );
/**
 * Rows and columns go no further than 1, which is within any table of at least two by two.
 */
const aCell = (scene: Scene) => ({
  ...anElement(scene, ["table"]),
  row: scene.pick(0, 1),
  col: scene.pick(0, 1),
});
const anAnchor = ({ pick }: Scene) => pick("top", "middle", "bottom");
const stops = [
  { pos: 0, color: "#112233" },
  { pos: 1, color: "#44556680" },
];

/**
 * The callback draws anew for each run, so runs of one paragraph can differ. A length of 0 gives a
 * paragraph without runs.
 */
const aParagraph = (s: Scene) => ({
  runs: Array.from({ length: s.pick(1, 2, 0) }, () => ({
    text: aText(s),
    bold: maybe(s, true, false),
    fontSize: maybe(s, 12.5, 40),
    color: maybe(s, aColor(s)),
    link: maybe(s, aLink(s)),
    srcRun: maybe(s, 0, 1),
  })),
  align: maybe(s, "center", "right"),
  srcPara: maybe(s, 0, 1),
  bullet: maybe(s, "none", "char", "number"),
});

/**
 * The keys are op names, and `randomOp` chooses among them, so an entry added here is drawn
 * without any further registration.
 */
const elementOpMakers: OpMakers = {
  deleteElement: s => anElement(s),
  setFill: s => ({
    ...aPlace(s, SHAPES),
    fill: s.pick<unknown>(
      aColor(s),
      "#10203080",
      "none",
      { stops, angle: -2_700_000 },
      { stops, radial: true },
    ),
  }),
  // Either a plain line with optional details, a gradient line with a fractional width, or `null`.
  setStroke: s => ({
    ...aPlace(s, [...SHAPES, "picture"]),
    stroke: s.pick<object | null>(
      {
        color: aColor(s),
        widthEmu: 25_400,
        dash: maybe(s, "dash", "solid"),
        join: maybe(s, "miter"),
        compound: maybe(s, "dbl", "sng"),
      },
      { color: aColor(s), widthEmu: 9525.5, cap: "rnd", gradient: { stops, angle: 0 } },
      null,
    ),
  }),
  // The list can be empty, which is a different case from one paragraph without runs.
  setText: s => ({
    ...aPlace(s, SHAPES),
    paragraphs: Array.from({ length: s.pick(1, 2, 0) }, () => aParagraph(s)),
  }),
  setFont: s => ({
    ...aPlace(s, [...SHAPES, "table"]),
    font: {
      fontFamily: maybe(s, `A&B "Sans"`),
      fontSizePt: maybe(s, 31),
      italic: maybe(s, true, false),
      strike: maybe(s, true, false),
      color: maybe(s, aColor(s)),
    },
  }),
  setParagraphFormat: s => ({
    ...aPlace(s, [...SHAPES, "table"]),
    format: {
      align: s.pick("left", "justify"),
      bullet: maybe(s, "none", "char", "number"),
      bulletColor: maybe(s, aColor(s)),
      lineSpacingPct: maybe(s, 150),
      spaceAfterPt: maybe(s, 6),
    },
  }),
  // No types are given, so this reaches elements of any kind, children of groups included. The
  // angles go beyond one turn: 400 degrees is a full turn and 40 more.
  setTransform: s => ({
    ...aPlace(s),
    box: aBox(s),
    absBox: maybe(s, aBox(s)),
    rotDeg: maybe(s, -15, 400),
    resizeTableGrid: true,
  }),
  // Both ends are drawn separately, so a line may be glued at one end, at both or at neither.
  setConnectorEndpoints: s => {
    // Three outcomes: `undefined`, `null` or a glued end. The target is any top element, so it can
    // be the line itself.
    const glue = () => maybe(s, null, { targetId: anElement(s).target.el, idx: 2 });
    // Connectors are recognized by the start of their XML. The first one on the slide is taken,
    // and without one the id is `undefined`.
    const line = s.slide.elements.find(({ anchor }) => anchor.originalXml.startsWith("<p:cxnSp"));
    return {
      target: { slide: s.index, el: line?.id },
      p1: aPoint(s),
      p2: aPoint(s),
      start: glue(),
      end: glue(),
    };
  },
  flipElements: s => ({ els: someIds(s), axis: s.pick("h", "v") }),
  setPictureSrcRect: s => ({
    ...anElement(s, ["picture"]),
    srcRect: s.pick({ l: 0.1, r: 0.25 }, null),
    box: maybe(s, aBox(s)),
  }),
  setPictureOpacity: s => ({ ...anElement(s, ["picture"]), opacity: s.pick(0.5, 1) }),
  reorderElement: s => ({ ...anElement(s), dir: s.pick("front", "back", "forward", "backward") }),
  groupElements: s => ({ els: someIds(s, [...SHAPES, "picture"]) }),
  ungroupElement: s => anElement(s, ["group"]),
  setShapeGeometry: s => ({ ...aPlace(s, SHAPES), prst: s.pick("roundRect", "ellipse") }),
  setShapeAdjust: s => ({ ...aPlace(s, ["shape"]), adjust: { adj: 12_500.5 } }),
  setTextAnchor: s => ({ ...anElement(s, SHAPES), anchor: anAnchor(s) }),
  setTextBodyProps: s => ({
    ...anElement(s, SHAPES),
    props: {
      vert: maybe(s, "horz", "vert270"),
      autofit: maybe(s, "none", "shrink", "resize"),
      insets: maybe(s, { l: -5, b: 10 }),
      wrap: s.pick(true, false),
    },
  }),
  // Shadow, glow and reflection can each be `undefined`, `null` or set, so that ops mix the three;
  // the soft edge has a value or `null` every time.
  setEffects: s => ({
    ...anElement(s, [...SHAPES, "picture"]),
    effects: {
      shadow: maybe(s, null, {
        color: "#00000080",
        blurRad: 50_800,
        dist: 38_100,
        dirDeg: -45,
        inner: s.pick(true, false),
        kxDeg: 20,
      }),
      glow: maybe(s, null, { color: aColor(s), radius: 63_500 }),
      reflection: maybe(s, null, { blurRad: 6350, startA: 0.5, endPos: 0.35, dist: 0 }),
      softEdge: s.pick(null, 12_700),
    },
  }),
  setLink: s => ({ ...anElement(s), link: aLink(s) }),
  setImageFill: s => ({
    ...aPlace(s, SHAPES),
    source: { bytes: PIXEL, ext: "png" },
    tile: s.pick(true, false),
  }),
  setTableCell: s => ({
    ...aCell(s),
    paragraphs: [{ runs: [{ text: aText(s), bold: true }], align: "center" }],
  }),
  // `aCell` is called once so that the target, row and column belong together. Both cells share
  // the column, and their rows may coincide: with row 1 and a pick of 1 the same cell comes twice,
  // with texts drawn separately.
  setTableCells: s => {
    const { target, row, col } = aCell(s);
    const cells = [row, s.pick(0, 1)].map(row => ({
      row,
      col,
      paragraphs: [{ runs: [{ text: aText(s) }] }],
    }));
    return { target, cells };
  },
  tableMerge: s => ({ ...aCell(s), kind: s.pick("merge-right", "merge-down", "split") }),
  tableStructure: s => ({
    ...anElement(s, ["table"]),
    kind: s.pick("insert-row", "delete-row", "insert-col", "delete-col"),
    index: s.pick(0, 1),
    before: s.pick(true, false),
  }),
  // `aCell` also brings a `col`, which a row height does not need, just as the column width below
  // gets a spare `row`.
  setTableRowHeight: s => ({ ...aCell(s), hEmu: s.pick(0, 600_000) }),
  setTableCellAnchor: s => ({ ...aCell(s), anchor: anAnchor(s) }),
  setTableColWidth: s => ({ ...aCell(s), wEmu: s.pick(0, 1_200_000) }),
  // The edit is either a preset's own properties with direct formatting cleared, or direct
  // settings. The style part of the drawn preset goes along in both cases, unless the preset has
  // no `styleId`.
  setTableStyle: s => {
    const { tblPrXml, styleId, styleDefXml } = s.pick(...Object.values(TABLE_STYLE_PRESETS));
    const direct = {
      bandRow: true,
      shadingColor: maybe(s, aColor(s), "none", ""),
      borderPreset: maybe(s, "all", "none"),
      borderColor: aColor(s),
    };
    return {
      ...anElement(s, ["table"]),
      edit: s.pick<object>({ tblPrXml, clearDirectFormatting: true }, direct),
      stylePart: styleId && { styleId, styleDefXml },
    };
  },
};

/**
 * The deck makers are spread last, so they would win if a name stood in both records.
 */
export const OP_MAKERS: OpMakers = { ...elementOpMakers, ...deckOpMakers };

/** An op of a name for a slide of a deck. */
export function randomOp(
  opened: OpenedDeck,
  pick: Picker,
  name = pick(...(Object.keys(OP_MAKERS) as OpName[])),
): EditOp {
  // Index and slide are drawn as one pair so that they agree. The maker's fields are spread last,
  // which lets its `target` replace the plain slide one. A deck without slides makes this line
  // throw, as there is no pair to take apart.
  const [index, slide] = pick(...opened.deck.slides.entries());
  return {
    op: name,
    target: { slide: index },
    ...OP_MAKERS[name]?.({ pick, opened, index, slide }),
  };
}
