/*
 * Builds small document bodies from XML strings, reads them as a whole document, and compares the
 * blocks that come out. The snippets defined first are shared by the tests and by the big table,
 * in which a row pairs a body with the fields expected of its first block. Ink and the order of
 * pictures need several paragraphs and have tests of their own. The section tests at the end call
 * the section readers directly on XML, without a document around it.
 */
import { expect, test } from "vitest";
import {
  drawing,
  edge,
  field,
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
  tr,
  val,
  w,
  within,
} from "../testing.ts";
import { readSectionProperties, sectionFinder } from "./sections.ts";

/**
 * A content control whose properties and contents can be given apart, so that it can be nested or
 * left empty.
 */
const control = (properties: string, ...content: string[]) =>
  w("sdt", "", w("sdtPr", "", properties), w("sdtContent", "", ...content));
const pageBreak = w("br", 'type="page"');
const tab = r("<w:tab/>");
const table = tbl(tr(tc(p(say("a"))), tc(p(say("b")))));
const vml = (content: string) => p(r(`<w:pict>${content}</w:pict>`));
/**
 * The style gives a height alone, 36 pt or 48 px. The width has to come from dxaOrig: 1440 twips
 * are one inch, or 96 px.
 */
const object = r(
  '<w:object w:dxaOrig="1440"><v:shape style="height:36pt"><v:imagedata r:id="png"/></v:shape><o:OLEObject ProgID="Sheet.1"/></w:object>',
);
/**
 * Neither fill nor line, so a shape with it shows nothing and counts as an invisible marker.
 */
const blank = "<a:noFill/><a:ln><a:noFill/></a:ln>";
/**
 * The height is lowered from 476250 EMU, which is 50 px, to about 14 px, so that the shape passes
 * for a horizontal rule. Its line of 19050 EMU is 2 px thick at 9525 EMU to the pixel.
 */
const rule = drawing(
  shape('<a:ln w="19050"><a:solidFill><a:srgbClr val="ff0000"/></a:solidFill></a:ln>'),
).replace('cy="476250"', 'cy="130000"');

test("the blocks' texts joined are the body, and a control's blocks share it out", async () => {
  // The ">" inside an attribute would end the tag too early for a reader that looks just for the
  // next ">". The first control holds a bookmark end and a nested control, the second two plain
  // paragraphs.
  const body = `<w:p a=">"/>${control(val("tag", "T"), p(), w("bookmarkEnd"), control("", table, p()))}${control("", p(), p())}${w("sectPr")}`;
  const { blocks, extras, internal } = await read(body);
  // Holds only if no character is lost, doubled or moved between blocks, the control's own tags
  // and the bookmark end included.
  expect(blocks.map(({ originalXml }) => originalXml).join("")).toBe(body);
  expect(internal.documentXml.slice(internal.bodyInnerStart, internal.bodyInnerEnd)).toBe(body);
  expect(extras.elements.map(({ start, end }) => internal.documentXml.slice(start, end))).toEqual(
    blocks.map(({ originalXml }) => originalXml),
  );
  // The nested control forms no group of its own: its table and paragraph belong to group 0 with
  // the outer one. The bookmark end gets no block either. A table keeps its own label, while the
  // paragraphs take the control's tag or, without one, the general label.
  expect(blocks.map(({ id, label, sdtShell }) => [id, label, sdtShell?.group])).toEqual([
    ["b0", undefined, undefined],
    ["b1", "T", 0],
    ["b2", "Table 1×2", 0],
    ["b3", "T", 0],
    ["b4", "Content control", 1],
    ["b5", "Content control", 1],
    ["b6", "Section properties", undefined],
  ]);
  const { openXml, closeXml } = blocks[1]?.sdtShell ?? {};
  // If the block had no shell, the word "undefined" would get into the joined text and the
  // comparison would fail.
  expect(openXml + p() + closeXml).toBe(blocks[1]?.originalXml);
});

// biome-ignore format: a table
test.each([
  [w("bookmarkStart"), { label: "w:bookmarkStart", invisibleMarker: true }],
  [pageBreak, { label: "Page break", fieldDisplay: { kind: "pageBreak" } }],
  [w("altChunk"), { label: "w:altChunk", previewText: "" }],
  [w("ins", 'author="Lan" id="3"', table), { type: "table", previewText: "a b", blockRevision: { kind: "ins", author: "Lan", id: "3" } }],
  [control(val("alias", "A&amp;B") + w("date") + w("text"), p()), { type: "paragraph", label: "A&B", sdtShell: { controlType: "date", closeXml: "</w:sdtContent></w:sdt>" } }],
  [control("<w14:checkbox/>", p()), { sdtShell: { controlType: "checkbox" } }],
  [control("", ""), { label: "Content control", invisibleMarker: true }],
  [p(pPr(w("sectPr"))), { label: "Section break paragraph" }],
  [p(field(" pageref _Toc1 \\h ", say("4", val("sz", 20)), say("2", val("sz", 28)))), { label: "Page reference field", fieldDisplay: { kind: "text", left: "42", szHalfPoints: 28 } }],
  [p(field("FORMCHECKBOX")), { label: "Field (FORMCHECKBOX)" }],
  [p(edge("end"), r(pageBreak)), { label: "Field end marker + page break", fieldDisplay: { kind: "pageBreak" } }],
  [p(pPr(val("pStyle", "TOC2")), w("hyperlink", 'anchor="_a"', say("1.2"), tab, say("Results"), tab, say("7"))), { label: "TOC entry", fieldDisplay: { level: 2, num: "1.2", left: "Results", right: "7", anchor: "_a" } }],
  [p(r(w("delInstrText"))), { label: "Revised paragraph" }],
  [p(field("INCLUDEPICTURE a", drawing(picture()))), { type: "image", imageDataUrl: pngUrl }],
  [p(r(pageBreak), drawing(picture())), { type: "image", imageWidthPx: 100, format: { pageBreakBefore: true } }],
  [p(drawing(picture()), drawing(picture())), { type: "paragraph", runs: [{ image: { dataUrl: pngUrl } }, { image: { heightPx: 50 } }] }],
  [p(drawing(`<wp:docPr name="n" descr="A cat"/>${picture("gone")}`)), { label: "Image", brokenImage: true, previewText: "A cat" }],
  [p(drawing(shape(blank + frame(9, 9)))), { label: "Drawing object", invisibleMarker: true }],
  [p(rule), { decorative: true, ruleColorHex: "FF0000", ruleThicknessPx: 2, ruleWidthPx: 100 }],
  [p(object), { label: "Embedded object", oleProgId: "Sheet.1", imageDataUrl: pngUrl, imageWidthPx: 96, imageHeightPx: 48 }],
  [p(say("a"), object), { type: "paragraph", runs: [{ text: "a" }, { image: { widthPx: 96 } }] }],
  [vml('<v:shape style="position:absolute;margin-left:2pt;z-index:-1"><v:imagedata r:id="png"/></v:shape>'), { type: "image", imageWrap: "behind", imageOffsetXEmu: 25_400 }],
  [vml('<v:rect stroked="false" fillcolor="White"/>'), { invisibleMarker: true }],
  [vml('<v:rect style="height:1.5pt" o:hr="t" fillcolor="#a0a0a0"/>'), { decorative: true, ruleColorHex: "A0A0A0", ruleThicknessPx: 2 }],
])("the block of %s", async (body, block) => {
  // Only the fields named in a row are compared; others may be there. Sizes follow from the units:
  // a margin of 2pt is 25,400 EMU at 12,700 to the point, and a height of 1.5pt is 2 px at 96 to
  // the inch.
  expect(await firstBlock(body)).toMatchObject(block);
});

// The numbers are offsets from 251,658,240. Small ones are kept as they are, even -3. With offsets
// as large as 50,000 and 40,000, ranks take their place: the lower picture gets 1, the higher 2,
// and the one below the base none.
test.each([
  [
    [50_000, -3, 40_000],
    [2, undefined, 1],
  ],
  [
    [7, -3, 40],
    [7, -3, 40],
  ],
])("pictures stacked as %j stand as %j", async (written, orders) => {
  const { blocks } = await read(
    written.map(z => p(drawing(picture(), "", `relativeHeight="${251_658_240 + z}"`))).join(""),
  );
  expect(blocks.map(({ imageZOrder }) => imageZOrder)).toEqual(orders);
});

test("ink is listed apart, and makes no picture of its paragraph", async () => {
  const place = "<wp:positionH><wp:posOffset>19050</wp:posOffset></wp:positionH>";
  // The strokes travel in the picture's description. The three calls below try JSON with escaped
  // quotes, JSON in base64, and text that is neither, whose payload has to be null without the ink
  // itself being dropped.
  const ink = (description: string) =>
    drawing(`<wp:docPr name="pagora-ink 1" descr="${description}"/>${picture()}`, place);
  const { blocks, inks } = await read(p() + p(ink("[&quot;a&quot;]"), ink(btoa("[1]")), ink("{")));
  expect(blocks[1]?.type).toBe("paragraph");
  // The anchor is the index of the block that holds the ink, here the second. 19050 EMU make 2 px,
  // and the vertical offset, which is not given, counts as 0.
  expect(inks[0]).toMatchObject({
    anchorIndex: 1,
    offsetXPx: 2,
    offsetYPx: 0,
    widthPx: 100,
    dataUrl: pngUrl,
  });
  expect(inks.map(({ payload }) => payload)).toEqual([["a"], [1], null]);
});

test("a section holds for what stands before it", () => {
  // Differs from the others in page width alone, so the width tells which section was found.
  const section = (width: number) => within("sectPr")(w("pgSz", `w="${width}"`));
  const xml = section(1) + section(2) + section(3);
  // Position 0 stands before the first section mark, and the first one's length is where the
  // second begins. 999 lies behind them all, where the last section still holds.
  expect(
    [0, section(1).length, 999].map(sectionFinder(xml)).map(({ pageWidth }) => pageWidth),
  ).toEqual([1, 2, 3]);
  // Without any section the defaults apply: in twips, a page 8.5 inches wide with margins of one
  // inch.
  expect(sectionFinder("")(0)).toMatchObject({
    pageWidth: 12_240,
    marginTop: 1440,
    columns: 1,
    pageBorder: false,
  });
});

test("a section's columns, grid and border", () => {
  // The column of width 0 is left out of the widths, while the count stays at the 3 that were
  // declared.
  const columns = w("cols", 'num="3"', ...[3000, 0, 4000].map(width => w("col", `w="${width}"`)));
  // The top edge is "nil", so its size of 99 must not count. The left gives the width, 12 eighths
  // of a point or 1.5pt, but has no space and only an automatic color; both of these come from the
  // right.
  const borders = w(
    "pgBorders",
    'offsetFrom="page"',
    w("top", 'val="nil" sz="99"'),
    w("left", 'val="single" sz="12" color="auto"'),
    w("right", 'val="single" sz="4" space="24" color="00ff00"'),
  );
  // A negative top margin is kept, whereas "1.5" is no whole number and falls back to 1440. A grid
  // without a type gets "default".
  expect(
    readSectionProperties(
      columns + borders + w("docGrid", 'linePitch="360"') + w("pgMar", 'top="-5" left="1.5"'),
    ),
  ).toMatchObject({
    columns: 3,
    colWidths: [3000, 4000],
    marginTop: -5,
    marginLeft: 1440,
    docGrid: { type: "default", linePitch: 360 },
    pageBorderProps: { offsetFrom: "page", widthPt: 1.5, spacePt: 24, color: "00ff00" },
  });
});
