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
  [dots, "char", "• cha|  • con|• mẹ"],
  [`<ol start="3"><li>ba<li>bốn</ol>`, "none", "3. ba|4. bốn"],
  [counted, "char", "1) một|2) hai|Câu 1. ba|I. bốn"],
])("%s below an item of kind %s", (html, type, lines) => {
  const present = [{ bullet: { type }, runs: [{ text: "Đề" }] }];
  const { doc, origins } = documentOf([...present, { ...present[0], runs: [] }]);
  const state = EditorState.create({ doc, selection: TextSelection.atEnd(doc) });
  const pasted = state.apply(withContents(state, readWords(html).blocks)).doc;
  const { paragraphs } = mergeEditParagraphs(present, editsOf(pasted, present, origins).edits);
  const told = paragraphsText(paragraphs).split("\n").slice(1);
  const shown = told.map((line, i) => {
    const { bullet, level = 0 } = paragraphs[i + 1] ?? {};
    return "  ".repeat(level) + (bullet?.type === "char" ? "• " : "") + line;
  });
  expect(shown.join("|")).toBe(lines);
});

test("in a list with signs close to their words, a sign below a number stands further in than that", () => {
  const hanging = { bullet: { type: "char", char: "•" }, marL: 18, indent: -18 } as const;
  const { doc } = documentOf([{ ...hanging, runs: [] }]);
  const html = "<ol><li>Khối<ol><li>Cô<ul><li>nộp</ul></ol></ol><ul><li>in<ul><li>đề</ul></ul>";
  const { doc: pasted } = withContents(EditorState.create({ doc }), readWords(html).blocks);
  const signs = pasted.children.map(line => {
    const { marL = 0, indent = 0 } = attrsOf(line).format;
    return marL + indent;
  });
  const step = numberHang();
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
  deck.set({ slides: slides.toReversed() } as never);
  expect(pasted()).toMatchObject({ fontSize: 18, hyperlink: "slide:0" });
});

test("a list that is pasted behind words of its own text has its numbers and looks there", () => {
  const node = { type: "shape", sourceId: "e", durableId: "e", isText: true };
  deck.set({ slides: [{ durableId: "a", nodes: [node] }], selection: { nodes: [node] } } as never);
  const bullet = { type: "number", numType: "alphaLcParenR" } as const;
  const items = ["một", "hai", "ba"].map(text => ({ bullet, runs: [{ text, fontSize: 40 }] }));
  const { doc } = documentOf([{ runs: [{ text: "Chọn: " }] }, ...items]);
  const behind = doc.child(0).nodeSize - 1;
  const selection = TextSelection.create(doc, behind + 2, doc.content.size - 1);
  const state = EditorState.create({ doc, selection });
  const html = copiedFrom(state)["text/html"] ?? "";
  const cut = state.apply(state.tr.deleteSelection());
  const there = cut.apply(cut.tr.setSelection(TextSelection.create(cut.doc, behind)));
  const pasted = there.apply(withContents(there, readWords(html).blocks)).doc;
  const lines = pasted.children.slice(0, 3).map(line => ({
    ...attrsOf(line).format,
    runs: line.children.map(piece => ({ text: piece.textContent })),
  }));
  expect(paragraphsText(lines)).toBe("Chọn: a) một\nb) hai\nc) ba");
  expect(pasted.child(1).firstChild?.marks[0]?.attrs.look.fontSize).toBe(40);
});
