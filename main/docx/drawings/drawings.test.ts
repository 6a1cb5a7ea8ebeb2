/*
 * Checks how drawings in a paragraph are read, from small pieces of XML through the document
 * reader to the resulting blocks. The helpers below build shapes, anchors and groups whose numbers
 * are chosen so that the expected values can be worked out by hand. The tables cover boxes and the
 * placement of pictures; the tests after them cover runs beside a box, picture borders, SmartArt
 * and locked canvases. Expectations mostly use `toMatchObject`, so properties that are not listed
 * are not checked.
 */
import { expect, test } from "vitest";
import {
  drawing,
  firstBlock,
  frame,
  p,
  picture,
  pngUrl,
  pPr,
  r,
  read,
  say,
  shape,
  tbl,
  tc,
  textBox,
  tr,
  val,
  w,
} from "../testing.ts";

const solid = (color = '<a:srgbClr val="ff0000"/>') => `<a:solidFill>${color}</a:solidFill>`;
/**
 * The theme's accent1 is 4472C4, the base for the expected 8FAADC and B4C7E7.
 */
const accent = (modifiers: string) =>
  solid(`<a:schemeClr val="accent1">${modifiers}</a:schemeClr>`);
const preset = (name: string) => `<a:prstGeom prst="${name}"/>`;
/**
 * At 9525 EMU per pixel it is 10 px wide and 30 px high. Its place, x 100 and y 200, shows up in
 * the result only inside a group.
 */
const oval = (paint = solid(), rest = "") =>
  shape(frame(95_250, 285_750, "", 100, 200) + preset("ellipse") + paint, rest);
/**
 * A number becomes an offset in EMU, a string an alignment.
 */
const place = (axis: string, from: string, where: number | string) =>
  `<wp:position${axis} relativeFrom="${from}">${typeof where === "number" ? `<wp:posOffset>${where}</wp:posOffset>` : `<wp:align>${where}</wp:align>`}</wp:position${axis}>`;
/**
 * 914400 EMU is one inch, the same as the margins here. A pinned box therefore keeps 914400, while
 * one measured from the margins gets 0, which tells the two ways apart.
 */
const onPage = `${place("H", "page", 914_400)}${place("V", "page", 914_400)}<wp:wrapNone/>`;
const words = (text: string) => p(say(text));
const vmlBox = (attributes: string) =>
  `<v:rect ${attributes}>${w("txbxContent", "", words("a"))}</v:rect>`;
const pict = (content: string) => r(`<w:pict>${content}</w:pict>`);
/**
 * Shows 100 child units in 200 EMU, starting at x 10, so all inside is doubled. The oval lands at
 * 10 + 100 * 2 = 210 and 200 * 2 = 400, and a picture of 1 px becomes 2 px wide. The red fill is
 * there for children that ask for the group's.
 */
const group = (content: string) =>
  `<wpg:wgp><wpg:grpSpPr><a:xfrm><a:off x="10" y="0"/><a:ext cx="200" cy="200"/><a:chExt cx="100" cy="100"/></a:xfrm>${solid()}</wpg:grpSpPr>${content}</wpg:wgp>`;
/**
 * Black and white average to the 808080 expected of the gradient.
 */
const stops = ["000000", "FFFFFF"]
  .map(color => `<a:gs><a:srgbClr val="${color}"/></a:gs>`)
  .join("");
/**
 * The path's own units are 2 by 2, so the point (1, 2) is expected as the fractions 0.5 and 1.
 */
const outline =
  '<a:custGeom><a:pathLst><a:path w="2" h="2"><a:lnTo><a:pt x="1" y="2"/></a:lnTo></a:path></a:pathLst></a:custGeom>';

// biome-ignore format: a table
test.each([
  ["a shape", drawing(oval(`${accent('<a:lumMod val="60000"/><a:lumOff val="40000"/>')}<a:ln w="12700">${solid()}<a:prstDash val="sysDot"/></a:ln>`, '<wps:cNvPr id="4"/>')), [{ prst: "ellipse", fill: "8FAADC", borderColor: "FF0000", borderWidthPx: 1.33, borderDash: "dotted", widthPx: 10, heightPx: 30, shapeId: "4", vAlign: "center" }]],
  ["colours", [accent('<a:tint val="40000"/>'), `<a:gradFill><a:gsLst>${stops}</a:gsLst></a:gradFill>`, solid('<a:sysClr val="window"/>')].map(paint => drawing(oval(paint))).join(""), [{ fill: "B4C7E7" }, { fill: "808080" }, { fill: "FFFFFF" }]],
  ["a style's colours", drawing(oval("", '<wps:style><a:fillRef idx="1"><a:prstClr val="blue"/></a:fillRef><a:fontRef><a:schemeClr val="bg1"/></a:fontRef></wps:style>')), [{ fill: "0000FF", textColor: "FFFFFF", readOnly: true }]],
  ["an outline of its own", drawing(shape(outline + solid())), [{ pathData: { path: "L 0.5 1" } }]],
  ["an arrow at the head", drawing(shape(`${frame(9, 0, 'flipH="1"')}${preset("line")}<a:ln><a:headEnd type="arrow"/></a:ln>`)), [{ prst: "lineArrow", flipV: true, heightPx: 12, borderColor: "000000" }]],
  ["a group", drawing(group(oval("<a:grpFill/>") + picture("png", frame(9525, 9525)))), [{ fill: "FF0000", offsetXEmu: 210, offsetYEmu: 400, widthPx: 20, floating: true }, { fillImageDataUrl: pngUrl, widthPx: 2 }]],
  ["a place on the first page", drawing(oval(), onPage), [{ pagePinned: true, offsetXEmu: 914_400, offsetYEmu: 914_400 }]],
  ["a place on the page beside one in the text", drawing(oval(), onPage) + drawing(oval(), place("V", "paragraph", 5)), [{ pageRelX: true, pageRelV: true, offsetXEmu: 0, offsetYEmu: 0 }, { offsetYEmu: 5, floating: true }]],
  ["a centred band", drawing(oval(), `${place("H", "margin", "center")}${place("V", "paragraph", 0)}<wp:wrapTopAndBottom/>`), [{ offsetXEmu: (9360 * 635 - 952_500) / 2, bandTopPx: 0, bandBottomPx: 30 }]],
  ["texts are counted", drawing(textBox(p(say("a"), drawing(textBox(words("b")))))) + drawing(textBox(words("c"))) + pict(vmlBox("")), [{ txbxIndex: 0, readOnly: true }, expect.not.objectContaining({ txbxIndex: 1 }), { txbxIndex: 1 }, { txbxIndex: 2 }]],
  ["a table in a box", drawing(textBox(tbl(tr(tc(words("a")), tc(p()), tc(words("b")))))), [{ readOnly: true, paras: [{ runs: [{ text: "a" }, { text: "\u2002\u2002" }, { text: "b" }] }] }]],
  ["linked text", drawing(shape("", '<wps:txbx r:txbx="box"/>')), [{ paras: [{ runs: [{ text: "linked" }] }] }]],
  ["an old box", pict(vmlBox('style="position:absolute;margin-left:36pt;margin-top:-9pt;width:2in;height:72pt" fillcolor="#F0A [3]"')), [{ floating: true, offsetXEmu: 457_200, offsetYEmu: -114_300, widthPx: 192, heightPx: 96, fill: "FF00AA" }]],
  ["an old group", pict(`<v:group style="width:200pt;height:100pt" coordsize="200,100">${vmlBox('style="width:100"')}</v:group>`), [{ widthPx: 134, borderColor: "000000" }]],
  ["WordArt", pict('<v:shape style="width:300pt;height:75pt" fillcolor="Orange" strokeweight="1.5pt"><v:textpath style="font-family:&quot;Arial&quot;" string="twelve chars"/></v:shape>'), [{ nowrap: true, textOutline: { widthPx: 2 }, paras: [{ runs: [{ sizeHalfPoints: 81, color: "FFA500", fontAscii: "Arial" }] }] }]],
])("boxes: %s", async (_, content, boxes) => {
  // The box's paragraph follows an empty one and is therefore block 1. The extra part and its
  // relationship serve the linked text case, whose shape refers to "box".
  const { blocks } = await read(p() + p(content), { "word/box.xml": `<w14:txbx>${words("linked")}</w14:txbx>` }, ["box", "txbx", "box.xml"]);
  // Arrays must match in length, so each row also fixes how many boxes come out, including those
  // with few properties listed.
  expect(blocks[1]?.textboxes).toMatchObject(boxes);
});

test("what stands in the line beside a box is kept as runs", async () => {
  // The paragraph holds text, a picture and a text box. The picture must not become a second box,
  // or it would be taken out of the text.
  const { strayRuns, textboxes } = await firstBlock(
    p(say("a"), drawing(picture()), drawing(textBox(words("b")), "")),
  );
  expect(strayRuns).toMatchObject([{ text: "a" }, { image: { dataUrl: pngUrl } }]);
  expect(textboxes).toHaveLength(1);
});

/**
 * The side names where the text runs, so text on the right means a picture on the left: "right"
 * expects "square-left".
 */
const square = (side: string) => `<wp:wrapSquare wrapText="${side}"/>`;

// biome-ignore format: a table
test.each([
  [pPr(w("ind", 'hanging="360"'), val("jc", "end")) + say("   ", val("sz", 24)) + say("  ") + drawing(picture()), { imageLeadingExplicitSpaceWidthPx: 24, imageLeadingImplicitSpaceCount: 2, imageParagraphIndentFirstLine: -360, imageAlign: "right" }],
  [drawing(`<a:srcRect l="25000"/>${picture("png", `${frame(1, 1, 'rot="-5400000" flipV="1"')}<a:ln>${solid()}</a:ln>`)}`), { imageRotDeg: 270, imageFlipV: true, imageCrop: { l: 0.25, t: 0 }, imageBorder: { color: "FF0000", widthPt: 0.75 } }],
  [drawing(picture(), place("H", "column", 3_000_000) + square("bothSides"), 'distT="0" behindDoc="1"'), { imageWrap: "square-right", imageOffsetXEmu: 3_000_000, imageWrapDistTopEmu: 0 }],
  [drawing(picture(), place("H", "column", 3_000_000) + square("right")), { imageWrap: "square-left" }],
  [drawing(picture(), `${place("H", "column", "center")}<wp:wrapTight/>`), { imageWrap: "topBottom" }],
  [drawing(picture(), place("H", "margin", "center") + place("V", "margin", "top"), 'behindDoc="true"'), { imageWrap: "behind", imagePosH: "center", imagePosV: "top" }],
])("the placement of a picture: %#", async (content, placement) => {
  expect(await firstBlock(p(content))).toMatchObject(placement);
});

test("a line without width is no frame", async () => {
  // A border without any width given, as in the table above, comes out at 0.75 pt. An explicit 0
  // must not fall back to that.
  const framed = picture("png", `<a:ln w="0">${solid()}</a:ln>`);
  expect(await firstBlock(p(drawing(framed)))).not.toHaveProperty("imageBorder");
});

/**
 * The size 1200 is in hundredths of a point, hence the `fontSizePt` of 12 below.
 */
const body = (text: string) => `<a:p><a:r><a:rPr sz="1200"/><a:t>${text}</a:t></a:r></a:p>`;

test("SmartArt gives its texts in their hierarchy, and its drawn shapes", async () => {
  // Each point's text is its own id, so the preview shows directly in which order the points were
  // visited.
  const point = (id: string, type = "") => `<dgm:pt modelId="${id}" ${type}>${body(id)}</dgm:pt>`;
  // The links are written with C before B but ordered the other way, so following `srcOrd` and not
  // the document order gives A, B, C.
  const link = (from: string, to: string, order: number) =>
    `<dgm:cxn srcId="${from}" destId="${to}" srcOrd="${order}"/>`;
  const drawn = (properties: string) =>
    `<dsp:sp><dsp:spPr>${properties}</dsp:spPr><dsp:txBody>${body("A")}</dsp:txBody></dsp:sp>`;
  // Z has no link and stands first in the file, yet comes last in the preview, and the points of
  // type "pres" add nothing. Of the three drawn shapes two are expected: the first, without
  // height, fill or line geometry, is dropped, while the equally flat line stays.
  const parts = {
    "word/d/data1.xml": `<dgm:pt modelId="0" type="pres"/>${point("Z")}${point("C")}${point("B")}${point("A")}${point("P", 'type="pres"')}${link("A", "C", 1)}${link("A", "B", 0)}`,
    "word/d/drawing1.xml": `<d>${drawn(frame(95_250, 0))}${drawn(frame(95_250, 0) + preset("line") + accent(""))}${drawn(`${frame(9525, 9525)}<a:blipFill><a:blip r:embed="a"/></a:blipFill>`)}</d>`,
    "word/d/_rels/drawing1.xml.rels":
      '<Relationships><Relationship Id="a" Target="../media/1.png"/></Relationships>',
  };
  // Only the data part is named by a relationship here, yet the shapes of drawing1.xml are
  // expected as well. The paragraph's own text comes before that of the diagram.
  expect(
    await firstBlock(p(say("own"), drawing('<dgm:relIds r:dm="d"/>')), parts, [
      "d",
      "diagramData",
      "d/data1.xml",
    ]),
  ).toMatchObject({
    label: "SmartArt",
    previewText: "own\nA\nB\nC\nZ",
    diagramDisplay: {
      widthPx: 100,
      shapes: [
        { wPx: 10, fillHex: "4472C4", texts: ["A"], fontSizePt: 12 },
        { imageDataUrl: pngUrl },
      ],
    },
  });
});

test("a canvas is scaled to its drawing, and cuts a narrow text into letters that still read as a word", async () => {
  // The canvas is 1905000 units wide and the drawing 952500 EMU, so widths are halved.
  const scale = '<a:grpSpPr><a:xfrm><a:chExt cx="1905000" cy="952500"/></a:xfrm></a:grpSpPr>';
  // 381000 units become 190500 EMU, or 20 px, too narrow for the word at 12 pt.
  const narrow = `<a:sp><a:spPr>${frame(381_000, 190_500)}</a:spPr><a:txSp><a:txBody>${body("word")}</a:txBody></a:txSp></a:sp>`;
  const { diagramDisplay, previewText } = await firstBlock(
    p(drawing(`<lc:lockedCanvas>${scale}${narrow}</lc:lockedCanvas>`)),
  );
  // Each letter is a shape of its own, given here as text, top and width. The tops fit a step of
  // 19.2 px with each one rounded separately: 19.2, 38.4 and 57.6 give 19, 38 and 58.
  expect(diagramDisplay?.shapes.map(({ yPx, wPx, texts }) => `${texts} ${yPx} ${wPx}`)).toEqual([
    "w 0 20",
    "o 19 20",
    "r 38 20",
    "d 58 20",
  ]);
  // Cutting the text up is for display only; the preview keeps the word whole.
  expect(previewText).toBe("word");
});
