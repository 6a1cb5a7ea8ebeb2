/*
 * Checks the two ways of reading XML against small texts: the scanner, which gives places in the
 * raw text, and the parser, which gives a tree with decoded values. Scans are followed tag by tag
 * from one end to the next start, and places are checked by slicing the text with them. Escaping
 * is held to reading back through either way.
 */
import { expect, test } from "vitest";
import {
  attributeOf,
  attributeSpans,
  decodeXml,
  escapeXmlAttribute,
  escapeXmlText,
  findElement,
  findTag,
  nextTag,
  siblingsFrom,
  type XmlTag,
} from "./tags.ts";
import { childrenNamed, firstChild, parseXml, textContent, tryParseXml } from "./tree.ts";

// `&amp;#65;` becomes `&#65;` and stops there, while a plain `&#65;` becomes A. The CDATA section
// is not decoded and joins the texts on both sides of it, so the second element has a single
// child.
test("a tree keeps names, order and spaces, and decodes text once", () => {
  const root = parseXml(
    `\ufeff<?xml version="1.0"?><p:r><a:t b="&lt;1&#10;"> 007 </a:t>x<!-- <no/> --><a:t>&amp;#65;&#65;<![CDATA[<&amp;]]>!</a:t></p:r>`,
  );
  expect(root.children).toEqual([
    { name: "a:t", attributes: { b: "<1\n" }, children: [" 007 "] },
    "x",
    { name: "a:t", attributes: {}, children: ["&#65;A<&amp;!"] },
  ]);
  expect(childrenNamed(root, "a:t").map(textContent)).toEqual([" 007 ", "&#65;A<&amp;!"]);
  // Only the first `b` is entered. It is empty, and the search does not go on to the second one,
  // which has a `c`.
  expect(firstChild(parseXml("<a><b/><b><c/></b></a>"), "b", "c")).toBeUndefined();
});

// The nested text is well-formed, and fails only because 5000 levels are more than the 1000 that
// `parseXml` allows by default.
test.each([
  ["an unclosed element", "<a><b></a>"],
  ["an unknown entity", `<!DOCTYPE a [<!ENTITY x "y">]><a>&x;</a>`],
  ["endless nesting", "<a>".repeat(5000) + "</a>".repeat(5000)],
  ["no element", "plain"],
  ["nothing", ""],
])("%s is no XML", (_, text) => {
  expect(() => parseXml(text)).toThrow();
  expect(tryParseXml(text)).toBeUndefined();
});

function tagsOf(text: string): string[] {
  const found: string[] = [];
  for (let tag = nextTag(text); tag; tag = nextTag(text, tag.end))
    found.push(`${tag.kind} ${tag.name}`);
  return found;
}

// In `<a 1 < 2 <b/>` an unquoted "<" ends the attempt at a tag and starts a new one there, so only
// `b` is left. The slash in `e="/"` stands before a quote and not before ">", so `d` is open.
test.each([
  ["tags", `<a:b c="1"><d/></a:b >`, ["open a:b", "empty d", "close a:b"]],
  ["quoted values", `<a b=">" c='<x/>'/><d e="/"></d>`, ["empty a", "open d", "close d"]],
  ["other markup", `<?x <a> ?><!-- <a> " --><![CDATA[<a>]]><!DOCTYPE b><c/>`, ["empty c"]],
  ["a stray <", "<a 1 < 2 <b/>", ["empty b"]],
  ["text that breaks off", `<a/><b c="`, ["empty a"]],
])("the scanner finds %s", (_, text, tags) => expect(tagsOf(text)).toEqual(tags));

test("a scan stays fast on text made to slow it down", () => {
  const started = performance.now();
  // Were the rest of the text read again for each of the 500,000 pieces, time would grow with the
  // square of their number.
  for (const piece of ["<", `<a "`, "<!--", "<a '"]) tagsOf(piece.repeat(500_000));
  expect(performance.now() - started).toBeLessThan(1000);
});

test("elements are found with all they hold", () => {
  const text = `<r><a x=">"><a/></a> <!--</r>--><b/></r><c/>`;
  const { elements, close } = siblingsFrom(text, 3);
  expect(elements.map(({ start, end }) => text.slice(start, end))).toEqual([
    `<a x=">"><a/></a>`,
    "<b/>",
  ]);
  expect(close?.name).toBe("r");
  expect(findElement(text, "a")).toMatchObject(elements[0] ?? {});
  // `b` takes the depth to 1 and the text ends there, so no end tag for `a` is met.
  expect(findElement("<a><b>", "a")).toBeUndefined();
  expect(findTag(text, ["b", "c"])?.name).toBe("b");
  expect(findTag("<p:sp/><p:spTree>", "p:spTree")?.kind).toBe("open");
});

test("attributes are read and located in either kind of quotes", () => {
  // The two dots put the tag at 2, so places counted from the tag instead of the text would show.
  const text = `..<a b="1" r:id = 'x &amp; "y"' b2="3"/>`;
  const tag = nextTag(text) as XmlTag;
  expect(attributeOf(text, tag, "r:id")).toBe(`x & "y"`);
  expect(attributeOf(text, tag, "id")).toBeUndefined();
  const spans = attributeSpans(text, tag);
  expect(spans.map(({ start, end }) => text.slice(start, end))).toEqual([
    `b="1"`,
    `r:id = 'x &amp; "y"'`,
    `b2="3"`,
  ]);
  expect(spans.map(span => text.slice(span.valueStart, span.valueEnd))[2]).toBe("3");
});

test("what is escaped reads back, and one level of references is decoded", () => {
  const text = `a<b> & "c"\n\t'd' &#65;`;
  expect(decodeXml(escapeXmlText(text))).toBe(text);
  expect(parseXml(`<a b="${escapeXmlAttribute(text)}"/>`).attributes.b).toBe(text);
  expect(escapeXmlText("a\0b")).toBe("ab");
  // 1114112 is 0x110000, one past the last code point, and 0xD800 is half of a surrogate pair;
  // both stay as written.
  expect(decodeXml("&#x41;&#66;&amp;lt; &nbsp; &#1114112; &#xD800;")).toBe(
    "AB&lt; &nbsp; &#1114112; &#xD800;",
  );
});
