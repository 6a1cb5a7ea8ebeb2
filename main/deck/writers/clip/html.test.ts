import { expect, test } from "vitest";
import type { TextRun } from "../../model/index.ts";
import { runsHtml } from "./html.ts";

// biome-ignore format: a table
test.each<[what: string, run: TextRun, html: string]>([
  ["marks, as tags", { text: "8", bold: true, strike: true, baseline: 30 }, "<sup><b><s>8</s></b></sup>"],
  ["letters as they are shown", { text: "Häc sinh giái", fontFamily: ".VnTime" }, "Học sinh giỏi"],
  ["signs that are drawn by a font of their own", { text: "\uf0de x", fontFamily: "Arial", signFont: "Symbol" }, "⇒ x"],
  ["where a link leads", { text: "trang", underline: true, underlineImplicit: true, hyperlink: "https://a.vn/" }, '<a href="https://a.vn/">trang</a>'],
  ["a document beside the deck, which a browser would look for on the web", { text: "đề", hyperlink: "de.docx" }, '<a data-href="de.docx">đề</a>'],
  ["no program", { text: "máy", hyperlink: "calc.exe" }, "máy"],
])("a copy of a slide's text tells of %s", (_, run, html) => {
  expect(runsHtml([run])).toBe(html);
});
