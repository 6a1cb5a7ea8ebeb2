// @vitest-environment jsdom
import { EditorState, TextSelection } from "prosemirror-state";
import { expect, test, vi } from "vitest";
import { paragraphsText } from "../../../../main/deck/writers/clip/html.ts";
import { mergeEditParagraphs } from "../../../../main/deck/writers/text/merge.ts";
import { readWords } from "../../common/copied/read-html.ts";
import { deck } from "../deck/state.ts";
import { copiedFrom, withContents } from "./contents.ts";
import { numberHang } from "./formatting.ts";
import { documentOf, editsOf } from "./paragraphs.ts";
import { attrsOf } from "./schema.ts";

// Hoisted above the imports, because tavri.ts takes the object from the global at the moment it is
// loaded. A plain assignment here would run after that, and the modules would hold undefined.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

const answers = `<p>Chọn</p><ol type="A"><li>một<li>hai</ol>`;
const steps = `<ol><li>Câu<ol type="a"><li>x<li>y</ol><li>Câu</ol>`;
const labelled = (label: string, tag = "p") =>
  `<${tag}><span data-tavri-item="0 digits">${label} </span>`;
const counted = `${labelled("1)")}một${labelled("2)")}hai${labelled("Câu 1.")}ba${labelled("I.", "h1")}bốn</h1>`;
const dots = "<ul><li>cha<ul><li>con</ul><li>mẹ</ul>";

// biome-ignore format: a table
test.each<[html: string, below: "none" | "char" | "number", lines: string]>([
  [answers, "none", "Chọn|A. một|B. hai"],
  [answers, "char", "• Chọn|A. một|B. hai"],
  [answers, "number", "2. Chọn|A. một|B. hai"],
  [steps, "none", "1. Câu|  a. x|  b. y|2. Câu"],
  [steps, "number", "2. Câu|  a. x|  b. y|3. Câu"],
  ["<ol><li>một<li><br><li>ba</ol>", "number", "2. một|3.|3. ba"],
  [dots, "char", "• cha|  • con|• mẹ"],
  [`<ol start="3"><li>ba<li>bốn</ol>`, "none", "3. ba|4. bốn"],
  [counted, "char", "1) một|2) hai|Câu 1. ba|I. bốn"],
])("%s below an item of kind %s", (html, type, lines) => {
  const present = [{ bullet: { type }, runs: [{ text: "Đề" }] }];
  // The text is the item with words and an empty one like it, where the selection stands. What is
  // pasted first lands in that second line, which is why plain words come out as "2. Chọn" below a
  // number.
  const { doc, origins } = documentOf([...present, { ...present[0], runs: [] }]);
  const state = EditorState.create({ doc, selection: TextSelection.atEnd(doc) });
  // Digits below digits are alike, so at the top level itemWithin gives nothing and the list that
  // is there goes on: "1. Câu" becomes "2. Câu". Letters below digits are not, and "A. một" keeps
  // its own.
  const pasted = state.apply(withContents(state, readWords(html).blocks)).doc;
  // Goes on from the editor's document through the edits to the slide's paragraphs, so the rows
  // tell what the slide gets and not only what the editor shows.
  const { paragraphs } = mergeEditParagraphs(present, editsOf(pasted, present, origins).edits);
  const told = paragraphsText(paragraphs).split("\n").slice(1);
  // The plain text has the numbers but neither indents nor dots, so these are added from the
  // paragraphs. The first line was cut off above, hence i + 1.
  const shown = told.map((line, i) => {
    const { bullet, level = 0 } = paragraphs[i + 1] ?? {};
    return "  ".repeat(level) + (bullet?.type === "char" ? "• " : "") + line;
  });
  expect(shown.join("|")).toBe(lines);
});

// Only letters are compared. In a line that has words, the first number of a longer list becomes
// text, while that of "hai" stays in its format and is not seen here. A single item brings no
// number, even with an empty paragraph behind it.
test.each([
  ["<ol><li>một<li>hai</ol>", "Chọn 1. một|hai"],
  ["<ol><li>một</ol><p><br></p>", "Chọn một|"],
])("%s behind words", (html, lines) => {
  const { doc } = documentOf([{ runs: [{ text: "Chọn " }] }]);
  const state = EditorState.create({ doc, selection: TextSelection.atEnd(doc) });
  const pasted = state.apply(withContents(state, readWords(html).blocks)).doc;
  expect(pasted.children.map(({ textContent }) => textContent).join("|")).toBe(lines);
});

test("in a list with signs close to their words, a sign below a number stands further in than that", () => {
  const hanging = { bullet: { type: "char", char: "•" }, marL: 18, indent: -18 } as const;
  const { doc } = documentOf([{ ...hanging, runs: [] }]);
  const html = "<ol><li>Khối<ol><li>Cô<ul><li>nộp</ul></ol></ol><ul><li>in<ul><li>đề</ul></ul>";
  const { doc: pasted } = withContents(EditorState.create({ doc }), readWords(html).blocks);
  const signs = pasted.children.map(line => {
    const { marL = 0, indent = 0 } = attrsOf(line).format;
    // The indent is negative, so this is where the sign stands, and marL where its words begin.
    return marL + indent;
  });
  const step = numberHang();
  // The first three lines stand in a numbered list or below one, so each level is a numberHang
  // deep, also for the dot of "nộp". The second list has no numbers above it and keeps the 18 of
  // the line it is pasted into.
  expect(signs).toEqual([0, step, 2 * step, 0, 18]);
});

test("words come back whole in their text, and keep their link to a slide wherever that has gone", () => {
  const node = { type: "shape", sourceId: "e", durableId: "e", isText: true };
  const slides = [
    { durableId: "a", nodes: [node] },
    ...["b", "c"].map(durableId => ({ durableId, nodes: [] })),
  ];
  deck.set({ slides, selection: { nodes: [node] } } as never);
  const linked = { text: "xem", fontSize: 40, hyperlink: "slide:2" };
  const { doc } = documentOf([{ runs: [linked, { text: " nhé", fontSize: 18 }] }]);
  const [from, to] = [TextSelection.create(doc, 1, 4), TextSelection.atEnd(doc)];
  const html = copiedFrom(EditorState.create({ doc, selection: from }))["text/html"] ?? "";
  const state = EditorState.create({ doc, selection: to });
  const pasted = () => {
    const { doc } = withContents(state, readWords(html).blocks);
    return doc.lastChild?.lastChild?.marks[0]?.attrs.look;
  };
  expect(pasted()).toMatchObject({ fontSize: 40, hyperlink: "slide:2" });
  // The order of the slides is part of what textNow compares, so the kept copy no longer fits and
  // the words are read from the html. They take the 18 of the letters around them, and their link
  // finds slide "c" by its durable id, now at 0.
  deck.set({ slides: slides.toReversed() } as never);
  expect(pasted()).toMatchObject({ fontSize: 18, hyperlink: "slide:0" });
});

// biome-ignore format: a table
test.each<[what: string, from: string, to: string, isBack: boolean, lines: string]>([
  ["a list behind other words", "một", "ba", false, "Chọn: 1. một|a) xanh|b) đỏ|2. hai|3. ba"],
  ["items further in", "xanh", "hai", false, "Chọn: a) xanh|b) đỏ|1. hai|2. một|3. ba"],
  ["half an item", "nh", "đỏ", false, "Chọn: nh|a) đỏ|1. một|a) xa|2. hai|3. ba"],
  ["half an item, back at once", "nh", "đ", true, "Chọn: |1. một|a) xanh|b) đỏ|2. hai|3. ba"],
  ["an item and half of one further in, back at once", "một", "xa", true, "Chọn: |1. một|a) xanh|b) đỏ|2. hai|3. ba"],
])("what is cut has its numbers and looks wherever it is pasted in its text: %s", (_, from, to, isBack, told) => {
  const node = { type: "shape", sourceId: "e", durableId: "e", isText: true };
  deck.set({ slides: [{ durableId: "a", nodes: [node] }], selection: { nodes: [node] } } as never);
  const items = ["một", "xanh", "đỏ", "", "hai", "ba"].map(text => {
    const level = /xanh|đỏ/.test(text) ? 1 : 0;
    const bullet = { type: "number", numType: level ? "alphaLcParenR" : "arabicPeriod" } as const;
    return { level, bullet, runs: [{ text, fontSize: 40 }] };
  });
  const { doc } = documentOf([{ runs: [{ text: "Chọn: " }] }, ...items]);
  const placeOf = (words: string) => {
    let place = 0;
    // Nodes that are no text count as empty and match none of the words; each word sought stands
    // in one item only.
    doc.descendants(({ text = "" }, pos) => {
      if (text.includes(words)) place = pos + text.indexOf(words);
    });
    return place;
  };
  // Reaches from the first letter of one word to the last of the other, so "nh" begins in the
  // middle of "xanh", whose letter a) then does not come along.
  const selection = TextSelection.create(doc, placeOf(from), placeOf(to) + to.length);
  const state = EditorState.create({ doc, selection });
  // Must come before the cut: copiedFrom also keeps a slice of this document, which withContents
  // puts back when the html reads the same.
  const html = copiedFrom(state)["text/html"] ?? "";
  const cut = state.apply(state.tr.deleteSelection());
  // One less than the size of the line is the place behind its last letter.
  const behind = TextSelection.create(cut.doc, doc.child(0).nodeSize - 1);
  const there = isBack ? cut : cut.apply(cut.tr.setSelection(behind));
  const pasted = there.apply(withContents(there, readWords(html).blocks)).doc;
  const lines = pasted.children
    .filter(({ textContent }) => textContent)
    .map(line => ({ ...attrsOf(line).format, runs: [{ text: line.textContent }] }));
  expect(paragraphsText(lines)).toBe(told.replaceAll("|", "\n"));
  // Only the items were given 40, so finding it behind the first line shows that their looks came
  // back too.
  expect(pasted.child(1).firstChild?.marks[0]?.attrs.look.fontSize).toBe(40);
});
