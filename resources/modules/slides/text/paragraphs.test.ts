/*
 * Runs the whole way of an edit without a browser: the deck's paragraphs become the editor's
 * document, a transaction changes it, and the difference goes back as edits that are merged into
 * the paragraphs. What is compared is the merged result, so reading, finding the source of each
 * piece and merging are tested together. Most cases go through one helper that sends after every
 * step, with the result of one step as the ground of the next. The last two build their own state,
 * for an empty paragraph and for a plugin.
 */
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { expect, test } from "vitest";
import type { Paragraph } from "../../../../main/deck/model/index.ts";
import { mergeEditParagraphs } from "../../../../main/deck/writers/text/merge.ts";
import { hangingAt, numberHang, withFormat, withLines, withLook, withTab } from "./formatting.ts";
import { lettersOfToday } from "./letters-of-today.ts";
import { documentOf, editsOf } from "./paragraphs.ts";

/**
 * The capitals are nothing that an edit can name: they last only because a changed run still
 * points to its source. A new colour ends `colorFollowsTheme`.
 */
const themed = { color: "#1F4E79", colorFollowsTheme: true, cap: "all" } as const;
const linked = { fontSize: 12, hyperlink: "https://truong.vn/" };
/**
 * One place in the editor, however long its text. Typed text never takes a field for its source,
 * but the first run that is none.
 */
const number = { text: "7", field: "slidenum" };
const first = {
  align: "center",
  runs: [
    { text: "Bài ", ...themed },
    { text: "một", bold: true },
  ],
} satisfies Paragraph;
/**
 * Stands behind the 7 letters of `first`, which fill 1 to 8: "xem" is 10 to 13, the break 13 to
 * 14, the number 14 to 15.
 */
const second = { level: 1, runs: [{ text: "xem", ...linked }, { text: "\n" }, number] };

/**
 * Equal places are a caret, others a selection.
 */
type Step = readonly [from: number, to: number, make: (state: EditorState) => Transaction];
/**
 * "\n" gives two empty lines, which cut the paragraph; "" gives one, which only deletes what is
 * selected.
 */
const type = (text: string) => (state: EditorState) => withLines(state, text.split("\n"));

/** The deck's text after each step has been sent by itself. Places count as in the editor: the text begins at 1. */
function typed(...steps: Step[]) {
  // A copy, as the expected values are built from the same constants.
  let present: Paragraph[] = structuredClone([first, second]);
  let { doc, origins } = documentOf(present);
  let inPlace = true;
  for (const [from, to, make] of steps) {
    doc = make(EditorState.create({ doc, selection: TextSelection.create(doc, from, to) })).doc;
    const sent = editsOf(doc, present, origins);
    const merged = mergeEditParagraphs(present, sent.edits);
    // Both move together: the document keeps its old origins, and after a cut "xem" is found in
    // paragraph 2 only through the new list.
    [present, origins] = [merged.paragraphs, sent.origins];
    inPlace &&= merged.inPlace;
  }
  return { present, inPlace };
}

test("typing in a run changes its text and nothing else", () => {
  // Place 4 is behind "Bài", before the blank of the same run.
  const runs = [{ text: "Bài học ", ...themed }, first.runs[1]];
  expect(typed([4, 4, type(" học")])).toEqual({
    present: [{ ...first, runs }, second],
    inPlace: true,
  });
});

// biome-ignore format: a table
test.each<[string, Step[], unknown[]]>([
  ["a new paragraph is like the one it was cut from, and those behind it stay what they were",
    [[3, 3, type("\n")], [12, 12, type("hãy ")]],
    [{ ...first, runs: [{ text: "Bà", ...themed }] }, { ...first, runs: [{ text: "i ", ...themed }, first.runs[1]] },
      { level: 1, runs: [{ text: "hãy xem", ...linked }, { text: "\n" }, number] }]],
  ["a format holds for the selected letters only",
    [[2, 4, state => withLook(state, { color: "#ff0000" })]],
    [{ ...first, runs: [{ text: "B", ...themed }, { text: "ài", cap: "all", color: "#ff0000" }, { text: " ", ...themed }, first.runs[1]] }, second]],
  ["a format means the word around the caret, and at its edge what is typed next",
    [[2, 2, state => withLook(state, { color: "#ff0000" })], [8, 8, state => withLook(state, { color: "#ff0000" })]],
    [{ ...first, runs: [{ text: "Bài", cap: "all", color: "#ff0000" }, { text: " ", ...themed }, first.runs[1]] }, second]],
  ["text behind a field is none",
    [[15, 15, type("/9")]],
    [first, { level: 1, runs: [...second.runs, expect.not.objectContaining({ field: "slidenum" })] }]],
  ["a joined paragraph brings its size and link along",
    [[8, 10, type("")], [11, 13, type("")]],
    [{ ...first, runs: [...first.runs, expect.objectContaining({ text: "xem", ...linked })] }]],
  ["an emptied paragraph keeps its format for what is typed next",
    [[1, 8, type("")], [1, 1, type("Ôn")]],
    [{ ...first, runs: [{ text: "Ôn", ...themed }] }, second]],
  ["alignment holds for the touched paragraphs only",
    [[11, 11, state => withFormat(state, () => ({ align: "right" }))]],
    [first, { ...second, align: "right" }]],
  ["a tab in a title comes behind what is selected",
    [[2, 4, state => withTab(state, true) ?? state.tr]],
    [{ ...first, runs: [{ text: "Bài\t ", ...themed }, first.runs[1]] }, second]],
  ["a new number gets the room that it hangs in",
    [[11, 11, state => withFormat(state, () => ({ bullet: { type: "number" }, ...hangingAt(1, -numberHang(24)) }))]],
    [first, { ...second, bullet: { type: "number", numType: "arabicPeriod" }, indent: -457_200, marL: 914_400 }]],
])("%s", (_, steps, wanted) => {
  // In the joining case, deleting 8 to 10 removes the border between the paragraphs. "xem" then
  // fills 8 to 11, so 11 to 13 are the break and the number.
  expect(typed(...steps).present).toEqual(wanted);
});

test("the first text of an empty paragraph has what the paragraph inherits, as inherited", () => {
  const firstRun = { text: "", fontSize: 44, fontSizeImplicit: true, ...themed } as const;
  const present = [{ runs: [], firstRun }];
  const { doc, origins } = documentOf(present);
  // The source is `firstRun`, so no difference in size is sent and the size stays implicit.
  const { edits } = editsOf(type("Bài")(EditorState.create({ doc })).doc, present, origins);
  expect(mergeEditParagraphs(present, edits).paragraphs).toEqual([
    { runs: [{ ...firstRun, text: "Bài" }] },
  ]);
});

test("words typed behind those from before Unicode have a font of today", () => {
  const present = [{ runs: [{ text: "Häc ", fontFamily: ".VnTime" }] }];
  const { doc, origins } = documentOf(present);
  const state = EditorState.create({ doc, plugins: [lettersOfToday] });
  const behind = state.apply(state.tr.setSelection(TextSelection.create(doc, 5)));
  // Plugins act only when a transaction is applied; its own document would lack what they add.
  const { edits } = editsOf(behind.apply(behind.tr.insertText("hát")).doc, present, origins);
  expect(mergeEditParagraphs(present, edits).paragraphs).toMatchObject([
    { runs: [...(present[0]?.runs ?? []), { text: "hát", fontFamily: "Times New Roman" }] },
  ]);
});
