/*
 * Builds small files, changes them through editor transactions, saves them with bytesOfDocument
 * and looks at the XML that comes out. The first table goes through saved, which selects by words,
 * and compares the whole body exactly. The later tests insert nodes that are new to the file, such
 * as pictures, fields and links, and check which of them are written as they are and which are
 * reduced to text or left out. The last two cover a save that must be refused and one without any
 * edit.
 */
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { expect, test } from "vitest";
import { readZip } from "../../../../main/common/archive/zip.ts";
import {
  field,
  p,
  pPr,
  r,
  rPr,
  say,
  smallDocx,
  tbl,
  tc,
  tr,
  val,
  w,
} from "../../../../main/docx/testing.ts";
import { deleteSelected } from "../editing/deleting.ts";
import { findAll } from "../editing/find.ts";
import { formatRuns, typeChanges } from "../editing/format.ts";
import { pictureNode, roomAt } from "../editing/insert.ts";
import { nodes } from "../model/schema.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { bytesOfDocument } from "./index.ts";

type Edit = (change: Transaction) => unknown;

/** The body after an edit of what lies from the start of one word to the end of another. */
async function saved(body: string, first: string, last: string, edit: Edit): Promise<string> {
  const { doc, source } = await readSource(await smallDocx(body));
  const looks = new Looks(source);
  // The first match of each word counts, so the words of a case must be told apart from the rest
  // of its body. The same word given twice selects just that word.
  const [start, end] = [first, last].map(word => findAll(doc, word, true, looks)[0]);
  const selection = TextSelection.create(doc, start?.from ?? 0, end?.to);
  const change = EditorState.create({ doc, selection }).tr;
  edit(change);
  const parts = await readZip(await bytesOfDocument(change.doc, source));
  const xml = new TextDecoder().decode(parts.get("word/document.xml"));
  // The s flag lets the body run over line breaks, which the altChunk case has. Without a body the
  // whole part is returned, so that the failed comparison shows it.
  return /<w:body>(.*)<\/w:body>/s.exec(xml)?.[1] ?? xml;
}

const typing: Edit = change => change.insertText("x");
/**
 * The w:rsidR attribute shows whether a run is kept as it was written: one built anew from its
 * text and look would not have it.
 */
const odd = '<w:r w:rsidR="01"><w:t>giữ</w:t></w:r>';
const [opening, closing] = [w("bookmarkStart", 'id="1" name="a"'), w("bookmarkEnd", 'id="1"')];
const sign = w("sym", 'font="Symbol" char="F0B3"');
/**
 * The file counts in half points, so size 14 in an edit is expected as 28, once for each of the
 * two size elements.
 */
const size = (halfPoints: number) => val("sz", halfPoints) + val("szCs", halfPoints);
const equation = (...looks: string[]) =>
  `<m:oMath>${looks.map(look => `<m:r>${look}<m:t>x</m:t></m:r>`).join("")}</m:oMath>`;
const red = val("color", "FF0000");
const mathFont = `<w:rFonts ${["ascii", "hAnsi", "eastAsia", "cs"].map(name => `w:${name}="Cambria Math"`).join(" ")}/>`;
const control = (xml: string) => `<w:sdt><w:sdtPr/><w:sdtContent>${xml}</w:sdtContent></w:sdt>`;
const unknown = '\n<w:altChunk r:id="other"/>\n';
/**
 * A hundred untouched paragraphs between the edges of a bookmark. When the edit deletes the
 * opening one, the closing one has to go from a paragraph that the edit never came near.
 */
const long = p(say("và ")).repeat(100);
const brk = pPr("<w:sectPr/>");
const row = (...cells: string[]) => tbl(tr(...cells.map(cell => tc(p(cell)))));

// biome-ignore format: a table
test.each<[what: string, before: string, first: string, last: string, edit: Edit, after: string]>([
  ["other runs of a changed paragraph stay", p(odd, say("một")), "một", "một", typing, p(odd, say("x"))],
  ["what cannot be shown stays", p(say("một")) + unknown, "một", "một", typing, p(say("x")) + unknown],
  ["a content control keeps its text within", control(p(control(say("một hai")))), "hai", "hai",
    change => change.insertText("x", change.selection.from),
    control(p(control(say("một xhai"))))],
  ["a look parts a run", p(say("một hai")), "hai", "hai",
    change => formatRuns(change, typeChanges({ underline: true })),
    p(say("một "), say("hai", '<w:u w:val="single"/>'))],
  ["an equation is as large as the page shows it", p(say("a"), equation(""), say("b")), "a", "b",
    change => formatRuns(change, typeChanges({ size: 14 })),
    p(pPr(rPr(size(28))), say("a", size(28)), equation(rPr(mathFont, size(28))), say("b", size(28)))],
  ["a red sign in an equation of another size stays red", p(say("a"), equation(rPr(mathFont, red), rPr(mathFont)), say("b")), "a", "b",
    change => formatRuns(change, typeChanges({ size: 14 })),
    p(pPr(rPr(size(28))), say("a", size(28)), equation(rPr(mathFont, red, size(28)), rPr(mathFont, size(28))), say("b", size(28)))],
  ["one that has its own size keeps it", p(say("a"), equation(rPr(size(26)))), "a", "a", typing,
    p(say("x"), equation(rPr(size(26))))],
  ["words behind a sign stand in no run with it", p(say("a"), r(sign), say("b")), "a", "b",
    change => change.insert(change.selection.to, change.selection.$from.parent.content),
    p(say("a"), r(sign), say("b"), say("a").replace("</w:r>", `${sign}</w:r>`), say("b"))],
  ["a bookmark that loses one edge loses both", long + p(say("x"), opening, say("y")) + long + p(closing), "x", "y",
    deleteSelected, `${long}<w:p></w:p>${long}<w:p></w:p>`],
  ["a field that loses its beginning becomes text", p(say("a"), field("PAGE", say("12"))), "a", "1",
    deleteSelected, p(say("2"), "<w:r></w:r>")],
  ["a date that somebody writes over becomes text", p(field("DATE", say("5/9"))), "5", "5", typing,
    p("<w:r></w:r><w:r></w:r><w:r></w:r>", say("x/9"), "<w:r></w:r>")],
  ["deleting across cells keeps the cells", row(say("ab"), say("cd")), "b", "c",
    deleteSelected, row("", "")],
  ["a copy repeats no bookmark", p(say("a"), opening, closing, say("b")), "a", "b",
    change => change.insert(change.selection.to, change.selection.$from.parent.content),
    p(say("a"), opening, closing, say("b"), say("a"), say("b"))],
  ["a section ends where it did", p(brk, say("một")) + p(), "một", "một", typing, p(brk, say("x")) + p()],
  ["a cell ends with a paragraph", tbl(tr(tc(row("a"), p(say("b"))))), "b", "b",
    change => change.delete(change.selection.$from.before(), change.selection.$from.after()),
    tbl(tr(tc(row("a"), "<w:p/>")))],
])("%s", async (_, before, first, last, edit, after) => {
  // The comparison is exact, down to runs that are left empty. When x is typed over the 5 of the
  // date 5/9, the text x/9 stays, and the runs that held the field's beginning, order, separator
  // and end remain as empty ones.
  expect(await saved(before, first, last, edit)).toBe(after);
});

test("a new picture is a part that the package declares", async () => {
  const { doc, source } = await readSource(
    await smallDocx(p(say("a")), { "[Content_Types].xml": "<Types></Types>" }),
  );
  // Not a real JPEG: the test only follows the bytes into the package, and the declared type comes
  // from the format.
  const bytes = new TextEncoder().encode("picture");
  const node = pictureNode({ bytes, format: "jpeg", width: 1, height: 1 }, roomAt(doc, 2, source));
  const { tr } = EditorState.create({ doc });
  const parts = await readZip(await bytesOfDocument(tr.insert(2, node).doc, source));
  // A part that is absent decodes to an empty text, so the expectation fails instead of the
  // decoder.
  const text = (path = "") => new TextDecoder().decode(parts.get(path));
  // The way goes from the drawing's id to the relationship, and from there to the part. The target
  // is relative to the word folder, while the content type names the full path.
  const [, id] = /r:embed="(\w+)"/.exec(text("word/document.xml")) ?? [];
  const [, target] =
    new RegExp(`Id="${id}"[^>]* Target="([^"]*)"`).exec(text("word/_rels/document.xml.rels")) ?? [];
  expect(text(`word/${target}`)).toBe("picture");
  expect(text("[Content_Types].xml")).toContain(
    `<Override PartName="/word/${target}" ContentType="image/jpeg"/>`,
  );
});

/**
 * The file's own field has this order. A field from elsewhere keeps the same order only if it
 * matches exactly; one more space at the end makes it a new one.
 */
const link = "LINK Excel.Sheet.12 bảng.xlsx";
const simple = (instr: string) => w("fldSimple", `instr="${instr}"`, say("12"));
const code = (text: string, name = "instrText") => w("r", "", w(name, "", text));
/**
 * A program reads either the choice or the fallback, so an order put together across both can
 * differ from reader to reader.
 */
const versions = (choice: string, fallback: string) =>
  `<mc:AlternateContent><mc:Choice Requires="w14">${choice}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent>`;
/**
 * Takes the pieces of the order as raw XML, so a case can split it, delete part of it or nest
 * another field in it. No separator stands before the result.
 */
const coded = (...code: string[]) =>
  [w("r", "", w("fldChar", 'fldCharType="begin"')), ...code, say("12")].join("") +
  w("r", "", w("fldChar", 'fldCharType="end"'));

// biome-ignore format: a table
test.each([
  ["an order like the file's own stays", field(link, say("12")), 2],
  ["a new order becomes text", field(`${link} `, say("12")), 1],
  ["a simple field gives up a new order", simple(`${link} &gt; >`), 1],
  ["so does one whose order is written as text", coded(say("DDE"), say("AUTO x")), 1],
  ["and one that gets it from another field", coded(field("QUOTE", say("DDEAUTO "))), 2],
  ["a new page number stays", field("PAGE", say("12")), 2],
  ["a new link to the web stays", field('HYPERLINK "https://a.vn" \\o "b"', say("12")), 2],
  ["one to a program that is called like a text becomes one", field('HYPERLINK "calc.exe#a.docx"', say("12")), 1],
  ["one to a program becomes text", field('HYPERLINK "C:\\a.exe"', say("12")), 1],
  ["and one that hides it behind a place", field('HYPERLINK \\l "a" "C:\\a.exe"', say("12")), 1],
  ["an order that is split within a word becomes text", coded(code("PAGE<?x?>REF<!-- -->X")), 1],
  ["and one behind deleted words", coded(w("del", 'id="1"', code("PAGE ", "delInstrText")), code("DDE x")), 1],
  ["and one of which each program sees another half", coded(code("PA"), versions(code("GE"), code("GEX"))), 1],
])("%s", async (_, xml, fields) => {
  const read = async (body: string) => readSource(await smallDocx(body));
  const { doc, source } = await read(p(say("a"), field(link, say("3"))));
  const other = await read(p(xml));
  const { tr } = EditorState.create({ doc });
  // Position 1 lies before the first paragraph and 2 at its start, so the foreign content lands in
  // front of "a" and its 12 comes before the file's own 3.
  tr.insert(2, other.doc.firstChild?.firstChild?.content ?? []);
  const parts = await readZip(await bytesOfDocument(tr.doc, source));
  const text = new TextDecoder().decode(parts.get("word/document.xml"));
  expect(text).toMatch(/12<.*3</);
  // The file's own field is always one of those counted. A total of 1 thus means that the inserted
  // one became text, and 2 that one field of it stayed. A simple field whose order starts with
  // ADDIN is not counted.
  expect(text.match(/begin|fldSimple w:instr="(?! ADDIN)/g)).toHaveLength(fields);
});

test("what lies in a part that the file lacks is left out", async () => {
  const { doc, source } = await readSource(await smallDocx(p(say("a"), unknown)));
  const chart = (id: string) => nodes.object.create({ xml: `<w:drawing r:id="${id}"/>` });
  const { tr } = EditorState.create({ doc });
  // The first names a relationship that the file has and the second one that it lacks. Only the
  // second may vanish, and the file's own "other" stays behind them.
  tr.insert(2, [chart("png"), chart("theirs")]);
  const parts = await readZip(await bytesOfDocument(tr.doc, source));
  const text = new TextDecoder().decode(parts.get("word/document.xml"));
  expect(Array.from(text.matchAll(/r:id="(\w+)/g), ([, id]) => id)).toEqual(["png", "other"]);
});

const web = 'r:id="web"';
// biome-ignore format: a table
test.each([
  ["a link on a picture", `<w:drawing><a:hlinkClick ${web}/></w:drawing>`, true],
  ["a picture like the file's own", '<w:drawing><a:blip r:link="web"/></w:drawing>', true],
  ["a film", '<w:drawing><a:videoFile r:link="web"/></w:drawing>', false],
  ["one that is written otherwise", "<w:drawing><a:videoFile r:link = 'we&#98;'/></w:drawing>", false],
  ["an object that updates itself", `<w:object><o:OLEObject Type="Link" ${web}/></w:object>`, false],
  ["another text", `<w:altChunk ${web}/>`, false],
  ["a picture of an older program", '<w:pict><v:imagedata o:relid="web"/></w:pict>', false],
  ["a drawing that starts a program", '<w:pict><v:shape href="calc.exe"/></w:pict>', false],
  ["one that is read from a server", '<w:pict><v:imagedata src="\\/server/a.png"/></w:pict>', false],
])("%s from somebody else may name a link or an address: %s", async (_, xml, isKept) => {
  // The file itself links a picture to "web", which is what allows an inserted picture of the same
  // kind to do so.
  const own = p(say("a"), r('<w:drawing><a:blip r:link="web"/></w:drawing>'));
  const file = await smallDocx(own, {}, ["web", "hyperlink", "https://a.vn", "External"]);
  const { doc, source } = await readSource(file);
  const { tr } = EditorState.create({ doc });
  tr.insert(2, nodes.object.create({ xml }));
  const parts = await readZip(await bytesOfDocument(tr.doc, source));
  const text = new TextDecoder().decode(parts.get("word/document.xml"));
  expect(text).toContain(own.slice(own.indexOf("<w:drawing>")));
  expect(text.includes(`${xml}</w:r>`)).toBe(isKept);
  // One match belongs to the file's own picture, a second only to an insertion that is kept. The
  // pattern "we&" also finds the id when its last letter is written as a character reference.
  expect(text.match(/web|we&|href|src/g)).toHaveLength(isKept ? 2 : 1);
});

test("what no program could open is not saved", async () => {
  const { doc, source } = await readSource(await smallDocx(p(say("a"))));
  // The opening tag is never closed, so the paragraph at position 1 tears the whole main part. The
  // save must reject it because the file could be parsed before.
  const torn = EditorState.create({ doc }).tr.setNodeAttribute(1, "pPr", "<w:pPr>");
  await expect(bytesOfDocument(torn.doc, source)).rejects.toThrow("No program");
});

test("without an edit the file is its own bytes", async () => {
  // Leading space, an unknown element, a control around a table and a bookmark end without its
  // start: details that writing the body anew could easily change.
  const bytes = await smallDocx(` ${p(odd)}${unknown}${control(row(say("a")))}${closing}<w:p/>`);
  const { doc, source } = await readSource(bytes);
  // toBe asks for the very same array, not just for equal bytes.
  expect(await bytesOfDocument(doc, source)).toBe(bytes);
});
