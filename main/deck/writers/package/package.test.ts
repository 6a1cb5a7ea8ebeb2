/*
 * Checks how a package is kept consistent: the numbers given to new parts and ids, the entries for
 * content types, and which parts disappear after a deletion. The decks are small ones built for
 * each test. Edits change the opened deck itself, so successive deletions in a test build on one
 * another.
 */
import { expect, test } from "vitest";
import type { OpenedDeck } from "../../reader/index.ts";
import {
  deckOf,
  edited,
  IMAGE_PATH,
  IMAGE_REL,
  picture,
  shape,
} from "../../testing/edited-deck.ts";
import { relsXml } from "../../testing/small-deck.ts";
import {
  addPartRelationship,
  CONTENT_TYPES_PATH,
  deletePartCascade,
  ensureDefaultContentType,
  ensureOverrideContentType,
  MODEL_MARKER,
  nextMasterOrLayoutId,
  nextPartPath,
  nextSlideId,
  writePart,
} from "../index.ts";

/**
 * Slides count from 0 here, so `slide: 1` is slide2.xml.
 */
const deleteOn = (opened: OpenedDeck, slide: number) =>
  edited(opened, { op: "deleteElement", target: { slide, el: "e_2" } });

// "rId7a" is no plain number and is passed over, so rId4 follows rId3. The image number counts
// across file extensions: image9.jpeg makes the next .png number 10. The largest slide id in the
// deck is 257, and the largest among masters and layouts 2147483649.
test("new names and ids follow the largest in use", () => {
  const { archive } = deckOf(["", ["rId3", "tags", "a"], ["rId7a", "tags", "b"]], "");
  writePart(archive, "ppt/media/image9.jpeg", "");
  expect(addPartRelationship(archive, "ppt/slides/slide1.xml", "t", "x")).toBe("rId4");
  expect(nextPartPath(archive, "ppt/media/image", ".png")).toBe("ppt/media/image10.png");
  expect([nextSlideId(archive), nextMasterOrLayoutId(archive, "master")]).toEqual([
    258, 2_147_483_650,
  ]);
});

test("no extension gets a second content type", () => {
  const { archive } = deckOf("");
  // Upper case and single quotes differ from what would be written, so an unchanged text shows
  // that the entry was recognised and not rewritten.
  const types = `<Types><Default ContentType="image/gif" Extension='GIF'/></Types>`;
  writePart(archive, CONTENT_TYPES_PATH, types);
  ensureDefaultContentType(archive, "gif", "image/gif");
  expect(archive.readText(CONTENT_TYPES_PATH)).toBe(types);
});

test("a picture's part goes with the last element that shows it", () => {
  // Three pictures on two slides show one image part; after the first two deletions, `e_3` on the
  // second slide still holds it.
  const opened = deckOf([picture(2), IMAGE_REL], [picture(2) + picture(3), IMAGE_REL]);
  expect(deleteOn(deleteOn(opened, 0), 1).archive.has(IMAGE_PATH)).toBe(true);
  edited(opened, { op: "deleteElement", target: { slide: 1, el: "e_3" } });
  expect(opened.archive.has(IMAGE_PATH)).toBe(false);
  expect([...opened.archive.readRels("ppt/slides/slide2.xml").keys()]).toEqual(["rId1"]);
});

test("a model lives as long as a marker names it, by the slides as they are now", () => {
  // `$&` puts the matched name back and adds the description after it. The marker is the one thing
  // here that ties the slides to the model, as no relationship is given.
  const marked = shape(2).replace(`name="n2"`, `$& descr="${MODEL_MARKER}ppt/media/model1.glb"`);
  const opened = deckOf(marked, marked);
  writePart(opened.archive, "ppt/media/model1.glb", "");
  expect(deleteOn(opened, 0).archive.has("ppt/media/model1.glb")).toBe(true);
  expect(deleteOn(opened, 1).archive.has("ppt/media/model1.glb")).toBe(false);
});

test("a deleted part takes along what only it led to, but never a layout", () => {
  // Both slides lead to the same chart, which in turn leads to a workbook.
  const chart = ["rId2", "chart", "../charts/chart1.xml"] as const;
  const opened = deckOf(["", chart], ["", chart]);
  const { archive } = opened;
  writePart(archive, "ppt/charts/chart1.xml", "<c/>");
  writePart(
    archive,
    "ppt/charts/_rels/chart1.xml.rels",
    relsXml([["rId1", "package", "../embeddings/data.xlsx"]]),
  );
  writePart(archive, "ppt/embeddings/data.xlsx", "");
  ensureOverrideContentType(archive, "ppt/charts/chart1.xml", "chart");
  // Registered so that the last check also covers the entry of a relationships part that goes with
  // its slide.
  ensureOverrideContentType(archive, "ppt/slides/_rels/slide1.xml.rels", "rels");
  // Counts the chart, its relationships, the workbook and the layout: 4 while the second slide
  // still needs the chart, then 1 for the layout.
  const left = () =>
    [...archive.entries.keys()].filter(path => /chart|data|slideLayout1.xml$/.test(path)).length;
  deletePartCascade(opened, "ppt/slides/slide1.xml");
  expect(left()).toBe(4);
  deletePartCascade(opened, "ppt/slides/slide2.xml");
  expect(left()).toBe(1);
  expect(archive.readText(CONTENT_TYPES_PATH)).not.toMatch(/chart1|slide[12]\./);
});
