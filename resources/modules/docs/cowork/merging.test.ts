/*
 * Checks that two texts which went on apart from one earlier text come together without losing
 * words. Texts are written as short strings: docOf makes a document of one, merged joins two of
 * them against their common past, and textOf turns the outcome back into a string to compare.
 * Hand-written cases fix what becomes of single lines, rows and looks, and one test asks
 * keepsWords about a step that still waits to be sent. The seeded random days at the end have no
 * expected text, so they are held to general rules instead.
 */
import { collab } from "prosemirror-collab";
import type { Node } from "prosemirror-model";
import { EditorState } from "prosemirror-state";
import { expect, test } from "vitest";
import { marks, nodes, schema } from "../model/schema.ts";
import { keepsWords } from "./by-letters.ts";
import { readAlike } from "./changes.ts";
import { merged } from "./merging.ts";
import { stepsTo } from "./steps.ts";

/** Lines, between "/". One of cells, between "|", is a row. "*" begins a bold line. */
function docOf(text: string): Node {
  // Within a cell "+" parts the lines, so "8+9" gives a cell of two paragraphs. A star counts for
  // one line only: a bold row needs one in each cell, as in "*Văn|*7".
  const line = (words: string) => {
    const look = words.startsWith("*") ? [marks.run.create({ rPr: "<w:rPr><w:b/></w:rPr>" })] : [];
    const said = words.replace("*", "");
    // ProseMirror allows no empty text node, so an empty line becomes a paragraph without content.
    return nodes.paragraph.create(null, said ? schema.text(said, look) : null);
  };
  const blocks: Node[] = [];
  for (const words of text.split("/")) {
    if (!words.includes("|")) {
      blocks.push(line(words));
      continue;
    }
    const cells = words.split("|").map(cell => nodes.cell.create(null, cell.split("+").map(line)));
    const row = nodes.row.create(null, cells);
    const last = blocks.at(-1);
    // Rows that follow each other share one table; a line between them makes the next row begin a
    // new one. Nodes are immutable, so the table in the list gives way to a copy with one more
    // row.
    if (last?.type !== nodes.table) blocks.push(nodes.table.create(null, row));
    else blocks[blocks.length - 1] = last.copy(last.content.addToEnd(row));
  }
  return nodes.doc.create(null, nodes.section.create(null, blocks));
}

/**
 * Goes back to the notation of docOf. Two tables next to each other read like one here, and a line
 * counts as bold as soon as its first piece of text has a mark.
 */
function textOf(node: Node): string {
  if (!node.isTextblock)
    return node.children
      .map(textOf)
      .join(node.type === nodes.row ? "|" : node.type === nodes.cell ? "+" : "/");
  return (node.firstChild?.marks.length ? "*" : "") + node.textContent;
}

// Each case gives the earlier text, the others' text, hers and the outcome. One line takes in the
// other only if the shorter still has all of the earlier one: from "Tuần 1" the two become "Tuần 1
// thi Toán", but "Tuần thi" has lost the "1" of "Tuần 1 thi", so both lines stay.
test.each([
  [
    "one line each",
    "Thứ hai:/Thứ ba:",
    "Thứ hai: chào cờ./Thứ ba:",
    "Thứ hai:/Thứ ba: họp.",
    "Thứ hai: chào cờ./Thứ ba: họp.",
  ],
  [
    "the same line",
    "a/Tuần 1/b",
    "a/Tuần 1 thi/b",
    "a/Tuần 1 nghỉ/b",
    "a/Tuần 1 thi/Tuần 1 nghỉ/b",
  ],
  ["one has all of the other", "Tuần 1", "Tuần 1 thi", "Tuần 1 thi Toán", "Tuần 1 thi Toán"],
  [
    "one has all of the other, which took words away",
    "Tuần 1 thi",
    "Tuần thi",
    "Tuần thi Toán",
    "Tuần thi/Tuần thi Toán",
  ],
  ["a line is deleted, and another changed", "a/b/c", "a/c", "a/b/c d", "a/c d"],
  ["a line is deleted that the other changes", "a/b c/d", "a/d", "a/b c e/d", "a/b c e/d"],
  ["a line is deleted that the others change", "a/b c/d", "a/b c e/d", "a/d", "a/b c e/d"],
  ["new lines at one place", "a/z", "a/b/c/z", "a/d/e/z", "a/b/c/d/e/z"],
  ["the same new line", "a/z", "a/b/z", "a/b/c/z", "a/b/c/z"],
  ["the same new line below two others", "a/b/c", "a/x/b/c", "a/b/x/c", "a/x/b/x/c"],
  ["the same in two empty lines", "a//b//c", "a/x/b//c", "a//b/x/c", "a/x/b/x/c"],
  ["the same new line, once beside another new one", "a/b", "a/x/b/x", "a/d/x/b", "a/x/d/b/x"],
  [
    "a line is moved that the others change",
    "một hai/b/c/d",
    "một hai ba/b/c/d",
    "b/c/một hai/d",
    "b/c/một hai ba/d",
  ],
  [
    "the others move a line that she changes",
    "một hai/b/c/d",
    "b/c/một hai/d",
    "một hai ba/b/c/d",
    "b/c/một hai ba/d",
  ],
  ["a look, and words", "một/hai", "*một/hai", "một a/*hai", "*một a/*hai"],
  ["a look on both sides", "một", "*một", "một", "*một"],
  [
    "another name and another sum, and a look of their rows",
    "An|8/Văn|7/Tổng|15",
    "An|8/Anh|7/Tổng|16",
    "An|8/*Văn|*7/*Tổng|*15",
    "An|8/*Anh|*7/*Tổng|*16",
  ],
  ["marks of other pupils", "An||/Bình||/c", "An|8|/Bình||/c", "An||/Bình||9/c", "An|8|/Bình||9/c"],
  ["marks of one pupil", "An|/Bình|", "An|8/Bình|", "An|9/Bình|", "An|8+9/Bình|"],
  [
    "new rows, and a deleted one",
    "An|7/Bình|8/Chi|9",
    "An|7/Bình|8/Chi|9/Dung|5",
    "An|7/Chi|9/Em|6",
    "An|7/Chi|9/Dung|5/Em|6",
  ],
  ["a mark, and a new column with the same", "An|", "An|8", "An||8", "An|8/An||8"],
  [
    "new rows with a mark in other columns",
    "An|7|",
    "An|7|/Chi|8|",
    "An|7|/Chi||8",
    "An|7|/Chi|8|/Chi||8",
  ],
  [
    "marks in a list from which a pupil is taken, with new numbers",
    "1|An|8A|/2|Bình|8A|/3|Chi|8A|",
    "1|An|8A|/2|Chi|8A|",
    "1|An|8A|7/2|Bình|8A|/3|Chi|8A|9",
    "1|An|8A|7/2|Chi|8A|9",
  ],
  [
    "marks in a list that is sorted, with new numbers",
    "1|Lê|Chi|/2|Lê|An|/3|Vũ|Em|",
    "1|Lê|An|/2|Lê|Chi|/3|Vũ|Em|",
    "1|Lê|Chi|7/2|Lê|An|8/3|Vũ|Em|",
    "1|Lê|An|8/2|Lê|Chi|7/3|Vũ|Em|",
  ],
  [
    "a mark for a pupil whose place another one gets",
    "1|An|8A|/2|Bình|8A|",
    "1|An|8A|/2|Chi|8A|",
    "1|An|8A|7/2|Bình|8A|9",
    "1|An|8A|7/2|Chi|8A|/2|Bình|8A|9",
  ],
  ["all is deleted by turns", "a/b", "a", "b", ""],
])("two who were apart: %s", (_, before, shared, own, expected) => {
  const result = merged(docOf(before), docOf(shared), docOf(own));
  expect(textOf(result.doc)).toBe(expected);
  // Her old text comes in once more, against the same earlier one. What it brings is there already
  // and must not be added again.
  expect(textOf(merged(docOf(before), result.doc, docOf(own)).doc)).toBe(expected);
});

test.each([
  ["a mark in an empty cell", "An||/b", "An|8|/b", "An|8|/b"],
  ["marks in two empty cells", "An|7|/b", "An||8/b", "An|7|8/b"],
])("two who have no earlier text in common: %s", (_, shared, own, expected) => {
  // Without an earlier text, merged works out what the two have in common. Of "An|7|" and "An||8"
  // that is "An||", so both marks count as entered and none as deleted.
  expect(textOf(merged(undefined, docOf(shared), docOf(own)).doc)).toBe(expected);
});

/** The same numbers in every run. */
function randomFrom(seed: number): (below: number) => number {
  let state = seed;
  return below => {
    state = (Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x9e3779b9) | 0;
    // The unsigned shift keeps the quotient from 0 up to but not including 1, so the result is
    // below `below`. For 0 it is 0, which lets a pick from an empty list go through.
    return Math.floor((((state ^ (state >>> 13)) >>> 0) / 2 ** 32) * below);
  };
}

/**
 * Counts on through all seeds, so that no word comes up twice. A seed that is run alone therefore
 * gets other word numbers than in the full run.
 */
let written = 0;

/** What somebody does to a text on one day. Each word that is written is the only one of its kind. */
function dayOf(text: string, pick: (below: number) => number): string {
  const lines = text.split("/");
  const place = () => pick(lines.length);
  const word = () => `w${written++}`;
  const isRow = (at: number) => lines[at]?.includes("|");
  // Changes the words of one cell in place; a line outside tables counts as a single cell.
  const inWords = (at: number, change: (words: string[]) => unknown) => {
    const cells = (lines[at] ?? "").split("|");
    const cell = pick(cells.length);
    const words = (cells[cell] ?? "").split(" ").filter(Boolean);
    change(words);
    cells[cell] = words.join(" ");
    lines[at] = cells.join("|");
  };
  // Places are picked when an edit runs, as earlier edits change the number of lines. Parting cuts
  // at the first space, "a b c" into "a" and "b c". Parting and joining pass over rows, whose
  // cells they would tear or mix.
  const edits = [
    () => inWords(place(), words => words.splice(pick(words.length + 1), 0, word())),
    () => inWords(place(), words => words.push(word(), word())),
    () => inWords(place(), words => words.splice(pick(words.length), 1)),
    () => inWords(place(), words => words.splice(0, words.length, word(), word(), word())),
    () => lines.splice(place(), 0, `${word()} ${word()}`),
    () => lines.splice(place(), 0, ""),
    () => lines.length > 2 && lines.splice(place(), 1),
    () => lines.splice(place(), 0, ...lines.splice(place(), 1)),
    () => lines.push(word()),
    () => lines.splice(place(), 0, `${word()}||${word()}`),
    (at = place()) =>
      isRow(at) || lines.splice(at, 1, ...(lines[at] ?? "").split(/ (.*)/).slice(0, 2)),
    (at = place()) =>
      isRow(at) ||
      isRow(at + 1) ||
      lines.splice(
        at,
        2,
        lines
          .slice(at, at + 2)
          .join(" ")
          .trim(),
      ),
  ];
  for (let left = pick(6); left > 0; left--) edits[pick(edits.length)]?.();
  return lines.join("/");
}

test.each([
  ["has another mark", "1|An||5/2|Bình||6", true],
  ["has another number", "1|An||/3|Bình||", true],
  ["is another one's", "1|An||/2|Chi||", false],
])(
  "whether a mark that was entered away can go into its row when that %s now",
  (_, others, isSo) => {
    const known = docOf("1|An||/2|Bình||");
    const state = EditorState.create({ doc: known, plugins: [collab()] });
    const { tr } = state;
    // The collab plugin counts these steps as not yet confirmed: her 7 for Bình waits while the
    // others' text comes in. It may go into the row as long as that is still Bình's, even with a
    // new number, but not once Chi stands there.
    for (const step of stepsTo(docOf("1|An||/2|Bình|7|"), known).steps) tr.step(step);
    const missed = [{ text: stepsTo(docOf(others), known), confirms: 0 }];
    expect(keepsWords(state.apply(tr), known, missed)).toBe(isSo);
  },
);

const linesOf = (text: string) => text.split(/[/|+]/);
/** Outside tables: rows of one that both have taken apart may come back. */
const wordedLines = (text: string) =>
  new Set(text.split("/").filter(line => line && !line.includes("|")));
/**
 * A text without words gives null here, and a set made of null is empty.
 */
const wordsOf = (text: string) => new Set(text.match(/\w+/g));

test("two thousand random days apart lose no word, glue none, and bring nothing twice when they are merged again", () => {
  for (let seed = 1; seed <= 500; seed++) {
    const pick = randomFrom(seed);
    let before = "a b c/d e/An|7|/Bình|8|/Chi||/f g h/i";
    // These go from day to day. After a merge all three usually become its outcome; otherwise they
    // stay as they are, and the next merge has to bridge several days.
    let [shared, own] = [before, before];
    for (let day = 1; day <= 4; day++) {
      [shared, own] = [dayOf(shared, pick), dayOf(own, pick)];
      const [was, theirs, hers] = [before, shared, own].map(docOf) as [Node, Node, Node];
      const { doc } = merged(was, theirs, hers);
      const text = textOf(doc);
      const story = `${seed}: ${before} -> ${shared} and ${own} = ${text}`;
      const [known, others, her] = [before, shared, own].map(wordsOf) as [
        Set<string>,
        Set<string>,
        Set<string>,
      ];
      // A word that either side took away may be missing, but need not be: it stays where the
      // other side changed its line.
      const gone = known.difference(others).union(known.difference(her));
      expect(others.union(her).difference(gone).difference(wordsOf(text)), story).toEqual(
        new Set(),
      );
      // Every line or cell must stand just so in one of the two texts. "a w1" and "a w2" run
      // together as "a w1 w2" would fail.
      expect(
        new Set(linesOf(text)).difference(new Set([...linesOf(shared), ...linesOf(own), ""])),
        story,
      ).toEqual(new Set());
      expect(wordedLines(textOf(merged(was, doc, hers).doc)), story).toEqual(wordedLines(text));
      // If one side has changed nothing, the outcome is exactly the text of the other.
      expect(textOf(merged(was, theirs, was).doc), story).toBe(shared);
      expect(textOf(merged(was, was, hers).doc), story).toBe(own);
      // The steps that lead from the others' text to the merged one must really arrive there.
      expect(readAlike(stepsTo(doc, theirs).doc, doc), story).toBe(true);
      // On some days she does not come back.
      if (pick(3) > 0) [before, shared, own] = [text, text, text];
    }
  }
});
