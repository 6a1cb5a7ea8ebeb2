/*
 * Runs element ops on small decks built from XML strings, then checks the written XML, the live
 * model or the deck after it is reopened. An op that needs an element but names no target ends up
 * on e_2, the element with number 2. The tests start with looks and pictures, go on to frames,
 * connectors and groups, and end with links. The constants at the top are fragments that the table
 * of looks combines.
 */
import { expect, test } from "vitest";
import type { GroupElement, ShapeElement } from "../../model/index.ts";
import {
  alternatives,
  connector,
  deckOf,
  edited,
  elementOf,
  firstSlide,
  group,
  IMAGE_PATH,
  IMAGE_REL,
  picture,
  refusal,
  reopened,
  run,
  shape,
  writtenXml,
  xfrm,
} from "../../testing/edited-deck.ts";
import { slideXml } from "../../testing/small-deck.ts";
import { editPart, getShapeLink, listRunLinks, listShapeLinks } from "../../writers/index.ts";
import type { EditOp } from "../index.ts";

const red = `<a:srgbClr val="FF0000"/>`;
const faded = `<a:solidFill><a:schemeClr val="tx1"><a:lumMod val="5"/><a:alpha val="40000"/></a:schemeClr></a:solidFill>`;
const stops = [
  { pos: -1, color: "#FF0000" },
  { pos: 1, color: "#FF0000" },
];
const list = `<a:gsLst><a:gs pos="0">${red}</a:gs><a:gs pos="100000">${red}</a:gs></a:gsLst>`;
const tiled = (inside: string) => `<a:gradFill flip="xy">${inside}<a:tileRect/></a:gradFill>`;
const linear = tiled(`<a:gsLst/><a:lin ang="1" scaled="0"/>`);
/**
 * The outline has its own fill, dash and arrow head, to show what an op replaces: a new stroke
 * without a dash drops the dots, as it means solid, but keeps the arrow.
 */
const dashed = (fill: string) =>
  `<a:ln w="9">${fill}<a:prstDash val="dot"/><a:tailEnd type="arrow"/></a:ln>`;
const box = { x: 1100, y: 2200, cx: 500, cy: 400 };

// A color of six digits keeps the old alpha, while the last FF in #FF0000FF says opaque and
// removes it. Angles wrap into one positive turn of 21,600,000: -60,000 gives 21,540,000, and a
// shadow at -45 degrees gives 315 × 60,000 = 18,900,000. A width of 2.5 is rounded to 3, and a
// stop at -1 is clamped to 0.
test.each<[look: string, op: EditOp, expected: string]>([
  [
    faded,
    { op: "setFill", fill: "#ff0000" },
    `<a:solidFill><a:srgbClr val="FF0000"><a:alpha val="40000"/></a:srgbClr></a:solidFill>`,
  ],
  [faded, { op: "setFill", fill: "#FF0000FF" }, `<a:solidFill>${red}</a:solidFill>`],
  [dashed(faded), { op: "setFill", fill: "none" }, `<a:noFill/>${dashed(faded)}`],
  [
    linear,
    { op: "setFill", fill: { stops, angle: -60_000 } },
    tiled(`${list}<a:lin ang="21540000" scaled="0"/>`),
  ],
  [
    linear,
    { op: "setFill", fill: { stops, radial: true } },
    tiled(
      `${list}<a:path path="circle"><a:fillToRect l="50000" t="50000" r="50000" b="50000"/></a:path>`,
    ),
  ],
  [dashed(faded), { op: "setStroke", stroke: null }, dashed("<a:noFill/>")],
  [
    dashed(""),
    { op: "setStroke", stroke: { color: "#FF0000", widthEmu: 2.5, cap: "rnd", join: "bevel" } },
    `<a:ln cap="rnd" w="3"><a:solidFill>${red}</a:solidFill><a:bevel/><a:tailEnd type="arrow"/></a:ln>`,
  ],
  [
    `<a:effectLst><a:softEdge rad="1"/></a:effectLst>`,
    { op: "setEffects", effects: { shadow: { color: "#FF0000", dist: 3, dirDeg: -45 } } },
    `<a:effectLst><a:outerShdw dist="3" dir="18900000" rotWithShape="0">${red}</a:outerShdw><a:softEdge rad="1"/></a:effectLst>`,
  ],
  [
    `<a:effectLst><a:softEdge rad="1"/></a:effectLst><a:sp3d/>`,
    { op: "setEffects", effects: { softEdge: null } },
    "<a:sp3d/>",
  ],
])("a look is merged into the old one: %#", (look, op, expected) => {
  expect(writtenXml(edited(deckOf(shape(2, { look })), op))).toContain(
    `</a:prstGeom>${expected}</p:spPr>`,
  );
});

test.each<EditOp>([
  { op: "setFill", fill: "red" },
  { op: "setFill", fill: { rawFillXml: "<a:noFill/>" } },
  { op: "setStroke", stroke: { color: "#000000", widthEmu: 1, dash: `"/>` } },
  { op: "setShapeGeometry", prst: "banana" },
  { op: "setEffects", effects: { glow: { color: "#000000" } } },
  { op: "setEffects", effects: {} },
  { op: "setImageFill", source: { mediaPath: "ppt/../secret.png" } },
  { op: "setTransform", box: { ...box, cx: Number.NaN } },
  { op: "setTransform", box: { ...box, cx: -1 } },
  { op: "setFont", font: { fontSizePt: 0 } },
  { op: "setText", paragraphs: [{ runs: [{ text: "a" }], level: 9 }] },
])("what a file cannot hold is refused: %j", op => {
  // A field name follows the open quote, so the refusal has to come from the check of a field and
  // not from a writer that turned the edit down.
  expect(refusal(deckOf(shape(2)), op)).toMatch(`op "${op.op}" needs "`);
});

test("a shadow that comes from the style can be removed", () => {
  const styled = shape(2).replace("</p:spPr>", `$&<p:style><a:effectRef idx="2"/></p:style>`);
  // The shape has no effect list of its own to take the shadow from, so its reference into the
  // theme is set to 0, which stands for no effect.
  const opened = edited(deckOf(styled), { op: "setEffects", effects: { shadow: null } });
  expect(writtenXml(opened)).toContain(`<a:effectRef idx="0"/>`);
});

test("a shadow that comes from the style stays beside a new glow", async () => {
  const opened = deckOf(
    shape(2).replace("</p:spPr>", `$&<p:style><a:effectRef idx="1"/></p:style>`),
  );
  const shadow = `<a:effectLst><a:outerShdw dist="7">${red}</a:outerShdw></a:effectLst>`;
  editPart(opened.archive, "ppt/theme/theme1.xml", xml => xml.replace("<a:effectLst/>", shadow));
  const effects = { glow: { color: "#00FF00", radius: 5 } };
  // Reopened so that the changed theme is read. An effect list on the shape overrides the one from
  // its style, so a list with only the glow would lose the shadow; the theme's shadow has to be
  // copied along.
  const glowing = edited(await reopened(opened), { op: "setEffects", effects });
  expect(elementOf(await reopened(glowing))).toMatchObject({ ...effects, shadow: { dist: 7 } });
});

test("a picture is cropped and faded, and made whole again", () => {
  const opened = deckOf([picture(2), IMAGE_REL]);
  edited(
    opened,
    { op: "setPictureSrcRect", srcRect: { l: 0.1, r: 0.2 } },
    { op: "setPictureOpacity", opacity: 0.5 },
  );
  expect(writtenXml(opened)).toContain(
    `<a:alphaModFix amt="50000"/></a:blip><a:srcRect l="10000" r="20000"/><a:stretch>`,
  );
  // Fractions are written in 100,000ths. An opacity of 0.9995 already counts as whole, and a crop
  // with all four sides at 0 is no crop, so both elements vanish from the XML.
  edited(
    opened,
    { op: "setPictureOpacity", opacity: 0.9995 },
    { op: "setPictureSrcRect", srcRect: { l: 0 } },
  );
  expect(writtenXml(opened)).not.toMatch(/alphaModFix|srcRect/);
});

test("a picture fill shares a picture that is there, and takes it along when it was the last to show it", () => {
  const opened = deckOf([shape(2) + picture(3), IMAGE_REL]);
  edited(
    opened,
    { op: "setImageFill", source: { mediaPath: IMAGE_PATH } },
    { op: "deleteElement", target: { slide: 0, el: "e_3" } },
  );
  expect(elementOf<ShapeElement>(opened).fill).toMatchObject({ mediaRef: IMAGE_PATH });
  // The image outlives the deleted picture because the fill still shows it. Clearing the fill ends
  // its last use, and the part goes too.
  expect(edited(opened, { op: "setFill", fill: "none" }).archive.has(IMAGE_PATH)).toBe(false);
});

test.each([
  ["a shape with an empty frame", shape(2, { at: "<a:xfrm/>" }), 1],
  ["a group without a frame", group(2, shape(3)).replace(/<a:xfrm>.*?<\/a:xfrm>/, ""), 1],
  ["both alternatives", alternatives(shape(2)), 2],
])("a move is written into the element's own frame: %s", async (_, xml, frames) => {
  const opened = await reopened(edited(deckOf(xml), { op: "setTransform", box, rotDeg: -15 }));
  expect(elementOf(opened).transform).toMatchObject({ offset: box, rot: -900_000 });
  // Counts written frames and leftover empty ones together: a new frame beside an empty one would
  // make 2 where 1 is wanted. A shape with two alternatives needs the move in both.
  expect(writtenXml(opened).match(/x="1100"|<a:xfrm\/>/g)).toHaveLength(frames);
});

test("a glued connector follows its shape, until it is let go", () => {
  const opened = deckOf(shape(2) + connector(3));
  const line = {
    op: "setConnectorEndpoints",
    target: { slide: 0, el: "e_3" },
    p1: { x: 0, y: 0 },
    p2: { x: 100, y: 3000 },
  };
  edited(opened, { ...line, start: { targetId: "e_2", idx: 3 } }, { op: "setTransform", box });
  // Point 3 of a rectangle is the middle of its right side: 1100 + 500 = 1600 and 2200 + 400 / 2 =
  // 2400. The far end stays at (100, 3000), so the box is 1500 by 600, and flipH is set because
  // the start lies to the right of the end.
  expect(elementOf(opened, 3).transform).toEqual({
    offset: { x: 100, y: 2400, cx: 1500, cy: 600 },
    rot: 0,
    flipH: true,
    flipV: false,
  });
  edited(opened, { ...line, start: null }, { op: "setTransform", box });
  expect(elementOf(opened, 3).transform.offset).toEqual({ x: 0, y: 0, cx: 100, cy: 3000 });
});

test("a turned connector keeps its far end when it follows a shape", () => {
  // From (500, 1000), the foot of the shape, down to (100, 2000).
  const elbow = connector(3, `<a:stCxn id="2" idx="2"/>`).replace(
    xfrm(),
    xfrm(-200, 1300, 1000, 400).replace("<a:xfrm", `$& rot="5400000"`),
  );
  const opened = edited(deckOf(shape(2) + elbow), {
    op: "setTransform",
    box: { x: 200, y: 0, cx: 1000, cy: 1000 },
  });
  // The foot of the moved shape is (700, 1000) and the far end stays at (100, 2000), so their
  // middle is (400, 1500). As shown, the box is 600 wide and 1000 high; before its quarter turn
  // that is 1000 by 600 from (-100, 1200).
  expect(elementOf(opened, 3).transform).toEqual({
    offset: { x: -100, y: 1200, cx: 1000, cy: 600 },
    rot: 5_400_000,
    flipH: false,
    flipV: false,
  });
});

test("a line keeps its place on an oval or a group that is moved, and its other end", () => {
  const oval = shape(2).replace(`"rect"`, `"ellipse"`);
  // From (250, 1000), on the oval, to (5000, 5000), on a turned shape.
  const line = connector(4, `<a:stCxn id="2" idx="3"/><a:endCxn id="3" idx="1"/>`).replace(
    xfrm(),
    xfrm(250, 1000, 4750, 4000),
  );
  const turned = shape(3, {
    at: xfrm(5000, 4500, 1000, 1000).replace("<a:xfrm", `$& rot="60000"`),
  });
  const moved = { x: 100, y: 200, cx: 2000, cy: 1000 };
  // The start keeps its share of the oval's box, a quarter of the width and the full height: 100 +
  // 0.25 × 2000 = 600 and 200 + 1000 = 1200. The end stays at (5000, 5000), which leaves 4400 by
  // 3800.
  const carried = { x: 600, y: 1200, cx: 4400, cy: 3800 };
  for (const [slide, el] of [
    [oval + turned + line, "e_2"],
    [group(9, oval).replace(/<a:xfrm>.*?<\/a:xfrm>/, xfrm()) + turned + line, "e_9"],
  ] as const) {
    const opened = edited(deckOf(slide), {
      op: "setTransform",
      target: { slide: 0, el },
      box: moved,
    });
    expect(elementOf(opened, 4).transform.offset).toEqual(carried);
  }
});

// Connection points are numbered per geometry: the middle of the right side is 3 on a rectangle or
// a diamond and 6 on an ellipse. A triangle has no point there, so the start is let go.
test.each([
  ["ellipse", { start: { id: 2, idx: 6 }, end: { id: 3, idx: 1 } }],
  ["diamond", { start: { id: 2, idx: 3 }, end: { id: 3, idx: 1 } }],
  ["triangle", { end: { id: 3, idx: 1 } }],
])(
  "a line at the right side of a shape that becomes a %s is glued there, or let go",
  (prst, wanted) => {
    const glue = `<a:stCxn id="2" idx="3"/><a:endCxn id="3" idx="1"/>`;
    const opened = deckOf(shape(2) + shape(3) + connector(4, glue));
    const changed = edited(opened, { op: "setShapeGeometry", prst });
    expect(elementOf(changed, 4)).toMatchObject({ connection: wanted });
    // `toMatchObject` accepts extra keys, so the missing start of the triangle needs a check of
    // its own.
    expect("start" in (elementOf<ShapeElement>(changed, 4).connection ?? {})).toBe(
      "start" in wanted,
    );
  },
);

test("lines move once with the shapes that they join, in any order", () => {
  const oval = (id: number, x: number) =>
    shape(id, { at: xfrm(x, 0) }).replace(`"rect"`, `"ellipse"`);
  const line = connector(4, `<a:stCxn id="2" idx="6"/><a:endCxn id="3" idx="2"/>`);
  // Integer keys are listed in ascending order, so the moves run 2, 3, 4 and then, reversed, 4, 3,
  // 2.
  const elements = { 2: [0, 1000], 4: [1000, 3000], 3: [4000, 1000] } as const;
  const moves = Object.entries(elements).map(([id, [x, cx]]) => ({
    op: "setTransform",
    target: { slide: 0, el: `e_${id}` },
    box: { x: x + 70, y: 0, cx, cy: id === "4" ? 0 : 1000 },
  }));
  for (const ops of [moves, moves.toReversed()]) {
    const opened = deckOf(
      oval(2, 0) + line.replace(xfrm(), xfrm(1000, 500, 3000, 0)) + oval(3, 4000),
    );
    const along = ops.map(op =>
      op.target.el === "e_4" ? { ...op, box: { ...op.box, y: 500 } } : op,
    );
    // In the reversed run the line is already at 1070 when its shapes move; shifting it by their
    // 70 again would put it at 1140.
    expect(elementOf(edited(opened, ...along), 4).transform.offset).toMatchObject({
      x: 1070,
      cx: 3000,
    });
  }
});

test("lines let go of a shape that is deleted, also those in groups", async () => {
  const glue = `<a:stCxn id="2" idx="0"/><a:endCxn id="5" idx="0"/>`;
  const opened = deckOf(shape(2) + connector(3, glue) + group(4, shape(5) + connector(6, glue)));
  edited(opened, { op: "deleteElement" });
  expect(writtenXml(opened)).not.toContain("stCxn");
  const kept = { end: { id: 5, idx: 0 } };
  // Only the start, glued to the deleted shape, is gone. The end stays glued to shape 5, in the
  // live model as well as after reopening.
  for (const deck of [opened, await reopened(opened)]) {
    expect(elementOf<ShapeElement>(deck, 3).connection).toEqual(kept);
    expect(elementOf<GroupElement>(deck, 4).children[1]).toMatchObject({ connection: kept });
  }
});

test("a turned shape stays where it is when it is flipped", () => {
  const opened = edited(
    deckOf(shape(2)),
    { op: "setTransform", box, rotDeg: 90 },
    { op: "flipElements", els: ["e_2", "gone"], axis: "h" },
  );
  expect(elementOf(opened).transform).toEqual({
    offset: box,
    rot: 5_400_000,
    flipH: true,
    flipV: false,
  });
});

test("a child is placed in its group's space, also when another has the same number", async () => {
  const opened = deckOf(group(2, shape(3) + shape(3)));
  const el = elementOf<GroupElement>(opened).children[1]?.id;
  edited(opened, { op: "setTransform", target: { slide: 0, el }, group: "e_2", absBox: box });
  // The group stands at (1000, 2000) and shows its content at half size, so x is (1100 - 1000) × 2
  // = 200, y is (2200 - 2000) × 2 = 400, and the sizes double. The first child has the same number
  // and must not move.
  expect(
    elementOf<GroupElement>(await reopened(opened)).children.map(child => child.transform.offset),
  ).toEqual([
    { x: 0, y: 0, cx: 1000, cy: 1000 },
    { x: 200, y: 400, cx: 1000, cy: 800 },
  ]);
});

test("elements are grouped in the order given, and what stood between them stays", () => {
  const opened = deckOf(
    `${shape(2)}<p:contentPart/>${shape(3, { at: xfrm(500, 2000) })}${shape(4)}`,
  );
  edited(opened, { op: "groupElements", els: ["e_3", "e_2", "e_3"] });
  // The group's frame spans both shapes, x from 0 to 1500 and y from 0 to 3000. The id named twice
  // counts once.
  expect(firstSlide(opened).elements).toMatchObject([
    { name: "n4" },
    {
      name: "Group 5",
      transform: { offset: { cx: 1500, cy: 3000 } },
      children: [{ name: "n3" }, { name: "n2" }],
    },
  ]);
  expect(writtenXml(opened)).toContain("<p:contentPart/>");
});

test("a dissolved group leaves all its children where they showed, hidden ones and alternatives too", () => {
  const children =
    shape(3).replace(`name="n3"`, `$& hidden="1"`) +
    shape(4, { at: xfrm(200, 400, 1000, 800) }) +
    alternatives(shape(5));
  const { elements } = firstSlide(edited(deckOf(group(2, children)), { op: "ungroupElement" }));
  const corner = { x: 1000, y: 2000, cx: 500, cy: 500 };
  expect(elements.map(({ transform }) => transform.offset)).toEqual([corner, box, corner]);
});

// The child fills the top left quarter of the group. A quarter turn takes it to the top right, and
// the turns add up: 5,400,000 + 600,000 = 6,000,000. A mirror reverses the child's own turn, hence
// -600,000. With flipV the child first goes to the bottom left, then the turn brings it to the top
// left, at 5,400,000 - 600,000 = 4,800,000.
test.each([
  [`rot="5400000"`, { offset: { x: 1500, y: 2000 }, rot: 6_000_000, flipH: false }],
  [`flipH="1"`, { offset: { x: 1500, y: 2000 }, rot: -600_000, flipH: true }],
  [`rot="5400000" flipV="1"`, { offset: { x: 1000, y: 2000 }, rot: 4_800_000, flipV: true }],
])(
  "the child of a group with %s keeps its place, its turn and the group's fill",
  (turn, transform) => {
    // `grpFill` takes its paint from the group, which is gone afterwards, so the child has to end
    // up with the red itself.
    const child = shape(3, { look: "<a:grpFill/>" }).replace("<a:xfrm", `$& rot="600000"`);
    const xml = group(2, child)
      .replace("<a:xfrm", `$& ${turn}`)
      .replace("</p:grpSpPr>", `<a:solidFill>${red}</a:solidFill>$&`);
    expect(elementOf(edited(deckOf(xml), { op: "ungroupElement" }), 3)).toMatchObject({
      transform,
      fill: { color: "#FF0000" },
    });
  },
);

test("an element's link replaces its own old one, and leaves those of words and children alone", () => {
  const text = `<a:p>${run("a", `<a:rPr><a:hlinkClick r:id="rId5"/></a:rPr>`)}</a:p>`;
  const opened = deckOf(
    [group(2, shape(3, { text })), ["rId5", "hyperlink", "https://word", "External"]],
    "",
  );
  const [word, jump] = [
    { kind: "url", url: "https://word" },
    { kind: "slide", slideIndex: 1 },
  ];
  edited(
    opened,
    { op: "setLink", link: { kind: "url", url: "https://old" } },
    { op: "setLink", link: jump },
  );
  expect(listShapeLinks(opened, 0).map(link => link.target)).toEqual([jump, word]);
  edited(opened, { op: "setLink", link: null }, { op: "setLink" });
  expect([getShapeLink(opened, 0, "e_2"), listRunLinks(opened, 0)]).toMatchObject([
    null,
    [{ runIndex: 0, target: word }],
  ]);
  // The relationships of the replaced and removed links are gone, while rId5 stays because the
  // word still uses it.
  expect([...opened.archive.readRels("ppt/slides/slide1.xml").keys()]).toEqual(["rId1", "rId5"]);
});

test("a button that jumps leads to the slide that the show has there, past hidden ones", () => {
  const jumps = ["first", "previous", "next", "last"];
  const buttons = jumps.map((jump, i) =>
    shape(i + 2).replace(
      /(<p:cNvPr .*?)\/>/,
      `$1><a:hlinkClick r:id="" action="ppaction://hlinkshowjump?jump=${jump}slide"/></p:cNvPr>`,
    ),
  );
  const hidden = slideXml("", { attributes: ` show="0"` });
  const opened = deckOf(buttons.join(""), hidden, buttons.join(""), "", buttons.join(""));
  const targets = (slide: number) =>
    listShapeLinks(opened, slide).map(({ target }) => "slideIndex" in target && target.slideIndex);
  // Slide 1 is hidden, so next from 0 is 2 and previous from 2 is 0. Previous on the first slide
  // stays at 0, while next on the last one is not listed, which leaves three targets.
  expect([0, 2, 4].map(targets)).toEqual([
    [0, 0, 2, 4],
    [0, 0, 3, 4],
    [0, 3, 4],
  ]);
});
