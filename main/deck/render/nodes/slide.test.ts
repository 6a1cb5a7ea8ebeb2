/*
 * Runs small models through the scene renderer and compares the resulting nodes with expected
 * pixels. nodeOf puts a single element on a slide and returns its node, while picture, kept and
 * group fill in the fields that a case does not care about. Partial matching pins down just the
 * fields a case names. Default elements measure 100 by 50 px, which the expected numbers build on.
 */
import { expect, test } from "vitest";
import type {
  PassthroughElement,
  PictureElement,
  ShapeElement,
  SlideElement,
  TableElement,
} from "../../model/index.ts";
import {
  body,
  chart,
  emu,
  line,
  placed,
  run,
  sceneOf,
  series,
  shape,
  solid,
} from "../../testing/models.ts";
import { cropToAspect } from "../index.ts";

/**
 * The mediaRef lands in the type part of a data URL, so a case picks the image type with it and
 * needs no image bytes.
 */
const nodeOf = (element: SlideElement) =>
  sceneOf([element], {}, { media: path => `data:image/${path};` }).nodes[0];
const picture = (more: Partial<PictureElement>): PictureElement => ({
  ...placed(),
  type: "picture",
  mediaRef: "png",
  ...more,
});
const kept = (more: Partial<PassthroughElement>): PassthroughElement => ({
  ...placed(),
  type: "passthrough",
  kind: "ole",
  ...more,
});
const group = (children: SlideElement[], more = {}): SlideElement => ({
  ...placed(),
  type: "group",
  children,
  ...more,
});

test("a slide scales to its width; decorations come first, and covering elements count as background", () => {
  const cover = () => shape({ ...placed(0, 0, 1280, 720), fill: solid("#FF0000") });
  const placeless = shape({ ...placed(0, 0, 0, 0), text: body([{ runs: [run("1")] }]) });
  // Of the three decorations one gets through: kept yields a chip, which is dropped among
  // decorations, and placeless has neither width nor height.
  const slide = { decorations: [shape(), kept({}), placeless], bodyPrefix: `<p:sld show="0">` };
  const scene = sceneOf([cover(), shape(), cover()], slide, { fitWidthPx: 640 });
  expect(scene).toMatchObject({
    scale: 0.5,
    heightPx: 360,
    hidden: true,
    background: { kind: "none" },
  });
  // The first cover counts as background; the plain shape ends the run, so the second cover no
  // longer does.
  expect(
    scene.nodes.map(({ decoration, background }) => (decoration ? "decoration" : !!background)),
  ).toEqual(["decoration", true, false, false]);
});

test("numbers and backgrounds reach into groups, the model stays, and the scene is plain data", () => {
  const field = shape({
    useBgFill: true,
    nvId: "5",
    text: body([{ runs: [run("#", { field: "slidenum" })] }]),
  });
  const elements = [
    group([field]),
    picture({ stroke: line() }),
    { ...placed(), type: "chart" as const, chart: chart("line", [series([1, 2])]) },
  ];
  // A deep copy, since a shared reference would change along with the model and hide a write.
  const before = structuredClone(elements);
  const scene = sceneOf(elements, { background: solid("#123456") }, { slideNo: 7 });
  const child = {
    sourceId: field.id,
    durableId: "e_5",
    fill: { color: "#123456" },
    text: { lines: [{ runs: [{ text: "7" }] }] },
  };
  expect(scene.nodes[0]).toMatchObject({ children: [child] });
  expect(elements).toEqual(before);
  // JSON.stringify leaves out undefined properties; the replacer turns them into text that the
  // check can find.
  expect(
    JSON.stringify(scene, (_, value) => (value === undefined ? "undefined" : value)),
  ).not.toContain("undefined");
});

const stops = [{ pos: 0, color: "#FF0000" }];
// In the first case adj 60000 is held to 50000, so the radius is 50 * 50000 / 100000 = 25. Path
// numbers alternate between width and height: 0.333 becomes 33.3 and 0.5 becomes 25. The flipped
// connector starts at x 100, and its 2 px line gives a med head width of 6 and an lg length of 10.
test.each<[string, Partial<ShapeElement>, object]>([
  [
    "a radius is bounded",
    { presetGeometry: "roundRect", adjust: { adj: 60000 } },
    { cornerRadiusPx: 25 },
  ],
  [
    "an own outline is scaled",
    { customGeometry: { strokePath: "M 0 1 L 0.333 0.5" } },
    { strokePathData: "M 0 50 L 33.3 25" },
  ],
  [
    "a connector carries its flips in its points",
    {
      ...placed(0, 0, 100, 50, { flipH: true }),
      presetGeometry: "line",
      stroke: line({ tailEnd: { type: "oval", len: "lg" } }),
    },
    {
      box: { flipH: false },
      line: { points: [100, 0, 0, 50], tailEnd: { widthPx: 6, lengthPx: 10 } },
    },
  ],
  [
    "a hair line is half a pixel",
    { stroke: line({ width: 1, dash: "sysDash", cap: "flat" }) },
    { stroke: { widthPx: 0.5, dash: [2, 1.5], cap: "butt" } },
  ],
  [
    "a line takes its gradient's first colour",
    { stroke: line({ width: 0, fill: { type: "gradient", stops } }) },
    { stroke: { color: "#FF0000", widthPt: 1 } },
  ],
  [
    "a radial gradient starts in its focus",
    { fill: { type: "gradient", stops: [], path: "circle", fillTo: { l: 1, t: 0, r: 0, b: 1 } } },
    { fill: { radial: true, center: { x: 1, y: 0 } } },
  ],
  [
    "a shadow at 90 degrees falls down",
    { shadow: { color: "#000000", blurRad: 0, dist: emu(10), dirDeg: 90 } },
    { shadow: { offsetY: 10 } },
  ],
  [
    "a straight camera only turns",
    { scene3d: { cameraPreset: "orthographicFront", cameraRot: { lat: 0, lon: 0, rev: 1800000 } } },
    { box: { rotationDeg: -30 } },
  ],
])("%s", (_, more, expected) => expect(nodeOf(shape(more))).toMatchObject(expected));

test.each([
  ["png", undefined, undefined],
  ["x-emf", undefined, "#FFFFFF"],
  ["x-wmf", { from: "#FFFFFF", to: "#FF0000" }, "#FF0000"],
  ["x-wmf", { from: "#FFFFFF", to: "#FFFFFF00" }, undefined],
])("behind %s changed by %j lies %s", (mediaRef, clrChange, bgColor) => {
  // toMatchObject wants an expected key to exist even when its value is undefined; the node may
  // lack it, so it is put in first.
  expect({ bgColor: undefined, ...nodeOf(picture({ mediaRef, clrChange })) }).toMatchObject({
    bgColor,
  });
});

test("children are placed in the scaled space of their group", () => {
  // Across, 100 / 50 scales by 2, so x is 20 * 2 - 10 * 2 = 20. The height of 0 falls back to the
  // group's own, the scale stays 1, and y is 20 - 10 = 10.
  const childOffset = { x: emu(10), y: emu(10), cx: emu(50), cy: 0 };
  const node = nodeOf(group([shape(placed(20, 20, 10, 10))], { childOffset }));
  expect(node).toMatchObject({
    childScaleX: 2,
    children: [{ box: { x: 20, y: 10, w: 20, h: 10 } }],
  });
  expect(node).not.toHaveProperty("childScaleY");
});

test.each<[string, SlideElement, object]>([
  [
    "a preview that overflows a little",
    kept({ previewShapes: [shape(placed(0, 0, 110))] }),
    { children: [{ box: { w: 110 } }] },
  ],
  [
    "one that overflows much",
    kept({ previewShapes: [shape(placed(0, 0, 250))] }),
    { children: [{ box: { w: 100 } }] },
  ],
  [
    "an object with a picture",
    kept({ previewPicture: picture({}) }),
    { type: "picture", bgColor: "#FFFFFF" },
  ],
  ["one without", kept({}), { label: "Embedded object" }],
  [
    "a chart without values",
    { ...placed(), type: "chart", chart: chart("bar", [series([])]) },
    { label: "Chart" },
  ],
])("%s", (_, element, expected) =>
  expect(nodeOf(element)).toMatchObject({ sourceId: element.id, ...expected }),
);

test("a table grows with its text, spans cells, and runs from the right", () => {
  const table: TableElement = {
    ...placed(),
    type: "table",
    colWidths: [emu(30), emu(70)],
    rowHeights: [emu(25), emu(25)],
    rows: [
      [{ text: body(["aa bb"]), borders: { l: line() } }, {}],
      [{ gridSpan: 2 }, { merged: true }],
    ],
    styleFlags: { firstRow: false, bandRow: false },
    rtl: true,
  };
  // The first row grows from 25 to 48, and the box from 50 to 73. Running from the right, the
  // first cell sits at 100 - 30 = 70 and its l border comes out as r. The merged cell gives no
  // node.
  expect(nodeOf(table)).toMatchObject({
    box: { h: 73 },
    gridY: [0, 48, 73],
    cells: [
      { x: 70, w: 30, h: 48, borders: { r: { widthPx: 2 } } },
      { x: 0, w: 70 },
      { x: 0, y: 48, w: 100 },
    ],
  });
});

// In the second case the box is twice as wide as high, so (1 - 1 / 2) / 2 = 0.25 goes from top and
// bottom. A box 100.5 wide is off by half a percent and needs no crop.
test.each([
  [2000, 1000, 100, { l: 0.25, t: 0, r: 0.25, b: 0 }],
  [1000, 1000, 200, { l: 0, t: 0.25, r: 0, b: 0.25 }],
  [1000, 1000, 100.5, null],
  [0, 1000, 100, null],
])("an image of %d by %d in a box %d wide", (w, h, boxW, crop) =>
  expect(cropToAspect(w, h, boxW, 100)).toEqual(crop),
);
