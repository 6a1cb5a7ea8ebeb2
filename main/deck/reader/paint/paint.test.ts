/*
 * Checks the readers of fills, lines and effects on small pieces of markup, without an archive.
 * Helpers build the XML, and each case compares the whole record that comes back. The cases dwell
 * on what is easy to break: which fill wins, what defaults stand in for missing attributes, and
 * when the answer is undefined instead of an empty record. One shared context supplies theme,
 * pictures and group fill.
 */
import { expect, test } from "vitest";
import { parseXml } from "../../../common/xml/tree.ts";
import { themeXml } from "../../testing/small-deck.ts";
import type { SlideReadContext } from "../context.ts";
import { parseTheme } from "../theme/theme.ts";
import { readGlow, readReflection, readScene3D, readShadow } from "./effects.ts";
import { readFill } from "./fill.ts";
import { readLine } from "./line.ts";

/**
 * The keys of mediaRels are the relationship ids that the markup below uses in r:embed; any other
 * id is a missing picture.
 */
const ctx: SlideReadContext = {
  theme: parseTheme(themeXml()),
  mediaRels: new Map([
    ["png", "ppt/media/a.png"],
    ["svg", "ppt/media/a.svg"],
  ]),
  groupFill: { type: "solid", color: "#ABCDEF" },
};
/**
 * The readers look at the children of the element they get, so the markup under test is wrapped in
 * one.
 */
const props = (inner: string) => parseXml(`<p:spPr>${inner}</p:spPr>`);
const rgb = (val: string) => `<a:srgbClr val="${val}"/>`;
const solid = (val: string) => `<a:solidFill>${rgb(val)}</a:solidFill>`;
/**
 * A solid fill with a colour name that the theme does not resolve.
 */
const unknown = `<a:solidFill><a:schemeClr val="none"/></a:solidFill>`;
/**
 * The first stop is at the end, the second has no position and the third has no colour. The two in
 * `read` are thus what must be left, at 1 and 0 and still in this order.
 */
const stops = `<a:gsLst><a:gs pos="100000">${rgb("FFFFFF")}</a:gs><a:gs>${rgb("000000")}</a:gs><a:gs pos="5"/></a:gsLst>`;
const read = [
  { pos: 1, color: "#FFFFFF" },
  { pos: 0, color: "#000000" },
];
/**
 * `rest` follows the blip, as a:stretch and a:tile are its siblings.
 */
const picture = (blip: string, rest = "") => `<a:blipFill>${blip}${rest}</a:blipFill>`;
const png = (inner = "") => `<a:blip r:embed="png">${inner}</a:blip>`;
/**
 * What a plain picture gives; the cases spread it and add or replace what their markup changes.
 */
const image = { type: "image", mediaRef: "ppt/media/a.png", mode: "stretch" };

// Each row holds a name, the markup and the fill expected. toEqual treats a key set to undefined
// like a missing one, so rows leave out what is not set: full opacity, amt="100000", shows up as
// no alpha. An unknown solid colour moves on to the pattern, whereas a gradient without stops
// gives undefined despite the pattern after it.
test.each<[string, string, unknown]>([
  ["none, whatever follows", `${solid("FF0000")}<a:noFill/>`, { type: "none" }],
  ["the group's", "<a:grpFill/>", ctx.groupFill],
  [
    "the next one, for an unknown colour",
    `${unknown}<a:pattFill/>`,
    { type: "pattern", fg: "#000000", bg: "#FFFFFF", preset: "pct50" },
  ],
  [
    "a gradient down",
    `<a:gradFill>${stops}</a:gradFill>`,
    { type: "gradient", stops: read, angle: 5_400_000 },
  ],
  [
    "a gradient along a line",
    `<a:gradFill>${stops}<a:lin/></a:gradFill>`,
    { type: "gradient", stops: read, angle: 0 },
  ],
  [
    "a gradient from the middle",
    `<a:gradFill>${stops}<a:path path="circle"><a:fillToRect l="50000" r="50000"/></a:path></a:gradFill>`,
    { type: "gradient", stops: read, path: "circle", fillTo: { l: 0.5, t: 0, r: 0.5, b: 0 } },
  ],
  ["a gradient without colours", `<a:gradFill/><a:pattFill/>`, undefined],
  [
    "a picture",
    picture(
      png(`<a:alphaModFix amt="40000"/><a:lum bright="20000" contrast="0"/>`),
      "<a:stretch><a:fillRect/></a:stretch>",
    ),
    { ...image, alpha: 0.4, lum: { bright: 0.2, contrast: 0 } },
  ],
  [
    "tiles",
    picture(png(`<a:alphaModFix amt="100000"/><a:grayscl/>`), `<a:tile sx="50000"/>`),
    {
      ...image,
      mode: "tile",
      duotone: ["#000000", "#FFFFFF"],
      tile: { tx: 0, ty: 0, sx: 0.5, sy: 1, algn: "tl" },
    },
  ],
  [
    "a vector picture",
    picture(`<a:blip><a:extLst><a:ext><asvg:svgBlip r:embed="svg"/></a:ext></a:extLst></a:blip>`),
    { ...image, mediaRef: "ppt/media/a.svg" },
  ],
  [
    "two colours of two kinds, the darker first",
    picture(png(`<a:duotone>${rgb("000000")}<a:schemeClr val="lt1"/></a:duotone>`)),
    { ...image, duotone: ["#000000", "#FFFFFF"] },
  ],
  [
    "two colours of one kind, as written",
    picture(png(`<a:duotone>${rgb("FFFFFF")}${rgb("000000")}</a:duotone>`)),
    { ...image, duotone: ["#FFFFFF", "#000000"] },
  ],
  ["nothing, for a missing picture", picture(`<a:blip r:embed="x"/>`), undefined],
  ["nothing", "", undefined],
])("a fill is %s", (_, xml, fill) => expect(readFill(props(xml), ctx)).toEqual(fill));

/**
 * Without arguments that say anything this writes an empty a:ln, which the last row below needs.
 */
const line = (attributes: string, inner = "") => `<a:ln ${attributes}>${inner}</a:ln>`;

// The full row also covers two conversions: a head of type "none" disappears, and the tail's
// unknown width "xl" becomes "med". No stroke is passed as `under`, so a width without a fill
// yields undefined.
test.each<[string, string, unknown]>([
  [
    "as written",
    line(
      `w="25400" cap="rnd" cmpd="dbl"`,
      `${solid("FF0000")}<a:prstDash val="dash"/><a:bevel/><a:headEnd type="none"/><a:tailEnd type="arrow" w="xl" len="sm"/>`,
    ),
    {
      fill: { type: "solid", color: "#FF0000" },
      width: 25400,
      dash: "dash",
      cap: "round",
      compound: "dbl",
      join: "bevel",
      tailEnd: { type: "arrow", w: "med", len: "sm" },
    },
  ],
  ["none", line("", "<a:noFill/>"), "none"],
  ["left to the style by a mere width", line(`w="5"`), undefined],
  ["left to the style by an empty element", line(""), undefined],
])("a line is %s", (_, xml, expected) => expect(readLine(props(xml), ctx)).toEqual(expected));

test("a line takes what it lacks from the one under it", () => {
  const under = { fill: { type: "solid", color: "#111111" }, width: 9, dash: "dot" } as const;
  // The line's own width 5 replaces 9, while fill and dash come from below.
  expect(readLine(props(line(`w="5"`)), ctx, under)).toEqual({ ...under, width: 5 });
});

test("effects need a colour, and bare elements say nothing", () => {
  // With no outer shadow here the inner one is read, hence inner: true below, and 5,400,000 /
  // 60,000 gives 90 degrees. The reflection is bare on purpose.
  const effects = props(
    `<a:effectLst><a:innerShdw blurRad="5" dir="5400000">${rgb("000000")}</a:innerShdw>` +
      `<a:glow rad="9">${rgb("FF0000")}</a:glow><a:reflection/></a:effectLst>`,
  );
  expect(readShadow(effects, ctx)).toEqual({
    color: "#000000",
    blurRad: 5,
    dist: 0,
    dirDeg: 90,
    inner: true,
  });
  expect(readGlow(effects, ctx)).toEqual({ color: "#FF0000", radius: 9 });
  expect(readReflection(effects)).toBeUndefined();
  // A distance without a colour is not enough for a shadow.
  expect(
    readShadow(props("<a:effectLst><a:outerShdw dist='5'/></a:effectLst>"), ctx),
  ).toBeUndefined();
  // One attribute makes the reflection count: 50000 becomes 0.5 and the end position defaults to
  // 1.
  expect(readReflection(props(`<a:effectLst><a:reflection stA="50000"/></a:effectLst>`))).toEqual({
    blurRad: 0,
    startA: 0.5,
    endPos: 1,
    dist: 0,
  });
  // a:sp3d stands beside a:scene3d, not in it. The light has no rotation or direction and the
  // solid no z, so those keys are not expected.
  const scene = `<a:scene3d><a:camera prst="front"><a:rot lat="1"/></a:camera><a:lightRig rig="r"/></a:scene3d><a:sp3d extrusionH="7" prstMaterial="m"/>`;
  expect(readScene3D(props(scene), ctx)).toEqual({
    cameraPreset: "front",
    cameraRot: { lat: 1, lon: 0, rev: 0 },
    lightRig: "r",
    extrusionEmu: 7,
    material: "m",
  });
});
