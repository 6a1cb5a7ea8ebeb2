/*
 * Checks how an op made on one state of a deck is carried over to a later one. The table tests
 * keep one order: `foundBy` notes what the op meets in its place, another op changes the deck, and
 * `asOfNow` gives the op as it now has to be. The last test carries that note from one deck to
 * another instead. The ops that come back are compared, not applied.
 */
import { expect, test } from "vitest";
import { applyOps, type EditOp } from "../../deck/ops/index.ts";
import { deckOf, edited, shape, table } from "../../deck/testing/edited-deck.ts";
import { asOfNow, foundBy } from "./as-of-now.ts";

const boxAt = (place: number): EditOp => ({
  op: "addElement",
  target: { slide: 0 },
  kind: "textbox",
  offset: { x: place, y: place, cx: 5, cy: 5 },
});

/**
 * Has to equal the step by which `asOfNow` moves a box aside, rounding included, since places are
 * compared exactly.
 */
const step = Math.round(deckOf("").deck.size.cx / 25);

// In the first row 1000 was free when the box was made, and both 1000 and 1000 + step are taken
// later, so it moves twice. In the second 1000 was already taken, so the box may cover the other.
test.each([
  ["steps aside from those that came there meanwhile", [], [1000, 1000 + step], 1000 + 2 * step],
  ["stays where its user has seen another one", [1000], [], 1000],
  ["stays where nobody is", [], [2000], 1000],
])("a new box %s", (_, before, meanwhile, place) => {
  const opened = deckOf(shape(2, {}));
  const put = (places: number[]) => applyOps(opened, { ops: places.map(boxAt) });
  put(before);
  const found = foundBy(opened, boxAt(1000));
  put(meanwhile);
  expect(asOfNow(opened, boxAt(1000), found)?.op).toEqual(boxAt(place));
});

const page: EditOp = { op: "insertSlidePptx", at: 1, replace: true };
const words = {
  op: "setText",
  target: { slide: 1, el: "e_2" },
  paragraphs: [{ runs: [{ text: "b" }] }],
};

// A blank slide behind slide 0 pushes the page's slide from 1 to 2. New words there keep that
// slide at 1, and the page comes behind it, at 2, without replacing.
test.each<[string, meanwhile: EditOp, place: object]>([
  ["wherever that is now", { op: "addBlankSlide", target: { slide: 0 } }, { at: 2, replace: true }],
  ["unless it is gone", { op: "deleteSlide", target: { slide: 1 } }, { at: 1, replace: false }],
  ["unless somebody has written there", words, { at: 2, replace: false }],
])("a new page takes the place of another one, %s", (_, meanwhile, place) => {
  const opened = deckOf(shape(2, {}), shape(2, {}), shape(2, {}));
  const found = foundBy(opened, page);
  applyOps(opened, { ops: [meanwhile] });
  expect(asOfNow(opened, page, found)?.op).toMatchObject(place);
});

const deletion: EditOp = { op: "deleteSlide", target: { slide: 0 } };
const box = { x: 9, y: 9, cx: 9, cy: 9 };
const chart = { kind: "bar", categories: ["x"], series: [{ name: "s", values: [1] }], offset: box };
const says = (text: string) => ({ paragraphs: [{ runs: [{ text }] }] });

// biome-ignore format: a table
test.each<[string, isDeleted: boolean, meanwhile: EditOp]>([
  ["words", false, { op: "setText", ...says("b") }],
  ["notes", false, { op: "setNotes", text: "b" }],
  ["a comment", false, { op: "addComment", text: "b", author: "c" }],
  ["a mark", false, { op: "setTableCell", target: { slide: 0, el: "e_3" }, row: 0, col: 1, ...says("x") }],
  ["a chart", false, { op: "addChart", ...chart }],
  ["a picture", false, { op: "addPicture", bytes: Uint8Array.of(7), ext: "png", offset: box }],
  ["an empty table", true, { op: "addTable", rows: 2, cols: 2, offset: box }],
  ["another place", true, { op: "setTransform", box }],
  ["another look", true, { op: "setFont", font: { bold: true } }],
  ["fewer words", true, { op: "deleteElement" }],
  ["a transition", true, { op: "setTransition", kind: "fade" }],
])("whether a slide that has got %s meanwhile is deleted: %j", (_, isDeleted, meanwhile) => {
  const opened = deckOf(shape(2, {}) + table(3, ["x "]), "");
  const found = foundBy(opened, deletion);
  edited(opened, meanwhile);
  // `keepsBoth` without an op means that nothing is deleted.
  expect(asOfNow(opened, deletion, found)).toEqual(isDeleted ? { op: deletion } : { keepsBoth: true });
});

test("a mark stays with its row when a row above it, which was deleted here, is still there", () => {
  const mark = {
    op: "setTableCell",
    target: { slide: 0, el: "e_2" },
    row: 1,
    col: 0,
    ...says("x"),
  };
  const own = edited(deckOf(table(2, ["a", "b", "c"])), {
    op: "tableStructure",
    kind: "delete-row",
    index: 0,
  });
  // This deck still has all three rows. Row 1 of the user's own deck is "c", whose key leads to
  // row 2 here.
  const shared = deckOf(table(2, ["a", "b", "c"]));
  expect(asOfNow(shared, mark, foundBy(own, mark))?.op).toMatchObject({ row: 2 });
});
