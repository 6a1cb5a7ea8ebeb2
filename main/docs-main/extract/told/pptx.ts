/*
 * Makes tiny PowerPoint files in the XML format, each with one slide that shows one sort of
 * content. Runs become paragraphs, `paragraphs` puts these into one shape, and `deck` zips the
 * slide together with further parts.
 */
import { writeZip } from "../../../common/archive/zip.ts";
import { picture, run, shape, table } from "../../../deck/testing/edited-deck.ts";
import { relsXml, slideXml, smallPackage } from "../../../deck/testing/small-deck.ts";
import type { ToldFiles } from "./sorts.ts";

const deck = (elements: string, parts = {}) =>
  writeZip([...smallPackage({ slides: [slideXml(elements)], parts })]);
const p = (...content: string[]) => `<a:p>${content.join("")}</a:p>`;
const paragraphs = (...text: string[]) => deck(shape(2, { text: text.join("") }));
/**
 * The baseline counts thousandths of a percent: 30_000 raises by 30%, and a value below zero
 * lowers.
 */
const raised = (text: string, baseline: number) => run(text, `<a:rPr baseline="${baseline}"/>`);
const symbol = (text: string, font: string) =>
  run(text, `<a:rPr><a:sym typeface="${font}"/></a:rPr>`);
/**
 * The number is not in the text; it follows from the place among such paragraphs, so the second
 * one gets "B.".
 */
const option = (text: string) => p(`<a:pPr><a:buAutoNum type="alphaUcPeriod"/></a:pPr>`, run(text));
const half = ["num", "den"].map(
  (part, i) => `<m:${part}><m:r><m:t>${i + 1}</m:t></m:r></m:${part}>`,
);

export const pptx: ToldFiles = {
  "raised and lowered signs": () =>
    paragraphs(p(run("10"), raised("5", 30_000), run(" H"), raised("2", -25_000), run("O"))),
  "signs of symbol fonts": () =>
    paragraphs(p(symbol("A \uf0de ", "Symbol"), symbol("B \uf0fc", "Wingdings"))),
  "an equation": () =>
    paragraphs(p(`<a14:m><m:oMath><m:f>${half.join("")}</m:f></m:oMath></a14:m>`)),
  "numbers of lists": () => paragraphs(option("một"), option("hai")),
  "a table with empty cells": () => deck(table(2, ["a 9"]).replace("<a:t>a<", "<a:t>An<")),
  "a note": () => {
    // Just this run is in the old font, where "®Ò" stands for "đề", so letters have to be
    // converted run by run.
    const old = run("®Ò", '<a:rPr><a:latin typeface=".VnTime"/></a:rPr>');
    const text = `<p:sp><p:nvSpPr><p:nvPr><p:ph type="body"/></p:nvPr></p:nvSpPr><p:txBody>${p(run("xem "), old, run(" cũ"))}</p:txBody></p:sp>`;
    // The slide's relationships lead to its notes; the part's path alone would not tie them
    // together.
    return deck("", {
      "ppt/slides/_rels/slide1.xml.rels": relsXml([
        ["r1", "notesSlide", "../notesSlides/notesSlide1.xml"],
      ]),
      "ppt/notesSlides/notesSlide1.xml": slideXml(text, { root: "p:notes" }),
    });
  },
  "letters in an older encoding": () =>
    paragraphs(p(run("NguyÔn", '<a:rPr><a:latin typeface=".VnTime"/></a:rPr>'))),
  "letters of today in an older font": () => {
    // The letters are those of today already, so the font's name must not be enough to have them
    // converted.
    const font = '<a:rPr><a:latin typeface="VNI-Times"/></a:rPr>';
    return paragraphs(p(run("Hoàng", font), run(" Thị Loan", font)));
  },
  "a picture": () => deck(picture(2)),
};
