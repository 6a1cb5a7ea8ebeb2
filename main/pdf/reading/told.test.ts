/*
 * Draws small PDFs of one page and compares the text that tellPages gives for them, character by
 * character. Each row of the table holds a name, a function that draws on the page, and the
 * expected text, in which tabs part cells and line breaks part lines. The runner at the end has
 * pdfOf make the file and reads its bytes back, so the whole way from page objects to text is
 * tested. Positions are chosen close to the limits of the reading code, and small shifts can
 * change the outcome.
 */
import { expect, test } from "vitest";
import {
  clip,
  endPath,
  type PDFDocument,
  type PDFPage,
  rectangle,
} from "../../common/pdf/index.ts";
import { pdfOf, pngOf } from "../testing.ts";
import { tellPages } from "./told.ts";

type Draw = (page: PDFPage, document: PDFDocument) => unknown;

/**
 * Draws in the order given, not in reading order, which the first row uses. Without a y the texts
 * share the baseline at 500.
 */
const write =
  (...texts: [text: string, x: number, y?: number][]) =>
  (page: PDFPage) => {
    for (const [text, x, y = 500] of texts) page.drawText(text, { x, y });
  };

const fillForm: Draw = (page, document) => {
  write(["Class:", 50], ["PIN:", 50, 460], ["Yes", 50, 420], ["No", 120, 420])(page);
  const form = document.getForm();
  // A field starts 5 below the baseline of its label, so that both stand level and are read as one
  // line.
  const place = (x: number, y: number) => ({ x, y: y - 5, width: 20, height: 20 });
  const [group, pin] = [form.createDropdown("class"), form.createTextField("pin")];
  group.setOptions(["6A", "6B"]);
  group.select("6B");
  pin.setText("1234");
  // The value 1234 is in the file all the same; the expected text has nothing behind "PIN:".
  pin.enablePassword();
  const [yes, no] = [form.createCheckBox("yes"), form.createCheckBox("no")];
  yes.addToPage(page, place(80, 420));
  yes.check();
  no.addToPage(page, place(150, 420));
  group.addToPage(page, place(100, 500));
  pin.addToPage(page, place(100, 460));
};

test.each<[string, Draw, string]>([
  [
    "letters that are drawn late stand in their places",
    write(["TR", 50], ["NG HOC", 84.3], ["UO", 66]),
    "TRUONG HOC",
  ],
  [
    "a list is no table",
    page => {
      // The dash at 482 is written last but stands between the lines at 500 and 464, so this also
      // tests the order from the top.
      write(["1.", 50], ["Start", 75])(page);
      write(["2.", 50, 464], ["Read", 75, 464], ["3.", 50, 428], ["End", 75, 428])(page);
      write(["-", 75, 482], ["play", 100, 482])(page);
    },
    "1.\tStart\n-\tplay\n2.\tRead\n3.\tEnd",
  ],
  [
    "nor are questions with their names",
    write(["Task 1.", 50], ["Start", 160], ["Task 2.", 50, 464], ["Read on", 160, 464]),
    "Task 1.\tStart\nTask 2.\tRead on",
  ],
  [
    "a fraction stands on its line; underlined and added numbers are none",
    page => {
      // Three pairs of numbers, each with a line near it. Only the line at 504, between 1 and 2,
      // makes a fraction; the one at 439 underlines the 7, and the one at 372 stands above a sum.
      write(["x =", 50], ["1", 70, 507], ["2", 70, 494], ["7", 50, 440], ["8", 50, 426])(page);
      write(["25", 50, 390], ["17", 50, 376], ["42", 50, 358])(page);
      for (const [x, y, width] of [
        [69, 504, 9],
        [50, 439, 9],
        [49, 372, 16],
      ] as const)
        page.drawLine({ start: { x, y }, end: { x: x + width, y } });
    },
    "x = 1/2\n7\n8\n25\n17\n42",
  ],
  [
    "the letters and dots of lists may be smaller than their text",
    page => {
      // The 5 is smaller than the 10 and its baseline is 8 higher, so it is read as an exponent.
      // The small "A." and the raised bullet must not be.
      const texts = [
        ["A.", 50, 500, 10],
        ["10", 60, 500, 24],
        ["5", 87, 508, 14],
        ["\u2022", 50, 465, 10],
        ["Tam", 54, 460, 24],
      ] as const;
      for (const [text, x, y, size] of texts) page.drawText(text, { x, y, size });
    },
    "A.10⁵\n•Tam",
  ],
  [
    "words that only a gap parts are words",
    page => {
      // No space is drawn: the words begin at 50, 79 and 108, and the spaces expected come from
      // the gaps alone.
      for (const [i, word] of ["sans", "serif", "face"].entries())
        page.drawText(word, { x: 50 + 29 * i, y: 500 });
    },
    "sans serif face",
  ],
  [
    "struck-out words are told as such, also with a letter that is drawn late",
    page => {
      // The "o" is drawn last, and the line must strike it too. A letter counts when its middle
      // lies between 50 and 91.
      page.drawText("M", { x: 50, y: 500 });
      page.drawText("nday Friday", { x: 66.7, y: 500 });
      page.drawText("o", { x: 60, y: 500 });
      page.drawLine({ start: { x: 50, y: 503 }, end: { x: 91, y: 503 } });
    },
    "~~Monday~~ Friday",
  ],
  [
    "what a form holds is told beside its labels, but no password",
    fillForm,
    "Class:\t6B\nPIN:\nYes\t☒\tNo\t☐",
  ],
  [
    "what was cropped off, or clipped away, is not told; what the edge cuts in half is",
    async (page, document) => {
      // The crop box below keeps y from 400 to 600. "in half" at 398 still has its middle inside,
      // "Answer" at 392 has not; the rectangle, picture and field lie wholly below.
      write(["Question", 50], ["in half", 50, 398], ["Answer", 50, 392])(page);
      page.drawRectangle({ x: 50, y: 300, width: 90, height: 60 });
      page.drawImage(await document.embedPng(pngOf(0, 0, 255)), { x: 50, y: 200, width: 99 });
      const field = document.getForm().createTextField("answer");
      field.setText("42");
      field.addToPage(page, { x: 50, y: 350, width: 60, height: 20 });
      page.setCropBox(0, 400, 400, 200);
      // The clip holds only for what is drawn after it, so it spares the texts above. It shows x
      // from 150 to 240: "here" at 200 is in, "there" at 260 is out.
      page.pushOperators(rectangle(150, 400, 90, 200), clip(), endPath());
      write(["here", 200, 450], ["there", 260, 450])(page);
    },
    "Question\nhere\nin half",
  ],
  [
    "a scan with a line of text says that it is one",
    async (page, document) => {
      // The text stands at 20, below the picture, yet the sign comes first, because a scan is told
      // before all blocks.
      const picture = await document.embedPng(pngOf(0, 0, 255));
      page.drawImage(picture, { x: 0, y: 50, width: 400, height: 550 });
      page.drawText("Scanned", { x: 50, y: 20 });
    },
    "⟦picture: perhaps a scan of the page⟧\nScanned",
  ],
  [
    "a figure with names at its corners is a drawing, and one around words is their frame",
    page => {
      // "Start" lies inside the diamond and has three letters in a row, which makes that a frame.
      // The triangle has only an "A" above its tip and stays a drawing.
      page.drawText("Start", { x: 85, y: 560 });
      page.drawSvgPath("M 0 40 L 50 0 L 100 40 L 50 80 Z", { x: 50, y: 600 });
      page.drawText("A", { x: 98, y: 505 });
      page.drawSvgPath("M 0 60 L 50 0 L 100 60 Z", { x: 50, y: 500 });
    },
    "Start\nA\n⟦drawing⟧",
  ],
])("%s", async (_, draw, text) => {
  const bytes = await pdfOf([""], ([page], document) => draw(page, document));
  expect((await tellPages(bytes)).texts).toEqual([text]);
});
