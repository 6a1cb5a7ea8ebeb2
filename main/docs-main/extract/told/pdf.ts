/*
 * Draws tiny PDF pages, each showing one sort of content. Plain words go through the page's own
 * drawing methods. Signs and old letters need a font dictionary with a chosen name, so drawCodes
 * writes that dictionary and a content stream by hand.
 */
import {
  type PDFDocument,
  PDFHexString,
  type PDFPage,
  type PDFRef,
} from "../../../common/pdf/index.ts";
import { pdfOf, pngOf } from "../../../pdf/testing.ts";
import type { ToldFiles } from "./sorts.ts";

/**
 * What `draw` returns is handed on, because drawing a picture is asynchronous.
 */
const small = (draw: (page: PDFPage, document: PDFDocument) => unknown) =>
  pdfOf([""], ([page], document) => draw(page, document));

/** A letter of a font that says only the code of its signs. */
function drawSign(page: PDFPage, { context }: PDFDocument, font: string, code: string, x: number) {
  // Code DE is mapped to F0DE, a place for private use, so ⇒ can be known from the name of the
  // font alone.
  const map = `1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <${code}> <F0${code}> endbfchar`;
  drawCodes(
    page,
    context,
    { BaseFont: font, ToUnicode: context.register(context.stream(map)) },
    code,
    x,
  );
}

function drawCodes(
  { node }: PDFPage,
  context: PDFDocument["context"],
  font: Record<string, string | PDFRef>,
  codes: string,
  x: number,
) {
  const dict = context.obj({ Type: "Font", Subtype: "TrueType", ...font });
  // The content stream must use the name that comes back here, as the page chooses it from the
  // given tag.
  const name = node.newFontDictionary("F", context.register(dict));
  const content = context.stream(`BT ${name} 12 Tf ${x} 500 Td <${codes}> Tj ET`);
  node.addContentStream(context.register(content));
}

export const pdf: ToldFiles = {
  "raised and lowered signs": () =>
    small(page => {
      // Each entry is a text, its x, its size and its rise. The "5" sits 4 above the line and the
      // "2" 2 below, both at size 7. No space is drawn: the gap before "H" stands for it.
      const texts = [
        ["10", 50],
        ["5", 63.5, 7, 4],
        ["H", 75],
        ["2", 84, 7, -2],
        ["O", 88.5],
      ] as const;
      for (const [text, x, size = 12, rise = 0] of texts)
        page.drawText(text, { x, y: 500 + rise, size });
    }),
  "signs of symbol fonts": () =>
    small((page, document) => {
      page.drawText("A", { x: 50, y: 500 });
      drawSign(page, document, "Symbol", "DE", 62);
      page.drawText("B", { x: 72, y: 500 });
      drawSign(page, document, "Wingdings", "FC", 84);
    }),
  "letters in an older encoding": () =>
    small((page, { context }) => {
      // One byte for each letter. The old font writes ễ as two of them, "e" and "ã", so seven
      // codes have to become the six letters of "Nguyễn".
      const codes = Buffer.from("Nguyeãn", "latin1").toString("hex");
      // The name has a subset tag in front and a style behind, so the old font must be recognised
      // within it.
      const font = { BaseFont: "ABCDEF+VNI-Times,Bold", Encoding: "WinAnsiEncoding" };
      drawCodes(page, context, font, codes, 50);
    }),
  "a table with empty cells": () =>
    small(page => {
      // Nothing is drawn between x 100 and 150, so the empty cell shows by the ruled lines alone.
      page.drawText("An", { x: 55, y: 485 });
      page.drawText("9", { x: 155, y: 485 });
      for (const x of [50, 100, 150, 200])
        page.drawLine({ start: { x, y: 500 }, end: { x, y: 480 } });
      for (const y of [500, 480]) page.drawLine({ start: { x: 50, y }, end: { x: 200, y } });
    }),
  "a note": () =>
    small((page, { context }) => {
      // Text in hexadecimal is stored as UTF-16, which holds the Vietnamese letters.
      const Contents = PDFHexString.fromText("xem đề cũ");
      const note = context.obj({ Subtype: "Text", Rect: [50, 500, 70, 520], Contents });
      page.node.addAnnot(context.register(note));
    }),
  "a picture": () =>
    small(async (page, document) => {
      page.drawText("Tam", { x: 50, y: 500 });
      page.drawImage(await document.embedPng(pngOf(0, 0, 255)), { width: 60, height: 60 });
    }),
};
