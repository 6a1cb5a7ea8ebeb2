// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { readWords } from "../common/copied/read-html.ts";
import { markdownOf } from "./from-contents.ts";

// Hoisted above the imports, so that the global is there when the imported modules are first
// evaluated.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

// biome-ignore format: a table
test.each([
  ["<h2><b>Bài 1</b></h2><p>Tính <i>nhanh</i>.</p>", "## Bài 1\n\nTính *nhanh*."],
  ["<ul><li>một<ul><li>trong</ul><li>hai</ul><p>hết</p>", "- một\n    - trong\n- hai\n\nhết"],
  ["<ol start=3><li>ba<li>bốn</ol>", "3. ba\n4. bốn"],
  ["<ol type=A><li>Đúng<li>Sai</ol>", "A. Đúng\n\nB. Sai"],
  ["<ol type=A><li>Đúng<ul><li>vì thế</ul><li>Sai</ol>", "A. Đúng\n\n- vì thế\n\nB. Sai"],
  ["<ol><li>Câu<ol type=A><li>Đúng</ol><li>Câu</ol>", "1. Câu\n\n    A. Đúng\n\n2. Câu"],
  ["<p><b>Đáp án: </b><span style='color:red'>A</span></p>", "**Đáp án: A**"],
  ["<p>x<sup>2</sup> và y<sub>A</sub></p>", "x² và y<sub>A</sub>"],
  ["<p># một</p><p>2*3*4, *a*, a_b, _c_</p>", "\\# một\n\n2*3*4, \\*a\\*, a_b, \\_c\\_"],
  ["<p><span style='mso-tab-count:1'> </span><b>A.</b> 5</p>", "**A.** 5"],
  ["<table><tr><td>a|b</td><td>c</td></tr><tr><td><p>1</p><p>2</p></td><td></td></tr></table>", "| a\\|b | c |\n| --- | --- |\n| 1<br>2 |  |"],
  ["<p><a href='https://a.vn/x'>trang <b>này</b></a></p>", "[trang ](https://a.vn/x)[**này**](https://a.vn/x)"],
])("%s", (html, markdown) => {
  // Each row passes through readWords and then markdownOf, so a failure can come from either. In
  // the rows with type=A, the label "A." is not made of digits, so markdownOf treats it as words
  // of a paragraph: a blank line parts the answers, and a list within them gets no inset.
  expect(markdownOf(readWords(html).blocks)).toBe(markdown);
});
