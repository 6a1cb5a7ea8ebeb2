/*
 * Makes tiny PowerPoint files in the binary format out of nested records, each showing one sort of
 * content. Most go through `file`, which puts shapes on a single slide of a document that lists
 * four fonts. The note and the slide number need records of the document's own, so they call
 * smallPpt directly. Formats of letters are made by `styled` and count letters, so they have to
 * change with the text.
 */
import { container, documentOf, record, slide, smallPpt, text, words } from "../ppt/testing.ts";
import type { ToldFiles } from "./sorts.ts";

/**
 * Values of two bytes. The imported `words` takes numbers such as 0x3000000 that would not fit
 * here, unlike its namesake in doc.ts.
 */
const shorts = (...values: number[]) => Buffer.from(new Uint16Array(values).buffer);
/**
 * The kind is shifted past the four lowest bits, which the record keeps for something else.
 */
const shape = (kind: number, ...more: Buffer[]) =>
  container(0xf004, record(0xf00a, kind << 4, words(0, 0)), ...more);
/**
 * The shifted index numbers the font, and formats refer to it: 2 is .VnTime. Names are filled up
 * to 34 letters, so each record has the same length.
 */
const fonts = ["Symbol", "Wingdings", ".VnTime", "VNI-Times"].map((name, i) =>
  record(0x0fb7, i << 4, Buffer.from(name.padEnd(34, "\0"), "utf16le")),
);
const file = (...shapes: Buffer[]) =>
  smallPpt([documentOf(...fonts, 2), slide(container(0xf003, ...shapes))]);

/**
 * Each property has one bit in the mask that stands before its value.
 */
const properties = { font: 0x10000, signFont: 0x800000, height: 0x80000 };
type Letters = readonly [count: number, property: keyof typeof properties, value: number];

/** One format for all paragraphs, then for so many letters each one of their own. */
function styled(value: string, ...formats: Letters[]): Buffer {
  // A count, a mask with one bit set, and then the single value of that property. Inside this
  // function `value` is a number and hides the text of the same name.
  const letters = formats.map(([count, property, value]) =>
    Buffer.concat([words(count, properties[property]), shorts(value)]),
  );
  // One more than the text has, for the closing sign of the paragraph. The counts of letters
  // include it too: "105 H2O" has 7 letters and its formats cover 2 + 1 + 2 + 1 + 2 = 8.
  const paragraphs = [words(value.length + 1), shorts(0), words(0)];
  return container(0xf00d, text(value), record(0x0fa1, 0, ...paragraphs, ...letters));
}

/**
 * Cells stand side by side, each 10 wide, so their x alone gives their order.
 */
const cell = (value: string, x: number) =>
  shape(1, record(0xf00f, 0, words(x, 0, x + 10, 10)), container(0xf00d, text(value)));
const letteredWith = words(0x3000000);

export const ppt: ToldFiles = {
  "raised and lowered signs": () =>
    file(
      shape(
        202,
        styled(
          "105 H2O",
          [2, "height", 0],
          [1, "height", 30],
          [2, "height", 0],
          [1, "height", -25],
          [2, "height", 0],
        ),
      ),
    ),
  // Some programs name the font of a sign as that of letters.
  "signs of symbol fonts": () =>
    file(shape(202, styled("A \uf0de B \uf0fc", [6, "signFont", 0], [2, "font", 1]))),
  "letters in an older encoding": () => file(shape(202, styled("NguyÔn", [7, "font", 2]))),
  "letters of today in an older font": () =>
    file(shape(202, styled("Hoàng Thị Loan", [5, "font", 3], [10, "font", 3]))),
  "a note": () => {
    const notesId = 9;
    // One list for the slide and one for its notes. The 2 and 3 are the places of these two in the
    // array below, counted from one.
    const lists = [0, 2].map((list, i) =>
      record(0x0ff0, (list << 4) | 15, record(0x03f3, 0, words(2 + i, 0, 0, notesId, 0))),
    );
    const notes = container(0x03f0, container(0xf00d, text("xem đề cũ")));
    // The same id as in the lists ties the slide to its notes.
    const info = record(0x03ef, 0, words(0, 0, 0, 0, notesId, 0));
    return smallPpt([container(0x03e8, ...lists), slide(info), notes]);
  },
  "numbers of lists": () => {
    const numbers = record(0x0fac, 0, letteredWith, shorts(1, 1, 1), words(0, 0));
    const extension = record(0x138b, 0, numbers);
    // The text holds no "A." or "B."; they have to come from the extension, counted over the two
    // paragraphs that "\r" parts.
    return file(shape(202, container(0xf011, extension), container(0xf00d, text("một\rhai"))));
  },
  "a table with empty cells": () => {
    // The mark on the first shape tells a table from an ordinary group of shapes.
    const isTable = record(0xf122, 1 << 4, shorts(0x039f), words(1));
    const cells = [cell("An", 0), cell("", 10), cell("9", 20)];
    return file(container(0xf003, shape(0, record(0xf009, 0), isTable), ...cells));
  },
  "the number of a slide": () => {
    const info = record(0x03e9, 0, words(0, 0, 0, 0, 0, 0, 0, 0, 1));
    // The field points at letter 6, the star in "Trang *.", where the slide's number has to
    // appear.
    const field = record(0x0fd8, 0, words("Trang ".length));
    const box = shape(202, container(0xf00d, text("Trang *."), field));
    return smallPpt([
      container(0x03e8, info, container(0x0ff0, record(0x03f3, 0, words(2)))),
      slide(container(0xf003, box)),
    ]);
  },
  "a picture": () => file(shape(75)),
};
