/*
 * Drives the editing channels of a test host as a page would, and judges them by the markup a save
 * would write. Two tables carry most of the cases: edits that must leave a certain text behind and
 * vanish with one undo, and requests that must change nothing. The tests after them follow longer
 * paths, where the reply of one request supplies the ids for the next. Decks are built from
 * numbered elements, and the small request pieces near the top are spread into larger ones.
 */
import { beforeEach, expect, test } from "vitest";
import {
  connector,
  deckOf,
  group,
  IMAGE_REL,
  picture,
  reopened,
  shape,
  table,
  xfrm,
} from "../../deck/testing/edited-deck.ts";
import { packageFaults } from "../../deck/testing/soundness.ts";
import { serializeSlide } from "../../deck/writers/index.ts";
import { solidColorPng } from "../../deck/writers/insert/solid-png.ts";
import {
  boxOf,
  fitWidthPx,
  nodesOf,
  onFirst,
  somewhere,
  startHost,
  type Tab,
  type TestHost,
  wordsShown,
} from "../testing.ts";

let host: TestHost;
// A new host each time, so that queued dialog answers and open decks don't reach the next test.
beforeEach(() => {
  host = startHost();
});

/** Elements go by their numbers here: 2 and 3 are shapes, 4 a picture, 5 a connector, 6 a table, 7 a group around 8. */
const fullDeck = () =>
  deckOf(
    [
      shape(2) +
        shape(3, { at: xfrm(5000) }) +
        picture(4) +
        connector(5) +
        table(6, ["ab", "cd"]) +
        group(7, shape(8)),
      IMAGE_REL,
    ],
    shape(2),
  );
/**
 * The number given to shape, picture and the others comes back as the source id: on(4) is the
 * picture, e_4, on the first slide.
 */
const on = (id: number) => ({ ...onFirst, sourceId: `e_${id}` });
const shapes = { ...onFirst, sourceIds: ["e_2", "e_3"] };
const png = solidColorPng(8, 6, [255, 0, 0]);
const file = { base64: Buffer.from(png).toString("base64"), ext: "png" };
/**
 * Uses the "barH" kind, so adding it also covers the turn into a bar chart with barDir "bar".
 */
const chart = {
  ...somewhere,
  kind: "barH",
  categories: ["x"],
  series: [{ name: "s", values: [1] }],
};
const cell = { ...on(6), row: 0, col: 0 };

/** All the markup of a deck, as a save would write it. */
function markupOf(tab: Tab): string {
  // Slides are written from the deck in memory, other parts are read from the archive. Media add
  // no text, but their path still stands in the result.
  const { archive, deck } = tab.session().opened;
  const textOf = (path: string) => {
    const slide = deck.slides.find(one => one.path === path);
    return slide ? serializeSlide(slide) : path.includes("/media/") ? "" : archive.readText(path);
  };
  // Each part starts a new line with its path, which lets a test count parts with a pattern
  // anchored at line starts.
  return [...archive.entries.keys()].map(path => `${path} ${textOf(path)}`).join("\n");
}

/**
 * One paragraph with one run; look adds formatting to that run, such as { baseline: 30 }.
 */
const says = (text: string, look = {}) => [{ runs: [{ text, ...look }] }];
/**
 * The outer list is slides and the inner one the boxes on a slide, so this is one box on one
 * slide.
 */
const pasted = (contents: object) => ({ ...onFirst, slides: [[{ ...somewhere, contents }]] });
const equation = "<m:r><m:t>x</m:t></m:r>";
/**
 * Spans two columns, so its row needs a null in the place it covers: [merged, null] is written as
 * gridSpan="2" followed by hMerge="1".
 */
const merged = { paragraphs: says("Điểm"), width: 2, height: 1 };
const base64 = Buffer.from(png).toString("base64");

// biome-ignore format: a case a line
const edits: [channel: string, request: unknown, written: RegExp][] = [
  ["set-element-font", { ...onFirst, sourceIds: ["e_4", "e_2"], fontSizePt: 31 }, /sz="3100"/],
  ["set-element-paragraph-format", { ...shapes, indentDelta: 2 }, /lvl="2"/],
  ["set-text-anchor", { ...on(2), anchor: "bottom" }, /anchor="b"/],
  ["find-replace", { find: "a", replace: "found" }, />found</],
  ["batch-edit-transform", { ...onFirst, items: [{ ...somewhere, ...on(2), rotationDeg: 30 }] }, /rot="1800000"><a:off x="952500"/],
  ["apply-edit-script", { ...onFirst, boxes: [], edits: [{ id: "e_2", kind: "fill", fill: "#123456" }] }, /123456/],
  ["edit-connector-endpoints", { ...on(5), x1Px: 1, y1Px: 2, x2Px: 3, y2Px: 4, start: { targetId: "e_2", idx: 1 } }, /stCxn id="2".*x="9525" y="19050"/],
  ["add-element", { ...somewhere, kind: "ellipse", text: "one\ntwo", stroke: { color: "#000000", widthPt: 1.5 } }, /w="19050".*one<.*<a:p>.*two</],
  ["flip-elements", { ...shapes, axis: "v" }, /flipV="1"/],
  ["reorder-element", { ...on(2), dir: "forward" }, /id="3".*id="2"/],
  ["group-elements", shapes, /<p:grpSp>.*<p:grpSp>/],
  ["change-shape", { ...on(2), prst: "heart" }, /"heart"/],
  ["set-shape-adjust", { ...on(2), adjust: { adj: 777 } }, /val 777/],
  ["edit-fill", { ...on(8), groupId: "e_7", fill: { gradient: { from: "#111111", to: "#222222", angleDeg: 45 } } }, /111111.*222222.*ang="2700000"/],
  ["edit-fill", { ...on(2), fill: { gradient: { from: "#111111", to: "#222222", radial: true, center: { x: 0.25, y: 1 } } } }, /l="25000" t="100000" r="75000"/],
  ["edit-stroke", { ...on(4), stroke: { color: "#333333", widthPt: 2, dash: "dot" } }, /w="25400".*333333.*"dot"/],
  ["set-effects", { ...on(2), effects: { softEdge: 4321 } }, /rad="4321"/],
  ["edit-image-fill", { ...onFirst, targets: [on(2), on(3)], source: file, mode: "tile" }, /embed="(\w+)"\/><a:tile.*embed="\1"\/><a:tile/],
  ["edit-background", { ...onFirst, slideIndex: -1, kind: "solid", color: "#444444" }, /444444.*444444/s],
  ["edit-picture-src-rect", { ...on(4), srcRect: { l: 0.1, t: 0, r: 0, b: 0 }, boxPx: { x: 7, y: 0, w: 9, h: 9 } }, /l="10000".*x="66675"/],
  ["edit-picture-opacity", { ...on(4), opacity: 0.4 }, /amt="40000"/],
  ["add-image-bytes", { ...somewhere, ...file, wPx: 0, name: "Lá" }, /name="Lá".*cx="1" /],
  ["replace-picture-bytes", { ...on(4), ...file }, /image2\.png/],
  ["add-ink", { ...somewhere, ...file, payload: "strokes" }, /name="deckora-ink \w+" descr="strokes"/],
  ["add-media-bytes", { ...onFirst, ...file, ext: "mp3", kind: "audio" }, /audioFile.*x="2438400" y="1371600"/],
  ["add-slide", { sourceIndex: 1, fitWidthPx }, /slide3\.xml/],
  ["add-blank-slide", { sourceIndex: 1, fitWidthPx }, /slide3\.xml/],
  ["add-slide-with-layout", { sourceIndex: 0, layoutPath: "builtin:twoContent", fitWidthPx }, /Two Content/],
  ["set-slide-layout", { ...onFirst, layoutPath: "builtin:titleOnly" }, /Title Only/],
  ["move-slide", { fromIndex: 0, toIndex: 1 }, /sldId id="257".*sldId id="256"/],
  ["set-hidden", { ...onFirst, hidden: true }, /show="0"/],
  ["set-slide-size", { cx: 9_144_000, cy: 6_858_000 }, /sldSz cx="9144000"/],
  ["add-section", { atSlideIndex: 1, name: "Hai" }, /Default Section.*Hai/],
  ["set-notes", { ...onFirst, text: "Nói chậm" }, /Nói chậm/],
  ["add-comment", { ...onFirst, text: "Hay" }, />Hay</],
  ["set-link", { ...on(2), target: { kind: "url", url: "https://a.example/" } }, /a\.example/],
  ["apply-header-footer", { footer: "Tổ Toán", fitWidthPx }, /Tổ Toán/],
  ["apply-theme", { name: "Biển", colors: { accent1: "#555555" }, fitWidthPx }, /accent1><a:srgbClr val="555555"/],
  ["set-transition", { slideIndex: -1, kind: "wipe" }, /<p:wipe.*<p:wipe/s],
  ["set-advance-times", { times: [{ slideIndex: 9, ms: 1 }, { slideIndex: 1, ms: 2500 }] }, /advTm="2500"/],
  ["set-animations", { ...onFirst, items: [{ ...on(3), effect: "fade", trigger: "onClick", durationMs: 500, delayMs: 0 }] }, /spid="3"/],
  ["add-table", { ...somewhere, rows: 1, cols: 4 }, /gridCol w="476250"/],
  ["edit-table-cell", { ...cell, paragraphs: [{ runs: [{ text: "ô" }] }] }, />ô</],
  ["fill-table", { ...on(6), row: 1, col: 1, rows: [[says("10", { baseline: 30 }), says("9")], [says("8")]] }, />a<.*>b<.*>c<.*baseline="30000".*>10<.*>9<.*(<a:tc>.*){2}>8</],
  ["paste-contents", pasted({ kind: "text", paragraphs: says("10", { highlight: "#FFFF00" }) }), /<a:highlight><a:srgbClr val="FFFF00"\/><\/a:highlight>.*>10</],
  ["paste-contents", pasted({ kind: "text", paragraphs: [{ runs: [{ text: "Giải " }, { equation }] }], png: base64 }), />Giải <.*<a14:m .*<m:oMath .*<m:t>x<.*<mc:Fallback>.*<a:blip r:embed="rId\d+"/],
  ["paste-contents", pasted({ kind: "text", paragraphs: says("trang", { hyperlink: "https://a.vn/" }) }), /Target="https:\/\/a.vn\/".*<a:hlinkClick [^>]*r:id="rId\d+".*>trang<|<a:hlinkClick [^>]*r:id="rId\d+".*>trang<.*Target="https:\/\/a.vn\/"/s],
  ["paste-contents", pasted({ kind: "table", widths: [50, 50], heights: [20], hasHeading: false, cells: [[merged, null]] }), /<a:tc gridSpan="2">.*>Điểm<.*<a:tc hMerge="1">/],
  ["paste-contents", pasted({ kind: "picture", base64, ext: "png", alt: "Tam giác" }), /descr="Tam giác"/],
  ["set-table-cell-anchor", { ...cell, anchor: "bottom" }, /tcPr anchor="b"/],
  ["table-merge", { ...cell, kind: "merge-down" }, /rowSpan="2"/],
  ["table-structure", { ...on(6), kind: "insert-row", index: 0 }, /(<a:tr .*){3}/],
  ["set-table-row-height", { ...cell, hPx: 10, fitWidthPx: 640 }, /tr h="190500"/],
  ["set-table-col-width", { ...cell, wPx: 10 }, /gridCol w="95250"/],
  ["edit-table-style", { ...on(6), styleName: "lightGrid" }, /lnL w="12700".*BFBFBF/],
  ["edit-table-style", { ...on(6), borderPreset: "all", borderColor: "#000000", borderWidthPt: 1.5 }, /lnL w="19050"/],
  ["add-chart", chart, /barDir val="bar"/],
  ["add-smartart", { ...somewhere, layout: "cycle", items: ["Mưa"] }, />Mưa</],
];

// The patterns hold converted units. A pixel is 9525 EMU at the usual width, so x 100 reads
// 952500; a point of line width is 12700, so 1.5 reads 19050; a degree is 60000, so 30 reads
// 1800000; font sizes are in hundredths, so 31 reads 3100. A row height of 10 px given at a width
// of 640 reads 190500, twice the 95250 of the column case, because each pixel then covers twice as
// much of the slide. A slideIndex of -1 means all slides, hence the patterns that ask for a match
// twice.
test.each(edits)("%s writes its edit as one step", async (channel, request, written) => {
  const tab = await host.open(fullDeck());
  const before = markupOf(tab);
  // Without this a pattern that already fits the untouched deck would pass for an edit that did
  // nothing.
  expect(before).not.toMatch(written);
  // Refusals answer null or false, so a truthy reply already tells that the edit was accepted.
  expect(await host.platform.channels.ask(tab.page, `slides:${channel}`, request)).toBeTruthy();
  expect(markupOf(tab)).toMatch(written);
  // The deck is opened again and its package examined, which catches markup that looks right but
  // leaves the package broken.
  expect(packageFaults((await reopened(tab.session().opened)).archive)).toEqual([]);
  expect(await tab.ask("is-dirty")).toBe(true);
  await tab.ask("undo");
  // The first undo must bring back the exact markup, and the second must find nothing: together
  // they prove that the edit was a single step.
  expect([markupOf(tab), await tab.ask("undo")]).toEqual([before, null]);
});

// biome-ignore format: a case a line
test.each([
  ["batch-edit-transform", { ...onFirst, items: [2, 99].map(id => ({ ...somewhere, ...on(id) })) }, null],
  ["find-replace", { find: "nowhere", replace: "" }, { count: 0, slides: null }],
  ["edit-background", { ...onFirst, kind: "image", pick: false }, null],
  ["add-slide-with-layout", { sourceIndex: 9, layoutPath: "builtin:twoContent", fitWidthPx }, null],
  ["set-slide-layout", { ...onFirst, layoutPath: "builtin:none" }, null],
  ["set-transition", { ...onFirst, kind: "<p:evil/>" }, false],
  ["apply-theme", { name: "x", colors: { accent1: "red" }, fitWidthPx }, { error: expect.stringContaining("accent1") }],
  ["replace-picture-bytes", { ...on(2), ...file }, { error: "unsupported", ext: "png" }],
  ["master-delete-element", on(2), null],
])("%s is refused without a trace", async (channel, request, reply) => {
  // A batch is refused as a whole: with items 2 and 99, the missing 99 also keeps the valid 2 from
  // moving. Refusals differ in form, from null or false to an object with an error, and a search
  // without a hit answers a count of 0.
  const tab = await host.open(fullDeck());
  const before = markupOf(tab);
  expect(await host.platform.channels.ask(tab.page, `slides:${channel}`, request)).toEqual(reply);
  // An unchanged markup isn't enough. The deck must not count as dirty either, and no empty step
  // may wait on the undo stack.
  expect([markupOf(tab), await tab.ask("is-dirty"), await tab.ask("undo")]).toEqual([before, false, null]);
});

test("the child of a scaled group lands where it was dragged to", async () => {
  const tab = await host.open(deckOf(group(7, shape(8))));
  // Takes the first node of a scene and, if it is a group, its first child.
  const childOf = ([node]: ReturnType<typeof nodesOf>) =>
    node?.type === "group" ? node.children[0] : undefined;
  const nodes = nodesOf(tab.slides[0]);
  // Both ids come from the scene, as a page would know them; a child is addressed by its group and
  // itself.
  const address = { groupId: nodes[0]?.sourceId, sourceId: childOf(nodes)?.sourceId ?? "" };
  const scene = await tab.ask("edit-transform", { ...somewhere, ...address, rotationDeg: 0 });
  // Read from the scene after the edit. The box must match the one asked for in slide pixels,
  // although the group's scale lies between the child's own numbers and the slide.
  expect(boxOf(childOf(nodesOf(scene)))).toEqual([100, 100, 200, 100]);
});

test("elements keep their stacking when copied, duplicated and grouped, in whatever order they were selected", async () => {
  const tab = await host.open(deckOf(shape(2) + shape(3)));
  // Deliberately the reverse of the stacking, where 2 lies below 3.
  const selected = { ...onFirst, sourceIds: ["e_3", "e_2"] };
  await tab.ask("copy-elements", selected);
  await tab.ask("paste-elements", onFirst);
  await tab.ask("duplicate-elements", { ...selected, dxPx: 0, dyPx: 0 });
  await tab.ask("group-elements", selected);
  // Picks the names n2 and n3 out of the markup in document order. Three pairs are expected: the
  // originals, the pasted and the duplicated ones, each with n2 first.
  const names = markupOf(tab).match(/(?<=name=")n\d/g);
  expect(names?.join(" ")).toBe("n2 n3 n2 n3 n2 n3");
});

test("a background picture for all slides is stored once", async () => {
  const tab = await host.open(deckOf(shape(2), shape(2), shape(2)));
  // Queued before the request, because the channel opens the file dialog while it is being
  // answered. The ending in capitals must still lead to image/png in the data URL.
  host.platform.dialogs.choices.push(host.file("sky.PNG", png));
  const scenes = await tab.ask("edit-background", {
    slideIndex: -1,
    kind: "image",
    fitWidthPx: 640,
  });
  const dataUrl = `data:image/png;base64,${file.base64}`;
  // One scene comes back for each of the three slides, all showing the picture.
  expect(scenes).toMatchObject(Array(3).fill({ widthPx: 640, background: { dataUrl } }));
  // Three slides share a single media part; a copy per slide would give three lines here.
  expect(markupOf(tab).match(/^ppt\/media/gm)).toHaveLength(1);
  expect(tab.session().undoStack).toHaveLength(1);
});

test("what was set can be read back, by the ids of the newest scene", async () => {
  const tab = await host.open(fullDeck());
  const target = { kind: "slide", slideIndex: 1 } as const;
  // The id is taken from the scene that set-link returns, not from the request, since later
  // requests must use the ids of the newest scene.
  const sourceId = nodesOf(await tab.ask("set-link", { ...on(2), target }))[0]?.sourceId ?? "";
  const item = {
    sourceId,
    effect: "fade",
    trigger: "withPrev",
    durationMs: 500,
    delayMs: 0,
  } as const;
  await tab.ask("set-animations", { ...onFirst, items: [item] });
  expect(await tab.ask("get-slide-links", 0)).toEqual([{ sourceId, target }]);
  expect(await tab.ask("get-animations", 0)).toMatchObject([item]);
  const [comment] = (await tab.ask("add-comment", { ...onFirst, text: "Hay" })) ?? [];
  // If no comment came back, the left side is undefined and the comparison with an empty list
  // fails, so the guard hides nothing.
  expect(comment && (await tab.ask("delete-comment", { ...onFirst, ...comment }))).toEqual([]);
  // The slides before the new section get one of their own, so the new one is the second in the
  // list.
  const [, second] = (await tab.ask("add-section", { atSlideIndex: 1, name: "Hai" })) ?? [];
  const moved = await tab.ask("move-section", { id: second?.id ?? "", dir: "up" });
  // The section takes its slide along: the slide now in front has one element, where the former
  // first slide has six.
  expect([moved?.sections[0]?.name, nodesOf(moved?.slides[0]).length]).toEqual(["Hai", 1]);
});

test("a chart of our own takes the theme's colours unasked; one from elsewhere is changed only with the user's consent", async () => {
  const tab = await host.open();
  await tab.ask("apply-theme", { name: "x", colors: { accent1: "#4472C4" }, fitWidthPx });
  const made = await tab.ask("add-chart", chart);
  // Index 3 is the first single-accent scheme, after default, colorful and colorful2.
  const mono = (await tab.ask("chart-color-schemes"))?.[3];
  // One shade toward black, the accent itself, then three tints toward white. For the red channel
  // of 68, a quarter toward 255 gives 114.75, written as 73.
  expect(mono).toEqual({
    key: "mono-accent1",
    label: "Monochromatic 1",
    colors: ["#335693", "#4472C4", "#7395D3", "#98B1DF", "#BECEEA"],
  });
  const edited = await tab.ask("edit-chart", {
    ...onFirst,
    sourceId: made?.sourceId ?? "",
    colorScheme: mono?.key,
  });
  const sourceId = edited?.sourceId ?? "";
  // The chart has one series, so only the first colour of the scheme is used.
  expect(await tab.ask("get-chart-data", 0, sourceId)).toMatchObject({ seriesColors: ["#335693"] });

  // Overwrites the marker in the description, so that edit-chart takes the chart for a foreign one
  // and asks.
  Object.assign(tab.session().opened.deck.slides[0]?.elements[0] ?? {}, { descr: "" });
  // Answers for two questions in order: 1 declines the first, 0 agrees to the second.
  host.platform.dialogs.presses.push(1, 0);
  expect(await tab.ask("edit-chart", { ...onFirst, sourceId, title: "Điểm" })).toBeNull();
  expect(markupOf(tab)).not.toContain("Điểm");
  await tab.ask("edit-chart", { ...onFirst, sourceId, title: "Điểm" });
  expect(markupOf(tab)).toContain("Điểm");
});

test("what takes several slides is pasted on new ones behind the first, as one step", async () => {
  const tab = await host.open();
  const contents = { kind: "text", paragraphs: says("Điểm") } as const;
  // The same box on three slides, while the open deck has only one; two slides have to be added.
  const slides = Array(3).fill([{ ...somewhere, contents }]);
  const reply = await tab.ask("paste-contents", { ...onFirst, slides });
  // The reply speaks of the first slide alone: its index and the one element pasted there.
  expect(reply).toMatchObject({ index: 0, sourceIds: [expect.any(String)] });
  expect(wordsShown(tab)).toEqual([["Điểm"], ["Điểm"], ["Điểm"]]);
  await tab.ask("undo");
  // A single undo takes away the added slides together with the text on the first.
  expect(wordsShown(tab)).toEqual([[]]);
});

test("a drag in the master view is one step, undone only after the view is closed", async () => {
  const tab = await host.open();
  await tab.ask("add-slide-with-layout", {
    sourceIndex: 0,
    layoutPath: "builtin:titleOnly",
    fitWidthPx,
  });
  // Taken after the slide was added, so the undo at the end may take back the drag but not that
  // slide.
  const before = markupOf(tab);
  const { items = [] } = (await tab.ask("master-enter", fitWidthPx)) ?? {};
  const layout = items.find(({ name }) => name === "Title Only")?.partPath ?? "";
  // Only parts of the master view can be opened here; the path of a slide is refused.
  expect(await tab.ask("master-open", "ppt/slides/slide1.xml")).toBeNull();
  const sourceId = nodesOf(await tab.ask("master-open", layout))[0]?.sourceId ?? "";
  const drag = { ...somewhere, sourceId, rotationDeg: 0 };
  // A preview moves the element in the returned scene while the drag goes on; the request without
  // preview ends it.
  const moving = await tab.ask("master-edit-transform", { ...drag, xPx: 7, preview: true });
  expect(boxOf(nodesOf(moving)[0])[0]).toBe(7);
  await tab.ask("master-edit-transform", drag);
  // The layout in the archive already holds the final place, 100 px as 952500, before the view is
  // closed.
  expect(tab.session().opened.archive.readText(layout)).toContain(`x="952500"`);
  // While the view is open there is nothing to undo, not even the finished drag.
  expect(await tab.ask("undo")).toBeNull();
  await tab.ask("master-close");
  await tab.ask("undo");
  // One undo leads back past both the preview and the final move.
  expect(markupOf(tab)).toBe(before);
});
