import { expect, test } from "vitest";
import { markOf, type Step, stepsAfter } from "./steps.ts";

const one: Step = { ops: "one" };
const two: Step = { ops: "two" };
const saved = { mark: "saved" };
const beginning = { mark: "another", isAnew: true } as const;

test.each<[what: string, history: Step[], lacks: Step[] | undefined]>([
  ["was saved in a meeting", [one, saved, two], [two]],
  [
    "is older than the deck with which the room began anew",
    [saved, one, beginning, two],
    undefined,
  ],
])("what a copy lacks that %s", (_, history, lacks) => {
  expect(stepsAfter(history, saved)).toEqual(lacks);
});

test("a deck with other notes for the speaker is another deck", async () => {
  expect(await markOf([], ["một"])).not.toEqual(await markOf([], ["hai"]));
});
