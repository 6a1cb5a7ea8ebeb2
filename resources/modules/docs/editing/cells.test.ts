/*
 * Checks what selecting, copying, cutting and pasting do to tables and the text around them.
 * Tables are written as rows of letters, made into a small docx and read into a document; a case
 * selects by letters, works on one transaction and has the result read back as letters. The
 * helpers change the transaction they are given, so their order counts: a slice has to be taken
 * before its rows are taken out. Two tests also replay the steps on the first document, and one
 * keeps an editor state for undo and for edits from elsewhere.
 */
import { collab } from "prosemirror-collab";
import { closeHistory, history, undo } from "prosemirror-history";
import { type Node, Slice } from "prosemirror-model";
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { expect, test } from "vitest";
import { p, say, smallDocx, tbl, tc, tr, val, w } from "../../../../main/docx/testing.ts";
import { agreedSteps } from "../cowork/agreed.ts";
import { OWN, taking } from "../cowork/by-letters.ts";
import { rPrOf } from "../model/schema.ts";
import { readSource, type Source } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { deleteSelected } from "./deleting.ts";
import { formatRuns, typeChanges } from "./format.ts";
import { toCell } from "./keys.ts";
import { putSlice, sliceOf } from "./slices.ts";
import { takeRows } from "./whole-rows.ts";

/** A table of single letters: "." is an empty cell, "<" belongs to the cell before it and "^" to the one above. */
function tableOf(rows: string): string {
  const lines = rows.split(" ");
  const cellAt = (row: number, column: number) => {
    const letter = lines[row]?.[column] ?? "";
    // Counts the "<" right after the letter: in "ab< cde" the "b" has one, so its cell spans two
    // columns.
    const width = /^<*/.exec(lines[row]?.slice(column + 1) ?? "")?.[0].length ?? 0;
    // A cell begins a merge when "^" stands right below it: in "abc d^f" the "b" gets "restart"
    // and the "^" gets "continue". A further "^" below continues the same merge.
    const merge = letter === "^" ? "continue" : lines[row + 1]?.[column] === "^" && "restart";
    const properties = [
      width > 0 ? val("gridSpan", width + 1) : "",
      merge ? val("vMerge", merge) : "",
    ];
    // A "<" makes no cell, as the span of the one before covers it. A "^" does make one, with an
    // empty paragraph like that of ".", because a merge downwards needs a cell in each row.
    return letter === "<"
      ? ""
      : tc(w("tcPr", "", ...properties, ""), p(/\w/.test(letter) ? say(letter) : ""));
  };
  // The grid takes a column for each character of the first row, "<" included, so that row has to
  // be written in full width.
  return tbl(
    w("tblPr", "", w("tblBorders", "", val("insideV", "single"))),
    w("tblGrid", "", ...Array.from(lines[0] ?? "", () => w("gridCol", 'w="900"'))),
    ...lines.map((line, row) => tr(...Array.from(line, (_, column) => cellAt(row, column)))),
  );
}

/** Row by row, the text of each cell that is seen; bold letters as capitals. */
function shown(table: Node): string {
  const textOf = (cell: Node) => {
    const letters: string[] = [];
    cell.descendants(({ text, marks }) => {
      if (text) letters.push(rPrOf(marks).includes("<w:b/>") ? text.toUpperCase() : text);
    });
    return letters.join("") || ".";
  };
  // Hidden cells are left out, which makes rows with a merge shorter when read back: "abc d^f"
  // comes out as "abc df".
  const seen = (row: Node) => row.children.filter(({ attrs }) => !attrs.look.hidden);
  return table.children.map(row => seen(row).map(textOf).join("")).join(" ");
}

/** The same of a document, with its paragraphs. */
const allOf = (parent: Node): string =>
  parent.children.map(one => (one.isTextblock ? one.textContent : shown(one))).join("|");

/** Selects from one letter to another. */
function select(change: Transaction, letters: string): Transaction {
  // Finds a text node that is this letter and nothing else. If several are, the last one counts;
  // if none is, the place is 0.
  const places = Array.from(letters, letter => {
    let place = 0;
    change.doc.descendants((node, pos) => {
      if (node.text === letter) place = pos;
    });
    return place;
  });
  // Both ends lie just before their letters. With a single letter the second place is undefined,
  // and the selection is a caret before it. Letters in reverse order, as in "hd", give a selection
  // that runs backwards.
  return change.setSelection(TextSelection.create(change.doc, places[0] ?? 0, places[1]));
}

/**
 * `takeRows` comes first; where it returns nothing, the selection is deleted in the ordinary way,
 * as when only part of a row is selected.
 */
const takeOut = (change: Transaction, source: Source) =>
  takeRows(change, new Looks(source)) ?? deleteSelected(change);
/**
 * Cuts the row out by its positions, so that a merge can be left without its lower cells. The
 * table is the first block in the document's first child: its content begins at 2, after the
 * opening of both.
 */
const withoutLastRow = (change: Transaction) => {
  const table = change.doc.firstChild?.firstChild as Node;
  const end = 2 + table.content.size;
  return change.delete(end - (table.lastChild?.nodeSize ?? 0), end);
};
/**
 * The slice is taken first, because selecting the target replaces the selection that is copied.
 */
const copyTo = (target: string) => (change: Transaction, source: Source) => {
  const slice = sliceOf(change.selection, source);
  return putSlice(select(change, target), slice, source);
};
/**
 * Without a target the slice goes wherever taking out has left the caret, which is what the cases
 * about rows coming back depend on. With one, the caret is moved before pasting.
 */
const cutAndPaste =
  (target = "", travel = (slice: Slice) => slice) =>
  (change: Transaction, source: Source) => {
    const slice = travel(sliceOf(change.selection, source));
    takeOut(change, source);
    return putSlice(target ? select(change, target) : change, slice, source);
  };
/**
 * Passes on the nodes alone, with both open depths at zero, so the paste can go by nothing else
 * that the first slice held.
 */
const fromElsewhere = ({ content }: Slice) => new Slice(content, 0, 0);
/** Pastes each of some copies where the selected rows were. */
const inTheirPlace =
  (copies: readonly string[], travel = fromElsewhere) =>
  (change: Transaction, source: Source) => {
    // Selecting the copies moves the selection, so it is kept here and set again before the rows
    // go. The copies are made before that too, as they may include those very rows: "af" covers
    // the row of "df".
    const { selection } = change;
    const slices = copies.map(one => travel(sliceOf(select(change, one).selection, source)));
    takeOut(change.setSelection(selection), source);
    // Nothing is selected in between, so each paste starts from the caret that the one before has
    // left.
    for (const slice of slices) putSlice(change, slice, source);
  };

// biome-ignore format: a table
test.each<[what: string, rows: string, selected: string, change: (tr: Transaction, source: Source) => unknown, after: string]>([
  ["Delete empties a column", "abc def ghi", "bh", deleteSelected, "a.c d.f g.i"],
  ["a block that is selected from its lower right end", "abc def ghi", "hd", deleteSelected, "abc ..f ..i"],
  ["a merged cell comes with the rows that it covers", "abc d^f ghi", "ab", deleteSelected, "..c .f ghi"],
  ["a merged cell comes with the columns that it covers", "ab< cde fgh", "de", deleteSelected, "ab c.. fgh"],
  ["bold is for the column alone", "abc def ghi", "bh", change => formatRuns(change, typeChanges({ bold: true })), "aBc dEf gHi"],
  ["what is typed after Tab goes over what stands in the next cell", "abc def", "b", (change, source) => toCell(change, 1, new Looks(source))?.insertText("x"), "abx def"],
  ["and after Shift+Tab over that of the cell before", "abc def", "d", (change, source) => toCell(change, -1, new Looks(source))?.insertText("x"), "abx def"],
  ["a column goes into another", "abc def ghi", "bh", copyTo("c"), "abb dee ghh"],
  ["rows are added where the table ends", "abc def ghi", "be", copyTo("i"), "abc def ghb ..e"],
  ["columns are added where the table ends", "abc def", "ab", copyTo("f"), "abc. deab"],
  ["a row goes", "abc def ghi", "df", takeOut, "abc ghi"],
  ["a merged cell goes with all its rows", "abc d^f ghi", "ac", takeOut, "ghi"],
  ["a row goes whose merged cell has lost those below", "ghi abc d^f", "ac", (change, source) => takeOut(withoutLastRow(change), source), "ghi"],
  ["part of a row is emptied", "abc def ghi", "de", takeOut, "abc ..f ghi"],
  ["copied rows come above that of the caret", "abc def ghi", "di", copyTo("b"), "def ghi abc def ghi"],
  ["but not between rows that a cell is merged over", "abc d^f ghi", "gi", copyTo("f"), "ghi abc df ghi"],
  ["they fill cells that are empty or say the same", "abc def .b.", "ac", copyTo("b"), "abc def abc"],
  ["the last rows come back to their place when they are pasted as soon as they are cut", "abc ... ghi", "gi", cutAndPaste(), "abc ... ghi"],
  ["so do those above empty ones", "abc def ... ghi", "df", cutAndPaste(), "abc def ... ghi"],
  ["also as mere cells, as from another program", "abc def ghi", "di", cutAndPaste("", fromElsewhere), "abc def ghi"],
  ["and above empty ones", "abc def ... ghi", "df", cutAndPaste("", fromElsewhere), "abc def ... ghi"],
  ["others get rows of their own where those stood", "abc def ghi", "df", inTheirPlace(["af"]), "abc abc def ghi"],
  ["and not like a total below them", "a.c def g<h", "df", inTheirPlace(["af"]), "a.c a.c def gh"],
  ["nor like a total that they replace", "a.c def g<h", "gh", inTheirPlace(["af"]), "a.c def a.c def"],
  ["also when they have fewer columns", "abc def ghi", "df", inTheirPlace(["ae"]), "abc ab. de. ghi"],
  ["they fill empty ones first", "abc def ... ghi", "df", inTheirPlace(["af"]), "abc abc def ghi"],
  ["so do those of another paper", "abc def ... ghi", "gi", inTheirPlace(["af"], slice => slice), "abc def abc def"],
  ["and the next ones go below them", "abc def ... ghi", "df", inTheirPlace(["af", "gi"]), "abc abc def ghi ghi"],
  ["but above the row that the caret has gone to", "abc def", "df", cutAndPaste("a"), "def abc"],
  ["rows that are still selected come once more", "abc def", "df", (change, source) => putSlice(change, sliceOf(change.selection, source), source), "abc def def"],
  ["cells that land in a merged one stand there together", "abc d^f ghi", "cf", copyTo("b"), "acfc df ghi"],
])("%s", async (_, rows, selected, change, after) => {
  const { doc, source } = await readSource(await smallDocx(tableOf(rows) + p()));
  const { tr: next } = EditorState.create({ doc });
  change(select(next, selected), source);
  // Throws if a node breaks the schema, which the letters alone would not show.
  next.doc.check();
  // The steps go through JSON, as steps do that are sent to others, and are replayed on the
  // untouched document. Both documents must come out alike down to their attributes.
  const inRoom = agreedSteps(doc, JSON.parse(JSON.stringify(next.steps))).doc;
  expect(JSON.stringify(inRoom)).toBe(JSON.stringify(next.doc));
  expect(shown(next.doc.firstChild?.firstChild as Node)).toBe(after);
});

test("the last rows go below the others also after an undo, and while somebody else writes", async () => {
  const { doc, source } = await readSource(await smallDocx(tableOf("abc def ghi") + p()));
  const plugins = [history(), collab({ clientID: OWN })];
  let state = EditorState.create({ doc, plugins });
  // Closing the history makes each edit an undo step of its own. Otherwise edits in quick
  // succession might be joined, and the undo below could take back more than the paste.
  const edit = (change: (tr: Transaction) => unknown) => {
    const { tr } = state;
    change(tr);
    state = state.apply(closeHistory(tr));
  };
  edit(tr => select(tr, "gi"));
  const slice = sliceOf(state.selection, source);
  edit(tr => takeOut(tr, source));
  // Built on the first document, so this writer knows nothing of the rows that were taken out.
  const text = select(EditorState.create({ doc }).tr, "a").insertText("x");
  state = state.apply(taking(state, { text, confirms: 0 }));
  // The table goes from "xabc def" to "xabc def ghi", back by the undo, and to the same again. The
  // second paste finds the place only if the caret keeps it through the other's edit and through
  // the undo.
  edit(tr => putSlice(tr, slice, source));
  undo(state, tr => (state = state.apply(tr)));
  edit(tr => putSlice(tr, slice, source));
  expect(shown(state.doc.firstChild?.firstChild as Node)).toBe("xabc def ghi");
});

// biome-ignore format: a table
test.each([
  ["from a cell to the text below", "fy", "x|abc|y|jk lm|z", "def ghi|", "x|abc||def ghi|y|jk lm|z"],
  ["from the text above to a cell", "xd", "|ghi|y|jk lm|z", "x|abc def", "x|abc def||ghi|y|jk lm|z"],
  ["from the first row on", "by", "x|y|jk lm|z", "abc def ghi|", "x|abc def ghi|y|jk lm|z"],
  ["from one table to the next", "ek", "x|abc||lm|z", "def ghi|y|jk", "x|abc||def ghi|y|jk||lm|z"],
])("rows are selected whole %s", async (_, selected, after, copied, pastedBack) => {
  // A text longer than one letter becomes a table, a single letter a paragraph.
  const paper = ["x", "abc def ghi", "y", "jk lm", "z"].map(text => text.length > 1 ? tableOf(text) : p(say(text)));
  const { doc, source } = await readSource(await smallDocx(paper.join("")));
  const { tr: next } = EditorState.create({ doc });
  const slice = sliceOf(select(next, selected).selection, source);
  // The slice is wrapped in a copy of the document node to be read like one. From "f" to "y" it
  // holds the rows of "f" and "i" whole, and an empty paragraph, since the selection ends before
  // "y": "def ghi|".
  expect(allOf(doc.copy(slice.content))).toBe(copied);
  deleteSelected(next);
  next.doc.check();
  expect(allOf(next.doc.firstChild as Node)).toBe(after);
  expect(agreedSteps(doc, JSON.parse(JSON.stringify(next.steps))).doc.eq(next.doc)).toBe(true);
  expect(allOf(putSlice(next, slice, source).doc.firstChild as Node)).toBe(pastedBack);
});

// The table comes with two columns of 8000. In the cell of 3000 they shrink to 1392 each, 2784
// together; on the page to 4680 each, 9360 together.
test.each([
  ["cell", "e", 1392],
  ["page", "f", 4680],
])("a table that comes with text is no wider than its new %s", async (_, target, column) => {
  const cell = (width: number, text: string) =>
    tc(w("tcPr", "", w("tcW", `w="${width}" type="dxa"`)), p(say(text)));
  const grid = w("tblGrid", "", w("gridCol", 'w="8000"'), w("gridCol", 'w="8000"'));
  const wide = tbl(grid, tr(cell(8000, "b"), cell(8000, "c")));
  const { doc, source } = await readSource(
    await smallDocx(
      [p(say("a")), wide, p(say("d")), tbl(tr(cell(3000, "e"))), p(say("f"))].join(""),
    ),
  );
  const { tr: change } = EditorState.create({ doc });
  const slice = sliceOf(select(change, "ad").selection, source);
  const { $from } = select(change, target).selection;
  // The index of the target's paragraph within its cell or section, read before the paste shifts
  // it.
  const place = $from.index(-1);
  putSlice(change, slice, source);
  // The old position still holds, because the paste begins there. The paragraph "a" now stands at
  // `place`, and the table right after it.
  const pasted = change.doc.resolve($from.before()).parent.child(place + 1);
  expect(pasted.attrs.open).toContain(`<w:gridCol w:w="${column}"/>`.repeat(2));
});
