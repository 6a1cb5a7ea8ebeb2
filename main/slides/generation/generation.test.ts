/*
 * Drives page generation from the raw spec to the saved deck, mostly through the same channels
 * that a page asks. Specs are first checked alone through the parser; then pages are generated,
 * landed by their markers in each mode, and compared in the views, on disk and after undo. Most
 * tests need a tab from the fresh host that is made before each of them, and a marker has to come
 * from a generation in the same run before it can land. The last tests cover the sweep of old page
 * files and the styles kept beside decks.
 */
import { mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { fetchRemoteSafely } from "../../common/remote-fetch/index.ts";
import { deckOf, shape } from "../../deck/testing/edited-deck.ts";
import { solidColorPng } from "../../deck/writers/insert/solid-png.ts";
import { registerOpenFile } from "../../work/drive/open-files.ts";
import {
  addText,
  boxOf,
  fitWidthPx,
  nodesOf,
  startHost,
  type Tab,
  type TestHost,
  wordsSaved,
  wordsShown,
} from "../testing.ts";
import { sweepStaleDeckFiles } from "./page-files.ts";
import { parsePageSpec } from "./page-spec.ts";

// Remote fetching is replaced for the whole file, so no test reaches the network. A test that
// wants a picture supplies its own implementation.
vi.mock("../../common/remote-fetch/index.ts");

let host: TestHost;
beforeEach(() => {
  host = startHost();
  vi.spyOn(console, "log").mockImplementation(() => {});
});

/**
 * Lies well inside the canvas of 1280 by 720, so that a case fails for the one field it changes
 * and not for its place.
 */
const place = { x: 100, y: 100, w: 200, h: 100 };
const text = (words: string, more = {}) => ({
  type: "text",
  ...place,
  paragraphs: [{ runs: [{ text: words }] }],
  ...more,
});
const rect = { type: "shape", ...place, fill: "abc" };
const image = { type: "image", ...place, url: "https://a.example/a" };
/**
 * The JSON is wrapped in prose and a code fence, so each case also shows that the parser finds a
 * spec inside a longer answer.
 */
const parse = (...elements: object[]) =>
  parsePageSpec(`Here:\n\`\`\`${JSON.stringify({ elements })}\`\`\``);

/**
 * Throws the channel's error, so a failed generation shows its own reason and not a later
 * complaint about an undefined marker.
 */
async function generate(tab: Tab, spec: object) {
  const page = await tab.ask("local-page-generate", { specJson: JSON.stringify(spec) });
  if (!page.ok) throw new Error(page.error);
  return page;
}
const pageOf = async (tab: Tab, words: string) =>
  (await generate(tab, { elements: [text(words)] })).marker;

// biome-ignore format: a case a line
test.each([
  [{ ...rect, x: "-100", w: 300 }, { x: 0, w: 200, shape: "rect", fill: "#AABBCC" }],
  [{ ...rect, x: 1279.5, w: 10 }, { x: 1279, w: 1 }],
  [{ ...rect, shape: "blob", stroke: { color: "#112233", widthPt: 99 } }, { shape: "rect", stroke: { widthPt: 24 } }],
  [{ ...rect, shape: "line", fill: "abcd" }, { shape: "line" }],
  [text("", { paragraphs: [{ spaceBeforePt: 0, lineSpacingPct: 9, runs: [{ text: "a", sizePt: 2 }] }, 5] }), { paragraphs: [{ spaceBeforePt: 0, lineSpacingPct: 60, runs: [{ sizePt: 6 }] }, { runs: [{ text: "" }] }] }],
])("an element is mended: %j", (given, read) => expect(parse(given)).toMatchObject({ spec: { elements: [read] } }));

// The edges count: y = 720 is the first row below the canvas, and a width of 0.5 is too little to
// keep. The fill "abcd" is no colour that the parser takes, and the stroke has none, so that shape
// would show nothing.
test.each([
  [{ ...rect, x: null }, "missing/non-numeric x/y/w/h, dropped"],
  [{ ...rect, w: 0.5 }, "outside the 1280x720 canvas, dropped"],
  [{ ...rect, y: 720 }, "outside the 1280x720 canvas, dropped"],
  [{ ...rect, fill: "abcd", stroke: { widthPt: 3 } }, "shape without fill or stroke, dropped"],
  [{ ...image, url: "file:///etc/passwd" }, "image url must be http(s), dropped"],
  [text(" "), "text element without any text, dropped"],
  [{ ...place, type: "film" }, `unknown type "film", dropped`],
])("an element is dropped: %j", (given, warning) =>
  expect(parse(given)).toEqual({ ok: false, error: `no valid elements (element 0: ${warning})` }),
);

// Of nine pictures the ninth, element 8, goes. The 8 that stay leave room for 40 of the 45
// rectangles, which makes 48.
test("a page holds 48 elements, of them 8 pictures", () =>
  expect(parse(...Array(9).fill(image), ...Array(45).fill(rect))).toMatchObject({
    spec: { elements: { length: 48 } },
    warnings: [
      "element 8: image cap 8 reached, dropped",
      "element cap 48 reached; the rest were dropped",
    ],
  }));

test("a page lands as real elements: its background, cropped pictures, boxes grown to their text", async () => {
  const tab = host.tab();
  const lost = { ...image, url: "https://a.example/lost" };
  // One address yields a black square of 10 by 10 and the other yields null, as a failed fetch
  // does.
  vi.mocked(fetchRemoteSafely).mockImplementation(async url =>
    url === image.url ? new Response(Buffer.from(solidColorPng(10, 10, [0, 0, 0]))) : null,
  );
  const long = text("1\n2\n3\n4\n5\n6", { valign: "middle" });
  const page = await generate(tab, {
    background: "#123",
    elements: [image, lost, lost, long, { ...rect, shape: "lineArrow" }],
  });
  // The lost picture stands in the spec twice and is reported twice, though its address is the
  // same.
  expect(page.imageFailures).toEqual([lost.url, lost.url]);
  const landed = await tab.ask(
    "land-generated-pages",
    [page.marker],
    fitWidthPx,
    "replace",
    0,
    "Nước?",
  );
  // The question mark of the title is left out of the file name. The short colour "#123" comes
  // back as "#112233", and as the background of the slide, not as a shape.
  expect(landed).toMatchObject({
    path: join(host.defaultFolder, "Nước.pptx"),
    slides: [{ background: { color: "#112233" } }],
  });
  const [picture, words, arrow] = nodesOf("slides" in landed ? landed.slides[0] : null);
  // The square fills the box's width of 200 and would be 200 high. The box shows 100 of that, so a
  // quarter is cut off above and below.
  expect([picture, arrow]).toMatchObject([
    { srcRect: { t: 0.25, b: 0.25 } },
    { line: { tailEnd: {} } },
  ]);
  // Six lines don't fit into 100 pixels. The box began at y = 100, so its middle was 150, and
  // growing evenly both ways has to leave it there.
  expect(words?.box.h).toBeGreaterThan(150);
  expect(words?.box.centerY).toBeCloseTo(150, 1);
});

// The columns are the mode, the index, what the reply adds, and the words of the slides
// afterwards. The deck starts with two slides that both say "a", so appending and inserting at 2
// give the same order.
test.each([
  ["append", undefined, { appendedFrom: 2 }, "a,a,new"],
  ["insert_at", 2, { insertedIndex: 2 }, "a,a,new"],
  ["replace_at", 0, { replacedIndex: 0 }, "new,a"],
  ["replace", undefined, {}, "new"],
] as const)("%s is one step, and writes only a new deck", async (mode, index, reply, words) => {
  const tab = await host.open(deckOf(shape(2), shape(2)));
  // A second view of the same file, which has to show the landed page without asking for it.
  const other = await host.open(tab.path);
  const isNew = mode === "replace";
  const path = isNew ? join(host.defaultFolder, "Bài.pptx") : tab.path;
  const landed = await tab.ask(
    "land-generated-pages",
    [await pageOf(tab, "new")],
    fitWidthPx,
    mode,
    index,
    "Bài",
  );
  expect(landed).toMatchObject({ path, ...reply });
  // Landing in a deck that has a file leaves that file at "a,a" until it is saved. With replace,
  // the new file is written at once and the old one is untouched.
  expect(
    [await wordsSaved(path), wordsShown(other), await wordsSaved(tab.path)].map(String),
  ).toEqual([isNew ? words : "a,a", words, "a,a"]);
  expect([await tab.ask("is-dirty"), host.told.at(-1)]).toEqual([
    !isNew,
    `${isNew ? "saved" : "now"} ${path}`,
  ]);
  // A single undo has to bring back both old slides, in replace mode too.
  await tab.ask("undo");
  expect(String(wordsShown(tab))).toBe("a,a");
});

test("a deck that a new one takes the place of is offered with its last edits", async () => {
  const tab = await host.open(deckOf(shape(2)));
  await addText(tab, "b");
  await tab.ask("land-generated-pages", [await pageOf(tab, "new")], fitWidthPx, "replace");
  // Queues the answer to the question that opening the file brings up. The edit "b" was not saved
  // when the new deck took over, and has to come back with it.
  host.platform.dialogs.presses.push(0);
  expect(wordsShown(await host.open(tab.path))).toEqual([["a", "b"]]);
});

test("a deck of Drive keeps its place when pages land, and its next save takes them there", async () => {
  const tab = await host.open(deckOf(shape(2)));
  // Registers the open file as one of Drive before anything lands. The landing then keeps the path
  // and leaves the deck unsaved; the save after it writes the page.
  registerOpenFile(tab.path, "e1", "lan");
  const pages = [await pageOf(tab, "new")];
  const landed = await tab.ask("land-generated-pages", pages, fitWidthPx, "append");
  expect([landed, await tab.ask("is-dirty")]).toMatchObject([{ path: tab.path }, true]);
  await tab.ask("save");
  expect([String(await wordsSaved(tab.path)), host.told.at(-1)]).toEqual([
    "a,new",
    `saved ${tab.path}`,
  ]);
});

test("a new deck gets one file for all pages, until another program changes it", async () => {
  const tab = await host.open();
  const land = async () => {
    const pages = [await pageOf(tab, "new")];
    await tab.ask("land-generated-pages", pages, fitWidthPx, "append", undefined, "Bài");
    return tab.ask("is-dirty");
  };
  const path = join(host.defaultFolder, "Bài.pptx");
  // Both landings go to the same file and leave nothing unsaved. The empty first entry is the
  // blank slide that the new deck began with.
  expect([await land(), await land(), String(await wordsSaved(path))]).toEqual([
    false,
    false,
    ",new,new",
  ]);
  // Stands for another program writing to the file. The next landing must leave those words alone,
  // make no second file, and keep the deck marked as unsaved.
  writeFileSync(path, "theirs");
  expect([await land(), readFileSync(path, "utf8"), readdirSync(host.defaultFolder)]).toEqual([
    true,
    "theirs",
    ["Bài.pptx"],
  ]);
});

test("only pages of this run land, and what does land of several is kept", async () => {
  const tab = await host.open(deckOf(shape(2)));
  // The forged marker has the right prefix and names a file that exists, but no generation of this
  // run wrote it.
  const [forged, real] = [`cloudpptx:${tab.path}`, await pageOf(tab, "new")];
  const land = (markers: string[], mode: "append" | "replace_at", index?: number) =>
    tab.ask("land-generated-pages", markers, fitWidthPx, mode, index);
  expect([
    await land([forged], "append"),
    await land([real], "replace_at", 1),
    await land([], "replace_at", 0),
  ]).toEqual([
    { error: "Append failed: unknown cloud page marker" },
    { error: "atIndex out of range (0-0)" },
    { error: "replace_at mode requires exactly one HTML page" },
  ]);
  // There is nothing to undo, so the three refused landings left no step behind.
  expect(await tab.ask("undo")).toBeNull();
  const fallbackReason = "Some pages failed to append: expected a cloud page marker";
  // Two of the three markers are good: the one slide of the deck and two new ones make 3, and the
  // bad one is named as the reason.
  expect(await land([real, "x", real], "append")).toMatchObject({
    fallbackReason,
    slides: { length: 3 },
  });
});

test("a page fits narrower slides, and stays unsaved when it cannot be written", async () => {
  const tab = await host.open();
  await tab.ask("set-slide-size", { cx: 9_144_000, cy: 6_858_000 });
  // A plain file where the documents folder should be makes writing the new deck fail.
  writeFileSync(host.platform.app.folder("documents"), "in the way");
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  const { marker } = await generate(tab, { elements: [{ ...rect, x: 1080 }] });
  const landed = await tab.ask("land-generated-pages", [marker], fitWidthPx, "append");
  // At a width of 1280 this slide is 960 high, 240 more than the page. Half of that lies above, so
  // y goes from 100 to 220 and the sizes stay.
  expect(boxOf(nodesOf("slides" in landed ? landed.slides[1] : null)[0])).toEqual([
    1080, 220, 200, 100,
  ]);
  expect([landed, await tab.ask("is-dirty")]).toMatchObject([{ path: "" }, true]);
});

test.each(["dunmo-local-pages", `dunmo-local-pages-${process.getuid?.()}`])(
  "the sweep takes only pages that are a week old: %s",
  async name => {
    const temporary = host.platform.app.folder("temporary");
    const folder = join(temporary, name);
    mkdirSync(folder, { recursive: true });
    // The digit is the version in the UUID. 1 and 4 fit the sweep's pattern, 9 does not.
    const id = (version: number) => `12345678-1234-${version}234-a234-123456789012`;
    // Just the first is both old enough and rightly named, even with its ending in capitals. The
    // others are too young, of a wrong version, or named otherwise.
    const ages = {
      [`${id(1)}.PPTX`]: 8,
      [`${id(4)}.pptx`]: 6,
      [`${id(9)}.pptx`]: 8,
      "mine.pptx": 8,
    };
    for (const [name, days] of Object.entries(ages)) {
      writeFileSync(join(folder, name), "");
      utimesSync(join(folder, name), 0, Date.now() / 1000 - days * 86_400);
    }
    await sweepStaleDeckFiles(temporary, Date.now());
    expect(readdirSync(folder).sort()).toEqual(Object.keys(ages).slice(1));
  },
);

test("styles are kept beside a deck, and by names that cannot leave their folder", async () => {
  const tab = await host.open(deckOf(shape(2)));
  await tab.ask("ai:save-sidecar", { a: 1 });
  expect(JSON.parse(readFileSync(join(dirname(tab.path), "deck.styleskill.json"), "utf8"))).toEqual(
    { a: 1 },
  );
  // The slash and the colon become underscores, so the name stays within the templates folder.
  // Loading by the same unchanged name below finds it again.
  await tab.ask("ai:save-style-template", "../b:c", { styleSkill: "blue", topic: "Toán" });
  // A file that is no valid JSON is still listed by its name, and is refused when it is loaded.
  writeFileSync(join(host.platform.app.folder("userData"), "style-templates/broken.json"), "{");
  expect(await tab.ask("ai:list-style-templates")).toMatchObject([
    { name: ".._b_c", topic: "Toán" },
    { name: "broken" },
  ]);
  expect(
    await Promise.all(
      ["../b:c", "broken", "none"].map(name => tab.ask("ai:load-style-template", name)),
    ),
  ).toEqual([
    { ok: true, styleSkill: "blue", topic: "Toán" },
    { ok: false, error: `Template "broken" has no valid Style Skill` },
    { ok: false, error: `Template "none" does not exist` },
  ]);
});
