/*
 * Draws a heading and a table without borders on a single page, then checks the text and the table
 * flag that come back for the whole page or for one box on it.
 */
import { expect, test } from "vitest";
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { degrees } from "../../common/pdf/index.ts";
import { pdfOf } from "../testing.ts";
import { copiedTexts } from "./copied.ts";

/**
 * The empty cell must survive as two tabs in a row, or the 9 would slip under "Oral".
 */
const rows = [
  ["No", "Name", "Oral", "Test"],
  ["1", "Le An", "7", "8"],
  ["2", "Vu Binh", "", "9"],
  ["3", "Ho Chi", "5", "6"],
];
const tabbed = (from: number, to?: number) =>
  rows
    .slice(from, to)
    .map(row => row.join("\t"))
    .join("\n");

test.each<[string, PdfRect | undefined, text: string, hasTable: boolean, turn?: number]>([
  ["a whole page", undefined, `Marks of class 6A\n${tabbed(0)}`, true],
  ["two rows of a table", [40, 440, 390, 475], tabbed(2), true],
  ["two rows of a page that lies on its side", [40, 440, 390, 475], tabbed(2), true, 90],
  ["a word in a table", [70, 455, 130, 475], "Vu Binh", false],
  ["a line above it", [40, 515, 390, 540], "Marks of class 6A", false],
])("%s is copied in its rows and columns", async (_, box, text, hasTable, turn = 0) => {
  const bytes = await pdfOf([""], ([page]) => {
    page.setRotation(degrees(turn));
    page.drawText("Marks of class 6A", { x: 50, y: 520 });
    // Baselines fall by 20 a row from 500, so the box from 440 to 475 holds just the last two
    // rows, at 460 and 440.
    for (const [y, row] of rows.entries())
      for (const [x, cell] of row.entries())
        page.drawText(cell, { x: [50, 80, 200, 300][x] ?? 0, y: 500 - 20 * y });
  });
  const request = { pageIndex: 0, ...(box && { boxes: [box] }) };
  expect(await copiedTexts(bytes, [request])).toEqual([{ text, hasTable }]);
});
