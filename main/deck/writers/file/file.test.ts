/*
 * Checks from end to end how decks are created, saved, committed and restored. Small decks are
 * built from XML text, edited and written, and then either read again or examined as raw zip bytes
 * or as files in a temporary folder. The tests hold the writers to three things: a save changes
 * only what was edited, new uses of a link's address are dropped, and neither saves nor snapshots
 * are touched by later edits.
 */
import { mkdir, mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { writeZip } from "../../../common/archive/zip.ts";
import type { ShapeElement } from "../../model/index.ts";
import { openDeck } from "../../reader/index.ts";
import {
  deckOf,
  edited,
  elementOf,
  firstSlide,
  IMAGE_REL,
  oldObject,
  picture,
  reopened,
  run,
  shape,
  type TestSlide,
} from "../../testing/edited-deck.ts";
import { slideXml } from "../../testing/small-deck.ts";
import { packageFaults } from "../../testing/soundness.ts";
import {
  addPartRelationship,
  commitDeck,
  createBlankPptx,
  editPart,
  isSlideDirty,
  NAMESPACES,
  restoreDeckSnapshot,
  saveDeckFile,
  serializeDeck,
  takeDeckSnapshot,
  writePart,
} from "../index.ts";

/**
 * Only x differs between these edits, so `xOf` tells which of them a deck holds.
 */
const moveTo = (x: number) => ({ op: "setTransform", box: { x, y: 0, cx: 5, cy: 5 } });
const xOf = (opened: Parameters<typeof elementOf>[0]) => elementOf(opened).transform.offset.x;

async function newFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "deck-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  return folder;
}

test("the blank deck is a sound package of one empty slide", async () => {
  const { deck, archive } = await openDeck(await createBlankPptx());
  expect(packageFaults(archive)).toEqual([]);
  expect(deck).toMatchObject({
    size: { cx: 12_192_000, cy: 6_858_000 },
    slides: [{ elements: [], layoutPath: "ppt/slideLayouts/slideLayout1.xml" }],
  });
  // Other programs indent no line by themselves, in placeholders or in boxes.
  for (const part of ["presentation", "slideMasters/slideMaster1"])
    expect(archive.readText(`ppt/${part}.xml`)).toContain('<a:lvl3pPr marL="914400"/>');
});

test("a save changes nothing but what was edited, and keeps the order of the parts", async () => {
  // The byte order mark, the line break and the comment belong to no shape, so they show whether a
  // save keeps what the model does not know.
  const around = (xml: string) => `\ufeff${slideXml(`${xml}\n<!-- ink -->${shape(3)}`)}`;
  const opened = edited(deckOf(around(shape(2)), [picture(2), IMAGE_REL]), moveTo(7));
  const { archive } = await reopened(opened);
  expect([...archive.entries.keys()]).toEqual([...opened.archive.entries.keys()]);
  const changed = [...archive.entries].filter(([path, bytes]) =>
    Buffer.compare(bytes, opened.archive.readBytes(path) as Uint8Array),
  );
  expect(changed.map(([path]) => path)).toEqual(["ppt/slides/slide1.xml"]);
  // The pattern takes out only the first shape, the one that was moved; all the rest has to match
  // to the letter.
  expect(archive.readText("ppt/slides/slide1.xml")?.replace(/<p:sp>.*?<\/p:sp>/, "")).toBe(
    around(""),
  );
});

test("only what is compressed already is stored as it is, with its size in front", async () => {
  const opened = deckOf([picture(2), IMAGE_REL]);
  const content = "p".repeat(500);
  for (const path of ["media/image1.png", "embeddings/sheet.xlsx", "media/a.wmf", "drawing.vml"])
    opened.archive.entries.set(`ppt/${path}`, Buffer.from(content));
  opened.archive.entries.set("ppt/embeddings/oleObject1.bin", Buffer.from(content));
  const bytes = Buffer.from(await serializeDeck(opened));
  // Stored bytes follow right after the name in a local zip header, while deflated ones no longer
  // hold 500 letters in a row. The name may not contain a zero byte, which keeps a match from
  // running across headers.
  const stored = [...bytes.toString("latin1").matchAll(/ppt\/([^\0]*?)p{500}/g)];
  expect(stored.map(([, path]) => path)).toEqual(["media/image1.png", "embeddings/sheet.xlsx"]);
  // In a local header the name starts at byte 30 and the uncompressed size at byte 22, hence 8
  // before the match.
  expect(bytes.readUInt32LE((stored[0]?.index ?? 0) - 8)).toBe(500);
  expect(bytes.includes("<p:pic>")).toBe(false);
});

test("a save writes the deck as it was at the call, and only a commit makes it clean", async () => {
  const path = join(await newFolder(), "deck.pptx");
  const opened = edited(deckOf(shape(2)), moveTo(7));
  // The parts are gathered before `saveDeckFile` first waits, so the move to 8 comes too late for
  // this file.
  const saving = saveDeckFile(opened, path);
  edited(opened, moveTo(8));
  await saving;
  expect(xOf(await openDeck(await readFile(path)))).toBe(7);
  expect(isSlideDirty(firstSlide(opened))).toBe(true);
  const { id } = elementOf(opened);
  commitDeck(opened);
  expect([isSlideDirty(firstSlide(opened)), elementOf(opened).id]).toEqual([false, id]);
  expect(xOf(await reopened(opened))).toBe(8);
});

const link = `r:id="rId5"`;
const linked = shape(2, {
  text: `<a:p>${run("a", `<a:rPr><a:hlinkClick ${link}/></a:rPr>`)}</a:p>`,
});
const fill = `<a:blipFill><a:blip r:embed = 'rId5'/><a:stretch/></a:blipFill>`;
/**
 * &#53; is the digit 5, so this too names rId5, but a search for the plain text would miss it.
 */
const bullet = `<a:p><a:pPr><a:buBlip><a:blip r:embed="rId&#53;"/></a:buBlip></a:pPr>${run("a")}</a:p>`;
const film = picture(3).replace("<p:nvPr/>", `<p:nvPr><a:videoFile r:link="rId5"/></p:nvPr>`);

test.each([
  ["picture", picture(3).replace(/r:embed=".*?"/, `r:link="rId5"`)],
  ["film", film],
  ["fill", shape(3, { look: fill })],
  ["bullet", shape(3, { text: bullet })],
  ["embedded object", oldObject.xml(3).replace("rId8", "rId5")],
])("a new %s that names the address of a link is saved without it", async (_, xml) => {
  const slide: TestSlide = [linked + xml, IMAGE_REL, ["rId5", "hyperlink", "http://a", "External"]];
  const { archive } = await reopened(deckOf(slide));
  expect(packageFaults(archive)).toEqual([]);
  const text = archive.readText("ppt/slides/slide1.xml") ?? "";
  // Finds the uses of rId5 in either spelling, with element and attribute. The slice drops the
  // closing quote, which the pattern does not reach.
  expect(text.match(/[\w:]+ [\w:]+ ?= ?["']rId(?:5|&#53;)/g)).toEqual([
    `a:hlinkClick ${link.slice(0, -1)}`,
  ]);
});

test("a chart's workbook that is read from the address of a link is left out, unless the file had it", async () => {
  const opened = deckOf(shape(2));
  const chart = `<c:chartSpace xmlns:c="c" xmlns:r="r"><c:externalData r:id="rId1"/></c:chartSpace>`;
  const path = "ppt/charts/chart1.xml";
  writePart(opened.archive, path, chart);
  addPartRelationship(opened.archive, path, `${NAMESPACES.r}/hyperlink`, "http://a", true);
  const asItWas = await openDeck(await writeZip(opened.archive.entries));
  expect((await reopened(opened)).archive.readText(path)).not.toContain("externalData");
  // Here the reference was in the file when it was opened, so it stays even though the part has
  // been changed since.
  editPart(asItWas.archive, path, xml => `${xml}\n`);
  expect((await reopened(asItWas)).archive.readText(path)).toContain("externalData");
});

test("a save that fails says so and leaves no file behind", async () => {
  const folder = await newFolder();
  await mkdir(join(folder, "deck.pptx"));
  await expect(saveDeckFile(deckOf(""), join(folder, "deck.pptx"))).rejects.toThrow();
  expect(await readdir(folder)).toEqual(["deck.pptx"]);
});

test("snapshots share what was not edited, and each can be restored again and again", () => {
  const opened = deckOf(shape(2) + shape(3));
  const { entries } = opened.archive;
  // Snapshot x holds the shape at x, before it moves on to x + 1. Because of the commit in the
  // middle, snapshot 1 holds a dirty element and snapshot 2 a clean one with new XML.
  const history = [0, 1, 2].map(x => {
    const snapshot = takeDeckSnapshot(opened);
    edited(opened, moveTo(x + 1));
    if (x === 1) commitDeck(opened);
    return snapshot;
  });
  expect(new Set(history.map(({ slides }) => slides[0]?.elements[1])).size).toBe(1);
  // Restores 2, 1, 0, 2, 1, 0. The edits after each restore would show up in the second round if a
  // snapshot gave out its own elements.
  for (const [x, snapshot] of [...history.entries(), ...history.entries()].reverse()) {
    restoreDeckSnapshot(opened, snapshot);
    expect([xOf(opened), elementOf<ShapeElement>(opened, 3).fill]).toEqual([x, undefined]);
    edited(opened, moveTo(99), { op: "setFill", target: { slide: 0, el: "e_3" }, fill: "none" });
  }
  // Restoring empties and refills the same map, so whoever holds it sees the restored parts.
  expect(opened.archive.entries).toBe(entries);
});
