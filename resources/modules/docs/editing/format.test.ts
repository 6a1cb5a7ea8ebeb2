/*
 * Checks which look new words get when they are written with `marksAt`, typed through the key
 * handlers or put in by `replaceRanges`, and what `formatRuns` and `changeLevel` do to text that
 * is there already. The tests read small DOCX files into ProseMirror documents and apply
 * transactions without a browser view. Results are read back from the run properties in the marks,
 * or for list levels from those of the paragraph. Positions are plain numbers: the first letter
 * stands at 2, behind the openings of the node around the paragraphs and of the paragraph itself.
 */
import type { Node } from "prosemirror-model";
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { expect, test } from "vitest";
import {
  drawing,
  p,
  picture,
  r,
  rPr,
  say,
  smallDocx,
  val,
  w,
} from "../../../../main/docx/testing.ts";
import { rPrOf } from "../model/schema.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { findAll, replaceRanges } from "./find.ts";
import { formatRuns, marksAt, typeChanges } from "./format.ts";
import { changeLevel, keysFor, splitParagraph } from "./keys.ts";

/**
 * With `false` the text keeps the marks from `marksAt`; otherwise ProseMirror would put those of
 * the selection in their place, and the test would no longer check `marksAt`.
 */
const write = (tr: Transaction) =>
  tr.replaceSelectionWith(tr.doc.type.schema.text("đỏ", marksAt(tr)), false);

test.each<[where: string, (tr: Transaction, looks: Looks) => Transaction]>([
  ["behind a sign", write],
  ["in the next line", (tr, looks) => write(splitParagraph(tr, looks))],
  ["over a sign", tr => write(tr.setSelection(TextSelection.create(tr.doc, 3, 4)))],
  [
    "for each sign",
    (tr, looks) => replaceRanges(tr, findAll(tr.doc, "≥", true, looks), "đỏ", looks),
  ],
])("words that are written %s have its look, but the font of the words around", async (_, edit) => {
  const sign = say("≥", w("rFonts", 'ascii="Symbol" hAnsi="Symbol"'), w("b"));
  const words = say("x", w("rFonts", 'ascii="Times New Roman"'));
  const { doc, source } = await readSource(await smallDocx(p(words, sign)));
  // "x" takes 2 to 3 and the sign 3 to 4, so the caret at 4 is behind the sign.
  const { tr } = EditorState.create({ doc, selection: TextSelection.create(doc, 4) });
  const fonts: [string | undefined, boolean][] = [];
  edit(tr, new Looks(source)).doc.descendants(node => {
    const rPr = rPrOf(node.marks);
    if (node.text === "đỏ") fonts.push([/ascii="(.*?)"/.exec(rPr)?.[1], rPr.includes("<w:b/>")]);
  });
  expect(fonts).toEqual([["Times New Roman", true]]);
});

/** Types over parts of a document, as keys do. */
function typist(doc: Node, looks: Looks) {
  const view = {
    editable: true,
    state: EditorState.create({ doc, plugins: keysFor(looks) }),
    dispatch(tr: Transaction) {
      view.state = view.state.apply(tr);
    },
  };
  const type = (from: number, to = from) => {
    const { tr, doc, plugins } = view.state;
    view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)));
    // The handlers run before the text goes in, as they do for a real key. The event is empty, so
    // they can only prepare the state; the letters come from `insertText` below.
    for (const { props } of plugins)
      props.handleKeyPress?.call({} as never, view as unknown as EditorView, {} as KeyboardEvent);
    // This must start from the state as the handlers left it: `insertText` takes the stored marks
    // of its transaction, and the earlier `tr` knows nothing of them.
    view.dispatch(view.state.tr.insertText("đỏ"));
  };
  return { type, view };
}

const small = val("sz", 16);
// biome-ignore format: a table
test.each([
  ["behind an equation", "<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>", 5, 5],
  ["before an equation", "<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>", 4, 4],
  ["over an equation", "<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>", 4, 5],
  ["behind the number of a note", r(rPr(val("vertAlign", "superscript")), w("footnoteReference", 'id="2"')), 5, 5],
  ["behind a comment", r(rPr(small), w("commentReference", 'id="1"')), 5, 5],
  ["behind a picture", drawing(picture()).replace("<w:drawing>", `${rPr(small)}<w:drawing>`), 5, 5],
])("words that are typed %s look like the others in their line", async (_, object, from, to) => {
  // "là" takes 2 to 4 and the object 4 to 5, which gives the table its carets before and behind
  // and its selection over it.
  const { doc, source } = await readSource(await smallDocx(p(say("là", w("b")), object)));
  const { type, view } = typist(doc, new Looks(source));
  type(from, to);
  const looks: Record<string, string> = {};
  view.state.doc.descendants(({ text, marks }) => {
    if (text) looks[rPrOf(marks)] = (looks[rPrOf(marks)] ?? "") + text;
  });
  // A single key means that old and new words have exactly the same properties: bold, and nothing
  // of the object's size or raised position.
  expect(looks).toEqual({ "<w:rPr><w:b/></w:rPr>": "làđỏ" });
});

test.each([
  ["A. ", w("b")],
  ["Câu 1: ", w("b") + val("color", "0000FF")],
  ["m²", val("vertAlign", "superscript")],
])(
  "words behind the equation that follows %s have its font and size alone",
  async (label, look) => {
    const equation = "<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>";
    const { doc, source } = await readSource(await smallDocx(p(say(label, look, small), equation)));
    const { type, view } = typist(doc, new Looks(source));
    // For "A. " the label takes 2 to 5 and the equation 5 to 6, so typing starts at 6. The check
    // at 7 is then inside the new word and reads its own marks.
    type(label.length + 3);
    expect(rPrOf(view.state.doc.resolve(label.length + 4).marks())).toBe(rPr(small));
  },
);

test.each<[font: string, written: string | undefined, caps: boolean]>([
  [".VnTimeH", "Times New Roman", true],
  ["VNI-Helve", "Arial", false],
  ["Cambria", undefined, false],
])("words written beside, over or for those in %s have letters of today", async (...wanted) => {
  const [font, ...look] = wanted;
  const ofStyle = w(
    "style",
    'type="paragraph" default="1" styleId="a"',
    rPr(w("rFonts", `ascii="${font}"`)),
  );
  const { doc, source } = await readSource(
    await smallDocx(p(say("häc häc häc", w("b"))), {
      "word/styles.xml": `<w:styles>${ofStyle}</w:styles>`,
    }),
  );
  const { type, view } = typist(doc, new Looks(source));
  // The three words take 2 to 5, 6 to 9 and 10 to 13. Working from the end backwards keeps the
  // earlier positions valid for the next edit.
  type(13);
  type(10, 13);
  view.dispatch(replaceRanges(view.state.tr, [{ from: 2, to: 5 }], "đỏ", new Looks(source)));
  const looksOfWords: unknown[] = [];
  view.state.doc.descendants(({ text = "", marks }) => {
    const rPr = rPrOf(marks);
    // Neighbours with equal marks join into one text node, so each match is counted rather than
    // each node.
    for (const _ of text.matchAll(/đỏ/g))
      looksOfWords.push([/ascii="(.*?)"/.exec(rPr)?.[1], rPr.includes("w:caps")]);
    if (text) expect(rPr).toContain("<w:b/>");
  });
  expect(looksOfWords).toEqual([look, look, look]);
});

test("another font for all the text leaves signs in their own", async () => {
  const sign = say("\uf0b3", w("rFonts", 'ascii="Symbol"'));
  const { doc } = await readSource(await smallDocx(p(say("x"), sign)));
  const { tr } = EditorState.create({ doc });
  formatRuns(tr, typeChanges({ font: "Arial", bold: true }), { from: 0, to: doc.content.size });
  const runs: string[] = [];
  tr.doc.descendants(node => {
    if (node.isInline) runs.push(rPrOf(node.marks));
  });
  // The sign becomes bold like the rest, but only "x" takes the new font.
  expect(runs).toEqual([
    expect.stringMatching(/"Arial".*<w:b\/>/),
    expect.stringMatching(/"Symbol".*<w:b\/>/),
  ]);
});

// biome-ignore format: a table
test.each<[where: string, selected: [from: number, to: number], by: -1 | 1, levels: string | undefined]>([
  ["at the start of an item", [5, 5], 1, "0 2 2"],
  ["between words", [6, 6], 1, undefined],
  ["over several items", [3, 9], 1, "1 2 3"],
  ["between words", [6, 6], -1, "0 0 2"],
  ["over several items", [3, 9], -1, "0 0 1"],
])("Tab or Shift+Tab %s, %j, changes levels by %i", async (_, [from, to], by, levels) => {
  const item = (level: number) =>
    p(w("pPr", "", w("numPr", "", val("ilvl", level), val("numId", 7))), say("x"));
  const { doc, source } = await readSource(await smallDocx([0, 1, 2].map(item).join("")));
  // Each item takes three places, so 5 is the start of the second and 6 its end, while 3 to 9
  // touches all three.
  const { tr } = EditorState.create({ doc, selection: TextSelection.create(doc, from, to) });
  const changed = changeLevel(tr, by, new Looks(source))?.doc.firstChild;
  const levelOf = ({ attrs }: Node) => /ilvl w:val="(\d)"/.exec(attrs.pPr)?.[1];
  // Where `changeLevel` returns nothing, as for Tab between words, this is undefined too. Level 0
  // stays at 0 when lowered: "0 1 2" becomes "0 0 1".
  expect(changed?.children.map(levelOf).join(" ")).toBe(levels);
});
