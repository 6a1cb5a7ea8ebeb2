/*
 * Checks the plain text that other programs get when a whole document is copied. Each row of the
 * table holds a document body and the text expected of it. The body is packed into a small docx
 * and read as a real file would be, then selected from end to end, and the slice and list labels
 * of that selection go through `plainTextOf`.
 */
import { TextSelection } from "prosemirror-state";
import { expect, test, vi } from "vitest";
import {
  drawing,
  field,
  p,
  picture,
  pPr,
  say,
  smallDocx,
  tbl,
  tc,
  textBox,
  tr,
  val,
  w,
  within,
} from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { labelsIn, plainTextOf } from "./plain-text.ts";
import { sliceOf } from "./slices.ts";

// Hoisted above the imports, so that modules which ask for the language while they load already
// find it. Vietnamese is why a picture reads as "[Ảnh]".
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/**
 * Without an `ilvl` the item is on level 0, the one level that `numbering` defines.
 */
const item = pPr(within("numPr")(val("numId", 7)));
const fraction =
  "<m:oMath><m:f><m:num><m:r><m:t>19</m:t></m:r></m:num><m:den><m:r><m:t>4</m:t></m:r></m:den></m:f></m:oMath>";
/**
 * `item` leads through num 7 to abstractNum 3, so the first item is labelled "Câu 1." and the next
 * "Câu 2.", even inside a table cell.
 */
const numbering = `<w:numbering>${w("abstractNum", 'abstractNumId="3"', w("lvl", 'ilvl="0"', val("start", 1), val("numFmt", "decimal"), val("lvlText", "Câu %1.")))}${w("num", 'numId="7"', val("abstractNumId", 3))}</w:numbering>`;

// biome-ignore format: a table
test.each<[what: string, body: string, text: string]>([
  ["rows and cells", tbl(tr(tc(p(say("a"))), tc(p(say("b")), p(say('"c"')))), tr(tc(p()), tc(p(say("d"))))),
    'a\t"b\n""c"""\n\td'],
  ["the labels of a list", p(item, say("một")) + p(say("hai")) + tbl(tr(tc(p(item)), tc(p(say("An"))))), 
    "Câu 1. một\nhai\nCâu 2.\tAn"],
  ["an equation", p(say("Tính "), fraction), "Tính 19/4"],
  ["a mixed number", p(say("Dài 2", w("b")), fraction, say(" m")), "Dài 2 19/4 m"],
  ["an equation between letters", p(say("3"), say("x", w("i")), fraction, say("y")), "3x(19/4)y"],
  ["equations without a word between them", p(fraction, fraction), "(19/4)(19/4)"],
  ["an equation of which a part was deleted", p(fraction.replace("<m:den>", `<m:den>${w("del", "", "<m:r><m:t>9</m:t></m:r>")}`)), "19/4"],
  ["an equation on a line of its own", `<m:oMathPara>${fraction}</m:oMathPara>`, "19/4"],
  ["an equation that is a field", p(say("Dài 2"), field("EQ \\f(19;4)")), "Dài 2 19/4"],
  ["letters from before Unicode as they are shown", p(say("Häc sinh giái", w("rFonts", 'ascii=".VnTime" hAnsi=".VnTime"'))), "Học sinh giỏi"],
  ["figures that are raised by a distance", p(say("3.10"), say("8", val("position", 8)), say(" m/s")), "3.10⁸ m/s"],
  ["the place of a picture", p(say("Cho "), drawing(picture())), "Cho [Ảnh]"],
  ["a box beside the text below it", p(drawing(textBox(p(say("Họp tổ"))), ""), say("Lưu ý")) + p(say("Hết")), "Lưu ý\nHọp tổ\nHết"],
])("other programs are given %s", async (_, body, text) => {
  const { doc, source } = await readSource(
    await smallDocx(body, { "word/numbering.xml": numbering }),
  );
  // Neither end of the document lies in a paragraph, so `between` moves both to the nearest text.
  // Starting at the very beginning of the first paragraph keeps its label in `labelsIn`.
  const all = TextSelection.between(doc.resolve(0), doc.resolve(doc.content.size));
  const looks = new Looks(source);
  expect(plainTextOf(sliceOf(all, source).content, labelsIn(all, looks), looks)).toBe(text);
});
