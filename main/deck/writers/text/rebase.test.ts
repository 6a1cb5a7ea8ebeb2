/*
 * Rebases edits made to one text onto a text that has changed since, merges them into it and
 * compares the resulting paragraphs.
 */
import { expect, test } from "vitest";
import type { Paragraph } from "../../model/index.ts";
import { type EditParagraph, mergeEditParagraphs } from "./merge.ts";
import { rebasedEdits } from "./rebase.ts";

/**
 * The srcPara of an edit counts these paragraphs, not the present ones: in the last case "hai"
 * moves from 1 to 2, so the new line "c" takes its centring from present paragraph 2.
 */
const before: Paragraph[] = [{ runs: [{ text: "một" }] }, { runs: [{ text: "hai" }] }];
/**
 * Align and level equal those of the paragraphs in before, so formatOf drops them and the right
 * alignment in the first case survives. Run formats in more are passed on as changes.
 */
const say = (text: string, srcPara: number, more = {}): EditParagraph => ({
  srcPara,
  align: undefined,
  level: 0,
  runs: [{ text, srcRun: 0, ...more }],
});

// biome-ignore format: a table
test.each<[string, edits: EditParagraph[], present: Paragraph[], expected: unknown[]]>([
  ["words go into what somebody has formatted meanwhile",
    [say("một a", 0), say("hai", 1)],
    [{ align: "right", runs: [{ text: "một", bold: true }] }, { runs: [{ text: "hai" }] }],
    [{ align: "right", runs: [{ text: "một a", bold: true }] }, { runs: [{ text: "hai" }] }]],
  ["a format holds for its letters, and not for those that somebody has written meanwhile",
    [say("một", 0, { bold: true }), say("hai", 1)],
    [{ runs: [{ text: "một b" }] }, { runs: [{ text: "hai" }] }],
    [{ runs: [{ text: "một", bold: true }, { text: " b" }] }, { runs: [{ text: "hai" }] }]],
  ["a new line looks like the one from which it came, wherever that is now",
    [say("một", 0), say("hai", 1), say("c", 1)],
    [{ runs: [{ text: "b" }] }, { runs: [{ text: "một" }] }, { align: "center", runs: [{ text: "hai" }] }],
    [{ runs: [{ text: "b" }] }, { runs: [{ text: "một" }] }, { align: "center", runs: [{ text: "hai" }] },
      { align: "center", runs: [{ text: "c" }] }]],
])("%s", (_, edits, present, expected) => {
  expect(mergeEditParagraphs(present, rebasedEdits(before, edits, present)).paragraphs).toEqual(expected);
});
