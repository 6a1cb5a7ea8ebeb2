/*
 * Draws answers to static HTML and compares the exact markup, so that a change in the parser's
 * plugins or in the components shows as a changed string. The cases share one known citation and
 * differ in their Markdown; the last test covers a table long enough to be drawn in groups.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import AnswerMarkdown from "./answer-markdown.tsx";

/**
 * Number 1 is the one known citation, so [1] draws as a button, and [12], which has no source
 * here, as a bare span.
 */
const citation = { n: 1, entity: "e", title: "Thông tư", scope: "s" };
const draw = (text: string) =>
  renderToStaticMarkup(<AnswerMarkdown text={text} citations={[citation]} />);

const badge = '<button type="button" class="cite-badge">[1]</button>';
const bare = '<span class="cite-badge">[12]</span>';
/**
 * The address stands in href and in title. A refused address leaves both empty, which is why the
 * javascript: case expects an empty one.
 */
const link = (address: string, text: string) =>
  `<a href="${address}" title="${address}">${text}</a>`;

// A row gives a name, the Markdown and its HTML; many names read on from the row above. Where a
// definition bears the number 1, [Điều 5][1] takes its address from it, while a lone [1] stays a
// citation and the definition itself stays in sight as a paragraph.
test.each<[string, string, string]>([
  ["numbers in brackets are citations", "Xem [1] và [12].", `<p>Xem ${badge} và ${bare}.</p>`],
  ["but not in code", "`a[1]`", "<p><code>a[1]</code></p>"],
  ["nor in a link", "[1](https://a.example)", `<p>${link("https://a.example", "1")}</p>`],
  [
    "a list of sources stays in sight",
    "[1]: https://a.example",
    `<p>${badge}: ${link("https://a.example", "https://a.example")}</p>`,
  ],
  [
    "a link may be named in the text and told at the end",
    "[**Luật** 43][luat] và [Điều 5][1] [1]\n\n[luat]: https://a.example\n\n[1]: https://b.example",
    `<p>${link("https://a.example", "<strong>Luật</strong> 43")} và ${link("https://b.example", "Điều 5")} ${badge}</p>` +
      `<p>${badge}: ${link("https://b.example", "https://b.example")}</p>`,
  ],
  [
    "and so may a picture, which is a link too",
    "![Biểu đồ][x]\n\n[x]: https://a.example",
    `<p>${link("https://a.example", "Biểu đồ")}</p>`,
  ],
  ["a footnote does too", "[^1]: Theo luật", "<p>[^1]: Theo luật</p>"],
  [
    "a picture is a link",
    "![Biểu đồ](https://a.example/x.png)",
    `<p>${link("https://a.example/x.png", "Biểu đồ")}</p>`,
  ],
  [
    "also within a link",
    "[![Ảnh](https://a.example/x.png)](https://b.example)",
    `<p>${link("https://b.example", "Ảnh")}</p>`,
  ],
  ["markup is text", "<img src=x onerror=alert(1)>", "<p>&lt;img src=x onerror=alert(1)&gt;</p>"],
  [
    "which changes nothing around it",
    "<center>**A**</center>\n# B",
    "<p>&lt;center&gt;<strong>A</strong>&lt;/center&gt;</p>\n<h1>B</h1>",
  ],
  ["but a line break is one", "a<br>b", "<p>a<br/>\nb</p>"],
  [
    "and raised and lowered letters are such, also in a table",
    "10<sup>**8**</sup> <sup>x\n\n|H<sub>2</sub>O<br>x|\n|-|",
    '<p>10<sup><strong>8</strong></sup> &lt;sup&gt;x</p><div class="answer-table"><table><thead><tr><th>H<sub>2</sub>O<br/>\nx</th></tr></thead></table></div>',
  ],
  ["so is the end of a line", "A. 1\nB. 2", "<p>A. 1<br/>\nB. 2</p>"],
  ["one tilde is text", "20~25, 30~35 ~~cũ~~", "<p>20~25, 30~35 <del>cũ</del></p>"],
  [
    "and a star between digits",
    "2*3*4 *5*6* **7**",
    "<p>2*3*4 <em>5*6</em> <strong>7</strong></p>",
  ],
  ["an address that runs something is none", "[x](javascript:alert(1))", `<p>${link("", "x")}</p>`],
  [
    "links lead into the document",
    "[Đoạn 7](docnav://block/7)",
    '<p><button type="button" class="answer-link">Đoạn 7</button></p>',
  ],
])("%s", (_, text, html) => {
  expect(draw(text)).toBe(html);
});

test("a long table is one table with all its rows", () => {
  // LongTable takes over from 31 rows, so these 45 are parsed as groups of 20, 20 and 5, with the
  // head repeated before each group.
  const rows = Array.from({ length: 45 }, (_, index) => `| ${index} |`).join("\n");
  const html = draw(`| Số |\n|---|\n${rows}`);
  // The later groups must drop their repeated head, and no group may bring a table element of its
  // own.
  expect(html.match(/<(table|thead)>/g)).toEqual(["<table>", "<thead>"]);
  // In order from 0 to 44: no row is lost or doubled where two groups meet, as at 19 and 20.
  expect(html.match(/(?<=<td>)\d+/g)).toEqual(Array.from({ length: 45 }, (_, n) => `${n}`));
});
