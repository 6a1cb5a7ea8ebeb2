/*
 * Checks how elements get their keys and numbers, and that new ones come back from the file as
 * they were added. The first tests build small slides from XML snippets and ask for keys or the
 * next free number. The last adds a table, shapes and a picture to one deck, reopens it and
 * compares the result with the models in memory.
 */
import { expect, test } from "vitest";
import type { GroupElement } from "../../model/index.ts";
import {
  connector,
  deckOf,
  elementOf,
  firstSlide,
  group,
  reopened,
  shape,
  timing,
} from "../../testing/edited-deck.ts";
import { slideXml } from "../../testing/small-deck.ts";
import { packageFaults, shownDeck } from "../../testing/soundness.ts";
import {
  addPictureElement,
  addShapeElement,
  childElementKey,
  elementKey,
  ensureCreationId,
  insertTableFrame,
  matchesElementRef,
  nextShapeId,
  readTextsAgain,
} from "../index.ts";

/**
 * The sizes do not divide evenly: three columns of 100 come out as 33 each, two rows of 51 as 25.
 */
const offset = { x: 1, y: 2, cx: 100, cy: 51 };
const withExtension = (xml: string, extension: string) =>
  xml.replace(
    /(<p:cNvPr [^>]*)\/>/,
    `$1><a:extLst><a:ext uri="u">${extension}</a:ext></a:extLst></p:cNvPr>`,
  );

test("an element gets one creation id, beside its other extensions, and answers to both keys", () => {
  const element = elementOf(deckOf(withExtension(shape(2), "")));
  expect([elementKey(element), ensureCreationId(element), ensureCreationId(element)]).toEqual([
    "e_2",
    true,
    false,
  ]);
  // One list and two extensions make three matches; a second list or a repeated creation id would
  // make four.
  expect(element.anchor.originalXml.match(/<a:extLst>|<a:ext uri/g)).toHaveLength(3);
  expect(elementKey(element)).toMatch(/^e_[\da-f]{8}$/);
  expect(matchesElementRef(element, "e_2")).toBe(true);
});

// The child's creation id stands within the group's XML, but the group's own p:cNvPr has none, so
// its key falls back to its number.
test("a group does not take the key of its child", () => {
  const child = withExtension(
    shape(3),
    `<a16:creationId id="5A3B9C2D-0000-4000-8000-123456789ABC"/>`,
  );
  const parent = elementOf<GroupElement>(deckOf(group(2, child)));
  expect([elementKey(parent), ...parent.children.map(one => childElementKey(parent, one))]).toEqual(
    ["e_2", "e_5a3b9c2d"],
  );
});

// Each expected number is one above the highest in use, be it on a nested child, a connector's end
// or an animation: 9 gives 10.
test.each([
  ["", 2],
  [group(2, shape(7)), 8],
  [connector(2, `<a:endCxn id="9" idx="0"/>`), 10],
  [slideXml(shape(2), { after: timing(5) }), 6],
])("a new element's number is none that the slide names: %#", (slide, id) => {
  expect(nextShapeId(firstSlide(deckOf(slide)))).toBe(id);
});

test("new elements read back as their models show them", async () => {
  const opened = deckOf("");
  const slide = firstSlide(opened);
  insertTableFrame(opened, 0, { rows: 2, cols: 3, offset });
  // This extension is not in PICTURE_PART_TYPES, so nothing is added and the text box below still
  // gets number 3.
  expect(
    addPictureElement(opened, slide, { bytes: Uint8Array.of(1), ext: "svg", offset }),
  ).toBeNull();
  const add = (spec: object) => {
    const slide = firstSlide(opened);
    const el = addShapeElement(slide, { kind: "textbox", offset, ...spec });
    readTextsAgain(opened, { slide, el });
  };
  add({
    paragraphs: [{ runs: [{ text: "a\n<b>", bold: false }], align: "right" }],
    bodyPr: { anchor: "b", wrap: "none" },
  });
  add({ kind: "ellipse", fillColor: "#10203080", stroke: { color: "#FF0000", widthEmu: 9525.5 } });
  add({ kind: "lineArrowDouble" });
  addPictureElement(opened, firstSlide(opened), {
    bytes: Uint8Array.of(1),
    ext: "JPG",
    offset,
    descr: `"a"`,
  });
  const read = await reopened(opened);
  expect(packageFaults(read.archive)).toEqual([]);
  expect(shownDeck(read)).toMatchObject(shownDeck(opened));
  expect(read.archive.has("ppt/tableStyles.xml")).toBe(true);
  expect(firstSlide(read).elements).toMatchObject([
    { name: "Table 2", colWidths: [33, 33, 33], rowHeights: [25, 25] },
    { name: "TextBox 3", type: "text", txBox: true, presetGeometry: "rect" },
    { name: "Shape 4" },
    { name: "Straight Connector 5" },
    { name: "Picture 6", descr: `"a"` },
  ]);
});
