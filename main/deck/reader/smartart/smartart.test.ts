/*
 * Checks how SmartArt diagrams become slide shapes, from the tree in their data to the boxes,
 * texts and colours drawn. Most tests write a diagram as nested arrays, let the fallback draw it
 * under a layout id and compare the shapes by position in the list. Others call the tree, the
 * hierarchy factors and the font size directly. The last ones go through the whole preview, where
 * a drawing that came with the diagram competes with the fallback. All share one context that
 * holds only a theme.
 */
import { expect, test } from "vitest";
import { parseXml } from "../../../common/xml/tree.ts";
import type { ShapeElement } from "../../model/index.ts";
import { type DiagramNode, diagramData } from "../../testing/diagram.ts";
import { themeXml } from "../../testing/small-deck.ts";
import type { SlideReadContext } from "../context.ts";
import { parseTheme } from "../theme/theme.ts";
import { layoutSmartArtFallback } from "./fallback.ts";
import { readHierarchyFactors } from "./hierarchy-factors.ts";
import { readSmartArtPreview } from "./preview.ts";
import { fitFontSize } from "./text-size.ts";
import { buildSmartArtTree, type SmartArtNode } from "./tree.ts";

const ctx: SlideReadContext = { theme: parseTheme(themeXml()) };
/**
 * Each array is a box: its text first, then the boxes below it. The uneven numbers of children
 * show whether a layout copes with two, one and none.
 */
const nested: DiagramNode[] = [["A", ["a"], ["b"]], ["B", ["c"]], ["C"]];
const flat: DiagramNode[] = [["1"], ["2"], ["3"], ["4"], ["5"]];

function draw(
  layoutId: string,
  roots: readonly DiagramNode[],
  width = 6_000_000,
  height = 3_000_000,
) {
  // The layout definition holds nothing but its id, so the id alone picks the drawing and all
  // distances are defaults.
  return layoutSmartArtFallback(
    {
      data: parseXml(diagramData(...roots)),
      colors: undefined,
      layout: parseXml(`<dgm:layoutDef uniqueId="urn:example/layout/${layoutId}"/>`),
      width,
      height,
    },
    ctx,
  );
}
const boxOf = ({ transform: { offset } }: ShapeElement) => [
  offset.x,
  offset.y,
  offset.cx,
  offset.cy,
];
/**
 * A shape without text gives undefined, which keeps arrows, signs and lines visible in the list.
 * The first run is enough, as the fallback writes one run for each paragraph.
 */
const textsOf = (shapes: readonly ShapeElement[]) =>
  shapes.map(({ text }) => text?.paragraphs.map(({ runs }) => runs[0]?.text).join(" "));

// The number counts all shapes from 0, arrows and signs too, and the box is x, y, width and height
// in EMU. For vList2 the gap is 0.06 of 3,000,000, or 180,000; three rows share the remaining
// 2,640,000, so the second starts at 880,000 + 180,000 = 1,060,000.
test.each<[string, number, number[]]>([
  ["flat", 3, [1035604, 1606811, 1857585, 1114551]],
  ["default", 2, [1915129, 1624760, 2169742, 1345240]],
  ["equation1", 3, [3875000, 1265625, 468750, 468750]],
  ["lProcess1", 4, [0, 2112091, 1820000, 590909]],
  ["hList1", 3, [2282400, 646800, 1435200, 2233200]],
  ["hList3", 2, [3036000, 876000, 2964000, 1860000]],
  ["vList2", 1, [0, 1060000, 6000000, 880000]],
  ["hierarchy1", 2, [977600, 1560000, 902400, 1440000]],
  ["vList5", 2, [1200000, 795000, 2280000, 600000]],
  ["vProcess5", 3, [3955388, 1949125, 172425, 156750]],
  ["chevron2", 3, [-113750, 1158750, 910000, 682500]],
  ["chevron1", 4, [3858824, 1252941, 1176471, 494118]],
  ["arrow5", 1, [3012034, 1147500, 1300950, 1470000]],
  ["cycle4", 5, [1725000, 135000, 2640000, 2640000]],
  ["cycle2", 1, [4521523, 1730769, 1153846, 692308]],
  ["radial1", 1, [2490000, 2248200, 1020000, 1020000]],
  ["bList2", 2, [1356000, 1789454, 591585, 591585]],
  ["process1", 1, [224000, 1140600, 1056000, 1109400]],
  ["pyramid1", 1, [1950000, 1000000, 2100000, 1000000]],
  ["PictureStrips", 2, [1200000, 2100000, 2700000, 900000]],
  ["pList1", 4, [2100000, 1380000, 1800000, 1620000]],
  ["hProcess3", 3, [3002800, 954600, 1501400, 1090800]],
  ["list1", 3, [0, 1390000, 6000000, 630000]],
])("layout %s puts shape %d where it belongs", (layoutId, place, box) => {
  const shape = draw(layoutId, layoutId === "flat" ? flat : nested)[place];
  expect(shape && boxOf(shape)).toEqual(box);
});

test.each([
  ["hProcess31", "procCards", ["A", "a b", undefined, "B", "c", undefined, "C", undefined]],
  ["nameandtitleORGCHART", "orgChart", undefined],
  ["cycle3", "blocks", ["A a b", "B c", "C"]],
  ["equation2", "equation", ["A", undefined, "B", undefined, "C"]],
  ["vList3", "stacked", ["A a b", "B c", "C"]],
])("layout %s is drawn as %s", (layoutId, _, texts) => {
  const shapes = draw(layoutId, nested);
  // The chart's joining lines have no text and are filtered out, which leaves the boxes with each
  // parent before its children.
  if (texts) expect(textsOf(shapes)).toEqual(texts);
  else expect(textsOf(shapes).filter(Boolean)).toEqual(["A", "a", "b", "B", "c", "C"]);
});

test("signs, arrows and lines join as many boxes as there are", () => {
  const presets = (layoutId: string, count: number) =>
    draw(layoutId, flat.slice(0, count)).map(({ presetGeometry }) => presetGeometry);
  // The last sign is the equals sign, before the result; a single box gets no sign at all.
  expect(presets("equation1", 3)).toEqual([
    "ellipse",
    "mathPlus",
    "ellipse",
    "mathEqual",
    "ellipse",
  ]);
  expect(presets("equation1", 1)).toEqual(["ellipse"]);
  expect(presets("vProcess5", 1)).toEqual(["rect"]);
  expect(presets("pyramid1", 2)).toEqual(["triangle", "trapezoid"]);
  // Dividing by 5,400,000, which is 90 degrees, counts the rotation in quarter turns.
  expect(
    draw("arrow5", flat.slice(0, 4)).map(({ transform }) => transform.rot / 5_400_000),
  ).toEqual([0, 1, 2, 3]);
});

const unit = 1_000_000;

/** An organisation chart in widths of a box, seen from the middle of the first one. */
function organisation(...roots: DiagramNode[]) {
  const shapes = draw("orgChart1", roots, 20 * unit, 20 * unit);
  const boxes = shapes.filter(({ text }) => text);
  const [first] = boxes;
  const { x = 0, y = 0, cx = 1 } = first?.transform.offset ?? {};
  return Object.fromEntries(
    boxes.map(shape => {
      const { offset } = shape.transform;
      // All boxes have one size, so distances between corners equal those between centres. Both
      // axes are divided by the width. Rounding hides the whole EMU of the shapes, and adding 0
      // turns -0 into 0, which toEqual tells apart.
      const place = [(offset.x - x) / cx, (offset.y - y) / cx].map(
        value => Math.round(value * 1000) / 1000 + 0,
      );
      // The text is the key, so every box in a chart needs a text of its own.
      return [textsOf([shape])[0], place];
    }),
  );
}

test("an organisation chart packs its branches and centres who stands above them", () => {
  // Neighbours are 1.21 apart, a width and a gap of 0.21; a level is 0.71 down, half a width for
  // the box's height and the same gap.
  expect(organisation(["top", ["a"], ["b"], ["c"]])).toEqual({
    top: [0, 0],
    a: [-1.21, 0.71],
    b: [0, 0.71],
    c: [1.21, 0.71],
  });
  // The exclamation mark makes an assistant and is not part of the text. The assistant takes a
  // level of its own, which moves the others down to 2 * 0.71 = 1.42.
  expect(organisation(["top", ["!help"], ["a"], ["b"]])).toEqual({
    top: [0, 0],
    help: [-0.605, 0.71],
    a: [-0.605, 1.42],
    b: [0.605, 1.42],
  });
  // A deep tree lets its many leaves hang.
  const deep = organisation(["top", ["mid", ["x"], ["y"]], ["side", ["low", ["end"]]]]);
  expect(deep.y?.[1]).toBeGreaterThan(deep.x?.[1] ?? 0);
  expect(deep.y?.[0]).toBe(deep.x?.[0]);
});

test("a single box fills the frame as far as it can", () => {
  // Boxes are twice as wide as high, so the height of 1 unit sets the limit: the box is 2 units
  // wide, with 1 unit left on either side.
  expect(draw("orgChart1", [["one"]], 4 * unit, unit).map(boxOf)).toEqual([
    [unit, 0, 2 * unit, unit],
  ]);
});

test("a layout definition sets the distances it names", () => {
  const constr = (attributes: string) => `<dgm:constr ${attributes}/>`;
  const layout = parseXml(
    `<dgm:layoutDef><dgm:layoutNode><dgm:constrLst>${constr(`type="sibSp" refForName="rootComposite" fact="0"`)}${constr(`type="primFontSz" val="0"`)}` +
      `${constr(`type="sp" for="des" forName="hierRoot1" fact="0.4"`)}${constr(`type="w" for="ch" forName="rootConnector1" fact="0.5"`)}</dgm:constrLst></dgm:layoutNode></dgm:layoutDef>`,
  );
  // The zeros given for sibSp and primFontSz do not come through: the result has 0.21 and 65
  // there, while sp takes its 0.4.
  expect(readHierarchyFactors(layout)).toEqual({
    boxAspect: 0.5,
    sibSp: 0.21,
    sp: 0.4,
    trunkOff: 0.25,
    hangIndent: 0.25,
    fontMax: 65,
  });
});

test("a box that is linked twice stands in one place, and a ring ends", () => {
  const pt = (id: string, rest = "") => `<dgm:pt modelId="${id}"${rest}/>`;
  const cxn = (from: string, to: string, order = 0) =>
    `<dgm:cxn srcId="${from}" destId="${to}" srcOrd="${order}"/>`;
  const tree = buildSmartArtTree(
    parseXml(
      `<dgm:dataModel><dgm:ptLst>${pt("0", ` type="doc"`)}${pt("a")}${pt("b")}${pt("c")}${pt("p", ` type="parTrans"`)}</dgm:ptLst>` +
        `<dgm:cxnLst>${cxn("0", "b", 2)}${cxn("0", "a", 1)}${cxn("a", "b")}${cxn("a", "c")}${cxn("b", "c")}${cxn("c", "a")}${cxn("0", "p")}</dgm:cxnLst></dgm:dataModel>`,
    ),
  );
  const shape = (nodes: readonly SmartArtNode[]): unknown =>
    nodes.map(({ id, children }) => [id, shape(children)]);
  // The order numbers put a before b, against the order of the links. Both are placed before
  // either's children, so the link from a to b adds nothing. Then a, visited first, takes c; b
  // finds c taken, and the link from c back to a ends there. The point p is no content, so it is
  // left out.
  expect(shape(tree)).toEqual([
    ["a", [["c", []]]],
    ["b", []],
  ]);
});

test("text is sized to its box", () => {
  // 457,200 EMU are 36 points; 36 * 0.82 / 1.35 gives 21.87.
  expect(fitFontSize(457_200, 1)).toBeCloseTo(21.87, 2);
  // One word of 500 letters would need about 1.4 points even over the full width, so the lower
  // limit of 6 holds.
  expect(draw("flat", [["w".repeat(500)]])[0]?.text?.paragraphs[0]?.runs[0]?.fontSize).toBe(6);
});

const graphic = parseXml(
  `<a:graphicData><dgm:relIds r:dm="data" r:lo="layout" r:cs="colors"/></a:graphicData>`,
);
const frame = { x: 0, y: 0, cx: 6_000_000, cy: 3_000_000 };
const drawn = (inner: string) => `<dsp:drawing><dsp:spTree>${inner}</dsp:spTree></dsp:drawing>`;
const text = `<dsp:txBody><a:p><a:r><a:t>T</a:t></a:r></a:p></dsp:txBody>`;
const turned = `<dsp:spPr><a:xfrm rot="5400000"/></dsp:spPr>`;

function preview(drawing: string) {
  // The text colour is found in steps: a shape in the drawing names point m, the point names label
  // l, and the label lists the colour.
  const labels = `<dgm:styleLbl name="l"><dgm:txFillClrLst><a:schemeClr val="accent2"><a:tint val="1"/></a:schemeClr></dgm:txFillClrLst></dgm:styleLbl>`;
  const fills = `<dgm:styleLbl name="node1"><dgm:fillClrLst><a:schemeClr val="accent2"><a:lumMod val="1"/></a:schemeClr><a:schemeClr val="accent3"/></dgm:fillClrLst></dgm:styleLbl>`;
  const point = `<dgm:pt modelId="m" type="pres"><dgm:prSet presStyleLbl="l"/></dgm:pt></dgm:ptLst>`;
  return readSmartArtPreview(graphic, frame, {
    ...ctx,
    diagramDatas: new Map([["data", diagramData(["own"]).replace("</dgm:ptLst>", point)]]),
    diagramColors: new Map([["colors", `<dgm:colorsDef>${labels}${fills}</dgm:colorsDef>`]]),
    diagramDrawings: new Map([["data", drawing]]),
  });
}

test("the drawing that came with a diagram shows it, its texts in boxes of their own", () => {
  const shapes = preview(
    drawn(
      `<dsp:sp modelId="m">${turned}${text}<dsp:txXfrm rot="5400000"><a:off x="3" y="4"/></dsp:txXfrm></dsp:sp>`,
    ),
  );
  // The text moves to a second shape, placed by its own transform and turned by both rotations: 90
  // and 90 degrees make 10,800,000.
  expect(textsOf(shapes ?? [])).toEqual([undefined, "T"]);
  expect(shapes?.[1]).toMatchObject({
    transform: { rot: 10_800_000, offset: { x: 3, y: 4 } },
    text: { paragraphs: [{ runs: [{ color: "#ED7D31" }] }] },
  });
});

// A drawing counts only with more than one shape or with some text; neither case has that, so the
// box is drawn from the data.
test.each([
  ["one shape without text", drawn(`<dsp:sp>${turned}</dsp:sp>`)],
  ["what cannot be read", "<dsp:drawing>"],
])("a drawing of %s gives way to our own, in the diagram's colours", (_, drawing) => {
  const shapes = preview(drawing);
  expect(textsOf(shapes ?? [])).toEqual(["own"]);
  expect(shapes?.[0]?.fill).toEqual({ type: "solid", color: "#A5A5A5" });
});

test("a diagram without any parts has no preview", () => {
  // The context has no maps of parts, so every lookup fails and the fallback draws nothing; the
  // result is then undefined, not an empty list.
  expect(readSmartArtPreview(graphic, frame, ctx)).toBeUndefined();
});
