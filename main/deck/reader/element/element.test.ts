/*
 * Checks the element readers through their common entry, readSlideElement, with small XML strings
 * in place of a real deck. One theme, one layout placeholder and one context are shared by the
 * tests, and small helpers wrap the markup that differs from case to case. Colours, sizes and
 * media paths differ by source, so that an expected value shows which source the reader took it
 * from. The cases run from shapes and their inheritance to connectors, pictures, groups, kept
 * elements and embedded objects.
 */
import { expect, test } from "vitest";
import type {
  ElementAnchor,
  GroupElement,
  PassthroughElement,
  PictureElement,
  ShapeElement,
} from "../../model/index.ts";
import { only } from "../../testing/only.ts";
import { slideXml, themeXml } from "../../testing/small-deck.ts";
import type { SlideReadContext } from "../context.ts";
import { parsePlaceholders } from "../text/placeholders.ts";
import { parseTheme } from "../theme/theme.ts";
import { readSlideElement } from "./slide-element.ts";

/**
 * The theme entries name phClr instead of a colour of their own, so the colour of the style
 * reference that picks an entry has to show up in the result.
 */
const reference = `<a:schemeClr val="phClr"/>`;
/**
 * Two fills, one line, two effect styles and one background are enough to tell the indexes apart.
 * The second fill has an alpha of 50000, which is half, and so ends in 80 once it is written as a
 * hex colour. The first effect style is empty and only the second has a shadow.
 */
const theme = parseTheme(
  themeXml({
    fills: `<a:solidFill>${reference}</a:solidFill><a:solidFill><a:schemeClr val="phClr"><a:alpha val="50000"/></a:schemeClr></a:solidFill>`,
    lines: `<a:ln w="6350"><a:solidFill>${reference}</a:solidFill></a:ln>`,
    effects: `<a:effectStyle><a:effectLst/></a:effectStyle><a:effectStyle><a:effectLst><a:outerShdw dist="5">${reference}</a:outerShdw></a:effectLst></a:effectStyle>`,
    backgrounds: `<a:pattFill prst="pct5"><a:fgClr>${reference}</a:fgClr></a:pattFill>`,
  }),
);
/**
 * Wraps the given properties in a single layout placeholder of type pic and idx 4. An element
 * under test has to carry the same type and idx to inherit from it.
 */
const layout = (props: string) =>
  parsePlaceholders(
    slideXml(
      `<p:sp><p:nvSpPr><p:nvPr><p:ph type="pic" idx="4"/></p:nvPr></p:nvSpPr><p:spPr>${props}</p:spPr></p:sp>`,
      { root: "p:sldLayout" },
    ),
    theme,
  );
/**
 * The id img stands for one file on the slide and for another on the layout, so a media path in a
 * result shows which of the two maps was used.
 */
const ctx: SlideReadContext = {
  theme,
  defaultTextStyle: { levels: [{ color: "#FFFFFF", latinFont: "Usual" }] },
  mediaRels: new Map([["img", "ppt/media/slide.png"]]),
  layoutMediaRels: new Map([["img", "ppt/media/layout.png"]]),
  layoutPlaceholders: layout(
    `<a:xfrm><a:off x="7" y="8"/><a:ext cx="9" cy="10"/></a:xfrm><a:prstGeom prst="roundRect"><a:avLst><a:gd name="adj" fmla="val 5"/></a:avLst></a:prstGeom><a:blipFill><a:blip r:embed="img"/></a:blipFill>`,
  ),
  avRels: new Map([["movie", { target: "https://example.org/v", external: true as const }]]),
};
const anchor: ElementAnchor = { spIndex: 0, originalXml: "", range: [0, 0] };
const read = <T>(xml: string) => readSlideElement(xml, anchor, ctx) as T;
const shape = (props: string, rest = "", nonVisual = "") =>
  read<ShapeElement>(
    `<p:sp><p:nvSpPr>${nonVisual}</p:nvSpPr><p:spPr>${props}</p:spPr>${rest}</p:sp>`,
  );
const solid = (val: string) => `<a:solidFill><a:srgbClr val="${val}"/></a:solidFill>`;
/**
 * Writes a p:style whose line, fill and effect references are all green and whose font reference
 * is blue, so text colour cannot be mistaken for a fill. An index of 0 refers to no theme entry.
 */
const style = (fill: number, line = 0, effect = 0) => {
  const ref = (name: string, idx: number) =>
    `<a:${name} idx="${idx}"><a:srgbClr val="00FF00"/></a:${name}>`;
  return `<p:style>${ref("lnRef", line)}${ref("fillRef", fill)}${ref("effectRef", effect)}<a:fontRef idx="minor"><a:srgbClr val="0000FF"/></a:fontRef></p:style>`;
};
const text = `<p:txBody><a:p><a:r><a:t>x</a:t></a:r></a:p></p:txBody>`;
const ph = (attributes = "") => `<p:nvPr><p:ph ${attributes}/></p:nvPr>`;

// The rectangle with text is a shape because its markup has no txBox flag; with txBox="1" the same
// rectangle would be read as text.
test.each([
  ["text alone", "", text, "text"],
  ["text in a rectangle", `<a:prstGeom prst="rect"/>`, text, "shape"],
  ["no text", "", "", "shape"],
])("a shape with %s", (_, props, rest, type) => expect(shape(props, rest).type).toBe(type));

// Fill index 1001 is the first entry of the background list, not of the ordinary fills. Line index
// 9 lies beyond the theme's single line, so just the green of the reference is left, at a width of
// 12700. A width of 9 without a colour, or a colour without a width, takes the other half from the
// theme's line.
test.each<[string, string, string, Partial<ShapeElement>]>([
  ["second theme fill", "", style(2), { fill: { type: "solid", color: "#00FF0080" } }],
  [
    "first background fill",
    "",
    style(1001),
    { fill: { type: "pattern", fg: "#00FF00", bg: "#FFFFFF", preset: "pct5" } },
  ],
  ["no fill for number 0", "", style(0), { fill: undefined }],
  ["own fill", solid("FF0000"), style(2), { fill: { type: "solid", color: "#FF0000" } }],
  [
    "colour of the theme's line",
    `<a:ln w="9"/>`,
    style(0, 1),
    { stroke: { fill: { type: "solid", color: "#00FF00" }, width: 9 } },
  ],
  [
    "width of the theme's line",
    `<a:ln>${solid("FF0000")}</a:ln>`,
    style(0, 1),
    { stroke: { fill: { type: "solid", color: "#FF0000" }, width: 6350 } },
  ],
  [
    "line of the bare colour",
    "",
    style(0, 9),
    { stroke: { fill: { type: "solid", color: "#00FF00" }, width: 12_700 } },
  ],
  ["no line", "<a:ln><a:noFill/></a:ln>", style(0, 1), { stroke: undefined }],
  [
    "theme shadow",
    "<a:effectLst/>",
    style(0, 0, 2),
    { shadow: { color: "#00FF00", blurRad: 0, dist: 5, dirDeg: 0 } },
  ],
])("a shape takes from its style what it lacks: %s", (_, props, rest, expected) => {
  // The comparison covers just the fields named in the case, since a shape also has a generated
  // id. toEqual treats an undefined field as absent, so a case such as { fill: undefined } passes
  // when the reader leaves the key out.
  expect(only(shape(props, rest), expected)).toEqual(expected);
});

test("text takes colour and font from the shape's style, else from the presentation", () => {
  const runOf = (rest: string) => shape("", text + rest).text?.paragraphs[0]?.runs[0];
  // The font reference says minor, which leads to the theme's minor font. Without a style, both
  // values come from the first level of the default text style.
  expect(runOf(style(0))).toMatchObject({ color: "#0000FF", fontFamily: theme.minorFont });
  expect(runOf("")).toMatchObject({ color: "#FFFFFF", fontFamily: "Usual" });
});

test("a placeholder takes place and fill from its layout, a bare one is a body", () => {
  // The shape has neither a:xfrm nor a fill, so both come from the layout. Its picture must be
  // looked up in the layout's relations; the slide's own would give slide.png for the same id.
  const found = shape("", "", ph(`type="pic" idx="4"`));
  expect(found).toMatchObject({
    placeholder: "pic",
    transform: { offset: { x: 7, y: 8, cx: 9, cy: 10 } },
    fill: { type: "image", mediaRef: "ppt/media/layout.png" },
  });
  // An own a:xfrm replaces the inherited one as a whole, and a fill from the style ranks before
  // the layout's picture.
  expect(
    shape(`<a:xfrm><a:off x="1" y="1"/></a:xfrm>`, style(1), ph(`type="pic" idx="4"`)),
  ).toMatchObject({
    transform: { offset: { x: 1 } },
    fill: { type: "solid" },
  });
  expect(shape("", "", ph()).placeholder).toBe("body");
});

test("a connector always has a line unless it says otherwise", () => {
  // The markup joins just the start, so the connection must come out without an end.
  const connector = (props: string, rest = "") =>
    read<ShapeElement>(
      `<p:cxnSp><p:nvCxnSpPr><p:cNvCxnSpPr><a:stCxn id="4" idx="2"/></p:cNvCxnSpPr></p:nvCxnSpPr><p:spPr>${props}</p:spPr>${rest}</p:cxnSp>`,
    );
  const plain = connector("");
  expect(plain).toMatchObject({ type: "shape", presetGeometry: "line", fill: { type: "none" } });
  expect(plain.connection).toEqual({ start: { id: 4, idx: 2 } });
  // With neither a:ln nor a style the line takes the theme's dk1 colour, at 12700 EMU, which is
  // one point.
  expect(plain.stroke).toEqual({ fill: { type: "solid", color: "#000000" }, width: 12_700 });
  expect(connector(`<a:ln w="5"/>`, style(0, 1)).stroke).toEqual({
    fill: { type: "solid", color: "#00FF00" },
    width: 5,
  });
  // An a:ln that sets nothing but an arrowhead keeps the width of 6350 from the theme's line.
  const arrow = connector(`<a:ln><a:tailEnd type="arrow"/></a:ln>`, style(0, 1));
  expect(arrow.stroke).toMatchObject({ width: 6350, tailEnd: { type: "arrow" } });
  // The key itself must be missing here; a stroke that is present but undefined would fail this
  // check.
  expect(connector("<a:ln><a:noFill/></a:ln>", style(0, 1))).not.toHaveProperty("stroke");
});

test("a picture has its crop, its shape and the film it stands for", () => {
  const picture = (nonVisual: string, fill: string, props = "") =>
    read<PictureElement>(
      `<p:pic><p:nvPicPr>${nonVisual}</p:nvPicPr><p:blipFill>${fill}</p:blipFill><p:spPr>${props}</p:spPr></p:pic>`,
    );
  const blip = `<a:blip r:embed="img"><a:alphaModFix amt="100000"/></a:blip>`;
  // Each value given here equals a default: full opacity, an empty crop, a plain rectangle and an
  // empty description. None of them may leave a field behind, which is why the whole element is
  // compared.
  expect(
    picture(`<p:cNvPr name="n" descr=""/>`, `${blip}<a:srcRect/>`, `<a:prstGeom prst="rect"/>`),
  ).toEqual({
    id: expect.stringMatching(/^pic_/),
    type: "picture",
    anchor,
    transform: { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false },
    name: "n",
    mediaRef: "ppt/media/slide.png",
  });
  // An image id without a relation gives an empty mediaRef instead of dropping the picture. Crop
  // values are thousandths of a percent, so -5000 becomes -0.05 and 10000 becomes 0.1. The
  // geometry with its adjust value comes from the layout, since the picture has none.
  expect(
    picture(
      `<p:nvPr><p:ph type="pic" idx="4"/><a:videoFile r:link="movie"/></p:nvPr>`,
      `<a:blip r:embed="lost"/><a:srcRect l="-5000" r="10000"/>`,
    ),
  ).toMatchObject({
    mediaRef: "",
    presetGeometry: "roundRect",
    adjust: { adj: 5 },
    srcRect: { l: -0.05, t: 0, r: 0.1, b: 0 },
    media: { kind: "video", target: "https://example.org/v", external: true },
  });
});

test("a group keeps the order of its visible children and hands them its fill", () => {
  // Builds a child with the holder names that belong to its kind, because the readers find id and
  // hidden only under the right holder.
  const child = (name: string, id: number, props = "", attributes = "") => {
    const nonVisual = { sp: "nvSpPr", pic: "nvPicPr", grpSp: "nvGrpSpPr" }[name];
    const properties = name === "grpSp" ? "grpSpPr" : "spPr";
    return `<p:${name}><p:${nonVisual}><p:cNvPr id="${id}" ${attributes}/></p:${nonVisual}><p:${properties}>${props}</p:${properties}></p:${name}>`;
  };
  const group = read<GroupElement>(
    `<p:grpSp><p:grpSpPr><a:xfrm><a:chOff x="5"/></a:xfrm>${solid("FF0000")}</p:grpSpPr>` +
      child("pic", 1) +
      child("sp", 2, "<a:grpFill/>") +
      child("sp", 3, "", `hidden="1"`) +
      `<p:grpSp><p:nvGrpSpPr><p:cNvPr id="4"/></p:nvGrpSpPr><p:grpSpPr><a:grpFill/></p:grpSpPr>${child("sp", 5, "<a:grpFill/>")}</p:grpSp>` +
      `${child("pic", 6)}</p:grpSp>`,
  );
  expect(group.childOffset).toEqual({ x: 5, y: 0, cx: 0, cy: 0 });
  // Child 3 is hidden and leaves no trace, while the others keep their document order.
  expect(group.children.map(({ nvId, type }) => [nvId, type])).toEqual([
    ["1", "picture"],
    ["2", "shape"],
    ["4", "group"],
    ["6", "picture"],
  ]);
  expect(group.children[0]?.anchor).toEqual({ spIndex: -1, originalXml: "", range: [0, 0] });
  const red = { type: "solid", color: "#FF0000" };
  expect(group.children[1]).toMatchObject({ fill: red });
  // The inner group has a:grpFill itself, so the red has to pass through two groups to reach the
  // shape.
  expect(group.children[2]).toMatchObject({ children: [{ fill: red }] });
});

// The first two cases are kept by the general path, which sets noChip. The three frames are kept
// by the frame reader, which still names their kind when the table or chart cannot be read.
test.each([
  [
    "a hidden shape",
    `<p:sp><p:nvSpPr><p:cNvPr hidden="true"/></p:nvSpPr></p:sp>`,
    { kind: "unknown", noChip: true },
  ],
  [
    "unreadable alternatives",
    "<mc:AlternateContent><mc:Choice><p:contentPart/></mc:Choice></mc:AlternateContent>",
    { kind: "unknown", noChip: true },
  ],
  [
    "an unknown frame",
    `<p:graphicFrame><p:xfrm><a:off x="3"/></p:xfrm></p:graphicFrame>`,
    { kind: "unknown", transform: { offset: { x: 3 } } },
  ],
  [
    "a table without rows",
    `<p:graphicFrame><a:graphic><a:graphicData uri="x/table"><a:tbl/></a:graphicData></a:graphic></p:graphicFrame>`,
    { kind: "table" },
  ],
  [
    "a chart that is lost",
    `<p:graphicFrame><a:graphic><a:graphicData uri="x/chart"/></a:graphic></p:graphicFrame>`,
    { kind: "chart" },
  ],
])("%s is kept as it is", (_, xml, expected) => {
  expect(read<PassthroughElement>(xml)).toMatchObject({ type: "passthrough", ...expected });
});

test("alternatives show the picture that stands in for them", () => {
  const picture = `<p:pic><p:blipFill><a:blip r:embed="img"/></p:blipFill></p:pic>`;
  // The frame in the choice has no content and reads as passthrough, so the reader must go on to
  // the fallback.
  const xml = `<mc:AlternateContent><mc:Choice><p:graphicFrame/></mc:Choice><mc:Fallback>${picture}</mc:Fallback></mc:AlternateContent>`;
  expect(read(xml)).toMatchObject({ type: "picture", mediaRef: "ppt/media/slide.png" });
  // An element without content gives nothing at all, not even a passthrough.
  expect(read("<p:sp/>")).toBeUndefined();
});

test("an embedded object shows its picture, or that of its legacy drawing", () => {
  // The object sits inside alternatives within the graphic data, so both the search for the object
  // and the one for its picture have to go below the first level.
  const frame = (object: string) =>
    `<p:graphicFrame><a:graphic><a:graphicData uri="x/ole"><mc:AlternateContent><mc:Choice>${object}</mc:Choice></mc:AlternateContent></a:graphicData></a:graphic></p:graphicFrame>`;
  const legacy = { ...ctx, vmlPreviews: new Map([["_x1", "ppt/media/old.wmf"]]) };
  const preview = (object: string) =>
    (readSlideElement(frame(object), anchor, legacy) as PassthroughElement).previewPicture
      ?.mediaRef;
  const picture = `<p:pic><p:blipFill><a:blip r:embed="img"/></p:blipFill></p:pic>`;
  // The picture in the frame wins even though _x1 also has a legacy drawing. Without it the
  // drawing is used, and an spid that is not in the map leaves no preview.
  expect(preview(`<p:oleObj spid="_x1">${picture}</p:oleObj>`)).toBe("ppt/media/slide.png");
  expect(preview(`<p:oleObj spid="_x1"/>`)).toBe("ppt/media/old.wmf");
  expect(preview(`<p:oleObj spid="_x2"/>`)).toBeUndefined();
});
