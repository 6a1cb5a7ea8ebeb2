/*
 * Checks which entry of a layout or master a slide's placeholder is matched to, and from which
 * layer each inherited property is taken. The helpers build shapes as XML strings and parse them
 * into tables, so the lookups run on what the parser really returns. Most expected values are
 * marks, such as an x or a font size, that tell which shape was found.
 */
import { expect, test } from "vitest";
import { slideXml } from "../../testing/small-deck.ts";
import {
  findPlaceholderAnchor,
  findPlaceholderFill,
  findPlaceholderGeometry,
  findPlaceholderTextStyle,
  findPlaceholderTransform,
  parsePlaceholders,
  placeholderInsets,
  placeholderStyleChain,
  placeholderTransform,
} from "./placeholders.ts";

/** A placeholder shape: its p:ph, what stands in its p:spPr, its body properties and list style. */
function ph(attributes: string, { props = "", bodyPr = "", levels = "" } = {}): string {
  return (
    `<p:sp><p:nvSpPr><p:nvPr><p:ph ${attributes}/></p:nvPr></p:nvSpPr><p:spPr>${props}</p:spPr>` +
    `<p:txBody><a:bodyPr ${bodyPr}/><a:lstStyle>${levels}</a:lstStyle></p:txBody></p:sp>`
  );
}
/**
 * An a:off without an a:ext is enough for the parser to record a transform, so x alone can mark a
 * shape.
 */
const at = (x: number) => `<a:xfrm><a:off x="${x}" y="0"/></a:xfrm>`;
/**
 * Written in hundredths of a point: `size(2000)` reads back as 20.
 */
const size = (sz: number) => `<a:lvl1pPr><a:defRPr sz="${sz}"/></a:lvl1pPr>`;
const table = (...shapes: string[]) =>
  parsePlaceholders(slideXml(shapes.join(""), { root: "p:sldLayout" }), undefined);

test("a slide's placeholder finds its counterpart by type and number, number, type, then family", () => {
  const layout = table(
    ph(`type="title"`, { props: at(1) }),
    ph(`type="body" idx="1"`, { props: at(2) }),
    ph(`type="pic" idx="7"`, { props: at(3) }),
    ph("", { props: at(4) }),
    ph(`type="dt" idx="9"`, { props: at(5) }),
    ph(`type="body" idx="8"`),
  );
  const xOf = (type?: string, idx?: string) =>
    findPlaceholderTransform(layout, { type, idx })?.offset.x;
  // Without a place of its own it stands where the master says, not on its neighbour.
  expect(xOf("body", "8")).toBeUndefined();
  // Number goes before type: `pic` 1 lands on the body numbered 1 (x 2), while `pic` 5 finds no
  // such number and takes the picture (x 3). An empty key means a body without a number (x 4).
  // `subTitle` 99 ends at the first of the body family (x 2), and `ftr` belongs to no family.
  expect(
    [
      ["title"],
      ["ctrTitle"],
      ["obj", "1"],
      ["pic", "1"],
      ["pic", "5"],
      [],
      ["subTitle", "99"],
      ["dt"],
      ["ftr"],
    ].map(([type, idx]) => xOf(type, idx)),
  ).toEqual([1, 1, 2, 2, 3, 4, 2, 5, undefined]);
});

test("anchors are not looked up by number alone", () => {
  const layout = table(
    ph(`type="body" idx="3"`, { bodyPr: `anchor="b"`, levels: size(1800) }),
    ph(`type="body" idx="1"`, { bodyPr: `anchor="t"`, levels: size(2000) }),
  );
  const key = { type: "obj", idx: "1" };
  expect(findPlaceholderTextStyle(layout, key)?.levels[0]?.fontSize).toBe(20);
  // No entry has the type `obj`, so the first of the body family with an anchor answers, which is
  // number 3 and not number 1.
  expect(findPlaceholderAnchor(layout, key)).toBe("bottom");
});

test("each property comes from the nearest layer that has it", () => {
  const solid = `<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>`;
  const layers = {
    layoutPlaceholders: table(ph(`type="pic"`, { bodyPr: `lIns="0"` })),
    masterPlaceholders: table(
      ph(`type="pic"`, {
        props: `${at(5)}<a:prstGeom prst="roundRect"/>${solid}`,
        bodyPr: `lIns="9" rIns="9"`,
        levels: size(1200),
      }),
    ),
    masterTextStyles: { body: { levels: [] }, other: { levels: [{ fontSize: 1 }] } },
  };
  const key = { type: "pic" };
  expect(placeholderTransform(layers, key)?.offset.x).toBe(5);
  expect(placeholderInsets(layers, key)).toEqual({ l: 0, r: 9 });
  // The layout's picture is found but has no fill, so the search goes on to the master.
  expect(findPlaceholderFill(layers, key)?.layer).toBe("master");
  // A layout's rectangle is a shape too.
  expect(findPlaceholderGeometry(layers, key)).toBeUndefined();
  // The layout's list style is empty and drops out. A picture is neither title nor body, so the
  // master's `other` styles come last.
  expect(placeholderStyleChain(layers, key).map(({ levels }) => levels[0]?.fontSize)).toEqual([
    12, 1,
  ]);
});

test("a layout that cannot be read has no placeholders", () => {
  expect(parsePlaceholders("<p:sldLayout>", undefined)).toEqual({ entries: [] });
});
