/*
 * Builds a DOCX by repeating one pattern of heading, paragraphs, caption and table, with numbers
 * that vary from page to page. `page` puts the blocks together and `words` splits their text into
 * runs, each carrying its full formatting.
 */
import { newDocx } from "../../main/docx/new/index.ts";
import { field, p, pPr, say, tbl, tc, tr, val, w, within } from "../../main/docx/testing.ts";

const font = w("rFonts", 'ascii="Times New Roman" hAnsi="Times New Roman" cs="Times New Roman"');
const spacing = w("spacing", 'before="120" after="120" line="288" lineRule="auto"');

/** Text as years of editing leave it: in many short runs. */
function words(count: number, seed: number): string {
  const looks = ["", "", "<w:b/>", "<w:i/>", val("color", "C00000")];
  // The look goes round with seed + i: a seed of 3 begins with italics, then colour, two plain
  // runs and bold.
  return Array.from({ length: count }, (_, i) =>
    say(
      `kế hoạch giảng dạy ${seed + i} `,
      font,
      looks[(seed + i) % 5] ?? "",
      val("sz", 26),
      val("szCs", 26),
      val("lang", "vi-VN"),
    ),
  ).join("");
}

/** A heading, paragraphs, a caption and a table of five rows. */
function page(n: number): string {
  const paragraph = (runs: number, i: number) =>
    p(pPr(spacing, w("ind", 'firstLine="567"'), val("jc", "both")), words(runs, n + i));
  const cell = (i: number) => tc(within("tcPr")(w("tcW", 'w="2340" type="dxa"')), paragraph(1, i));
  // The eight paragraphs have 12 runs each, so a page has 96 runs besides its heading, caption and
  // table.
  return [
    p(pPr(val("pStyle", "Heading1")), say(`Tuần ${n}`)),
    ...Array.from({ length: 8 }, (_, i) => paragraph(12, i)),
    p(say("Bảng "), field("SEQ Bảng", say(String(n)))),
    tbl(
      within("tblGrid")(w("gridCol", 'w="2340"').repeat(4)),
      tr(...[0, 1, 2, 3].map(cell)).repeat(5),
    ),
  ].join("");
}

/** A DOCX of at least so many pages. */
export function makeDocument(pages: number): Uint8Array {
  const xml = Array.from({ length: pages }, (_, n) => page(n)).join("");
  return newDocx({ xml, relations: [], media: [], numberedLists: [], footnotes: [] });
}
