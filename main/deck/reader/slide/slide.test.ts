/*
 * Reads slides out of small archives built in memory and compares the model with what the XML
 * says: pieces, background, what shows behind a slide, links, charts and media. Most tests pass
 * load only the parts that matter, and the default deck of smallArchive supplies the rest. Tests
 * that read twice, or edit between readings, keep the archive and call loadSlide on it again,
 * since a reading must not depend on an earlier one.
 */
import { expect, test, vi } from "vitest";
import type { ShapeElement, SlideElement, SlideModel } from "../../model/index.ts";
import {
  type Rel,
  relsXml,
  type SmallDeck,
  slideXml,
  smallArchive,
  themeXml,
} from "../../testing/small-deck.ts";
import { collectDecorations, headerFooterFlag } from "./decorations.ts";
import { loadSlide } from "./slide.ts";
import { readSlideRelations } from "./slide-relations.ts";

const first = "ppt/slides/slide1.xml";
const load = (deck: SmallDeck) => {
  const slide = loadSlide(smallArchive(deck), first);
  if (!slide) throw new Error("The slide is missing.");
  return slide;
};
const solid = (val: string) => `<a:solidFill><a:srgbClr val="${val}"/></a:solidFill>`;
const background = (inner: string) => `<p:bg>${inner}</p:bg>`;
const properties = (fill: string) => background(`<p:bgPr>${fill}</p:bgPr>`);
/**
 * Names a background by its number in the theme. The accent1 inside is the colour that takes the
 * place of phClr in the style found there, so the cases below expect #4472C4, the accent1 of the
 * default theme.
 */
const reference = (idx: number) =>
  background(`<p:bgRef idx="${idx}"><a:schemeClr val="accent1"/></p:bgRef>`);
const layoutOf = (elements: string, parts = {}) =>
  slideXml(elements, { root: "p:sldLayout", ...parts });
const masterOf = (elements: string, parts = {}) =>
  slideXml(elements, { root: "p:sldMaster", ...parts });

test("every byte of a slide is in its pieces, also what the model leaves out", () => {
  const shape = `<p:sp><p:spPr/></p:sp>`;
  // The bare p:sp, p:pic and p:cxnSp do not get into the model but still take the numbers 0, 2 and
  // 3, which is why the two whole shapes are 1 and 4. The p:sp inside the comment takes no number.
  const xml = slideXml(`<p:sp/>\n${shape}<!-- <p:sp> --><p:pic/> <p:cxnSp/>${shape}<p:extLst/>`, {
    after: "<p:timing/>",
  });
  const slide = load({ slides: [xml] });
  // Text of a left-out element goes to the gapAfter of the element before it, or to bodyPrefix
  // when there is none, as for the first p:sp. Joined in order, the pieces must give the XML back
  // unchanged, or writing the slide would lose content.
  const pieces = slide.elements.map(({ anchor }) => anchor.originalXml + (anchor.gapAfter ?? ""));
  expect(slide.bodyPrefix + pieces.join("") + slide.bodySuffix).toBe(xml);
  expect(slide.elements.map(({ anchor }) => [anchor.spIndex, xml.slice(...anchor.range)])).toEqual([
    [1, shape],
    [4, shape],
  ]);
});

// The nearest background wins: the first case gives fills to both slide and layout, and the
// slide's shows. A picture's id is looked up in the relations of the part that holds it, so rId2
// in the layout leads to layout.png. A white theme background is left undefined, while FFFFF0,
// hardly different, is already reported as a fill.
test.each<[string, SmallDeck, unknown]>([
  [
    "the slide's",
    {
      slides: [slideXml("", { before: properties(solid("111111")) })],
      layout: layoutOf("", { before: properties(solid("222222")) }),
    },
    { type: "solid", color: "#111111" },
  ],
  [
    "the layout's, with the layout's picture",
    {
      layout: layoutOf("", {
        before: properties(`<a:blipFill><a:blip r:embed="rId2"/></a:blipFill>`),
      }),
    },
    { type: "image", mediaRef: "ppt/media/layout.png", mode: "stretch" },
  ],
  [
    "the master's",
    { master: masterOf("", { before: properties(solid("333333")) }) },
    { type: "solid", color: "#333333" },
  ],
  [
    "the theme's first background style",
    {
      slides: [slideXml("", { before: reference(1001) })],
      theme: themeXml({ backgrounds: `<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>` }),
    },
    { type: "solid", color: "#4472C4" },
  ],
  [
    "the colour of a reference to nothing",
    { slides: [slideXml("", { before: reference(0) })] },
    { type: "solid", color: "#4472C4" },
  ],
  ["the theme's own, unless it is white", {}, undefined],
  [
    "the theme's own colour",
    { theme: themeXml().replace(`lastClr="FFFFFF"`, `lastClr="FFFFF0"`) },
    { type: "solid", color: "#FFFFF0" },
  ],
])("the background that shows is %s", (_, deck, fill) => {
  expect(load(deck).background).toEqual(fill);
});

const shape = (name: string, ph = "", text = "") =>
  `<p:sp><p:nvSpPr><p:cNvPr name="${name}"/><p:nvPr>${ph && `<p:ph type="${ph}"/>`}</p:nvPr></p:nvSpPr><p:spPr/>` +
  `<p:txBody><a:p>${text}</a:p></p:txBody></p:sp>`;
const number = `<a:fld type="slidenum"><a:t/></a:fld><a:endParaRPr lang="vi"/>`;
const hf = (attributes: string) => ({ after: `<p:hf ${attributes}/>` });
const picture = (ph: string) =>
  `<p:pic><p:nvPicPr><p:cNvPr name="picture"/><p:nvPr>${ph}</p:nvPr></p:nvPicPr></p:pic>`;
const masterShapes =
  shape("master") + shape("footer", "ftr") + shape("title", "title") + picture("");
const hidden = (root?: string) => ({ ...(root && { root }), attributes: ` showMasterSp="0"` });

// The master's shapes come before the layout's, and placeholders stay out, except a footer that is
// switched on. A layout without a p:hf leaves the switch to the master, and one with ftr at 0
// overrules it. A footer on the layout replaces the master's, and one on the slide keeps the
// master's away. With showMasterSp at 0 the slide hides the ordinary shapes but not the footer.
test.each<[string, SmallDeck, string[]]>([
  [
    "shapes and pictures, no placeholders",
    {
      master: masterOf(masterShapes + picture(`<p:ph type="pic"/>`)),
      layout: layoutOf(shape("layout")),
    },
    ["master", "picture", "layout"],
  ],
  [
    "the footer, where it is switched on",
    { master: masterOf(masterShapes, hf(`ftr="1"`)) },
    ["master", "footer", "picture"],
  ],
  [
    "the layout's footer instead of the master's",
    { master: masterOf(masterShapes, hf(`ftr="1"`)), layout: layoutOf(shape("own footer", "ftr")) },
    ["master", "picture", "own footer"],
  ],
  [
    "no footer, where the layout switches it off",
    { master: masterOf(masterShapes, hf(`ftr="1"`)), layout: layoutOf("", hf(`ftr="0"`)) },
    ["master", "picture"],
  ],
  [
    "no footer beside the slide's own",
    { slides: [slideXml(shape("mine", "ftr"))], master: masterOf(masterShapes, hf(`ftr="1"`)) },
    ["master", "picture"],
  ],
  [
    "the footer alone, when the slide hides the rest",
    {
      slides: [slideXml("", hidden())],
      master: masterOf(masterShapes, hf(`ftr="1"`)),
      layout: layoutOf(shape("layout")),
    },
    ["footer"],
  ],
  [
    "the layout alone, when it hides the master",
    { master: masterOf(masterShapes), layout: layoutOf(shape("layout"), hidden("p:sldLayout")) },
    ["layout"],
  ],
  ["nothing from a layout that cannot be read", { layout: "<p:sldLayout/>" }, []],
])("behind a slide shows %s", (_, deck, names) => {
  expect((load(deck).decorations ?? []).map(({ name }) => name)).toEqual(names);
});

test("slide numbers behind a slide count from one, on every slide anew", () => {
  const archive = smallArchive({
    slides: [slideXml(""), slideXml("")],
    master: masterOf(shape("n", "sldNum", number), hf(`sldNum="true"`)),
  });
  const numberOn = (path: string) => {
    const [element] = loadSlide(archive, path)?.decorations ?? [];
    return (element as ShapeElement).text?.paragraphs[0]?.runs[0]?.text;
  };
  expect([numberOn(first), numberOn("ppt/slides/slide2.xml"), numberOn(first)]).toEqual([
    "1",
    "2",
    "1",
  ]);
});

test("what is behind a slide has its colours, and follows an edit that is not written yet", () => {
  // The slide's own override sends bg1 to accent1, so the master's box must come out as #4472C4 on
  // this slide, whatever the master itself maps bg1 to.
  const box = `<p:sp><p:spPr><a:solidFill><a:schemeClr val="bg1"/></a:solidFill></p:spPr></p:sp>`;
  const archive = smallArchive({
    slides: [slideXml("", { after: `<a:overrideClrMapping bg1="accent1"/>` })],
    master: masterOf(box),
  });
  const slide = loadSlide(archive, first) as SlideModel;
  expect(collectDecorations(archive, slide)).toMatchObject([{ fill: { color: "#4472C4" } }]);
  // Only the model is changed, not the archive, so the empty result shows that the switch is read
  // from bodyPrefix. The replacement hits just the first match, the root tag.
  slide.bodyPrefix = slide.bodyPrefix.replace("<p:sld", `<p:sld showMasterSp="0"`);
  expect(collectDecorations(archive, slide)).toEqual([]);
});

test("a master's shape takes the theme's picture, not its own of that number", () => {
  // Both relation files have an rId1. The shape's fillRef picks the theme's first fill, and the id
  // inside that fill belongs to the theme, so looking it up in the master's relations would give
  // master.png instead.
  const { decorations } = load({
    master: masterOf(`<p:sp><p:style><a:fillRef idx="1"/></p:style></p:sp>`),
    theme: themeXml({ fills: `<a:blipFill><a:blip r:embed="rId1"/></a:blipFill>` }),
    parts: {
      "ppt/theme/_rels/theme1.xml.rels": relsXml([["rId1", "image", "../media/theme.png"]]),
      "ppt/slideMasters/_rels/slideMaster1.xml.rels": relsXml([
        ["theme", "theme", "../theme/theme1.xml"],
        ["rId1", "image", "../media/master.png"],
      ]),
    },
  });
  expect(decorations).toMatchObject([{ fill: { mediaRef: "ppt/media/theme.png" } }]);
});

test("an edit of one slide reaches no other", () => {
  // The slide's title has neither position nor bullet of its own and takes both from this
  // placeholder. If the model shared objects with what was read from the layout, an edit would
  // show up in the next reading.
  const layout = `<p:sp><p:nvSpPr><p:nvPr><p:ph type="title"/></p:nvPr></p:nvSpPr><p:spPr><a:xfrm><a:off x="5" y="5"/></a:xfrm></p:spPr><p:txBody><a:lstStyle><a:lvl1pPr><a:buChar char="-"/></a:lvl1pPr></a:lstStyle></p:txBody></p:sp>`;
  const archive = smallArchive({
    slides: [slideXml(shape("s", "title"))],
    layout: layoutOf(layout),
  });
  const read = () => loadSlide(archive, first)?.elements[0] as ShapeElement;
  const edited = read();
  edited.transform.offset.x = 9;
  Object.assign(edited.text?.paragraphs[0]?.bullet ?? {}, { char: "+" });
  expect(read().transform.offset.x).toBe(5);
  expect(read().text?.paragraphs[0]?.bullet?.char).toBe("-");
});

test("headers and footers are off only when they say so", () => {
  const flags = [undefined, "<p:hf/>", `<p:hf ftr="0"></p:hf>`, `<p:hf ftr="1"/>`].map(xml =>
    headerFooterFlag(xml, "ftr"),
  );
  expect(flags).toEqual(["unset", "unset", "off", "on"]);
});

const run = (rel: string) => `<a:r><a:rPr><a:hlinkClick r:id="${rel}"/></a:rPr><a:t>x</a:t></a:r>`;
const runsOf = (element: SlideElement | undefined) =>
  (element as ShapeElement).text?.paragraphs[0]?.runs ?? [];

test("links lead to addresses, and to slides by their place in the deck", () => {
  // A link to a slide becomes its place counted from zero, so slide3.xml, third in the deck, gives
  // slide:2. There is no slide9.xml, so that link is dropped, while its run stays. The web address
  // comes out with its entity decoded.
  const rels: Rel[] = [
    ["web", "hyperlink", "https://example.org/?a=1&amp;b", "External"],
    ["third", "slide", "slide3.xml"],
    ["lost", "slide", "slide9.xml"],
  ];
  const text = shape("links", "", run("web") + run("third") + run("lost"));
  const slide = load({ slides: [slideXml(text), slideXml(""), slideXml("")], rels });
  expect(runsOf(slide.elements[0]).map(({ hyperlink }) => hyperlink)).toEqual([
    "https://example.org/?a=1&b",
    "slide:2",
    undefined,
  ]);
});

const frame = (uri: string, inner: string) =>
  `<p:graphicFrame><a:graphic><a:graphicData uri="x/${uri}">${inner}</a:graphicData></a:graphic></p:graphicFrame>`;

test("a master's embedded object shows as its picture", () => {
  const picture = `<p:pic><p:blipFill><a:blip r:embed="logo"/></p:blipFill></p:pic>`;
  // toMatchObject wants lists of equal length, so the second object, which has no picture, must
  // add nothing.
  const { decorations } = load({
    master: masterOf(frame("ole", `<p:oleObj>${picture}</p:oleObj>`) + frame("ole", "<p:oleObj/>")),
    parts: {
      "ppt/slideMasters/_rels/slideMaster1.xml.rels": relsXml([
        ["logo", "image", "../media/logo.png"],
      ]),
    },
  });
  expect(decorations).toMatchObject([{ type: "picture", mediaRef: "ppt/media/logo.png" }]);
});

test("a chart brings its own pictures, style and lines", () => {
  const values = `<c:ser><c:val><c:numLit><c:pt idx="0"><c:v>1</c:v></c:pt></c:numLit></c:val></c:ser>`;
  // The starting point has no y, which counts as 0. The line runs from (0.25, 0) to (1, 0.5); with
  // flipV the two heights change places, giving 0.5 and then 0. An absSizeAnchor is not taken, so
  // three drawings give two lines. Without a width on a:ln the line is 9525 EMU wide.
  const userLine = (anchor: string, place = "") =>
    `<cdr:${anchor}><cdr:from><cdr:x>0.25</cdr:x></cdr:from><cdr:to><cdr:x>1</cdr:x><cdr:y>0.5</cdr:y></cdr:to><cdr:sp><cdr:spPr>${place}<a:prstGeom prst="line"/><a:ln>${solid("FF0000")}</a:ln></cdr:spPr></cdr:sp></cdr:${anchor}>`;
  const slide = load({
    slides: [slideXml(frame("chart", `<c:chart r:id="c"/>`))],
    rels: [["c", "chart", "../charts/chart1.xml"]],
    parts: {
      "ppt/charts/chart1.xml": `<c:chartSpace><c:spPr><a:blipFill><a:blip r:embed="p"/></a:blipFill></c:spPr><c:chart><c:plotArea><c:barChart>${values}</c:barChart></c:plotArea></c:chart></c:chartSpace>`,
      "ppt/charts/_rels/chart1.xml.rels": relsXml([
        ["p", "image", "../media/chart.png"],
        ["s", "chartStyle", "style1.xml"],
        ["u", "chartUserShapes", "../drawings/drawing1.xml"],
      ]),
      "ppt/drawings/drawing1.xml": `<c:userShapes>${userLine("relSizeAnchor")}${userLine("relSizeAnchor", `<a:xfrm flipV="1"/>`)}${userLine("absSizeAnchor")}</c:userShapes>`,
    },
  });
  expect(slide.elements[0]).toMatchObject({
    type: "chart",
    chart: {
      bgFill: { mediaRef: "ppt/media/chart.png" },
      hasStylePart: true,
      userLines: [
        { x1: 0.25, y1: 0, x2: 1, y2: 0.5, color: "#FF0000", widthEmu: 9525 },
        { x1: 0.25, y1: 0.5, x2: 1, y2: 0 },
      ],
    },
  });
});

test("diagrams, films and embedded objects find their parts", () => {
  const film = `<p:pic><p:nvPicPr><p:nvPr><a:videoFile r:link="film"/></p:nvPr></p:nvPicPr></p:pic>`;
  // Each object reaches its part by a different way. The diagram's data names the relation of its
  // drawing, which is then looked up among the slide's. The embedded object finds its VML shape by
  // o:spid, not by id, and the picture's id belongs to the VML part's own relations. The unclosed
  // br is not well-formed XML, and the reader has to get past it.
  const slide = load({
    slides: [
      slideXml(
        frame("diagram", `<dgm:relIds r:dm="d"/>`) + frame("ole", `<p:oleObj spid="_x2"/>`) + film,
      ),
    ],
    rels: [
      ["d", "diagramData", "../diagrams/data1.xml"],
      ["drawing", "diagramDrawing", "../diagrams/drawing1.xml"],
      ["old", "vmlDrawing", "../drawings/vml1.vml"],
      ["film", "video", "../media/film.mp4"],
    ],
    parts: {
      "ppt/diagrams/data1.xml": `<dgm:dataModel><dsp:dataModelExt relId="drawing"/></dgm:dataModel>`,
      "ppt/diagrams/drawing1.xml": `<dsp:drawing><dsp:spTree>${"<dsp:sp/>".repeat(2)}</dsp:spTree></dsp:drawing>`,
      "ppt/drawings/vml1.vml": `<xml><v:shape id="_x1" o:spid="_x2"><br><v:imagedata o:relid="i"/></v:shape></xml>`,
      "ppt/drawings/_rels/vml1.vml.rels": relsXml([["i", "image", "../media/old.emf"]]),
    },
  });
  expect(slide.elements).toMatchObject([
    { kind: "smartart", previewShapes: [{}, {}] },
    { kind: "ole", previewPicture: { mediaRef: "ppt/media/old.emf" } },
    { type: "picture", media: { kind: "video", target: "ppt/media/film.mp4" } },
  ]);
});

test("a part that is named many times is in memory once", () => {
  // Five hundred relations lead to the same part of a million characters. With a copy for each,
  // the heap would grow by some 500 MB, far past the limit of 100 MB.
  const archive = smallArchive({
    rels: Array.from({ length: 500 }, (_, i): Rel => [`c${i}`, "chart", "../charts/chart1.xml"]),
    parts: { "ppt/charts/chart1.xml": " ".repeat(1_000_000) },
  });
  const before = process.memoryUsage().heapUsed;
  expect(readSlideRelations(archive, first).chartXmls?.size).toBe(500);
  expect(process.memoryUsage().heapUsed - before).toBeLessThan(100_000_000);
});

test("a slide made to be read without end is given up", () => {
  // The first look at the clock gives 0 and each later one 60,000 ms, so the budget finds a minute
  // gone without the test having to wait.
  const clock = vi.spyOn(performance, "now").mockReturnValueOnce(0).mockReturnValue(60_000);
  const group = `<p:grpSp><p:grpSpPr/>${frame("chart", `<c:chart r:id="c"/>`)}</p:grpSp>`;
  expect(() => load({ slides: [slideXml(group)] })).toThrow("takes too long to read");
  clock.mockRestore();
});

test("a slide is read as its parts now are", () => {
  const archive = smallArchive({ slides: [slideXml(shape("s", "title"))] });
  const colorOf = () => runsOf(loadSlide(archive, first)?.elements[0])[0]?.color;
  const master = "ppt/slideMasters/slideMaster1.xml";
  const styles = (slot: string) =>
    `<p:txStyles><p:titleStyle><a:lvl1pPr><a:defRPr><a:solidFill><a:schemeClr val="${slot}"/></a:solidFill></a:defRPr></a:lvl1pPr></p:titleStyle></p:txStyles>`;
  const put = (path: string, xml: string) =>
    archive.entries.set(path, new TextEncoder().encode(xml));
  put(first, slideXml(shape("s", "title", "<a:r/>")));
  put(master, masterOf("", { after: styles("accent1") }));
  expect(colorOf()).toBe("#4472C4");
  // Slide and master stay as they are; only the theme's accent1 changes. A colour kept from the
  // reading before would still be #4472C4.
  put("ppt/theme/theme1.xml", themeXml().replace("4472c4", "010203"));
  expect(colorOf()).toBe("#010203");
  put(master, masterOf("", { after: styles("accent2") }));
  expect(colorOf()).toBe("#ED7D31");
  expect(loadSlide(archive, "ppt/slides/none.xml")).toBeNull();
});
