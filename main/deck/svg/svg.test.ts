/*
 * Checks the SVG drawn for whole slides and for single elements. Most tests build a scene from
 * model elements, draw it, parse the markup again and look at elements found by name, so the order
 * of attributes or extra ones do not matter. The last tests leave drawing aside: one reads image
 * sizes from bytes, the other follows the imports of the drawer's own sources.
 */
import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { elementsOf, parseXml, textContent, type XmlElement } from "../../common/xml/tree.ts";
import type { Fill, PictureElement, SlideElement } from "../model/index.ts";
import {
  body,
  chart,
  emu,
  line,
  paragraph,
  placed,
  run,
  sceneOf,
  series,
  shape,
} from "../testing/models.ts";
import { imageSize } from "./image-size.ts";
import { drawElement, drawSlide } from "./index.ts";

/**
 * The media lookup returns the path unchanged, so a picture's `mediaRef` turns up as the image's
 * href.
 */
const svgOf = (elements: SlideElement[], idPrefix = "s") =>
  drawSlide(sceneOf(elements, {}, { media: path => path }), { idPrefix });
/**
 * Lists an element before its descendants, depth first, so index 0 of a search is the first match
 * in the document.
 */
const within = (element: XmlElement): XmlElement[] => [
  element,
  ...elementsOf(element).flatMap(within),
];
const named = (svg: string, name: string) =>
  within(parseXml(svg)).filter(element => element.name === name);
/**
 * Joins text in document order with nothing in between, which makes it fit for checking reading
 * order.
 */
const words = (element: XmlElement): string =>
  element.children
    .map(child => (typeof child === "string" ? textContent(child) : words(child)))
    .join("");
const picture = (more: Partial<PictureElement>): PictureElement => ({
  ...placed(),
  type: "picture",
  mediaRef: "a.png",
  ...more,
});

/**
 * The stops are listed from 1 down to 0; the case "stops rise" depends on that, as it expects the
 * red one first.
 */
const gradient: Fill = {
  type: "gradient",
  stops: [
    { pos: 1, color: "#0000FF" },
    { pos: 0, color: "#FF0000" },
  ],
};
const shadow = { color: "#000000", blurRad: emu(4), dist: emu(4), dirDeg: 45 };

test("nothing that a deck says becomes markup", () => {
  // Holds every character with a meaning in markup, and at the end a control character that XML
  // 1.0 does not allow.
  const evil = `"'/><script>&\u0001`;
  // The control character must vanish, while all the others must come back unchanged after
  // parsing.
  const shown = evil.slice(0, -1);
  const text = body([{ runs: [run(evil, { fontFamily: evil, color: evil, hyperlink: evil })] }], {
    wrap: false,
  });
  const svg = svgOf(
    [
      shape({ id: evil, text, fill: gradient }),
      picture({ descr: evil, mediaRef: evil }),
      {
        ...placed(0, 0, 400, 300),
        type: "chart",
        chart: chart("bar", [series([1])], { title: evil }),
      },
    ],
    evil,
  );
  expect(named(svg, "script")).toEqual([]);
  // The two are the shape's text and the chart's title.
  expect(
    named(svg, "text")
      .map(words)
      .filter(found => found === shown),
  ).toHaveLength(2);
  expect(named(svg, "image")[0]?.attributes.href).toBe(shown);
  // The prefix holds the same characters, and the pen has to encode them for the id to stay within
  // this set.
  expect(named(svg, "linearGradient")[0]?.attributes.id).toMatch(/^[\w-]+$/);
});

test("no id stands twice in a page of many drawings, and each drawing finds its own", () => {
  // Plain joining could confuse these names with a counter or with each other. Encoded, "a-0"
  // becomes `a_19_0` and "a_0" becomes `a_2n_0`.
  const elements = ["a", "a-0", "a_0"].map(id =>
    shape({ id, fill: gradient, shadow, stroke: line({ compound: "dbl" }) }),
  );
  const drawings = ["1", "1-", "11"].map(prefix => svgOf(elements, prefix));
  const ids = drawings.map(svg =>
    within(parseXml(svg)).flatMap(({ attributes }) => attributes.id ?? []),
  );
  // Three drawings of three shapes with four ids each. A repeated id would make the set smaller,
  // and a change in how many definitions a shape needs changes this number.
  expect(new Set(ids.flat()).size).toBe(36);
  // Compares the ids referred to with those defined, so both a dangling reference and an unused
  // definition fail. The leading d tells ids from colours such as #0000FF.
  for (const [i, svg] of drawings.entries())
    expect(new Set(svg.match(/(?<=#)d[\w-]+/g))).toEqual(new Set(ids[i]));
});

test("an element drawn alone is what the slide holds, also in a mirrored group", () => {
  const child = shape({ fill: gradient, text: body(["a"]) });
  const scene = sceneOf([
    { ...placed(0, 0, 100, 50, { flipH: true }), type: "group", children: [child] },
  ]);
  // The fallback is a text the slide does not contain, so a missing element fails the next check.
  const alone = drawElement(scene, child.id, { idPrefix: "s" }) ?? "none";
  // An exact match requires the same ids and the same knowledge of the mirroring group above, even
  // when that group is not drawn.
  expect(drawSlide(scene, { idPrefix: "s" })).toContain(alone);
  expect(parseXml(alone).attributes["data-id"]).toBe(child.id);
  // Mirrored once more, its text reads as usual.
  expect(alone).toContain(`<g transform="matrix(-1 0 0 1 100 0)"><text`);
  expect(drawElement(scene, "other", { idPrefix: "s" })).toBeUndefined();
});

test("words stand in reading order, and a pictograph bullet keeps a font that can show it", () => {
  const bullet = { type: "char", char: "§", font: "Wingdings" } as const;
  // `family` is what the metrics name as the font really shown; undefined means that none is
  // named.
  const scene = (family?: string) => {
    const metrics = {
      metrics: () => ({ ascent: 8, descent: 2, lineHeight: 10 }),
      measure: () => 5,
      displayFamily: () => family,
    };
    return sceneOf([shape({ text: body([paragraph("אב cd גד", { bullet })]) })], {}, { metrics });
  };
  const read = (family?: string) => words(parseXml(drawSlide(scene(family), { idPrefix: "s" })));
  // Shown in Arial, the bullet becomes an ordinary character; otherwise it keeps Wingdings and its
  // private code. The Hebrew words stay in logical order either way.
  expect([read("Arial"), read()]).toEqual(["▪אב cd גד", "\uF0A7אב cd גד"]);
});

test("a sign that another family draws is that of its own font", () => {
  // Two different codes, one from Wingdings and one from Symbol, must both give the same arrow, so
  // the code alone does not settle the sign.
  const signs = [
    paragraph("a", { bullet: { type: "char", char: "}", font: "Wingdings 3" } }),
    { runs: [run("Zn \uf0e0 b \uf0b3", { fontFamily: "Arial", signFont: "Wingdings" })] },
    { runs: [run("c \uf0ae d", { fontFamily: "Arial", signFont: "Symbol" })] },
  ];
  const metrics = {
    metrics: () => ({ ascent: 8, descent: 2, lineHeight: 10 }),
    measure: () => 1,
    displayFamily: () => "Arial",
  };
  const scene = sceneOf([shape({ text: body(signs) })], {}, { metrics });
  // Paragraphs are joined without a break, hence "⌑c".
  expect(words(parseXml(drawSlide(scene, { idPrefix: "s" })))).toBe("▸aZn → b ⌑c → d");
});

// Each case gives its title, an element, a tag name and the attributes that the first such tag
// must have. For the crop, a box of 100 by 50 gives a width of 100 / 0.5 = 200, x = -0.25 * 200 =
// -50 and a height of 50 / 0.5 = 100.
test.each<[string, SlideElement, string, object]>([
  ["stops rise", shape({ fill: gradient }), "stop", { "stop-color": "#FF0000" }],
  [
    "an ellipse needs no outline",
    shape({ presetGeometry: "ellipse", fill: gradient }),
    "ellipse",
    { rx: "50", ry: "25" },
  ],
  [
    "a rectangle without height shows its line",
    shape({ ...placed(0, 0, 100, 0), stroke: line() }),
    "line",
    { x2: "100" },
  ],
  [
    "a crop enlarges the image",
    picture({ srcRect: { l: 0.25, t: 0, r: 0.25, b: 0.5 } }),
    "image",
    { x: "-50", width: "200", height: "100" },
  ],
  [
    "an arrow head points along the last leg",
    shape({ presetGeometry: "bentConnector2", stroke: line({ tailEnd: { type: "triangle" } }) }),
    "polygon",
    { transform: "translate(100 50) rotate(90 0 0)", points: "0 0 -6 3 -6 -3" },
  ],
])("%s", (_, element, name, attributes) =>
  expect(named(svgOf([element]), name)[0]?.attributes).toMatchObject(attributes),
);

test("a page may give images other addresses", () => {
  const svg = drawSlide(sceneOf([picture({})], {}, { media: path => path }), {
    idPrefix: "s",
    imageAddress: url => `blob:${url}`,
  });
  expect(named(svg, "image")[0]?.attributes.href).toBe("blob:a.png");
});

test.each([
  ["PNG", "89504e470d0a1a0a0000000d494844520000012000000030", { w: 288, h: 48 }],
  ["JPEG", "ffd8ffe000040000ffc00011080030012003", { w: 288, h: 48 }],
  ["GIF", "47494638396120013000", { w: 288, h: 48 }],
  ["another kind", "01000000", undefined],
])("a tile's size is read from %s", (_, hex, size) => {
  // The data URL names no media type, so the format has to be recognised from the bytes.
  expect(imageSize(`data:;base64,${Buffer.from(hex, "hex").toString("base64")}`)).toEqual(size);
});

test("the drawer imports no package and nothing of Node, so that a page can hold it", () => {
  // A Set also visits what is added while it is looped over, so this walks the whole import graph;
  // a path already held is not added again, which ends cycles.
  const files = new Set([join(import.meta.dirname, "index.ts")]);
  for (const file of files)
    for (const [, target = ""] of readFileSync(file, "utf8").matchAll(
      /^(?:im|ex)port (?!type )[^;=(]*from "([^"]+)";/gm,
    )) {
      // Anything but a relative path, such as a package or a `node:` module, fails here, with the
      // importing file as the message.
      expect(target, file).toMatch(/^\./);
      files.add(join(dirname(file), target));
    }
  // Guards the test itself: if the pattern matched no imports, the loop would pass after one file.
  expect(files.size).toBeGreaterThan(10);
});
