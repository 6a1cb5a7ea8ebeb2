/*
 * Checks how the numbers of lists go on or begin anew, on papers spelled as strings with one
 * letter for a paragraph. Each row becomes a small docx with the numbering built here, is read
 * back, and gets one step with the caret in the paragraph of the given index. The labels that the
 * paragraphs then have, joined by spaces, must be the expected ones.
 */
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { expect, test } from "vitest";
import { p, pPr, say, smallDocx, w } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { additionsTo } from "../paging/labels.ts";
import { Looks } from "../showing/looks.ts";
import { countings } from "./counting.ts";
import { setList } from "./paragraph-kinds.ts";

const level = (format: string, text: string, at = 0) =>
  w(
    "lvl",
    `ilvl="${at}"`,
    w("start", 'val="1"'),
    w("numFmt", `val="${format}"`),
    w("lvlText", `val="${text}"`),
  );
const lists: Record<string, string> = {
  q: level("decimal", "Câu %1.") + level("decimal", "%2)", 1),
  a: level("upperLetter", "%1."),
  r: level("upperRoman", "%1.") + level("decimal", "Điều %2.", 1),
  n: level("decimal", "%1."),
};
/**
 * Definitions count from 0 but lists from 1, since a numId of 0 means no list in the format: q has
 * definition 0 and list 1, n has 3 and 4.
 */
const numbering = `<w:numbering>${Object.values(lists)
  .map((levels, i) => w("abstractNum", `abstractNumId="${i}"`, levels))
  .join("")}${Object.keys(lists)
  .map((_, i) => w("num", `numId="${i + 1}"`, w("abstractNumId", `val="${i}"`)))
  .join("")}</w:numbering>`;

/** What counts one level below questions, and below parts. */
const below: Record<string, string> = { s: "q", e: "r" };

/** Each letter is a paragraph: of a list, as a heading when it is a capital, or a table with a question. */
const paragraph = (letter: string): string => {
  if (letter === "t") return `<w:tbl><w:tr><w:tc>${paragraph("q")}</w:tc></w:tr></w:tbl>`;
  // Rests on the order of keys in lists, as the numbering does: s stands for q, index 0, so list 1
  // at level 1, and R is index 2, so list 3. Signs that are no key, such as - and H, give -1 and
  // no list.
  const at = Object.keys(lists).indexOf(below[letter] ?? letter.toLowerCase());
  const ilvl = w("ilvl", `val="${letter in below ? 1 : 0}"`);
  const list = at < 0 ? "" : w("numPr", "", ilvl, w("numId", `val="${at + 1}"`));
  // These are decimal like the questions and rank equal to them; by this indent, 700 against 0,
  // itemToGoOn prefers the question to the nearer item.
  const indent = letter === "s" ? w("ind", 'left="700"') : "";
  const heading = /[A-Z]/.test(letter) ? w("outlineLvl", 'val="0"') : "";
  return p(pPr(list + indent + heading), say("x"));
};

type Step = (tr: Transaction, looks: Looks) => Transaction;
const number: Step = (tr, looks) => setList(tr, "ordered", looks);
const countOn: Step = (tr, looks) => countings(tr, looks).countOn?.(tr) ?? tr;
const beginAnew: Step = (tr, looks) => countings(tr, looks).beginAnew?.(tr) ?? tr;

// In qan the last paragraph is decimal like q, so countOn passes over the lettered a between them.
// In q-a nothing above has the rank of a, so the nearest item of another list is joined.
test.each<[what: string, paper: string, at: number, step: Step, labels: string]>([
  ["a question below plain answers counts on", "q--.", 3, number, "Câu 1. Câu 2."],
  ["a question right below lettered answers too", "qaa.", 3, number, "Câu 1. A. B. Câu 2."],
  ["and one below questions that stand further in", "qss-.", 4, number, "Câu 1. 1) 2) Câu 2."],
  ["below a heading it begins anew", "q-H.", 3, number, "Câu 1. 1."],
  ["and below a part", "qr.", 2, number, "Câu 1. I. 1."],
  ["a paragraph of a law goes on at its level", "re-.", 3, number, "I. Điều 1. Điều 2."],
  ["headings count through their questions", "Rq-H", 3, number, "I. Câu 1. II."],
  ["the numbers in a table are its own", "t-.", 2, number, "Câu 1. 1."],
  ["the second half of a list begins anew", "qqqq", 2, beginAnew, "Câu 1. Câu 2. Câu 1. Câu 2."],
  ["a list joins the one above", "q-a", 2, countOn, "Câu 1. Câu 2."],
  ["questions join questions, not their answers", "qan", 2, countOn, "Câu 1. A. Câu 2."],
])("%s", async (_what, paper, at, step, labels) => {
  const bytes = await smallDocx([...paper].map(paragraph).join(""), {
    "word/numbering.xml": numbering,
  });
  const { doc, source } = await readSource(bytes);
  const looks = new Looks(source);
  const starts: number[] = [];
  // Without void, the false that comes out for a table would keep descendants from entering it,
  // and its question would be missing from the count.
  doc.descendants((node, pos) => void (node.isTextblock && starts.push(pos + 1)));
  const { tr } = EditorState.create({ doc, selection: TextSelection.create(doc, starts[at] ?? 0) });
  // Both need the same looks, since beginAnew teaches it the new list through moveTo.
  const shown = additionsTo(step(tr, looks).doc, looks).flatMap(
    ({ attrs }) => attrs["data-label"] ?? [],
  );
  expect(shown.join(" ")).toBe(labels);
});
