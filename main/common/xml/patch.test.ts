/*
 * Checks edits of XML as exact strings, so that quotes, spaces and comments outside an edit are
 * seen to stay as they were.
 */
import { expect, test } from "vitest";
import { editElements, putChild, withAttributes, xmlElement } from "./patch.ts";

test("a new element has its values escaped and rounded, and holds nothing that XML forbids", () => {
  // Halves round upward: 2.5 gives 3 and -2.5 gives -2.
  const attributes = { a: `<"&\n\0\ud800😀`, b: 2.5, c: -2.5, d: undefined, e: null };
  expect(xmlElement("x", attributes)).toBe(`<x a="&lt;&quot;&amp;&#10;😀" b="3" c="-2"/>`);
});

test.each([
  [`<x a='>' b="1"><y b="1"/></x>`, { b: 2 }, "first", `<x a='>' b="2"><y b="1"/></x>`],
  [`<x a="1" ab="2"/>`, { a: null, ab: undefined }, "first", `<x ab="2"/>`],
  [`<x a="1"/>`, { b: "$&", c: 1 }, "first", `<x c="1" b="$&amp;" a="1"/>`],
  [`<?xml v="1"?><x a="1" >`, { b: 1 }, "last", `<?xml v="1"?><x a="1" b="1" >`],
] as const)("attributes are set on the element itself: %s", (xml, attributes, place, expected) => {
  expect(withAttributes(xml, attributes, place)).toBe(expected);
});

test.each([
  [`<x k="1"/>`, `<x k="1"><b/></x>`],
  ["<x><a><c/></a><!--<d/>--><d/></x>", "<x><a><c/></a><!--<d/>--><b/><d/></x>"],
  ["<x><c>old</c><d/></x>", "<x><b/><d/></x>"],
])("a child goes where the order wants it: %s", (xml, expected) => {
  // In this order b and c share a place, so c is replaced; d ranks behind them, so b goes in front
  // of it.
  expect(putChild(xml, "<b/>", ["a", ["b", "c"], "d"])).toBe(expected);
});

test("elements are edited at any depth, each with all it holds", () => {
  // The inner b goes with its outer one, so the b within c gets index 1.
  expect(editElements("<x><b><b/></b><c><b/></c><bb/></x>", "b", (_, i) => `${i}`)).toBe(
    "<x>0<c>1</c><bb/></x>",
  );
});
