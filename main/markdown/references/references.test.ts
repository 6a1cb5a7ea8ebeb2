/*
 * Checks that image and link sources are found in Markdown and HTML, and replaced there. Two
 * tables pin down what the scan finds and when it must admit doubt about the HTML, one literal
 * comparison covers rewriting, and the last table feeds long repetitive texts to the link scan to
 * keep its time in bounds.
 */
import { expect, test } from "vitest";
import { imageSourcesOf, linkedSourcesOf, rewriteLinks, scanImageReferences } from "./index.ts";

// Each row holds a text and its sources in order. In "![a](x.png ![b](y.png)" the inner
// parenthesis uses up the only closing one, so the first link never ends and just y.png is found.
test.each([
  ['![a](x.png "Hình (1)")', ["x.png"]],
  ["![a](x.png 'b') ![a](y.png (b)) ![a]( z.png )", ["x.png", "y.png", "z.png"]],
  ["![a](<my photo (1).png> 'b')", ["my photo (1).png"]],
  ["![a](a\\(b\\)\\ c.png)", ["a(b) c.png"]],
  ["![a [b] \\] c] \t(x(1).png)", ["x(1).png"]],
  ["\\![a](x.png) ![a]() [a](x.png)", []],
  ["![a](x.png ![b](y.png)", ["y.png"]],
  ['![a](x ")" y.png) ![b](<)>.png)', ['x ")" y.png', ")"]],
  ["![a](teacher's.png) ![b](b.png)", ["teacher's.png", "b.png"]],
  // References by name, as far as an image uses them.
  [
    "![a][Hình  1]\n![b]\n\n[hình 1]: <a b.png> 'c'\n[b]:\n  c.png\n[d]: d.md",
    ["a b.png", "c.png"],
  ],
  // Code.
  ["`![a](x.png)` ``` ![a](y.png) `` ![a](z.png)", ["y.png", "z.png"]],
  ["\\`![a](x.png)`", ["x.png"]],
  ["````\n![a](x.png)\n```\n![a](y.png)\n````\n![a](z.png)", ["z.png"]],
  ["a\r\n\r\n    ![a](x.png)\r\n~~~ ` `\r\n![a](y.png)", []],
  // Indented, and shown all the same.
  ["- a\n  - b\n\n    ![a](x.png)\n\nc\n    ![a](y.png)\n\n    ![a](z.png)", ["x.png", "y.png"]],
  ["một ` dấu\n\n![a](x.png)\n- ` a\n- ![a](y.png) `", ["x.png", "y.png"]],
  ["``` a`b\n![a](x.png)", ["x.png"]],
  // HTML.
  ["<img alt=a SRC='a&amp;b.png'/><IMG src=c.png>", ["a&b.png", "c.png"]],
  ["<!-- <img src='x.png'> ![a](y.png) --><image src='z.png'>", ["y.png"]],
])("the images of %j", (text, sources) => {
  expect(scanImageReferences(text)).toMatchObject({ ambiguousHtml: false });
  expect(imageSourcesOf(text)).toEqual(sources);
});

test.each([
  "<img src>",
  "<img src='a.png' src='b.png'>",
  "<img src='a&copy;b.png'>",
  "<img src='a&constructor;.png'>",
  "<img src='a&#xD800;.png'>",
  "<img src='a&amp;#65;.png'>",
  "<img src='a.png",
  "<img src=a'b.png>",
  "<img / src='a.png'>",
  "<!-- <img src='a.png'>",
  "![<img src='a.png'>](b.png <img src='a.png'>)",
])("%j may hold an image that was missed", text => {
  expect(scanImageReferences(text).ambiguousHtml).toBe(true);
});

test("references are rewritten in their own notation", () => {
  // The title and the code span also say x.png and must stay. The new name has a space and quotes,
  // which each notation writes differently: unquoted HTML needs both as entities, double-quoted
  // HTML only the quotes.
  const text =
    "![a](x.png 'x.png') [c](x.png) `[a](x.png)` <img src=x.png><img src=\"x.png\">\n![b]\n[b]: x.png";
  expect(rewriteLinks(text, new Map([["x.png", 'a "b".png']]))).toBe(
    '![a](a "b".png \'x.png\') [c](a "b".png) `[a](x.png)` <img src=a&#32;&#34;b&#34;.png><img src="a &quot;b&quot;.png">\n![b]\n[b]: a "b".png',
  );
});

test.each([
  "![",
  "![a](",
  "![a]('",
  "![a](<",
  "` `` ``` ",
  "[a",
  "![a]\n[",
  "<img a=",
  "<!",
  "&",
  " ",
  "![a](x                                                  ",
])("a text of nothing but %j is read in time", piece => {
  // Repeating drops fractions: a piece of 6 characters comes 66,666 times. Work in the square of
  // some 400,000 characters would overrun the limit below.
  const text = `![a](b) <img src=c>${piece.repeat(400_000 / piece.length)}`;
  const start = performance.now();
  linkedSourcesOf(text);
  expect(performance.now() - start).toBeLessThan(5000);
});
