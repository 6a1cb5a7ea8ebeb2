/*
 * Checks the package layer on its own: how part paths are joined, what the archive reads and
 * keeps, and where a shape tree's text is cut. The archive tests run on small packages built in
 * memory, without opening a zip. The shape tree tests work on plain strings and check the names
 * and positions found in them.
 */
import { expect, test } from "vitest";
import { relsXml, smallArchive, smallPackage } from "../../testing/small-deck.ts";
import { imageRelsMap, PptxArchive } from "./archive.ts";
import { relsPathOf, resolveRelTarget } from "./part-paths.ts";
import { groupChildSpans, splitSpTree } from "./shape-tree.ts";

// A target with a leading slash counts from the package root; the others start in the source's
// folder. In the last row three steps up meet only one folder, ppt, and the extra ones change
// nothing.
test.each([
  [
    "ppt/slides/slide1.xml",
    "../slideLayouts/slideLayout2.xml",
    "ppt/slideLayouts/slideLayout2.xml",
  ],
  ["ppt/slides/slide1.xml", "/ppt/media/image1.png", "ppt/media/image1.png"],
  ["ppt/presentation.xml", "./x.xml", "ppt/x.xml"],
  ["ppt/presentation.xml", "../../../x.xml", "x.xml"],
])("from %s, %s is %s", (source, target, path) => {
  expect(resolveRelTarget(source, target)).toBe(path);
});

test("relationships stand beside their part", () => {
  expect(relsPathOf("ppt/presentation.xml")).toBe("ppt/_rels/presentation.xml.rels");
  expect(relsPathOf("x.xml")).toBe("_rels/x.xml.rels");
});

test("a presentation names its size and slides, and a slide its chain", () => {
  const archive = smallArchive({
    slides: ["<a/>", "<b/>"],
    presentation: `<p:sldSz cx="12192000"/>`,
    rels: [
      ["second", "slideLayout", "../slideLayouts/other.xml"],
      ["picture", "image", "../media/a&amp;b.png"],
    ],
  });
  const { size, slidePaths } = archive.readPresentation();
  // The height is left out of the presentation above, so the default of 6,858,000 must fill it
  // while the given width is kept.
  expect(size).toEqual({ cx: 12_192_000, cy: 6_858_000 });
  expect(slidePaths).toEqual(["ppt/slides/slide1.xml", "ppt/slides/slide2.xml"]);
  expect(archive.resolveSlideChain("ppt/slides/slide1.xml")).toEqual({
    layoutPath: "ppt/slideLayouts/slideLayout1.xml",
    masterPath: "ppt/slideMasters/slideMaster1.xml",
    themePath: "ppt/theme/theme1.xml",
  });
  expect(archive.resolveSlideChain("ppt/slides/none.xml")).toEqual({});
  expect([...imageRelsMap(archive, "ppt/slides/slide1.xml")]).toEqual([
    ["picture", "ppt/media/a&b.png"],
  ]);
});

test("changed relationships are read anew", () => {
  const archive = smallArchive();
  const path = "ppt/_rels/presentation.xml.rels";
  // This first reading fills the cache; without it the later ones could not show a stale result.
  expect(archive.readPresentation().slidePaths).toHaveLength(1);
  // The cache compares arrays by identity, so a part is changed by setting a new array.
  archive.entries.set(path, new TextEncoder().encode(relsXml([["other", "slide", "s.xml"]])));
  expect(archive.readRels("ppt/presentation.xml").has("other")).toBe(true);
  // The slide list depends on the relationships part too, and the id it names is no longer there.
  expect(archive.readPresentation().slidePaths).toEqual([]);
});

test.each([
  ["missing", undefined, "pptx: missing ppt/presentation.xml"],
  ["empty", "", "pptx: missing ppt/presentation.xml"],
  ["of another kind", "<w:document/>", "pptx: malformed presentation.xml"],
  ["not well-formed", "<p:presentation>", "pptx: malformed ppt/presentation.xml"],
])("a presentation part that is %s is refused", (_, text, message) => {
  const parts = smallPackage();
  parts.delete("ppt/presentation.xml");
  if (text !== undefined) parts.set("ppt/presentation.xml", new TextEncoder().encode(text));
  expect(() => new PptxArchive(parts).readPresentation()).toThrow(message);
});

const around = (tree: string) => `<?xml version="1.0"?><p:sld><p:cSld>${tree}</p:cSld></p:sld>`;

test.each([
  [
    "elements and what is between them",
    `<p:nvGrpSpPr/><p:sp a="1>"><p:sp/></p:sp> <!-- <p:sp> --><p:contentPart/><p:pic/><p:extLst/>`,
    ["p:sp", "p:pic"],
  ],
  ["neighbours", "<p:cxnSp/><p:grpSp><p:sp></p:sp></p:grpSp>", ["p:cxnSp", "p:grpSp"]],
  [
    "alternatives",
    `<mc:AlternateContent x='"'><mc:Choice/></mc:AlternateContent >`,
    ["mc:AlternateContent"],
  ],
  ["quoted tags", `<p:sp n="</p:spTree>"></p:sp><![CDATA[<p:sp>]]><?x <p:sp> ?>`, ["p:sp"]],
  ["no elements", "<p:nvGrpSpPr/>", []],
])("a shape tree is cut at its elements: %s", (_, tree, names) => {
  const xml = around(`<p:spTree>${tree}</p:spTree>`);
  const { bodyPrefix, elements, bodySuffix } = splitSpTree(xml);
  // The last element has no gapAfter: what follows it is in bodySuffix.
  const pieces = elements.map(({ start, end, gapAfter = "" }) => xml.slice(start, end) + gapAfter);
  expect(bodyPrefix + pieces.join("") + bodySuffix).toBe(xml);
  expect(elements.map(({ name }) => name)).toEqual(names);
  // With no element to cut at, the prefix runs up to the tree's closing tag.
  if (names.length === 0) expect(bodySuffix).toMatch(/^<\/p:spTree>/);
});

// In the last row the unclosed shape takes in the tree's closing tag, so the first one left over
// is that of p:cSld.
test.each([
  ["<p:spTree/>", "slide xml has no <p:spTree> element"],
  ["<p:spTree></p:sp></p:spTree>", "unexpected closing tag </p:sp> at spTree level"],
  ["<p:spTree><p:sp></p:spTree>", "unexpected closing tag </p:cSld> at spTree level"],
])("%s is no shape tree", (tree, message) => {
  expect(() => splitSpTree(around(tree))).toThrow(message);
});

test("a text that breaks off is no shape tree", () => {
  expect(() => splitSpTree("<p:spTree><p:sp>")).toThrow("slide xml: unterminated <p:spTree>");
});

test("a group's children are found one level at a time", () => {
  const inner = "<p:grpSp><p:pic></p:pic></p:grpSp>";
  // The inner group starts at 23, after tags of 9 and 14 characters; it is 34 long and the
  // alternatives 22, so the shape starts at 79.
  const group = `<p:grpSp><p:nvGrpSpPr/>${inner}<mc:AlternateContent/><p:sp/></p:grpSp>`;
  expect(groupChildSpans(group)).toEqual([
    { name: "p:grpSp", xml: inner, start: group.indexOf(inner) },
    { name: "p:sp", xml: "<p:sp/>", start: group.indexOf("<p:sp/>") },
  ]);
});
