/*
 * Builds small documents in memory, turns them into plain text and compares the whole result. The
 * large table covers what a body alone can show, with the builders below shared among its rows;
 * the tests after it add parts such as styles, charts, headers and comments, or damage the file.
 * In the expected text a line break parts blocks, ` | ` parts cells, and double brackets hold what
 * is not plain words, such as equations or pictures.
 */
import { expect, test } from "vitest";
import { openZip, readZip } from "../common/archive/zip.ts";
import {
  deleted,
  drawing,
  edge,
  field,
  frame,
  instruction,
  p,
  picture,
  pPr,
  r,
  rPr,
  say,
  shape,
  smallDocx,
  style,
  t,
  tbl,
  tc,
  textBox,
  tr,
  val,
  w,
  within,
} from "./testing.ts";
import { docxToText } from "./to-text.ts";

const words = (text: string) => p(say(text));
/**
 * The newer form of a text box, in a drawing; `vmlBox` gives the older one. Both are expected to
 * put their words on a line after the paragraph's own.
 */
const box = (text: string) => drawing(textBox(words(text)), "");
const vmlBox = (text: string) =>
  r(`<w:pict><v:shape>${w("txbxContent", "", words(text))}</v:shape></w:pict>`);
/**
 * The slices cut off the `<w:r>` of 5 characters and the `</w:r>` of 6, so that both forms lie in
 * one run, as alternatives to each other. The words are the same in both and must come out once.
 */
const bothForms = (text: string) =>
  r(
    `<mc:AlternateContent><mc:Choice>${box(text).slice(5, -6)}</mc:Choice><mc:Fallback>${vmlBox(text).slice(5, -6)}</mc:Fallback></mc:AlternateContent>`,
  );
const math = "<m:oMath><m:r><m:t>x=1</m:t></m:r></m:oMath>";
/**
 * A line without words in it, which leaves only the mark `⟦drawing⟧`.
 */
const arrow = drawing(shape(`${frame(9, 900_000)}<a:prstGeom prst="line"/>`), "");
/**
 * Code F0B3 lies in the private-use range; less F000 it is B3, or 179, which is `≥` in the Symbol
 * font. The emoji is there as a code and again as plain text in the fallback, and may show only
 * once.
 */
const signs = r(
  w("sym", 'font="Symbol" char="F0B3"'),
  '<mc:AlternateContent><mc:Choice><w16se:symEx w16se:char="1F60A"/></mc:Choice><mc:Fallback><w:t>😊</w:t></mc:Fallback></mc:AlternateContent>',
);
/**
 * Only the base `漢` is expected in the text; the guide `kan` is left out.
 */
const ruby = r(w("ruby", "", w("rt", "", say("kan")), w("rubyBase", "", say("漢"))));
const tab = r("<w:tab/>");

// biome-ignore format: a table
test.each([
  ["headings, lists and empty lines", p(pPr(val("outlineLvl", 7)), say("a")) + p() + p(pPr(w("numPr", "", val("numId", 1))), say("b")) + w("sectPr"), "###### a\n\n- b"],
  ["a table", tbl(tr(tc(words("a")), tc(words("b"), words("c")))), "a | b c"],
  ["lines in a cell", tbl(tr(tc(p(r(t("Total"), "<w:br/>", t("1200")))))), "Total 1200"],
  ["a table, a box, a field and a formula in cells", tbl(tr(tc(tbl(tr(tc(words("inner")))), p(field("PAGE", say("7")), box("box"))), tc(p(math)))), "7 box | ⟦equation: x=1⟧\ninner"],
  ["a box in the line of a cell", tbl(tr(tc(p(drawing(textBox(words("box"))))))), "box"],
  ["the words beside a shape", p(say("Question 3"), arrow), "Question 3⟦drawing⟧"],
  ["the words beside a box, which is kept in two forms", p(say("own"), bothForms("box")), "own\nbox"],
  ["the words beside an old box", p(say("own"), vmlBox("box")), "own\nbox"],
  ["a box in a box", p(drawing(textBox(p(say("outer"), box("inner"))), "")), "outer\ninner"],
  ["a box beside words and an old picture", p(say("own"), r('<w:pict><v:imagedata r:id="png"/></w:pict>'), vmlBox("box")), "own⟦picture⟧\nbox"],
  ["a box beside a field", p(field("SEQ a", say("1")), bothForms("box")), "1\nbox"],
  ["the words around a display equation", p(say("so "), `<m:oMathPara>${math}</m:oMathPara>`, say(" holds")), "so ⟦equation: x=1⟧ holds"],
  ["an equation, in LaTeX", p(say("4 + "), `<m:oMath><m:f>${["num", "den"].map(half => `<m:${half}><m:r><m:t>19</m:t></m:r></m:${half}>`).join("")}</m:f></m:oMath>`), "4 + ⟦equation: \\frac{19}{19}⟧"],
  ["an equation without a form in LaTeX", tbl(tr(tc(p("<m:oMath><m:sPre><m:r><m:t>1</m:t></m:r><m:r><m:t>9</m:t></m:r></m:sPre></m:oMath>")))), "⟦equation: 1 9⟧"],
  ["raised and lowered words", p(say("2"), say("10", val("vertAlign", "superscript")), say(" H"), say("2", val("vertAlign", "subscript")), say("x"), say("A", val("vertAlign", "superscript"))), "2¹⁰ H₂x^{A}"],
  ["the words beside a chart", p(say("own"), drawing('<c:chart r:id="gone"/>')), "own⟦chart⟧"],
  ["the words beside a picture", p(say("own"), drawing(picture())), "own⟦picture⟧"],
  ["a link that ends in the next paragraph", p(edge("begin"), instruction('HYPERLINK "x"'), edge("separate"), say("first")) + p(say("second"), edge("end")), "first\nsecond"],
  ["a field in a field's result", p(field("REF a", say("see "), field("PAGE", say("4")))), "see 4"],
  ["a field in a field's instruction", tbl(tr(tc(p(edge("begin"), instruction("IF "), field("PAGE", say("4")), edge("separate"), say("yes"), edge("end"))))), "yes"],
  ["a field written in one run", p(r(w("fldChar", 'fldCharType="begin"'), w("instrText", "", "PAGE"), w("fldChar", 'fldCharType="separate"'), t("4"), w("fldChar", 'fldCharType="end"')), say("!")), "4!"],
  ["a line of contents", p(pPr(val("pStyle", "TOC1"), w("tabs", "", w("tab", 'pos="9"'))), say("2"), tab, say("Results"), tab, say("17")), "2\tResults\t17"],
  ["deleted words", p(say("in "), deleted("30"), w("ins", "", say("60"))) + p(field("DATE", deleted("May"), say("June"))), "in 60\nJune"],
  ["words as a drawing", p(r('<w:pict><v:shapetype><v:textpath on="t"/></v:shapetype><v:shape><v:textpath string="Chúc mừng"/></v:shape></w:pict>')), "Chúc mừng"],
  ["an empty box", p(say("a"), box("")), "a"],
  ["a deleted box", p(say("a"), w("del", "", box("gone"))) + tbl(tr(tc(p(say("b"), w("del", "", vmlBox("gone")))))), "a\nb"],
  ["symbols and emoji, also beside a field", p(signs) + p(signs, field("SEQ a", say("1"))), "≥😊\n≥😊1"],
  ["a phonetic guide, also beside a field", p(ruby) + p(ruby, field("SEQ a", say("1"))), "漢\n漢1"],
  ["runs that are kept in two forms", p(`<mc:AlternateContent><mc:Choice>${say("a")}</mc:Choice><mc:Fallback>${say("a")}</mc:Fallback></mc:AlternateContent>`), "a"],
  ["moved words", p(w("moveFrom", "", say("gone")), field("SEQ a", say("1"))), "1"],
  ["deleted paragraphs and rows", w("del", "", words("a")) + p(deleted("b")) + tbl(tr(w("trPr", "", w("del")), tc(words("c"))), tr(tc(p(deleted("d"), say("e"))))), "e"],
  ["several inserted paragraphs", w("ins", "", words("a"), words("b")), "a\nb"],
  ["custom markup", w("customXml", "", words("a"), words("b")) + p(...["customXml", "dir", "bdo"].map(name => w(name, "", say(name)))) + tbl(w("customXml", "", tr(tc(words("c"))))), "a\nb\ncustomXmldirbdo\nc"],
  ["a reference that is text", words("&amp;#65;&#66;") + p(field("SEQ a", say("&amp;#65;"))), "&#65;B\n&#65;"],
  ["a paragraph and a table that are not well-formed", p(say("a"), "<x></y>") + tbl(tr(tc(words("b"), "<x></y>"))), "a\nb"],
  ["tables nested far too deeply", `${"<w:tbl><w:tr><w:tc>".repeat(20_000)}${words("deep")}${"</w:tc></w:tr></w:tbl>".repeat(20_000)}`, "deep"],
  ["a box in shapes that lie in each other", p(drawing(shape("", shape("", textBox(words("once")))))), "once"],
  ["equations that are fields", p(say("x = "), field("EQ \\f(1;2)"), say(" + "), w("fldSimple", 'instr="EQ \\x(3)"')), "x = ⟦equation: \\frac{1}{2}⟧ + ⟦equation: EQ \\x(3)⟧"],
  ["a field that is a button", p(field("MACROBUTTON NoMacro [Tên trường]")), "[Tên trường]"],
  ["an old tick", p(r(w("fldChar", 'fldCharType="begin"', w("ffData", "", w("checkBox", "", val("default", 1))))), instruction("FORMCHECKBOX"), edge("end"), say(" Có")), "☒ Có"],
  ["letters of an old font", p(say("häc sinh", w("rFonts", 'ascii=".VnTime"'))), "học sinh"],
  ["struck-out and hidden words", p(say("10", w("strike")), say("12"), say("x", w("vanish"))), "~~10~~12"],
  ["a sign among letters of its font", p(r(rPr(w("rFonts", 'ascii="Symbol"')), t("a "), w("sym", 'font="Symbol" char="F0B3"'))), "α ≥"],
  ["one sign and one blank among letters of Symbol", p(say("a\u00a0= b\uf0f0", w("rFonts", 'ascii="Symbol"'))), "α\u00a0= β⟦sign⟧"],
  ["soft hyphens, which are letters in some old fonts", p(r(t("giáo"), "<w:softHyphen/>", t("viên ")), r(rPr(w("rFonts", 'ascii=".VnTime"')), t("ng"), "<w:softHyphen/>", t("êi"))), "giáoviên người"],
  ["a sign among letters of an old font", p(say("häc \uf0b3 ©", w("rFonts", 'ascii=".VnTime"'))), "học ≥ â"],
  ["words on a canvas", p(drawing(`<lc:lockedCanvas><a:sp><a:txSp><a:txBody><a:p><a:r><a:t>A</a:t></a:r><a:r><a:t>B</a:t></a:r></a:p></a:txBody></a:txSp></a:sp></lc:lockedCanvas>`)), "⟦drawing: AB⟧"],
  ["cells over several columns", tbl(tr(tc(w("tcPr", "", val("gridSpan", 2)), words("a")), tc(words("b"))), tr(w("trPr", "", val("gridBefore", 1)), tc(words("c")), tc(words("d")))), "a |  | b\n | c | d"],
  ["a paragraph that its style hides", p(pPr(val("pStyle", "Hid")), say("gone")) + words("a"), "a"],
  ["a hidden paragraph", p(pPr(within("rPr")(w("vanish")))) + words("a"), "a"],
])("%s", async (_, body, text) => {
  // Each row gets this style, but only the one about a paragraph hidden by its style names it.
  const styles = w("styles", "", style("paragraph", "Hid", rPr(w("vanish"))));
  // The whole text must match, so a stray blank or line break fails a row. Outline level 7 would
  // be an eighth-level heading, yet six signs are the most. A cell over two columns is followed by
  // an empty one, and `gridBefore` puts an empty one in front, so columns stay in line. Digits
  // have raised forms of their own, while a raised `A` falls back to `^{A}`. The tables nested
  // 20,000 deep check that depth neither breaks the reading nor costs the word.
  expect(await docxToText(await smallDocx(body, { "word/styles.xml": styles }), openZip)).toBe(text);
});

// The old font is named by the default paragraph style or by the document defaults, never by the
// first paragraph's run, so its letters come out right only if the font is looked up through both.
// `replace` with a string changes the first `>` alone, which ends the opening tag of the style.
test.each([
  [
    "the usual style",
    style("paragraph", "Usual", rPr(w("rFonts", 'ascii=".VnTime"'))).replace(
      ">",
      ' w:default="1">',
    ),
  ],
  [
    "the document",
    w("docDefaults", "", w("rPrDefault", "", rPr(w("rFonts", 'ascii="VNI-Times"')))),
  ],
])("letters in an old font that only %s names", async (_, styles) => {
  const body =
    words(styles.includes("VNI") ? "Caâu 2" : "C©u 2") + p(say("C©", w("rFonts", 'ascii="Arial"')));
  const file = await smallDocx(body, { "word/styles.xml": w("styles", "", styles) });
  expect(await docxToText(file, openZip)).toBe("Câu 2\nC©");
});

test("what charts and diagrams say", async () => {
  // One part of a chart series with a single cached point; the values come from this cache, as
  // there is no workbook beside it.
  const points = (name: string, value: string | number) =>
    `<c:${name}><c:strRef><c:strCache><c:pt idx="0"><c:v>${value}</c:v></c:pt></c:strCache></c:strRef></c:${name}>`;
  // The third chart points to a part that is not well-formed. It must lose only its own content
  // and leave the other two as they are.
  const file = await smallDocx(
    p(
      drawing('<c:chart r:id="c"/>'),
      drawing('<dgm:relIds r:dm="d"/>'),
      drawing('<c:chart r:id="x"/>'),
    ),
    {
      "word/c.xml": `<c:chartSpace><c:chart><c:plotArea><c:barChart><c:ser>${points("tx", "Toán")}${points("cat", "9A")}${points("val", 8)}</c:ser></c:barChart></c:plotArea></c:chart></c:chartSpace>`,
      "word/d.xml":
        '<dgm:dataModel><dgm:ptLst><dgm:pt modelId="1"><dgm:t><a:p><a:r><a:t>Hiệu trưởng</a:t></a:r></a:p></dgm:t></dgm:pt></dgm:ptLst></dgm:dataModel>',
      "word/x.xml": "<damaged",
    },
    ["c", "chart", "c.xml"],
    ["d", "diagramData", "d.xml"],
    ["x", "chart", "x.xml"],
  );
  // The chart reads as a table whose rows are parted by `¶`: the first has an empty corner and the
  // series name, the second the category `9A` and its value 8. The damaged chart leaves a bare
  // mark.
  expect(await docxToText(file, openZip)).toBe(
    "⟦chart: | Toán ¶ 9A | 8⟧⟦diagram: Hiệu trưởng⟧⟦chart⟧",
  );
});

test("heads of pages, each once and only where they show, and comments", async () => {
  // The relationship id has another prefix than the attributes that `w` writes, so it is put in
  // before the closing `/>`. The ids become h0, h1 and h2.
  const references = ["default", "first", "default"].map((type, i) =>
    w("headerReference", `type="${type}"`).replace("/>", ` r:id="h${i}"/>`),
  );
  // h0 and h2 lead to the same part, whose words may come only once. The section has no `titlePg`,
  // so its header for the first page is never shown and must be left out.
  const file = await smallDocx(
    p(say("a"), r(w("commentReference", 'id="1"'))) + w("sectPr", "", ...references),
    {
      "word/h0.xml": w("hdr", "", words("Mã đề 101")),
      "word/h1.xml": w("hdr", "", words("unseen")),
      "word/comments.xml": w("comments", "", w("comment", 'id="1" author="Lan"', words("Sai"))),
    },
    ["h0", "header", "h0.xml"],
    ["h1", "header", "h1.xml"],
    ["h2", "header", "h0.xml"],
  );
  // The header stands on a line before the body, and the comment follows the word at which it is
  // referred to.
  expect(await docxToText(file, openZip)).toBe("⟦header: Mã đề 101⟧\na⟦comment: Lan: Sai⟧");
});

test("a comment in a font from before Unicode reads as it shows", async () => {
  // In this font `å` stands for `ồ`, so the stored `råi` has to read `rồi`, in a comment as in the
  // body.
  const comment = p(say("Sai råi", w("rFonts", 'ascii=".VnTime"')));
  const file = await smallDocx(p(r(w("commentReference", 'id="1"'))), {
    "word/comments.xml": w("comments", "", w("comment", 'id="1" author="Lan"', comment)),
  });
  expect(await docxToText(file, openZip)).toBe("⟦comment: Lan: Sai rồi⟧");
});

test("a damaged theme costs no words", async () => {
  const path = "word/theme/theme1.xml";
  const file = Buffer.from(await smallDocx(p(say("Câu 1")), { [path]: "<a:theme/>" }));
  // The first place where the path occurs is the entry's local header, with its data after the
  // name; the directory at the end of the archive repeats the name later. Overwriting four bytes
  // there spoils this entry and leaves the others readable.
  file.fill(0xff, file.indexOf(path) + path.length, file.indexOf(path) + path.length + 4);
  // Shows that the damage is real: were the archive still readable as a whole, the check below
  // would prove nothing.
  await expect(readZip(file)).rejects.toThrow();
  expect(await docxToText(file, openZip)).toBe("Câu 1");
});
