/*
 * Builds an exam paper in which each question shows its formula as a WMF picture, written record
 * by record. `makeFormulaPaper` ties three things together by the number n: the drawing in the
 * paragraph, the relation `f` + n and the media file. The number is also drawn into the formula,
 * so no two pictures are alike.
 */
import { newDocx } from "../../main/docx/new/index.ts";
import { p, r, say } from "../../main/docx/testing.ts";
import { i16, i32, meta } from "../../main/metafile/testing.ts";
import { META } from "../../main/metafile/wmf/records.ts";

const [WIDTH, HEIGHT] = [3200, 992];

/** A fraction as equation editors leave it: in units so small that it is thousands of them wide. */
function formula(number: number): Uint8Array {
  const font = (name: string) =>
    meta(META.CREATEFONTINDIRECT, -384, 0, 0, 0, 0, 0, 0, 0, 0, Buffer.from(name.padEnd(32, "\0")));
  // WMF stores parameters in reverse, so y comes before x, as the height comes before the width in
  // SETWINDOWEXT below.
  const text = (words: string, x: number, y: number) =>
    meta(META.TEXTOUT, words.length, Buffer.from(words), y, x);
  const records = [
    meta(META.SETWINDOWORG, 0, 0),
    meta(META.SETWINDOWEXT, HEIGHT, WIDTH),
    meta(META.SETTEXTALIGN, 24),
    font("Times New Roman"),
    meta(META.SELECTOBJECT, 0),
    text("y = x + ", 50, 600),
    text(String(number).padStart(4, "0"), 1800, 380),
    text("7x", 1900, 880),
    meta(META.MOVETO, 500, 1700),
    meta(META.LINETO, 500, 2700),
    meta(0),
  ];
  // The format counts in 16-bit words: the bytes of the records and of the 18-byte header, halved.
  // The placeable header in front is not included.
  const length = records.reduce((sum, record) => sum + record.length, 18) / 2;
  return i32(
    0x9ac6cdd7,
    i16(0, 0, 0, WIDTH, HEIGHT, 2304, 0, 0, 0),
    i16(1, 9, 0x300, i32(length), 1, i32(22), 0),
    ...records,
  );
}

const shown = (n: number) =>
  r(
    `<w:object><v:shape type="#_x0000_t75" style="width:100pt;height:31pt"><v:imagedata r:id="f${n}"/></v:shape></w:object>`,
  );

/** An exam paper with so many formulas, each kept as a picture. */
export function makeFormulaPaper(formulas: number): Uint8Array {
  const numbers = Array.from({ length: formulas }, (_, n) => n + 1);
  return newDocx({
    xml: numbers.map(n => p(say(`Câu ${n}. Cho hàm số `), shown(n))).join(""),
    relations: numbers.map(n => ({ id: `f${n}`, type: "image", target: `media/image${n}.wmf` })),
    media: numbers.map(n => ({ bytes: formula(n), format: "wmf" })),
    numberedLists: [],
    footnotes: [],
  });
}
