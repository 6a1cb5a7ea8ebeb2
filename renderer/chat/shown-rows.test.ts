/*
 * Checks where drawing starts as a thread changes, and that row keys outlast such changes. The
 * cases share one opened thread and each hands it another list of messages.
 */
import { expect, test } from "vitest";
import type { ChatMessage } from "../../bridge/records/index.ts";
import { followRows, noRows, rowKeys } from "./shown-rows.ts";

/** Questions and answers in turn, by their numbers. */
const thread = (first: number, last: number): ChatMessage[] =>
  Array.from({ length: last - first + 1 }, (_, index) => ({
    id: `m${first + index}`,
    role: (first + index) % 2 ? "assistant" : "user",
    content: "",
    citations: [],
    tables: [],
    charts: [],
  }));
/**
 * 200 messages less one page of 30: the drawn rows start at 170.
 */
const open = followRows(noRows, thread(100, 299), true);

// Fifty older messages move the start to 170 + 50 - 30 = 190. With 301 messages, 301 - 170 is over
// 120, so a followed thread goes on from 301 - 30 = 271.
test.each<[string, ChatMessage[], boolean, number, boolean]>([
  ["a new message leaves the rows", thread(100, 300), true, 170, false],
  ["older ones come in front, some of them at once", thread(50, 299), false, 190, false],
  ["another thread starts at its end", thread(1000, 1099), false, 70, true],
  ["also one that begins alike", thread(100, 180), false, 51, true],
  ["a thread followed for long keeps its end", thread(100, 400), true, 271, false],
  ["but not while somebody reads further up", thread(100, 400), false, 170, false],
])("%s", (_, messages, atEnd, from, isOther) => {
  const shown = followRows(open, messages, atEnd);
  expect([shown.from, shown.thread !== open.thread]).toEqual([from, isOther]);
  // The same list must give back the very same object: Timeline sets its state while rendering
  // whenever the object differs.
  expect(followRows(shown, messages, atEnd)).toBe(shown);
});

test("a row keeps its key when its answer is named and when older messages come", () => {
  const live = { ...thread(1, 1)[0], id: "a_live" } as ChatMessage;
  const [broken, asked] = [[...thread(0, 0), live], thread(2, 2)];
  // Gives m0+0, m0+1, m2+0 and m2+1, although both answers have the id a_live.
  const keys = rowKeys([...broken, ...asked, live], 0);
  expect(new Set(keys).size).toBe(4);
  expect(rowKeys([...broken, ...asked, { ...live, id: "m_1" }], 0)).toEqual(keys);
  expect(rowKeys([...thread(-2, -1), ...broken, ...asked, live], 3)).toEqual(keys.slice(1));
});
