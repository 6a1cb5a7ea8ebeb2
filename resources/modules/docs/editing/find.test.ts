/*
 * Checks that text is searched and read as its font shows it, on small documents whose fonts may
 * be from before Unicode. Each test makes a DOCX, reads it into a ProseMirror document and passes
 * that on with a `Looks` of its source, from which the search learns the fonts.
 */
import { expect, test } from "vitest";
import { p, rPr, say, smallDocx, style, w } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { findAll, wordsIn, wordsToFind } from "./find.ts";

const font = (name: string) => w("rFonts", `ascii="${name}"`);

// The first two lines show "Câu", which with the third makes 3. "C©u" is shown nowhere, so the
// search falls back to the letters as written and finds 2.
test.each([
  ["câu", 3],
  // As it reads on a computer without the font.
  ["C©u", 2],
])(
  "in a paper whose usual font is from before Unicode, %s is found %i times",
  async (text, count) => {
    // Only the first ">" is replaced, which makes this the default style, so lines without a font
    // take its own.
    const usual = style("paragraph", "Usual", rPr(font(".VnTime"))).replace(">", ' w:default="1">');
    const paper = p(say("C©u 1")) + p(say("C©u 2")) + p(say("Câu 3", font("Arial")));
    const { doc, source } = await readSource(
      await smallDocx(paper, { "word/styles.xml": w("styles", "", usual) }),
    );
    expect(findAll(doc, text, false, new Looks(source))).toHaveLength(count);
  },
);

test.each([
  ["Hoàng Thị Loan", "Hồng", 0],
  ["Hoàng Thị Loan", "Hoàng", 1],
  // Hồng, in the letters of the font.
  ["Hoàng Vaên Thuaän", "Hoàng", 0],
  ["Hoàng Vaên Thuaän", "Hồng", 1],
])("of %s in VNI-Times, %s is found %i times", async (name, text, count) => {
  const { doc, source } = await readSource(await smallDocx(p(say(name, font("VNI-Times")))));
  expect(findAll(doc, text, false, new Looks(source))).toHaveLength(count);
});

test("what is selected reads as the page shows it, whatever its fonts", async () => {
  const paper = p(say("Líp häc", font(".VnTime")), say(" 6")) + p(say("Điểm"));
  const { doc, source } = await readSource(await smallDocx(paper));
  const last = doc.content.size - 1;
  // Text starts at 2 and "Líp " takes four places, so 6 is before "häc".
  expect(wordsIn(doc, { from: 6, to: last }, new Looks(source))).toBe("học 6\nĐiểm");
});

test.each([
  ["some words", "một", "hai", "một hai"],
  ["words around a tab", "hai", "ba", "hai\tba"],
  ["two lines", "ba", "bốn", ""],
  ["words around an equation", "năm", "sáu", ""],
])("a search begins with %s only if it finds them", async (_, first, last, begun) => {
  const lines = [say("một hai\tba"), `${say("bốn năm ")}<m:oMath/>${say(" sáu")}`];
  const { doc, source } = await readSource(await smallDocx(lines.map(line => p(line)).join("")));
  const looks = new Looks(source);
  const [from = 0, to = 0] = [first, last].map(
    (word, side) => findAll(doc, word, true, looks)[0]?.[side ? "to" : "from"],
  );
  expect(wordsToFind(doc, { from, to }, looks)).toBe(begun);
});
