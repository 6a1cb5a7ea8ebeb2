/*
 * Tests the way from slide XML to told text and back. Decks put together from XML strings are read
 * with toldSlide and compared with the expected lines. The last table goes the other way: it
 * writes edited lines over old paragraphs with a setText edit and compares the XML of the
 * paragraphs that result. Texts and XML are compared as exact strings, so spaces, line breaks and
 * the order of attributes count.
 */
import { expect, test } from "vitest";
import { childXmls, elementXml } from "../../common/xml/patch.ts";
import { loadSlide } from "../reader/index.ts";
import { renderSlide } from "../render/index.ts";
import { diagramData } from "../testing/diagram.ts";
import {
  alternatives,
  deckOf,
  edited,
  firstSlide,
  group,
  oldObject,
  run,
  shape,
  table,
  writtenXml,
  xfrm,
} from "../testing/edited-deck.ts";
import { slideXml, smallArchive } from "../testing/small-deck.ts";
import { toldSlide } from "./index.ts";
import { wordsNotDrawn } from "./not-drawn.ts";

const p = (...content: string[]) => `<a:p>${content.join("")}</a:p>`;
/**
 * The size is fixed, so in the cases about reading order place alone tells these boxes apart.
 */
const box = (id: number, text: string, x = 0, y = 0) =>
  shape(id, { at: xfrm(x, y, 100, 40), text: p(run(text)) });
const sum = "<a14:m><m:oMath><m:r><m:t>1+1</m:t></m:r></m:oMath></a14:m>";
const question = shape(2, { text: p(run("Tính "), sum) });

// In the first case B stands 5 lower than A, and D 5 lower than C, yet each pair is one row, as
// the boxes are 40 high. The frame of 500 by 500 is written last in its XML but told first. In the
// merge case both replacements change their first match alone, so the top row is merged: its
// second cell is told as empty, and "b" does not appear.
test.each([
  [
    "rows from top to bottom, each from left to right",
    box(2, "D", 200, 65) + box(3, "B", 200, 5) + box(4, "C", 0, 60) + box(5, "A"),
    "A\nB\nC\nD",
  ],
  [
    "what lies behind all others comes first",
    box(2, "dưới", 0, 80) +
      box(3, "trên", 0, 10) +
      shape(4, { at: xfrm(0, 0, 500, 500), text: p(run("khung")) }),
    "khung\ntrên\ndưới",
  ],
  [
    "an equation in a box that others see as a picture",
    alternatives(question, box(2, " ")),
    "Tính ⟦equation: 1+1⟧",
  ],
  [
    "the same in a group",
    group(3, alternatives(question, box(2, " ")) + box(4, "x", 0, 9000)),
    "Tính ⟦equation: 1+1⟧\nx",
  ],
  ["a formula of an older program", oldObject.xml(2), "⟦formula⟧"],
  [
    "words struck out, and a line break",
    shape(2, { text: p(run("Hai", `<a:rPr strike="sngStrike"/>`), "<a:br/>", run("Ba")) }),
    "~~Hai~~\nBa",
  ],
  [
    "a table in the middle of a merge",
    table(2, ["ab", "cd"])
      .replace("<a:tc>", `<a:tc gridSpan="2">`)
      .replace(/(<\/a:tc>)<a:tc>/, `$1<a:tc hMerge="1">`),
    "a | \nc | d",
  ],
])("%s", (_, elements, text) => {
  const opened = deckOf(elements);
  expect(toldSlide(firstSlide(opened), opened.archive).text).toBe(text);
});

test("an equation that no page can draw is told beside what it draws", () => {
  // The second branch is empty here, so the scene lacks the words of the question. "x" is drawn
  // and must stay out of the result.
  const opened = deckOf(alternatives(question, "") + box(4, "x"));
  const slide = firstSlide(opened);
  const scene = renderSlide(slide, { cx: 9_144_000, cy: 6_858_000 }, { fitWidthPx: 960 });
  expect(wordsNotDrawn(toldSlide(slide, opened.archive), scene)).toEqual(["Tính ⟦equation: 1+1⟧"]);
});

test("a chart is a table of what it shows", () => {
  const series = [{ name: "6A", values: [8, 7.5] }];
  const content = { kind: "bar", title: "Điểm", categories: ["Toán", "Văn"], series };
  const offset = { x: 0, y: 0, cx: 4_000_000, cy: 3_000_000 };
  const op = { op: "addChart", target: { slide: 0 }, offset, ...content };
  const opened = edited(deckOf(""), op);
  expect(toldSlide(firstSlide(opened), opened.archive).text).toBe(
    "⟦chart: Điểm⟧\n | 6A\nToán | 8\nVăn | 7.5",
  );
});

test("the steps of a diagram are told in their order, also where they stand in a circle", () => {
  const steps = ["Hỏi", "Thử", "Ghi", "Kết luận"];
  // The frame holds relation ids, not words: "d" and "l" must match the ids under rels below,
  // which lead to the parts of the diagram.
  const frame =
    `<p:graphicFrame>${xfrm(0, 0, 4_000_000, 3_000_000, "", "p:xfrm")}<a:graphic>` +
    `<a:graphicData uri="/diagram"><dgm:relIds r:dm="d" r:lo="l"/></a:graphicData></a:graphic></p:graphicFrame>`;
  const archive = smallArchive({
    slides: [slideXml(frame)],
    rels: [
      ["d", "diagramData", "../diagrams/data1.xml"],
      ["l", "diagramLayout", "../diagrams/layout1.xml"],
    ],
    parts: {
      "ppt/diagrams/data1.xml": diagramData(...steps.map(step => [step] as const)),
      "ppt/diagrams/layout1.xml": `<dgm:layoutDef uniqueId="urn:layout/cycle2"/>`,
    },
  });
  const slide = loadSlide(archive, "ppt/slides/slide1.xml");
  expect(slide && toldSlide(slide, archive).text).toBe(steps.join("\n"));
});

/**
 * In thousandths of a percent, so 30000 is the 30 percent that storing gives to raised signs.
 */
const up = `<a:rPr b="0" i="0" baseline="30000"/>`;
const bold = `<a:rPr b="1" i="0"/>`;
const level = `<a:rPr b="0" i="0" baseline="0"/>`;
/**
 * The baseline comes first because the edit adds it to a run that had none. Where the old run has
 * one, as in the two above, it keeps its place behind b and i.
 */
const boldUp = `<a:rPr baseline="30000" b="1" i="0"/>`;
const plain = `<a:rPr b="0" i="0"/>`;
const inFont = (font: string, ...slots: string[]) =>
  `<a:rPr b="0" i="0">${slots.map(slot => `<a:${slot} typeface="${font}"/>`).join("")}</a:rPr>`;
const old = inFont(".VnTime", "latin");
const letters = `<a:pPr><a:buAutoNum type="alphaUcPeriod"/></a:pPr>`;

// In the list case "B. Đà Lạt" matches no old paragraph and takes its look from the old one at its
// place, the bold "Vinh". "C. Vinh" matches once its label is dropped, though that paragraph was B
// before. For "x²" the single old run is raised, so the new "x" copies it with baseline 0. In the
// old font "häc " is kept, while "hát" has a letter outside ASCII and is written in another font.
test.each([
  [
    "a word changes, and a power stays one",
    p(run("x = 10", plain), run("5", up), run(" cm", plain)),
    ["y = 10⁵ cm"],
    p(run("y = 10", plain), run("5", up), run(" cm", plain)),
  ],
  [
    "a new power is raised",
    p(run("x", bold)),
    ["x⁻¹² + y^{A}"],
    p(run("x", bold), run("-12", boldUp), run(" + y", bold), run("A", boldUp)),
  ],
  [
    "letters of a list are not written twice",
    p(letters, run("Huế", plain)) + p(letters, run("Vinh", bold)),
    ["A. Huế", "B. Đà Lạt", "C. Vinh"],
    p(letters, run("Huế", plain)) + p(letters, run("Đà Lạt", bold)) + p(letters, run("Vinh", bold)),
  ],
  ["words beside a power alone", p(run("2", up)), ["x²"], p(run("x", level), run("2", up))],
  [
    "new words beside a sign do not take its font",
    p(run("\uf0de", `<a:rPr b="0" i="0"><a:latin typeface="Symbol"/></a:rPr>`), run(" A", plain)),
    ["⇔ B"],
    p(run("⇔ B", plain)),
  ],
  [
    "new letters in an old font take one that has them",
    p(run("häc to¸n", old)),
    ["học hát"],
    p(run("häc ", old), run("hát", inFont("Times New Roman", "latin", "ea", "cs"))),
  ],
])("%s", (_, text, lines, written) => {
  // The runs carry text alone, so their look has to come from comparing the words with the old
  // paragraph.
  const paragraphs = lines.map(line => ({ runs: [{ text: line }] }));
  const opened = edited(deckOf(shape(2, { text })), { op: "setText", told: true, paragraphs });
  expect(childXmls(elementXml(writtenXml(opened), "p:txBody") ?? "", "a:p").join("")).toBe(written);
});
