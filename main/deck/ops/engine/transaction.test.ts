/*
 * Runs transactions on small decks built from snippets of XML and looks at both the result and the
 * deck left behind. Rollback is shown by comparing the written XML, or a cloned model, from before
 * and after. The later tests cover the wording of wrong addresses, edits of a master and the
 * translation of canvas gestures into ops.
 */
import { expect, test } from "vitest";
import type { SlideModel } from "../../model/index.ts";
import { PptxArchive, reparseDeck } from "../../reader/index.ts";
import {
  deckOf,
  edit,
  elementOf,
  group,
  IMAGE_REL,
  picture,
  refusal,
  shape,
  writtenXml,
} from "../../testing/edited-deck.ts";
import { schoolPackage } from "../../testing/school-deck.ts";
import { loadMasterOrLayoutView } from "../../writers/index.ts";
import { applyOps, type EditOp, opsFromCanvasEdits, usageOf } from "../index.ts";

const target = { slide: 0, el: "e_2" };
const paint = { op: "setFill", target, fill: "#FF0000" };
/**
 * Fails in the check already, as it gives no opacity.
 */
const invalid = { op: "setPictureOpacity", target };
/**
 * Passes the check and fails only when applied, as the single element of the deck is already at
 * the back. This is what reaches the rollback.
 */
const failsLate = { op: "reorderElement", target, dir: "back" };
const suffix = " Nothing was applied (atomic) — fix this op and resend the whole transaction.";
const invalidText = `op "setPictureOpacity" needs "opacity": a number 0..1.\nUsage: setPictureOpacity {opacity:0..1}`;

test("a transaction is all or nothing, and says where it failed", () => {
  const opened = deckOf(shape(2));
  // The deck is addressed by the key "e_2", but the message names the element by its model id.
  const [before, { id }] = [writtenXml(opened), elementOf(opened)];
  // A failure of the check has its usage line before the suffix; one from applying, as below, has
  // the suffix first.
  expect(edit(opened, paint, invalid)).toEqual({
    applied: false,
    failures: [{ index: 1, op: invalid, error: invalidText + suffix }],
  });
  const error = `op "reorderElement": element "${id}" is already at that extreme.${suffix}\n${usageOf("reorderElement")}`;
  expect(edit(opened, paint, failsLate)).toEqual({
    applied: false,
    failures: [{ index: 1, op: failsLate, error }],
  });
  // In the second transaction the paint had been applied before the next op failed, so equal XML
  // shows that it was undone.
  expect(writtenXml(opened)).toBe(before);
});

test("op by op, the good ones are kept, with keys that a peer knows", () => {
  // The failures at 2 and 3 are found by the check and the one at 0 only on applying, yet they are
  // expected in the order 0, 2, 3.
  const ops = [failsLate, paint, invalid, null as never];
  expect(applyOps(deckOf(shape(2)), { ops, isolation: "per_op" })).toMatchObject({
    applied: true,
    records: [{ op: paint, after: "#FF0000", slideId: "s_1", elementKey: "e_2" }],
    failures: [
      { index: 0 },
      { index: 2, error: invalidText },
      { error: `each op must be an object with an "op" name field.` },
    ],
  });
});

test("a dry run plans and changes nothing", () => {
  const opened = deckOf(shape(2));
  const before = writtenXml(opened);
  const result = applyOps(opened, { ops: [invalid, paint], dryRun: true });
  // The plan keeps the place in the request: the paint is [1] although it is the only op that
  // passed.
  expect(result).toMatchObject({
    applied: false,
    plan: ["[1] setFill s0/e_2"],
    failures: [{ error: invalidText }],
  });
  expect(writtenXml(opened)).toBe(before);
  expect(applyOps(opened, { ops: [] }).failures?.[0]?.error).toBe("ops must be a non-empty array.");
});

// Each row is laid over `paint`, and a `target` replaces the whole one. The deck has picture 2 and
// group 3 with child 4, so "e_4" is not found on the slide itself. The name "constructor" exists
// on every plain object and must still be unknown, and a slide of "0" is a key, not an index.
test.each<[Partial<EditOp>, RegExp]>([
  [
    { op: "constructor" },
    /^unknown op "constructor". Supported ops: \[deleteElement, setFill, setStroke, setText, /,
  ],
  [{ target: {} }, /needs target.slide \(.* this deck has 1 slide\(s\)\)/],
  [{ target: { slide: "0" } }, /no slide "0". Available: \[s_1\]/],
  [{ target: { slide: 0.5 } }, /slide index 0.5 is out of range \(0-0\)/],
  [{ target: { slide: "s_1" } }, /needs target.el \(an element id on slide 0\)/],
  [
    { target: { slide: 0, el: "e_4" } },
    /no element "e_4" on slide 0. Available: \[pic_\w+ \(e_2\), grp_\w+ \(e_3\)\]/,
  ],
  [{}, /targets a picture element — it only works on text\/shape elements/],
  [{ group: "e_2" }, /no group "e_2" on slide 0. Available groups: \[grp_\w+ \(e_3\)\]/],
  [{ group: "e_3" }, /no child "e_2" in group "grp_\w+"/],
  [
    { target: { part: "ppt/slides/slide1.xml" } },
    /no master\/layout part .* Available: \[ppt\/slideMasters\/\S+, ppt\/slideLayouts/,
  ],
  [{ op: "setLink", target: { ...target, part: "x" } }, /cannot target a master\/layout part/],
])("a wrong address is answered with what there is: %j", (fields, message) => {
  expect(
    refusal(deckOf([picture(2) + group(3, shape(4)), IMAGE_REL]), { ...paint, ...fields }),
  ).toMatch(message);
});

test("an edit of a master reaches its slides; one that is rolled back leaves the caller's model alone", () => {
  const opened = reparseDeck({
    ...deckOf(""),
    archive: new PptxArchive(schoolPackage([{}], { ornaments: 1 })),
  });
  const part = "ppt/slideMasters/slideMaster1.xml";
  const view = loadMasterOrLayoutView(opened.archive, part) as SlideModel;
  // A clone is needed because the ops edit the very model that is handed in.
  const before = structuredClone(view);
  const onMaster = { ...paint, target: { part, el: "e_7" } };
  const late = { op: "flipElements", target: { slide: 0 }, els: ["x"], axis: "h" };
  expect(applyOps(opened, { ops: [onMaster, late], parts: [[part, view]] }).applied).toBe(false);
  expect(view).toEqual(before);
  applyOps(opened, { ops: [onMaster], parts: [[part, view]] });
  // The fill is read from the slide, not from `view`, so this also shows that slides are read
  // again after the master is written.
  expect(opened.deck.slides[0]?.decorations).toMatchObject([{ fill: { color: "#FF0000" } }]);
});

test("a gesture on the canvas becomes ops in EMU, boxes first and children last", () => {
  // 960 px span the slide, which makes 12,700 EMU a pixel: x 96 becomes 1,219,200 and w 1 becomes
  // 12,700.
  const box = { x: 96, y: 0, w: 1, h: 1, rotation: 5 };
  const ops = opsFromCanvasEdits(deckOf(""), {
    slideIndex: 0,
    fitWidthPx: 960,
    boxes: [
      { id: "child", groupId: "g", ...box },
      { id: "a", ...box },
    ],
    edits: [
      { id: "a", kind: "style", style: { align: "center", fontSize: 24 } },
      { id: "a", kind: "style", style: {} },
      { id: "child", groupId: "g", kind: "stroke", stroke: { color: "#000000", widthPt: 1.5 } },
    ],
  });
  // Five ops come from two boxes and three edits: the style with two fields gives two ops and the
  // empty one none. The child's box was listed first but follows that of "a". A stroke of 1.5 pt
  // is 19,050 EMU.
  expect(ops).toMatchObject([
    {
      op: "setTransform",
      target: { slide: 0, el: "a" },
      box: { x: 1_219_200, cx: 12_700 },
      rotDeg: 5,
    },
    { op: "setTransform", group: "g", absBox: { x: 1_219_200 } },
    { op: "setFont", font: { fontSizePt: 24 } },
    { op: "setParagraphFormat", format: { align: "center" } },
    { op: "setStroke", group: "g", stroke: { widthEmu: 19_050 } },
  ]);
});
