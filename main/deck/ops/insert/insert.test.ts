/*
 * Runs the ops that insert, paste and edit charts, pictures, tables, diagrams and media on small
 * decks, and compares the model, the slide XML or the parts of the package with what is expected.
 * `edited` changes the deck it is given and hands it back, so calls can be nested or their result
 * ignored. `editPart` changes the XML behind the model's back, which is why `reopened` follows it
 * before the next chart edit: the model must first be read from the changed part.
 */
import { inflateSync } from "node:zlib";
import { expect, test } from "vitest";
import {
  type ChartElement,
  type GroupElement,
  type PictureElement,
  UNSEEN_SERIES,
} from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import {
  alternatives,
  connector,
  deckOf,
  edited,
  elementOf,
  firstSlide,
  IMAGE_PATH,
  IMAGE_REL,
  oldObject,
  picture,
  refusal,
  reopened,
  run,
  shape,
  writtenXml,
  xfrm,
} from "../../testing/edited-deck.ts";
import { packageFaults } from "../../testing/soundness.ts";
import { copyElementPayload, editPart, readChartData } from "../../writers/index.ts";

const offset = { x: 0, y: 0, cx: 1000, cy: 1000 };
const bytes = Uint8Array.of(1, 2);
/**
 * The data holds the awkward cases: an empty category, a gap, and a fourth value in A that no
 * category stands for. A therefore reads back as [1, null, 3].
 */
const data = {
  categories: ["1", "", "2.5"],
  series: [
    { name: "A", values: [1, null, 3, 9] },
    { name: "B", values: [4, 5, 6] },
  ],
};
const withChart = (kind: string) => edited(deckOf(""), { op: "addChart", kind, offset, ...data });
const chartOf = (opened: OpenedDeck, id = 2) => elementOf<ChartElement>(opened, id).chart;
const partsIn = ({ archive }: OpenedDeck, folder: string) =>
  [...archive.entries.keys()].filter(path => path.startsWith(`ppt/${folder}/`));
/**
 * Copies what the first slide holds at the moment of the call, so a second call after a paste also
 * takes up the pasted elements.
 */
const paste = (from: OpenedDeck, dx = 0) => ({
  op: "pasteElements",
  items: firstSlide(from).elements.map(element =>
    copyElementPayload(from, firstSlide(from), element),
  ),
  dx,
  dy: 0,
});

test.each([
  [
    "barPercentStacked",
    { kind: "bar", grouping: "percentStacked", overlapPct: 100, categories: data.categories },
  ],
  ["bar3D", { kind: "bar", bar3D: { rotX: 15 } }],
  ["doughnut", { kind: "pie", holePct: 50 }],
  ["pie3D", { kind: "pie", pseudo3D: true }],
  ["radar", { kind: "radar", legendPos: "b" }],
  ["scatter", { kind: "scatter", series: [{ xValues: [1, 2, 2.5] }, {}] }],
  ["comboBarLine", { series: [{ plotKind: "bar" }, { plotKind: "line", secondaryAxis: true }] }],
])(
  "a %s chart reads back as one, with its gaps, also after an edit of its title",
  async (kind, model) => {
    const opened = withChart(kind);
    expect(chartOf(opened)).toMatchObject(model);
    edited(opened, { op: "setChart", patch: { title: "Điểm" } });
    // The chart is looked at twice, in the open deck and after reading it again, so that the model
    // kept after an edit cannot drift from what is written.
    for (const chart of [chartOf(opened), chartOf(await reopened(opened))]) {
      expect(chart).toMatchObject({ ...model, title: "Điểm" });
      expect(chart.series.map(({ values }) => values)).toEqual([
        [1, null, 3],
        [4, 5, 6],
      ]);
    }
  },
);

test("rows and columns change places with the colours of their points; series take a scheme in turn", () => {
  // By series the values are A [1, null, 3] and B [4, 5, 6]; turned round they become [1, 4],
  // [null, 5] and [3, 6]. Point 2 of series 0 is thus point 0 of series 2, and its colour has to
  // move with it. Two scheme colours for three series means that the third takes the first again.
  const patch = {
    switchRowCol: true,
    pointColors: { 0: { 2: "#00FF00" } },
    colorScheme: ["#111111", "#222222"],
  };
  const { categories, series } = chartOf(edited(withChart("bar"), { op: "setChart", patch }));
  expect(categories).toEqual(["A", "B"]);
  expect(series).toMatchObject([
    { name: "1", values: [1, 4], color: "#111111" },
    { values: [null, 5], color: "#222222" },
    { color: "#111111", pointColors: ["#00FF00"] },
  ]);
});

// In `drawn` the grouping comes first, then a description of each of the three series. The last
// case swaps the second series with the text between it and the third, which moves it out of the
// columns and in among the lines on the right axis.
test.each<[what: string, kind: string, old: string | RegExp, now: string, drawn: unknown[]]>([
  ["shares of lines", "line", `"standard"`, `"percentStacked"`, ["percentStacked", "", "", ""]],
  ["stacked areas", "area", `"standard"`, `"stacked"`, ["stacked", "", "", ""]],
  ["a curve", "line", `smooth val="0"`, `smooth val="1"`, ["standard", "smooth", "", ""]],
  [
    "marks alone",
    "scatter",
    "</c:tx>",
    "$&<c:spPr><a:ln><a:noFill/></a:ln></c:spPr>",
    [undefined, "marks", "", ""],
  ],
  [
    "two lines over columns",
    "comboBarLine",
    /(<c:ser><c:idx val="1"\/>.*?<\/c:ser>)(.*?)(?=<c:ser>)/s,
    "$2$1",
    ["clustered", "bar", "line right", "line right"],
  ],
])("a new title leaves %s", async (_, kind, old, now, drawn) => {
  const series = ["A", "B", "C"].map(name => ({ name, values: [1, 2, 3] }));
  const opened = edited(deckOf(""), { op: "addChart", kind, offset, ...data, series });
  editPart(opened.archive, "ppt/charts/chart1.xml", xml => xml.replace(old, now));
  const read = edited(await reopened(opened), { op: "setChart", patch: { title: "New" } });
  const look = chartOf(read).series.map(({ plotKind, secondaryAxis, smooth, unjoined }) =>
    [plotKind, secondaryAxis && "right", smooth && "smooth", unjoined && "marks"]
      .filter(Boolean)
      .join(" "),
  );
  expect([chartOf(read).grouping, ...look]).toEqual(drawn);
});

test("the editor of a scatter chart sends back the x values and the gaps it was shown", () => {
  // The empty category stands second, so its x value is its position, 2. The editor gets x values
  // as texts, and sending these back must yield the same numbers.
  const opened = withChart("scatter");
  const { categories, series } = readChartData(firstSlide(opened), elementOf(opened).id) ?? {};
  expect(categories).toEqual(["1", "2", "2.5"]);
  expect(series?.[0]?.values).toEqual([1, null, 3]);
  expect(
    chartOf(edited(opened, { op: "setChart", patch: { categories, series } })).series[1]?.xValues,
  ).toEqual([1, 2, 2.5]);
});

const named = (...names: string[]) => ({ series: names.map(name => ({ name, values: [1] })) });

// Before the patch the series are A, unseen, and B in #222222. Looks follow names: B alone keeps
// its colour, and A stays unseen after moving to second place. "Renamed" matches no name and takes
// over from A, whose name is gone, while a new C gets a visible colour. In a pie there is nothing
// to lift, so the first series gets a colour as well.
test.each<[patch: object, colors: (string | undefined)[]]>([
  [{ title: "New" }, [UNSEEN_SERIES, "#222222"]],
  [named("Renamed", "B", "C"), [UNSEEN_SERIES, "#222222", "#222222"]],
  [named("B"), ["#222222"]],
  [named("C", "A", "B"), ["#222222", UNSEEN_SERIES, "#222222"]],
  [{ colorScheme: [] }, [UNSEEN_SERIES, undefined]],
  [{ kind: "pie" }, ["#222222", "#222222"]],
])("a series without a fill stays unseen while it lifts the others: %j", async (patch, colors) => {
  const colorScheme = ["#111111", "#222222"];
  const opened = edited(withChart("barStacked"), { op: "setChart", patch: { colorScheme } });
  // Without a global flag only the first fill is replaced, so the second series keeps its colour.
  editPart(opened.archive, "ppt/charts/chart1.xml", xml =>
    xml.replace(/<a:solidFill>.*?<\/a:solidFill>/, "<a:noFill/>"),
  );
  const { series } = chartOf(edited(await reopened(opened), { op: "setChart", patch }));
  expect(series.map(({ color }) => color)).toEqual(colors);
});

test("a bubble chart is not rewritten: its sizes would be lost", async () => {
  const opened = withChart("scatter");
  const sizes = `<c:bubbleSize><c:numLit><c:pt idx="0"><c:v>1</c:v></c:pt></c:numLit></c:bubbleSize>`;
  // Only the first series gets sizes, which is enough for a refusal. The patch is empty, so the
  // refusal cannot come from a value in it.
  editPart(opened.archive, "ppt/charts/chart1.xml", xml => xml.replace("</c:yVal>", `$&${sizes}`));
  expect(refusal(await reopened(opened), { op: "setChart", patch: {} })).toMatch(
    /rejected the edit\.$/,
  );
});

test.each([
  ["its slide", () => ({ op: "duplicateSlide" })],
  ["itself", paste],
])("the edit of a chart does not reach a copy of %s", async (_, copy) => {
  const opened = withChart("bar");
  const { deck, archive } = await reopened(
    edited(edited(opened, copy(opened)), { op: "setChart", patch: { title: "New" } }),
  );
  // Flattening the slides serves both cases, as the copy comes second whether it is on the next
  // slide or beside the original.
  const charts = deck.slides.flatMap(({ elements }) => elements) as ChartElement[];
  expect(charts.map(({ chart }) => chart.title)).toEqual(["New", undefined]);
  expect(partsIn(opened, "charts")).toHaveLength(2);
  expect(packageFaults(archive)).toEqual([]);
});

test("a chart part that another program lets two slides share is written apart", async () => {
  const opened = edited(withChart("bar"), { op: "duplicateSlide" });
  // Points the second slide at the chart of the first, so that one part has two users. The edit
  // must then leave the second slide's title unset.
  editPart(opened.archive, "ppt/slides/_rels/slide2.xml.rels", xml =>
    xml.replace("chart2", "chart1"),
  );
  const { deck } = await reopened(edited(opened, { op: "setChart", patch: { title: "New" } }));
  expect(deck.slides.map(({ elements: [one] }) => (one as ChartElement).chart.title)).toEqual([
    "New",
    undefined,
  ]);
});

// Numbers are x, y, width and height in a frame of 1000 by 1000. In the list two rows of 480 and a
// gap of 40 fill the height. The arrows of the process overlap: the second starts at 428, before
// the first ends at 571. A layout with an unknown name still draws something: a box, a line from
// 320 to 500, and a box below.
test.each([
  [
    "list",
    2,
    [
      ["roundRect", 0, 0, 1000, 480],
      ["roundRect", 0, 520, 1000, 480],
    ],
  ],
  [
    "process",
    2,
    [
      ["homePlate", 0, 200, 571, 600],
      ["chevron", 428, 200, 571, 600],
    ],
  ],
  [
    "cycle",
    2,
    [
      ["ellipse", 350, 0, 300, 260],
      ["ellipse", 350, 740, 300, 260],
    ],
  ],
  [
    "pyramid",
    2,
    [
      ["triangle", 250, 0, 500, 500],
      ["trapezoid", 0, 500, 1000, 500],
    ],
  ],
  [
    "matrix",
    2,
    [
      ["roundRect", 0, 0, 485, 1000],
      ["roundRect", 515, 0, 485, 1000],
    ],
  ],
  [
    "venn",
    2,
    [
      ["ellipse", 400, 200, 600, 600],
      ["ellipse", 0, 200, 600, 600],
    ],
  ],
  [
    "unknown",
    2,
    [
      ["roundRect", 320, 0, 360, 320],
      ["rect", 498, 320, 9525, 180],
      ["roundRect", 0, 500, 1000, 500],
    ],
  ],
])("a %s diagram", (layout, count, shapes) => {
  const opened = edited(deckOf(""), {
    op: "addSmartArt",
    layout,
    items: new Array(count).fill("x"),
    offset,
  });
  // Spreads the offset in the order of its keys, so the expected rows depend on x, y, cx, cy being
  // that order.
  const drawn = elementOf<GroupElement>(opened).children.map(child => [
    "presetGeometry" in child && child.presetGeometry,
    ...Object.values(child.transform.offset),
  ]);
  expect(drawn).toEqual(shapes);
});

test("a film gets the next numbers of all media, and a poster that is a picture", () => {
  const opened = edited(deckOf([picture(2), IMAGE_REL]), {
    op: "addMedia",
    kind: "video",
    bytes,
    ext: "MP4",
    offset,
  });
  // Numbering runs on across film and poster instead of starting at 1 for each kind, and the
  // extension is written in lower case.
  const { media, mediaRef } = elementOf<PictureElement>(opened, 3);
  expect([media, mediaRef]).toEqual([
    { kind: "video", target: "ppt/media/media2.mp4" },
    "ppt/media/image3.png",
  ]);
  // Cuts the compressed pixels out of the PNG: 41 bytes for the signature, the header chunk and
  // the start of the data chunk, and 16 at the end for its checksum and the closing chunk. The 441
  // bytes are 9 rows of one filter byte and 16 RGB pixels, so index 49 starts the second row.
  const pixels = inflateSync(opened.archive.readBytes(mediaRef)?.subarray(41, -16) ?? "");
  expect([pixels.length, ...pixels.subarray(49, 53)]).toEqual([441, 0, 38, 38, 44]);
});

test("a replaced picture loses its crop, its vector image and the parts of both", () => {
  // Opens the self-closed blip to put a vector image inside it and a crop behind it. The tail of
  // this string supplies the closing tag.
  const vector = `<a:extLst><a:ext><asvg:svgBlip r:embed="rId2"/></a:ext></a:extLst></a:blip><a:srcRect l="5000"/>`;
  const opened = deckOf([picture(2).replace(`"rId2"/>`, `"rId2">${vector}`), IMAGE_REL]);
  edited(opened, { op: "replacePicture", bytes, ext: "jpg" });
  expect(writtenXml(opened)).toContain(`<a:blip r:embed="rId3"></a:blip><a:stretch>`);
  // The new file is number 2 although it ends up alone, so the old number was not used again.
  expect(partsIn(opened, "media")).toEqual(["ppt/media/image2.jpg"]);
});

test("copies share their pictures, and their connectors hold on to the copies", () => {
  const glue = `<a:stCxn id="2" idx="0"/>`;
  const opened = deckOf([picture(2) + connector(3, glue), IMAGE_REL], shape(2));
  edited(opened, paste(opened, 50));
  expect(elementOf(opened, 4)).toMatchObject({
    mediaRef: IMAGE_PATH,
    transform: { offset: { x: 50 } },
  });
  expect(elementOf(opened, 5)).toMatchObject({ connection: { start: { id: 4 } } });
  expect(opened.archive.readRels(firstSlide(opened).path).size).toBe(2);
  // Takes the connector without the picture it is glued to. The second slide has its own shape
  // with id 2, and a connection kept by number would attach the line to that stranger.
  const [, line] = paste(opened).items;
  edited(opened, { op: "pasteElements", target: { slide: 1 }, items: [line], dx: 0, dy: 0 });
  expect(opened.deck.slides[1]?.elements[1]).not.toHaveProperty("connection");
});

test.each([
  ["in the slide's legacy drawing", ""],
  ["in a fallback", picture(0, "rId2")],
])("an embedded object keeps its picture on another slide: %s", (_, fallback) => {
  // The second case wraps the object in alternatives whose fallback holds a picture, and the
  // preview must then come from there.
  const object = oldObject
    .xml(2)
    .replace(/<p:oleObj.*<\/p:oleObj>/, one =>
      fallback ? alternatives(one, one.replace("</p:oleObj>", `${fallback}$&`)) : one,
    );
  const opened = deckOf([object, IMAGE_REL, ...oldObject.rels], "");
  oldObject.addParts(opened);
  edited(opened, { ...paste(opened), target: { slide: 1 } });
  expect(opened.deck.slides[1]?.elements).toMatchObject([
    { previewPicture: { mediaRef: fallback ? IMAGE_PATH : "ppt/media/image7.wmf" } },
  ]);
  // A `spid` refers to a shape in the first slide's legacy drawing, so it must not travel to the
  // other slide.
  expect(opened.archive.readText("ppt/slides/slide2.xml")).not.toContain("spid=");
  expect(packageFaults(opened.archive)).toEqual([]);
});

test("in another deck a 3D model comes along, and a link to a slide that is not there goes", () => {
  const jump = run("go", `<a:rPr><a:hlinkClick r:id="rId2"/></a:rPr>`);
  // The content byte tells the two models apart: 1 is already in the target and 2 is pasted, so
  // reading 2 proves that the copy does not point at the model that was there before.
  const model = (content: number) => ({
    op: "addModel3d",
    bytes: Uint8Array.of(content),
    ext: "glb",
    offset,
  });
  const source = deckOf(
    [shape(2, { at: xfrm(), text: `<a:p>${jump}</a:p>` }), ["rId2", "slide", "slide2.xml"]],
    "",
  );
  const target = edited(deckOf(""), model(1), paste(edited(source, model(2))));
  expect(writtenXml(target)).not.toContain("hlinkClick");
  const path = elementOf<PictureElement>(target, 4).descr?.split(":")[1] ?? "";
  expect([...(target.archive.readBytes(path) ?? [])]).toEqual([2]);
  expect(packageFaults(target.archive)).toEqual([]);
});

const item = (more: object) => ({
  op: "pasteElements",
  dx: 0,
  dy: 0,
  items: [{ xml: shape(9), rels: [], ...more }],
});

// Reasons with "needs" come from reading the op, before its writer runs. The others come from the
// writer: the values have an acceptable form, but a picture format, an empty series list or the
// target element does not suit it.
test.each([
  [{ op: "addElement", kind: `rect"/>`, offset }, `needs "kind"`],
  [{ op: "addElement", kind: "rect", offset, fill: "red" }, `needs "fill"`],
  [{ op: "addTable", rows: 1e9, cols: 1, offset }, `needs "rows" and "cols" (>= 1).`],
  [{ op: "addPicture", bytes, ext: "svg", offset }, `unsupported image format ".svg"`],
  [{ op: "replacePicture", bytes, ext: "png" }, "is not a picture"],
  [
    { op: "addChart", kind: "bar", offset, ...data, series: [] },
    "the chart could not be inserted.",
  ],
  [{ op: "addSmartArt", layout: "list", items: [], offset }, "the diagram could not be inserted."],
  [
    { op: "addMedia", kind: "video", bytes, ext: "mp4", offset, poster: { bytes, ext: "/../x" } },
    "could not be embedded.",
  ],
  [item({ xml: `${shape(9)}</p:spTree>` }), `needs "items"`],
  [item({ parts: { "ppt/../[Content_Types].xml": "" } }), `needs "items"`],
  [item({ parts: { "ppt/charts/chart1.xml": btoa("<a>") } }), `needs "items"`],
])("refused: %#", (op, reason) => {
  expect(refusal(deckOf(shape(2)), op)).toContain(reason);
});
