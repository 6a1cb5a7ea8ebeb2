/*
 * Makes tiny Word files in the XML format, each showing one sort of content. The helpers at the
 * top turn a text or sign into markup, and smallDocx packs the body, with further parts by their
 * path where lists or footnotes need them.
 */
import {
  drawing,
  p,
  picture,
  pPr,
  r,
  say,
  smallDocx,
  tbl,
  tc,
  tr,
  val,
  w,
} from "../../../docx/testing.ts";
import type { ToldFiles } from "./sorts.ts";

/**
 * Lowers as well as raises, since the height is passed on as the value of the mark.
 */
const raised = (text: string, height: string) => say(text, val("vertAlign", height));
/**
 * The run holds no text, so the sign can be told from the font and code alone: F0DE of Symbol has
 * to come out as ⇒.
 */
const symbol = (font: string, char: string) => r(w("sym", `font="${font}" char="${char}"`));
/**
 * An empty text still gives a cell with a paragraph, which keeps the gap between "An" and "9".
 */
const cell = (text: string) => tc(p(say(text)));
/**
 * The place in the list gives the digit, 1 above and 2 below, hence \frac{1}{2}.
 */
const half = ["num", "den"].map(
  (part, i) => `<m:${part}><m:r><m:t>${i + 1}</m:t></m:r></m:${part}>`,
);

/**
 * Ids must agree between parts. For the list, numId 1 in a paragraph leads to num 1, that to
 * abstractNum 0, and its upperLetter with "%1." makes the second paragraph "B.". The footnote is
 * found in the same way by its id 2.
 */
export const docx: ToldFiles = {
  "raised and lowered signs": () =>
    smallDocx(
      p(say("10"), raised("5", "superscript"), say(" H"), raised("2", "subscript"), say("O")),
    ),
  "signs of symbol fonts": () =>
    smallDocx(p(say("A "), symbol("Symbol", "F0DE"), say(" B "), symbol("Wingdings", "F0FC"))),
  "an equation": () => smallDocx(p(`<m:oMath><m:f>${half.join("")}</m:f></m:oMath>`)),
  "a formula that is an object": () =>
    smallDocx(
      p(
        say("Cho "),
        r(w("object", "", '<v:shape><v:imagedata r:id="png"/></v:shape>')),
        say(" đúng"),
      ),
    ),
  "numbers of lists": () =>
    smallDocx(
      ["một", "hai"].map(text => p(pPr(w("numPr", "", val("numId", 1))), say(text))).join(""),
      {
        "word/numbering.xml": w(
          "numbering",
          "",
          w(
            "abstractNum",
            'abstractNumId="0"',
            w(
              "lvl",
              'ilvl="0"',
              val("start", 1),
              val("numFmt", "upperLetter"),
              val("lvlText", "%1."),
            ),
          ),
          w("num", 'numId="1"', val("abstractNumId", 0)),
        ),
      },
    ),
  "a note": () =>
    smallDocx(
      p(say("năm 2018"), r(w("footnoteReference", 'id="2"'))),
      { "word/footnotes.xml": w("footnotes", "", w("footnote", 'id="2"', p(say("xem đề cũ")))) },
      ["notes", "footnotes", "footnotes.xml"],
    ),
  "a picture": () => smallDocx(p(drawing(picture()))),
  "letters in an older encoding": () => smallDocx(p(say("NguyÔn", w("rFonts", 'ascii=".VnTime"')))),
  "letters of today in an older font": () =>
    smallDocx(
      p(
        say("Hoàng", w("rFonts", 'ascii="VNI-Times"')),
        say(" Thị Loan", w("rFonts", 'ascii="VNI-Times"')),
      ),
    ),
  "a table with empty cells": () => smallDocx(tbl(tr(cell("An"), cell(""), cell("9")))),
};
