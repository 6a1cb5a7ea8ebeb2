/*
 * Checks which text commonText picks for a member and a room. The table names texts by plain
 * words; the test turns these into documents of one paragraph and into "#" hashes, and all of
 * `past` but its first entry into readings. As docOf makes a new node at each call, a text of hers
 * and the same text in the room are different objects, which can match only by reading, file hash
 * or meeting.
 */
import type { Node } from "prosemirror-model";
import { expect, test } from "vitest";
import { nodes, schema } from "../model/schema.ts";
import { readingOf } from "./changes.ts";
import { commonText } from "./common-text.ts";

const docOf = (text: string): Node => {
  const line = nodes.paragraph.create(null, schema.text(text));
  return nodes.doc.create(null, nodes.section.create(null, line));
};

/** Texts are named by what they say; "#" begins the hash of the file that held one. */
interface Case {
  /** Before she opened it, and since then. */
  readonly held?: readonly [earlier: readonly string[], states: readonly string[]];
  /**
   * `after` is the place among her states where this text belongs. With states a and b and `after`
   * 1, the order is a, l, b, own, so b wins over l where both are common.
   */
  readonly last?: { readonly text: string; readonly meeting: string; readonly after: number };
  readonly room?: readonly string[];
  readonly files?: readonly string[];
  readonly past?: readonly string[];
  readonly common: string | undefined;
}

/**
 * With her own text these make 13, of which commonText looks for the last 10, from day 3 on. So
 * day 0 is not found, though the room has it.
 */
const longAgo = Array.from({ length: 12 }, (_, day) => `day ${day}`);

test.each<[string, Case]>([
  ["nothing in common", { held: [["a"], ["b"]], room: ["c"], common: undefined }],
  ["her own text", { held: [[], ["a"]], room: ["a", "own"], common: "own" }],
  ["what she opened", { held: [[], ["a", "b"]], room: ["a", "c"], common: "a" }],
  ["the latest of several", { held: [["a"], ["b", "c"]], room: ["c", "b", "a", "d"], common: "c" }],
  ["a file that was saved in the room", { held: [["a"], ["b"]], files: ["#a"], common: "a" }],
  ["the file that she opened", { held: [["a"], ["b", "c"]], files: ["#b"], common: "b" }],
  ["a text on the way to the base", { held: [[], ["a", "b"]], past: ["m", "a"], common: "a" }],
  [
    "what she had in a meeting that goes on",
    {
      held: [[], ["a", "b"]],
      last: { text: "l", meeting: "m", after: 1 },
      past: ["m"],
      common: "l",
    },
  ],
  [
    "what she had in another meeting",
    {
      held: [[], ["a"]],
      last: { text: "l", meeting: "m", after: 1 },
      past: ["n"],
      common: undefined,
    },
  ],
  [
    "a save after the meeting",
    {
      held: [[], ["a", "b"]],
      last: { text: "l", meeting: "m", after: 1 },
      past: ["m", "b"],
      common: "b",
    },
  ],
  ["a file of long ago", { held: [[], longAgo], room: ["day 0"], common: undefined }],
])("two who were apart go by %s", async (_, { held: [earlier, states] = [[], []], ...rest }) => {
  const { last, room = [], files = [], past = [], common } = rest;
  // The mark of a meeting is no reading.
  const [meeting, ...readings] = past;
  const found = await commonText(
    {
      own: docOf("own"),
      earlier: new Map(earlier.map(text => [docOf(text), `#${text}`])),
      file: { states: states.map(docOf), openedHash: `#${states[0]}` },
      ...(last && { last: { ...last, doc: docOf(last.text) } }),
    },
    {
      states: room.map(docOf),
      files,
      past: [meeting ?? "", ...(await Promise.all(readings.map(docOf).map(readingOf)))],
    },
  );
  expect(found.common?.textContent).toBe(common);
  // A text that was found by its file or its meeting had no reading in `past` yet, so this holds
  // only if commonText adds it.
  if (found.common) expect(found.past).toContain(await readingOf(found.common));
});
