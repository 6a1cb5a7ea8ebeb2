// @vitest-environment jsdom
import { Fragment } from "prosemirror-model";
import { EditorState, TextSelection } from "prosemirror-state";
import { expect, test, vi } from "vitest";
import { newDocx } from "../../../../main/docx/new/index.ts";
import { p, rPr, smallDocx, w } from "../../../../main/docx/testing.ts";
import { rPrOf } from "../model/schema.ts";
import { readSource } from "../model/source.ts";
import { additionsTo } from "../paging/labels.ts";
import { Looks } from "../showing/looks.ts";
import { blocksOfHtml } from "./html.ts";
import { labelsIn, plainTextOf } from "./plain-text.ts";
import { sliceOf } from "./slices.ts";

// Vitest lifts this above the imports, so the global `tavri` exists before any imported module is
// evaluated. A plain assignment here would run only after them.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/**
 * In twips, as `tableOf` divides the width by `TWIPS_PER_PX` before it compares it with the
 * columns.
 */
const room = { width: 9000, height: 9000 };
/**
 * The equation stands inside a comment, while the picture between the two later marks is a real
 * element to an HTML parser. The case that uses this expects "1/2" and no trace of the picture, so
 * the reader has to open the comment and drop the fallback.
 */
const office = (omml: string) =>
  `<!--[if gte msEquation 12]>${omml}<![endif]--><![if !msEquation]><img src="x.png"><![endif]>`;

/**
 * Level 1 of `l0` and all of `l2` have no rule here, so the cases that use them show what is read
 * where the style sheet is silent and the label must tell.
 */
const styles =
  "@list l0:level2 {mso-level-number-format:alpha-lower;} @list l1:level1 {mso-level-number-format:bullet;}";
/** As Word copies an item. */
const item = (list: string, label: string, text: string, font = "", tag = "p") =>
  `<${tag} style='text-indent:-.25in;mso-list:${list} lfo1'><![if !supportLists]><span style='font-family:${font}'><span style='mso-list:Ignore'>${label}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;&nbsp; </span></span></span><![endif]>${text}</${tag}>`;
const word = (...body: string[]) => `<style><!-- ${styles} --></style>${body.join("")}`;

// biome-ignore format: a table
test.each<[what: string, html: string, text: string, inLine?: boolean]>([
  ["lists in a list whose first item joins a line", "<ol><li>Câu<ol><li>x<li>y</ol><li>Câu<ol><li>z</ol></ol>", "1. Câu\n1. x\n2. y\n2. Câu\n1. z", true],
  ["a list in a list that goes on below its next item", "<ol><li>Câu<ol><li>x</ol><li>Câu<ol start=2><li>y</ol></ol>", "1. Câu\n1. x\n2. Câu\n2. y"],
  ["a list in a list that goes on below more words of its next item", "<ol><li>Câu<ol><li>x</ol><li>Câu<p>thêm</p><ol start=2><li>y<li>z</ol></ol>", "1. Câu\n1. x\n2. Câu\nthêm\n2. y\n3. z"],
  ["lists that are copied from within their first item on", "<ol><li><ol><li>x<li>y</ol><li>Câu</ol><p>xen</p><ol><ol><li>z</ol><li>Câu</ol>", "1. x\n2. y\n2. Câu\nxen\n1. z\n2. Câu"],
  ["letters of answers", "<ol type=A><li>một<li>hai</ol>", "A. một\nB. hai"],
  ["letters that a style asks for", '<ol><li style="list-style-type:lower-alpha">một<li>hai</ol>', "a. một\nb. hai"],
  ["a list that goes on elsewhere", "<ol><li>một<li value=7>bảy<li>tám</ol>", "1. một\n7. bảy\n8. tám"],
  ["answers within questions", "<ol start=3><li>Câu<ol type=A><li>một</ol><li>Câu</ol>", "3. Câu\nA. một\n4. Câu"],
  ["an item of two paragraphs", "<ol type=A><li><p>một</p><p>thêm</p><li>hai<ul><li>x</ul>nữa</ol>", "A. một\nthêm\nB. hai\n◦ x\nnữa"],
  ["answers with letters of their own", '<ol><li>Câu<ul style="list-style:none"><li>A. một<li>B. hai</ul><li>Câu</ol>', "1. Câu\nA. một\nB. hai\n2. Câu"],
  ["Word's lists", word(item("l0 level1", "3.", "ba"), item("l0 level2", "a)", "một"), item("l0 level2", "b)", "hai"), "<p>xen</p>", item("l0 level1", "4.", "bốn")), "3. ba\na) một\nb) hai\nxen\n4. bốn"],
  ["signs of Word's lists", word(item("l1 level1", "·", "một", "Symbol"), item("l1 level1", "-", "hai"), item("l2 level1", "Câu 1.", "ba")), "• một\n- hai\nCâu 1. ba"],
  ["an item of Word without words, whose blank holds its number where an empty line takes it in", word(item("l0 level1", "1.", "một"), item("l0 level1", "2.", "<o:p>&nbsp;</o:p>")), "1. một\n2. \u00a0"],
  ["what Word counts elsewhere", word(item("l0 level1", "I.", "Mục", "", "h1"), item("l0 level1", "1.1", "ý"), "<p>- gõ</p>"), "I. Mục\n1.1 ý\n- gõ"],
  ["signs of a font of signs", "<p>x <span style='font-family:Symbol'>³</span> 5</p>", "x ≥ 5"],
  ["signs of a font that an attribute names", '<p>x <font face="Symbol, serif">\uf0b3</font> 5</p>', "x ≥ 5"],
  ["an arrow", "<p>a <span style='font-family:Wingdings'>à</span> b</p>", "a → b"],
  ["old Vietnamese", `<p style='font-family:".VnTime"'>§Ò kiÓm tra häc k×</p>`, "Đề kiểm tra học kì"],
  ["old Vietnamese by a style sheet", `<style><!-- p.MsoNormal, li {font-family:".VnTime"} --></style><p class=MsoNormal>häc <b>k×</b></p>`, "học kì"],
  ["an equation of Office", `<p>Tính ${office("<m:oMath><m:f><m:num><i><m:r>1</m:r></i></m:num><m:den><m:r>2</m:r></m:den></m:f></m:oMath>")}.</p>`, "Tính 1/2."],
])("what is pasted reads as it was written: %s", async (_, html, text, inLine) => {
  const { source, doc } = await readSource(newDocx());
  const looks = new Looks(source);
  // `inLine` is undefined in every row but the first. Only there does `withLabel` write the first
  // item's number into its words, while the later items keep theirs as labels of lists.
  const blocks = await blocksOfHtml(html, { looks, room, pPr: "", rPr: "", inLine });
  const { tr } = EditorState.create({ doc });
  const pasted = tr.replaceWith(0, doc.content.size, blocks).doc;
  // A new list's numbering travels in `attrs.list`. `marksForLetters` teaches it to `looks` only
  // for a paragraph that has words, so it is learned here for every block before `labelsIn` asks
  // for the labels.
  for (const { attrs } of blocks) if (attrs.list) looks.learn(attrs.list);
  // Neither end of the document is a place for a caret. `between` moves both to the nearest text,
  // where `resolve` alone would leave them outside the paragraphs.
  const all = TextSelection.between(pasted.resolve(0), pasted.resolve(pasted.content.size));
  expect(plainTextOf(sliceOf(all, source).content, labelsIn(all, looks), looks)).toBe(text);
});

test("the items down a copied column are one list, which counts anew when some go", async () => {
  const { source, doc } = await readSource(newDocx());
  const looks = new Looks(source);
  // An item without words, so that only its label can tell the columns apart. The third column
  // runs three ahead of the others: 4, 5, 6 beside 1, 2, 3.
  const alone = (number: number) => `<td><ol start=${number}><li></ol>`;
  const rows = [1, 2, 3].map(
    number =>
      `<tr><td>${item("l0 level1", `${number}.`, "")}${alone(number)}${alone(number + 3)}${alone(number)}`,
  );
  const html = word(`<table>${rows.join("")}</table>`);
  const [table] = await blocksOfHtml(html, { looks, room, pPr: "", rPr: "" });
  const [first, second, last] = table?.children ?? [];
  // The middle row keeps its last cell alone, so the first three columns lose an item and the
  // fourth loses none.
  const left = [first, second?.copy(Fragment.from(second.lastChild)), last];
  const rest = table?.copy(Fragment.from(left.filter(row => row !== undefined))) ?? [];
  const cut = EditorState.create({ doc }).tr.replaceWith(0, doc.content.size, rest);
  // The lists stand within cells, so the whole tree is walked. `void` keeps the callback from ever
  // returning false, at which ProseMirror would skip a node's children.
  cut.doc.descendants(({ attrs }) => void (attrs.list && looks.learn(attrs.list)));
  const labels = additionsTo(cut.doc, looks).map(({ attrs }) => attrs["data-label"]);
  // Row by row: 1, 1, 4, 1, then the lone 2 of the cut row, then 2, 2, 5, 3. The first three
  // columns close the gap, as 4 is followed by 5 and not 6, while the fourth counts on to 3.
  expect(labels).toEqual(["1.", "1.", "4.", "1.", "2.", "2.", "2.", "5.", "3."]);
});

// Both rows paste the same table of one cell. `office:excel` in the html tag matches
// `OF_WORKBOOK`, so only the cell's blocks are written; a border of 1 does not match it, and the
// table stays.
test.each([
  [
    "a workbook's cell is its words",
    "paragraph",
    ' xmlns:x="urn:schemas-microsoft-com:office:excel"',
    "",
  ],
  ["a frame around a rule stays", "table", "", " border=1"],
])("one cell is pasted: %s", async (_, kind, program, border) => {
  const { source } = await readSource(newDocx());
  const html = `<html${program}><body><table${border}><tr><td>Loan</table></body></html>`;
  const blocks = await blocksOfHtml(html, { looks: new Looks(source), room, pPr: "", rPr: "" });
  expect(blocks.map(({ type, textContent }) => [type.name, textContent])).toEqual([[kind, "Loan"]]);
});

test("a pasted link looks like one", async () => {
  const { source } = await readSource(newDocx());
  const html = '<p><a href="https://a.vn/">trang</a></p>';
  const [block] = await blocksOfHtml(html, { looks: new Looks(source), room, pPr: "", rPr: "" });
  // The pattern also holds the order of the elements: the colour has to come before the underline.
  expect(rPrOf(block?.firstChild?.marks ?? [])).toMatch(/<w:color w:val="0563C1"\/>.*<w:u /);
});

test("pasted words get a font of today where the paper has an old one", async () => {
  const old = rPr(w("rFonts", 'ascii=".VnTime"'));
  // The old font comes from the default paragraph style alone, as `pPr` and `rPr` are passed
  // empty. `marksForLetters` can find it only through `looks.effective`, and then names the new
  // font on the run itself.
  const styles = w("styles", "", w("style", 'type="paragraph" default="1" styleId="a"', old));
  const { source } = await readSource(await smallDocx(p(), { "word/styles.xml": styles }));
  const looks = new Looks(source);
  const blocks = await blocksOfHtml("<p>học</p>", { looks, room, pPr: "", rPr: "" });
  expect(rPrOf(blocks[0]?.firstChild?.marks ?? [])).toContain('w:ascii="Times New Roman"');
});

// Where boldness sets some pasted words apart from others, `blocksOfHtml` takes it out of the
// surrounding properties, or both runs would be bold. Where nothing is set apart, the words take
// on the bold around them.
test.each([
  ["<p><b>Câu 1.</b> Tính</p>", [true, false]],
  ["<p>Tính</p>", [true]],
])("pasted among bold words, %s tells the same words apart", async (html, areBold) => {
  const { source } = await readSource(newDocx());
  const bold = rPr(w("b"));
  const [block] = await blocksOfHtml(html, { looks: new Looks(source), room, pPr: "", rPr: bold });
  // Only the bare element counts as bold: one that is switched off carries a `w:val` and does not
  // match.
  const runs = block?.children.map(({ marks }) => /<w:b\/>/.test(rPrOf(marks)));
  expect(runs).toEqual(areBold);
});

test("cells for a table take its letters, and stand where its column has them", async () => {
  const { source } = await readSource(newDocx());
  const html = `<table><col width=900><col width=900><tr><td align=right>8<td>9</table>`;
  // Two columns of 900 and their margins make 1820, so the share of the room is far below `TIGHT`.
  // The size that follows is under `SMALLEST` and is raised to 7 points, written as 14
  // half-points.
  const around = { looks: new Looks(source), room: { width: 900, height: 900 }, pPr: "", rPr: "" };
  const cellsOf = async (inCell: boolean) =>
    JSON.stringify(await blocksOfHtml(html, { ...around, inCell }));
  // The space after `w:sz` keeps `w:szCs` from matching. With `inCell`, `paragraphOf` drops the
  // alignment and `tableOf` leaves the letters their size, so neither may appear.
  expect(await cellsOf(false)).toMatch(/w:jc.*w:sz /);
  expect(await cellsOf(true)).not.toMatch(/w:jc|w:sz /);
});
