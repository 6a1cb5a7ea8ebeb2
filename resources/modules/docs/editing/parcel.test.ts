/*
 * Checks what survives the way of a slice from one document to another. Most tests go through
 * `pasted`, which packs a whole body, unpacks it for a new document, puts it in and saves, so that
 * they can look at the slice as well as at the saved parts. Others put slices into documents of
 * their own, to check where tables land and how lists go on counting there. Labels are read
 * through `additionsTo`, with a `Looks` that must know the lists first.
 */
import type { Node } from "prosemirror-model";
import { EditorState, Selection, TextSelection } from "prosemirror-state";
import { expect, test } from "vitest";
import { readZip } from "../../../../main/common/archive/zip.ts";
import { newDocx } from "../../../../main/docx/new/index.ts";
import {
  drawing,
  field,
  p,
  pPr,
  r,
  rPr,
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
import { nodes, rPrOf } from "../model/schema.ts";
import { readSource } from "../model/source.ts";
import { additionsTo } from "../paging/labels.ts";
import { bytesOfDocument } from "../saving/index.ts";
import { Looks } from "../showing/looks.ts";
import { marksAt } from "./format.ts";
import { packed, unpacked } from "./parcel.ts";
import { withNewNumbers, withSharedNumbers } from "./shared-numbers.ts";
import { openSlice, putSlice, sliceOf } from "./slices.ts";

/**
 * Needs only the form that `PICTURE` asks for, since nothing here draws it.
 */
const png = "data:image/png;base64,UE5H";
/**
 * Just enough of a drawing to hold a blip, whose r:embed is what `pictureIdsIn` looks for.
 */
const drawn = (blip: string) =>
  `<w:r><w:drawing><wp:inline><a:graphic><pic:pic><pic:blipFill>${blip}</pic:blipFill></pic:pic></a:graphic></wp:inline></w:drawing></w:r>`;

/** The parts of a new document into which everything in a body has been copied; `forge` changes it on the way. */
async function pasted(body: string, forge = (json: string) => json) {
  // Lists 7 to 10 share one abstract list with bold numbers. The override of 8 is for the second
  // level and leaves the count of the first alone, while 9 and 10 each start the first level at 1
  // again.
  const from = await readSource(
    await smallDocx(
      body,
      {
        "word/styles.xml": `<w:styles>${w("style", 'type="paragraph" styleId="Lớn"', rPr(val("sz", 40)))}</w:styles>`,
        "word/numbering.xml": `<w:numbering>${w("abstractNum", 'abstractNumId="3"', w("lvl", 'ilvl="0"', val("numFmt", "decimal"), val("lvlText", "Câu %1."), rPr(w("b"))))}${w("num", 'numId="7"', val("abstractNumId", 3))}${w("num", 'numId="8"', val("abstractNumId", 3), w("lvlOverride", 'ilvl="1"', val("startOverride", 5)))}${[9, 10].map(id => w("num", `numId="${id}"`, val("abstractNumId", 3), w("lvlOverride", 'ilvl="0"', val("startOverride", 1)))).join("")}</w:numbering>`,
        "word/footnotes.xml": `<w:footnotes>${w("footnote", 'id="2"', p(say("chú thích")))}</w:footnotes>`,
      },
      ["notes", "footnotes", "footnotes.xml"],
    ),
  );
  const to = await readSource(newDocx());
  // From just inside the section to just before its end, so the slice holds whole blocks and is
  // open on neither side.
  const all = from.doc.slice(1, from.doc.content.size - 1);
  // The JSON is all that passes between the documents, apart from what the test itself holds. The
  // one picture goes by the relationship id "png", which the drawings below name.
  const json = forge(packed(all, "", new Looks(from.source), new Map([["png", png]])));
  const { slice, lost } = unpacked(json, to.source);
  const { doc } = putSlice(EditorState.create({ doc: to.doc }).tr, slice, to.source);
  const parts = await readZip(await bytesOfDocument(doc, to.source));
  // A part that was not written reads as an empty text, so a wrong name fails the expectation and
  // does not throw.
  const textOf = (name: string) => new TextDecoder().decode(parts.get(`word/${name}`));
  return { lost, slice, textOf, source: to.source };
}

// biome-ignore format: a table
test.each<[what: string, body: string, part: string, wanted: string]>([
  ["a formula", p("<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>"), "document.xml", "<m:t>x</m:t></m:r></m:oMath>"],
  ["an index", p(say("2", val("vertAlign", "subscript"))), "document.xml", val("vertAlign", "subscript")],
  ["the size of a style", p(pPr(val("pStyle", "Lớn")), say("to")), "document.xml", val("sz", 40)],
  ["a name from before Unicode", p(say("NguyÔn", w("rFonts", 'ascii=".VnTime"'))), "document.xml", ">Nguyễn<"],
  ["a tab stop", p(pPr(within("tabs")(w("tab", 'val="left" pos="2551"'))), say("a")), "document.xml", '<w:tab w:val="left" w:pos="2551"/>'],
  ["the text of a list's numbers", p(pPr(within("numPr")(val("numId", 7))), say("a")), "numbering.xml", "Câu %1."],
  ["a footnote", p(w("r", "", w("footnoteReference", 'id="2"'))), "footnotes.xml", "chú thích"],
  ["a note's own mark", p(w("r", "", `${w("footnoteReference", 'customMarkFollows="1" id="2"')}<w:t>*</w:t>`)), "document.xml", 'w:customMarkFollows="1"'],
  ["a picture", p(drawn('<a:blip r:embed="png"/>')), "_rels/document.xml.rels", "media/rId"],
  ["text beside deleted words", p(say("a"), w("del", 'id="1"', r("<w:delText>b</w:delText>"))), "document.xml", ">a<"],
  ["the text of a field", p(field("DATE", say("5/9"))), "document.xml", ">5/9<"],
])("%s comes along into another document", async (_, body, part, wanted) => {
  // The new document has neither the styles, the lists nor the notes of the first, so what is
  // found in its parts came along in the parcel.
  const { lost, textOf } = await pasted(body);
  expect(textOf(part).replaceAll("\n", "")).toContain(wanted);
  expect(lost).toBe(0);
});

// biome-ignore format: a table
test.each([
  ["looks that only newer programs know", p(say("a", '<w14:ligatures w14:val="all"/>')) + p(pPr(rPr('<w14:ligatures w14:val="all"/>')))],
  ["a choice for newer programs", p(r('<mc:AlternateContent><mc:Choice Requires="w16se"><w:t>a</w:t></mc:Choice><mc:Fallback><w:t>b</w:t></mc:Fallback></mc:AlternateContent>'))],
  ["the number of a list in a text box", p(drawing(textBox(p(pPr(within("numPr")(val("numId", 7))), say("a")))))],
])("%s needs nothing that the other document lacks", async (_, body) => {
  // The number 7 means a list of the first document only. It must be gone even from a paragraph
  // within a text box, which is part of an object's XML and not a paragraph node.
  const { textOf } = await pasted(body);
  expect(textOf("document.xml")).not.toMatch(/w14:|w16se|w:numId w:val="7"/);
});

// The level names no start, hence "Câu 0." for 7, and 8 goes on with "Câu 1.". The overrides of 9
// and 10 make each begin at 1.
test.each([
  ["lists that share their count still do", [7, 8], ["Câu 0.", "Câu 1."]],
  [
    "lists that begin anew alike are several",
    [9, 9, 10, 10],
    ["Câu 1.", "Câu 2.", "Câu 1.", "Câu 2."],
  ],
])("pasted: %s", async (_, items, labels) => {
  const item = (numId: number) => p(pPr(within("numPr")(val("numId", numId))), say("a"));
  const { slice, source, textOf } = await pasted(items.map(item).join(""));
  const looks = new Looks(source);
  // The lists travel on the paragraphs themselves, so `Looks` has to learn them before labels are
  // asked for.
  for (const { attrs } of slice.content.content) looks.learn(attrs.list);
  const doc = nodes.doc.create(null, nodes.section.create(null, slice.content));
  expect(additionsTo(doc, looks).map(({ attrs }) => attrs["data-label"])).toEqual(labels);
  // Two pieces mean that the text occurs once: all the numbers refer to a single abstract list,
  // also where there are several lists.
  expect(textOf("numbering.xml").split("Câu %1.")).toHaveLength(2);
});

// Bold stands in the run properties of the list's level, not in the paragraph, so it shows that
// the level came along whole.
test("the numbers of a list look as in the document that it comes from", async () => {
  const { slice, source } = await pasted(p(pPr(within("numPr")(val("numId", 7))), say("a")));
  const { list, pPr: properties } = slice.content.firstChild?.attrs ?? {};
  const looks = new Looks(source);
  looks.learn(list);
  expect(looks.paragraph(properties).css).toContain("--label-weight:bold;");
});

test("words typed behind the number of a pasted note are not raised like that", async () => {
  const number = r(rPr(val("vertAlign", "superscript")), w("footnoteReference", 'id="2"'));
  const { slice } = await pasted(p(say("a"), number));
  const doc = nodes.doc.create(null, nodes.section.create(null, slice.content));
  // Section and paragraph open at 0 and 1, "a" fills 2 to 3 and the note's number 3 to 4, so 4 is
  // right behind the number. Without stored marks, `marksAt` has to go by what is around the
  // cursor.
  const state = { selection: TextSelection.create(doc, 4), storedMarks: null };
  expect(rPrOf(marksAt(state))).not.toContain("vertAlign");
});

test("a pasted table touches no other, and leaves a line to write on below it", async () => {
  const { doc, source } = await readSource(await smallDocx(tbl(tr(tc(p(say("cũ"))))) + p()));
  const table = doc.firstChild?.firstChild as Node;
  // The cursor is in the empty paragraph below the table. That paragraph has to stay between the
  // two tables, as they would otherwise stand directly one below the other, and another has to
  // follow the new one.
  const state = EditorState.create({ doc, selection: Selection.atEnd(doc) });
  const next = putSlice(state.tr, openSlice([table]), source);
  const kinds = next.doc.firstChild?.children.map(({ type }) => type.name);
  expect(kinds).toEqual(["table", "paragraph", "table", "paragraph"]);
  expect(next.selection.eq(Selection.atEnd(next.doc))).toBe(true);
});

test.each([
  ["the same word", "Câu %1:", ["0", "1"]],
  ["another word", "Bài %1.", ["0", "0"]],
  ["no word", "%1.", ["0", "0"]],
])("numbers count on behind others with %s", async (_, lvlText, numbers) => {
  // The pasted item comes from the list "Câu %1.". With "Câu %1:" the word is the same and only
  // the sign behind it differs, so the count goes on from 0 to 1. In the other cases both items
  // show 0.
  const { slice } = await pasted(p(pPr(within("numPr")(val("numId", 7))), say("a")));
  const item = p(pPr(within("numPr")(val("numId", 1))), say("b"));
  const level = w("lvl", 'ilvl="0"', val("numFmt", "decimal"), val("lvlText", lvlText));
  const { source, doc } = await readSource(
    await smallDocx(item, {
      "word/numbering.xml": `<w:numbering>${w("abstractNum", 'abstractNumId="1"', level)}${w("num", 'numId="1"', val("abstractNumId", 1))}</w:numbering>`,
    }),
  );
  const looks = new Looks(source);
  // From here on `tr` is a transaction and hides the imported helper of that name, which builds
  // table rows.
  const { tr } = EditorState.create({ doc, selection: Selection.atEnd(doc) });
  // Gives the pasted item a paragraph of its own below "b".
  tr.split(tr.selection.from);
  putSlice(tr, withSharedNumbers(slice, tr.selection.$from, looks), source);
  const labels = additionsTo(tr.doc, looks).map(({ attrs }) => attrs["data-label"]);
  // Compares the first digit alone, as the words around it differ from case to case.
  expect(labels.map(label => label?.match(/\d/)?.[0])).toEqual(numbers);
});

/** Where the paragraphs of a paper begin, behind the first letter of each. */
const places = (doc: Node) => {
  // The first paragraph with a letter wins, and the position is the one inside it: without a
  // title, "q" opens at 1 and is found at 2.
  const found: Record<string, number> = {};
  doc.descendants((node, pos) => {
    if (node.isTextblock) found[node.textContent[0] ?? ""] ??= pos + 1;
  });
  return found;
};

// biome-ignore format: a table
test.each<[what: string, from: string, to: string, target: string, wanted: string]>([
  ["a question with its answers", "q", "h", "h", "1.q A.a B.b 2.q A.a B.b h"],
  ["a question without them", "q", "a", "h", "1.q A.a B.b 2.q h"],
  ["answers below another question", "a", "h", "h", "1.q A.a B.b A.a B.b h"],
  ["answers among their own", "a", "h", "b", "1.q A.a B.a C.b D.b h"],
  ["one of the answers", "b", "h", "b", "1.q A.a B.b C.b h"],
  ["a whole paper", "t", "h", "h", "t 1.q A.a B.b t 1.q A.a B.b h"],
])("copied within a paper, %s", async (_, from, to, target, wanted) => {
  const level = (format: string) => w("lvl", 'ilvl="0"', val("numFmt", format), val("start", 1), val("lvlText", "%1."));
  // The index gives both numbers: list 1 is decimal for the questions, list 2 has capital letters
  // for the answers.
  const lists = ["decimal", "upperLetter"].map((format, i) => w("abstractNum", `abstractNumId="${i}"`, level(format)) + w("num", `numId="${i + 1}"`, val("abstractNumId", i)));
  const item = (numId: number, text: string) => p(pPr(within("numPr")(val("numId", numId))), say(text));
  const title = wanted.startsWith("t") ? p(say("t")) : "";
  const { doc, source } = await readSource(
    await smallDocx(title + item(1, "q") + item(2, "a") + item(2, "b") + p(say("h")), { "word/numbering.xml": `<w:numbering>${lists.join("")}</w:numbering>` }),
  );
  const [looks, at] = [new Looks(source), places(doc)];
  // The selection ends at the start of the paragraph `to`, which is not copied: from "a" to "h"
  // takes both answers and leaves "h".
  const copied = sliceOf(TextSelection.create(doc, at[from] ?? 0, at[to]), source);
  const { tr } = EditorState.create({ doc, selection: TextSelection.create(doc, at[target] ?? 0) });
  // The copy lands above the target. Answers pasted in front of "b" join their neighbours and all
  // count from A to D, while those pasted behind the last answer begin at A again.
  putSlice(tr, withNewNumbers(copied, tr.selection.$from, looks), source);
  const labels = new Map(additionsTo(tr.doc, looks).map(({ from, attrs }) => [from, attrs["data-label"]]));
  const lines: string[] = [];
  tr.doc.descendants((node, pos) => {
    if (node.isTextblock) lines.push((labels.get(pos) ?? "") + node.textContent);
  });
  expect(lines.join(" ")).toBe(wanted);
});

test("what needs another part of its file is counted, and nothing forged gets into the document", async () => {
  // No picture is given for this id, so it travels with an empty URL, which `PICTURE` refuses.
  const chart = p(drawn('<a:blip r:embed="unknown"/>'));
  expect((await pasted(chart + p(say("a")))).lost).toBe(1);
  // The backslashes keep the JSON readable, so the quote closes the attribute only once it is XML
  // again. The word itself must still arrive, or the test would pass on an empty document.
  const forged = await pasted(p(say("CHỖ", val("color", "FF0000"))), json =>
    json
      .replace("FF0000", 'FF0000\\"/></w:rPr><w:instrText>DDEAUTO</w:instrText><w:rPr><w:b w:x=\\"')
      .replace('"open":"<w:p>"', '"open":"<w:altChunk r:id=\\"x\\"/><w:p>"'),
  );
  expect(forged.textOf("document.xml")).toContain(">CHỖ<");
  expect(forged.textOf("document.xml")).not.toMatch(/DDEAUTO|altChunk/);
});
