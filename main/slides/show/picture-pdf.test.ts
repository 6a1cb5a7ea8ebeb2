/*
 * Checks the PDF by reading it back with a separate library: page sizes, the drawing command and
 * the unpacked pixels have to match the PNGs that went in.
 */
import { inflateSync } from "node:zlib";
import { decodePDFRawStream, PDFDocument, PDFRawStream } from "@cantoo/pdf-lib";
import { expect, test } from "vitest";
import { encodePng } from "../../common/png.ts";
import { picturePdf } from "./picture-pdf.ts";

test("each picture fills a page with its own pixels; one with transparency is left to others", async () => {
  const png = (colour: number) => encodePng(2, 1, new Uint8Array(6).fill(colour), 3);
  // 13.333 inches are 959.976 points, rounded to 960.
  const paper = { width: 13.333, height: 7.5 };
  const pdf = await PDFDocument.load(picturePdf([png(7), png(9)], paper) ?? "");
  expect(pdf.getPages().map(page => page.getSize())).toEqual([
    { width: 960, height: 540 },
    { width: 960, height: 540 },
  ]);
  const streams = pdf.context
    .enumerateIndirectObjects()
    .flatMap(([, object]) => (object instanceof PDFRawStream ? object : []));
  // Each page has its drawing before its picture, so the skipped third stream is the second page's
  // drawing.
  const [drawing, first, , second] = streams;
  expect(drawing && Buffer.from(decodePDFRawStream(drawing).decode()).toString()).toContain(
    "960 0 0 540 0 0 cm /P Do",
  );
  const rows = [first, second].map(one => [...inflateSync(one?.contents ?? new Uint8Array())]);
  expect(rows).toEqual([
    [0, 7, 7, 7, 7, 7, 7],
    [0, 9, 9, 9, 9, 9, 9],
  ]);
  // One picture with four channels is enough to refuse all.
  expect(picturePdf([png(7), encodePng(1, 1, new Uint8Array(4), 4)], paper)).toBeUndefined();
});
