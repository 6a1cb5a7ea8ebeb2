/*
 * Checks that a drag from a cell to the paragraph right beside its table still selects cells. Each
 * row names two selections, the earlier and the present one, by the letters at their anchor and
 * head. The table has three rows of three cells, with two paragraphs above and two below.
 */
import { EditorState, TextSelection } from "prosemirror-state";
import { expect, test } from "vitest";
import { p, say, smallDocx, tbl, tc, tr } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { selectedRanges } from "./cells.ts";
import { upToEdge } from "./edge-of-table.ts";

const rows = ["abc", "def", "ghi"].map(row => tr(...Array.from(row, one => tc(p(say(one))))));
const paper = p(say("w")) + p(say("x")) + tbl(...rows) + p(say("y")) + p(say("z"));

test.each([
  ["the line below a column", "be", "by", "beh"],
  ["the line below several columns", "bf", "by", "bcefhi"],
  ["the line above", "he", "hx", "beh"],
  ["text further on", "be", "bz", undefined],
  ["the line below one row", "gh", "gy", "gh"],
  ["the line below one cell", "hh", "hy", "h"],
])("a drag that reaches %s", async (_, before, now, cells) => {
  const { doc } = await readSource(await smallDocx(paper));
  const select = (letters: string) => {
    const [anchor = 0, head] = Array.from(letters, letter => {
      let place = 0;
      doc.descendants(({ text }, pos) => {
        if (text === letter) place = pos;
      });
      return place;
    });
    return EditorState.create({ doc, selection: TextSelection.create(doc, anchor, head) })
      .selection;
  };
  // From bf to by, the earlier head in f gives the column, so the selection ends in i and both
  // columns stay.
  const kept = upToEdge(select(now), select(before));
  // For z, beyond the neighbouring paragraph, upToEdge gives undefined, which passes through as
  // the expected value.
  const selected =
    kept &&
    selectedRanges(kept)
      .map(({ from, to }) => doc.textBetween(from, to))
      .join("");
  expect(selected).toBe(cells);
});
