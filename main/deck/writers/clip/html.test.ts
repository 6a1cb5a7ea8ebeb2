/*
 * Checks what a copy from a slide hands to other programs, at two levels. Single runs go straight
 * through `runsHtml`, while equations and tables are built into a small deck, opened, and passed
 * whole through `elementsForOthers`, so reading the slide is covered too.
 */
import { expect, test } from "vitest";
import { latexToOmml } from "../../../common/equations/read-latex.ts";
import type { TextRun } from "../../model/index.ts";
import { deckOf, firstSlide, run, shape, table } from "../../testing/edited-deck.ts";
import { elementsForOthers } from "./elements-html.ts";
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

test("a mixed number on a slide reads as one in all that other programs are given", () => {
  const third = `<a14:m><m:oMath>${latexToOmml("\\frac13")}</m:oMath></a14:m>`;
  const opened = deckOf(shape(2, { text: `<a:p>${run("Dài 2")}${third}${run(" m")}</a:p>` }));
  const slide = firstSlide(opened);
  const { html, text } = elementsForOthers(slide, slide.elements, opened.archive);
  // No run holds the blank between 2 and 1/3, without which it would read 21/3. Stripping tags
  // this simply works only while each ">" inside the equation's attribute is escaped.
  expect([text, html.replace(/<[^>]*>/g, "")]).toEqual(["Dài 2 1/3 m", "Dài 2 1/3 m"]);
});

test.each([
  ["letters that it does not name", "", 110],
  ["large letters", '<a:rPr sz="2200"/>', 90],
])("a table with %s is as wide as with those of a paper", (_, properties, width) => {
  // The column is 1714500 EMU, or 180 pixels: 180 × 11 / 18 is 110, and for 22 points 180 × 11 /
  // 22 is 90.
  const xml = table(2, ["a"]).replace('w="100"', 'w="1714500"');
  const opened = deckOf(xml.replace("<a:r>", `<a:r>${properties}`));
  const slide = firstSlide(opened);
  const { html } = elementsForOthers(slide, slide.elements, opened.archive);
  expect(html).toContain(`<col width="${width}"/>`);
});
