/*
 * Pins down which steps of a room's history a saved copy still lacks, and what makes two marks
 * differ.
 */
import { expect, test } from "vitest";
import { markOf, type Step, stepsAfter } from "./steps.ts";

const one: Step = { ops: "one" };
const two: Step = { ops: "two" };
/**
 * `unseen` must match too, unless one side has none: then `mark` alone decides.
 */
const saved = { mark: "saved", unseen: "a comment" };
/**
 * The backward search stops here, so the older `saved` before it no longer counts.
 */
const beginning = { mark: "another", isAnew: true } as const;

test.each<[what: string, history: Step[], lacks: Step[] | undefined]>([
  ["was saved in a meeting", [one, saved, two], [two]],
  [
    "looks like a later one",
    [one, saved, two, { mark: "saved", unseen: "two" }],
    [two, { mark: "saved", unseen: "two" }],
  ],
  ["was saved by an earlier version", [one, { mark: "saved" }, two], [two]],
  [
    "is older than the deck with which the room began anew",
    [saved, one, beginning, two],
    undefined,
  ],
])("what a copy lacks that %s", (_, history, lacks) => {
  expect(stepsAfter(history, saved)).toEqual(lacks);
});

test("a deck with other notes for the speaker is another deck", async () => {
  // Slides and digest are equal, so only the note can change `mark`.
  const [one, two] = ["một", "hai"].map(note => markOf({ slides: [], notes: [note], digest: "" }));
  expect(await one).not.toEqual(await two);
});
