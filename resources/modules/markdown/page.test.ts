/*
 * Runs the pure parts of the module on small texts and compares exact results, without a page or a
 * worker. Preview cases go through `blocksOf` with one shared set of surroundings, and the section
 * test checks that rendering in parts equals rendering at once. File cases take a text apart and
 * put it together again. Word cases build a document in memory, unzip it and read the XML of its
 * parts, so they fix the order of text runs as well as the words.
 */
import { expect, test } from "vitest";
import { readZip } from "../../../main/common/archive/zip.ts";
import { tryParseXml } from "../../../main/common/xml/tree.ts";
import { docxOf } from "./docx/index.ts";
import { folderAddress, fromFile, nameFrom, toFile } from "./file-form.ts";
import { blocksOf } from "./preview/html.ts";
import { definitionsIn, sectionsOf } from "./preview/sections.ts";

const around = {
  folder: "/home/lan/T%C3%A0i%20li%E1%BB%87u",
  webPictures: new Map([["https://b.example/%E1%BA%A3nh.png", "blob:1"]]),
  footnotes: "Chú thích",
  showPicture: "Xem",
};
/**
 * The address is inserted unescaped, so cases pass it with `&amp;` already in place.
 */
const button = (address: string) =>
  `<button type="button" class="button button-small" data-picture="${address}">Xem</button>`;
const html = (text: string) =>
  blocksOf(text, around)
    .map(block => block.html)
    .join("");

// In the case of 24 letters and "&b", the run has 26 characters and gets a break after each full
// 12. Escaping comes after the counting, so "&" counts as one character and `&amp;` is never
// split.
test.each([
  ["**a** <b>", "<p><strong>a</strong> </p>"],
  [
    "- [x] a",
    '<ul class="contains-task-list">\n<li class="task-list-item"><input type="checkbox" aria-label="[x]" checked disabled> a</li>\n</ul>',
  ],
  [
    "[a](https://b.example) [c](javascript:alert) [d](other.md)",
    '<p><a href="https://b.example">a</a> <a>c</a> <a>d</a></p>',
  ],
  [
    "![a](assets/b%20c.png)",
    `<p><img alt="a" src="md-asset://${around.folder}/assets/b%20c.png"></p>`,
  ],
  ["![a](file:///etc/b.png) ![](//b.example/c.png)", '<p><img alt="a"> <img alt=""></p>'],
  [
    "![a](https://b.example/x.png?a&b) <img src='http://b.example/y'>",
    `<p><a href="https://b.example/x.png?a&amp;b">a</a> ${button("https://b.example/x.png?a&amp;b")} <a href="http://b.example/y">http://b.example/y</a> ${button("http://b.example/y")}</p>`,
  ],
  [
    "[![a](https://b.example/x)](https://c.example)",
    `<p><a href="https://c.example">a ${button("https://b.example/x")}</a></p>`,
  ],
  ["![a](https://b.example/ảnh.png)", '<p><img alt="a" src="blob:1"></p>'],
  [
    "<img src='b.png' width=40 onerror='alert()'>",
    `<img src="md-asset://${around.folder}/b.png" width="40" alt="">`,
  ],
  ["<script>alert(1)</script>\n\n<div onclick='x'>a &amp; <i>b</i></div>", "a &amp; b"],
  [
    "<table><tr><td>1</td><td>2</td></tr><tr><td>3</td></tr></table><ul><li>a</li><li>b</li></ul>",
    "1 2 3 a b",
  ],
  [
    "H<sub>2</sub>O<BR/><img src=x><sup onclick=x>a</sup>",
    `<p>H<sub>2</sub>O<br><img src="md-asset://${around.folder}/x" alt=""><sup>a</sup></p>`,
  ],
  ["20~25, 30~35\n2*3*4", "<p>20~25, 30~35\n2*3*4</p>"],
  [
    "https://a.example/lop-5",
    '<p><a href="https://a.example/lop-5">https://a.example/lop-5</a></p>',
  ],
  [`${"a".repeat(24)}&b`, `<p>${"a".repeat(12)}<wbr>${"a".repeat(12)}<wbr>&amp;b</p>`],
  ["`<b>`", "<p><code>&lt;b&gt;</code></p>"],
])("%j looks like %s", (text, expected) => {
  expect(html(text)).toBe(expected);
});

test("a long text reads the same in parts", () => {
  // Each part is a little over 8,000 characters, just under the smallest section of 8,192. A cut
  // therefore falls only at every second heading, and six parts give three sections.
  const part = (n: number) =>
    `# Phần ${n}\n\nĐoạn *${n}* [x][nguồn].\n\n- một\n\n  hai\n\n\`\`\`\n\nMã\n\n\`\`\`\n\nHết\n===\n\n${"chữ ".repeat(2000)}\n\n`;
  // The definition stands at the very end, so the first two sections can resolve `[x][nguồn]` only
  // with the definitions appended below.
  const text = `${[1, 2, 3, 4, 5, 6].map(part).join("")}[nguồn]: https://a.example\n`;
  const sections = sectionsOf(text);
  expect(sections.length).toBe(3);
  expect(sections.map(section => section.text).join("")).toBe(text);
  const apart = sections.map(section => html(`${section.text}\n\n${definitionsIn(text)}`)).join("");
  expect(apart).toBe(html(text));
});

test.each([
  ["\ufeffa\r\nb\r\n", "a\nb\n"],
  ["a\nb", "a\nb"],
])("the file %j comes back as it was", (content, text) => {
  const read = fromFile(content);
  expect(read.text).toBe(text);
  expect(toFile(read.text, read.form)).toBe(content);
});

test("a line keeps its end whatever is written around it, and a new one ends like the one before", () => {
  // "HAI" keeps the CRLF of the line it replaces and "mới" copies it. "bốn" goes along with its
  // end. "năm" had no end, so it takes the CR of "ba" before it.
  const { form } = fromFile("một\nhai\r\nba\rbốn\nnăm");
  expect(toFile("một\nHAI\nmới\nba\nnăm\nsáu", form)).toBe("một\nHAI\r\nmới\r\nba\rnăm\rsáu");
});

test.each([
  ["\n---\n# **Kế hoạch** [9A](x)\nb", "Kế hoạch 9A"],
  ['1. Họp 14:30 "9A/9B"?...\nb', "1. Họp 14-30 9A-9B"],
  ["", ""],
])("the text %j suggests a name", (text, name) => {
  expect(nameFrom(text)).toBe(name);
});

test.each([
  ["/home/lan/Tài liệu/a.md", around.folder],
  ["C:\\Users\\Lan\\a.md", "/C%3A/Users/Lan"],
  ["\\\\server\\Lan\\a.md", "//server/Lan"],
  ["/a.md", ""],
])("the folder of %s as an address", (path, address) => {
  expect(folderAddress(path)).toBe(address);
});

test("a Word file holds the text, its lists, notes and pictures", async () => {
  const text = [
    "# Kế hoạch & mục tiêu",
    "Một **đậm** [liên kết](https://a.example) có chú thích[^1].",
    "3. ba\n4. bốn\n   - con",
    "- [x] xong",
    "| A | B |\n|---|--:|\n| 1 | ![ảnh](a%20b.png) |",
    "```\nmã <1>\n```",
    "x<sup>2</sup><br>\n<div>cuối</div>",
    "<div>Khung</div>",
    "![trên web](https://b.example/ảnh.png) [![trong liên kết](https://b.example/2)](https://c.example)",
    "[^1]: Ghi ở cuối trang.",
  ].join("\n\n");
  const png = Uint8Array.from(
    atob(
      "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR4nGNgYGD4DwABBAEAwS2OUAAAAABJRU5ErkJggg==",
    ),
    character => character.charCodeAt(0),
  );
  // The key is the decoded name, while the text refers to `a%20b.png`.
  const picture = { bytes: png, format: "png", width: 1, height: 1 } as const;
  const files = await readZip(await docxOf(text, new Map([["a b.png", picture]])));
  const part = (name: string) => {
    // Parsing comes first because the patterns below would also match in broken XML.
    const xml = new TextDecoder().decode(files.get(`word/${name}`));
    expect(tryParseXml(xml), name).toBeDefined();
    return xml;
  };
  const body = part("document.xml");
  // The space after `w:t` keeps out longer names such as `w:tbl`. Each "|" marks a border between
  // runs; the embedded picture and the footnote's own text leave no words here.
  expect([...body.matchAll(/<w:t [^>]*>([^<]*)/g)].map(([, words]) => words).join("|")).toBe(
    "Kế hoạch &amp; mục tiêu|Một |đậm| |liên kết| có chú thích|.|ba|bốn|con|☑ |xong|A|B|1|mã &lt;1&gt;|x|2|cuối|Khung|trên web| |trong liên kết",
  );
  expect(body).toContain('<w:vertAlign w:val="superscript"/></w:rPr><w:t xml:space="preserve">2<');
  expect(part("footnotes.xml")).toContain("Ghi ở cuối trang.");
  expect(part("numbering.xml")).toContain('<w:startOverride w:val="3"/>');
  expect(part("styles.xml")).toContain("Heading1");
  // Follows the picture from its id in the body through the relationships to the stored file.
  // Without a match the id is undefined and the next check fails.
  const [, embedded] = /r:embed="(\w+)"/.exec(body) ?? [];
  expect(part("_rels/document.xml.rels")).toMatch(
    new RegExp(`Id="${embedded}"[^>]* Target="media/image1.png"`),
  );
  expect([...(files.get("word/media/image1.png") ?? [])]).toEqual([...png]);
});

// A repeated reference becomes the plain number "1" and adds no second note. Of two definitions
// with one label the first counts, even inside a quote. A note cited within a note is written out
// in parentheses, and its reference back to the first is dropped, which ends the circle.
test.each([
  ["a[^1]b[^1]\n\n[^1]: c", "a|b|1", " |c"],
  ["a[^1]\n\n[^1]: [c](https://d.example)", "a", " |c"],
  ["> a[^1]\n>\n> [^1]: c[d]\n\n[d]: https://e.example\n[^1]: f", "a", " |c|d"],
  ["a[^1]\n\n[^1]: c[^2]\n[^2]: d[^1]\n\n    - e", "a", " |c| (|d| |e|)"],
])("the notes of %j are whole in a Word file", async (text, written, noted) => {
  const files = await readZip(await docxOf(text, new Map()));
  const part = (name: string) => new TextDecoder().decode(files.get(`word/${name}`));
  const words = (xml: string) =>
    [...xml.matchAll(/<w:t [^>]*>([^<]*)/g)].map(([, words]) => words).join("|");
  const notes = part("footnotes.xml");
  expect([words(part("document.xml")), words(notes)]).toEqual([written, noted]);
  expect(notes).not.toContain("footnoteReference ");
  // Links in notes need their ids in the notes' own relationships, not in those of the document.
  for (const [, id] of notes.matchAll(/r:id="(\w+)"/g))
    expect(part("_rels/footnotes.xml.rels")).toContain(`Id="${id}"`);
});
