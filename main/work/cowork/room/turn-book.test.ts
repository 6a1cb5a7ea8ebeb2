/*
 * Runs a TurnBook on its own, without sockets or a room, through queueing, issues, departures and
 * the pruning of done threads. bookOf makes a fresh book for each test and shortens answers and
 * states to strings that compare easily. Within a test the calls build on one another, so their
 * order matters.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { BlockRange } from "../../../../bridge/records/cowork-room.ts";
import { TurnBook } from "./turn-book.ts";

afterEach(() => vi.useRealTimers());

/** Each thread belongs to the client and the person of its own name. */
function bookOf(ids: Iterable<string>) {
  const book = new TurnBook();
  for (const id of ids) book.dangKy(id, id, id, "");
  return {
    book,
    ask: (id: string, tu: number, den = tu) => book.xinLuot(id, [{ tu, den }]),
    letThrough: () => book.capTiep().map(({ id }) => id),
    states: () => book.snapshot().map(({ id, trangThai }) => `${id} ${trangThai}`),
    raise(id: string, khoi: BlockRange[] | null, canhTranh = { a: "", b: "" }) {
      book.datVanDe({ id, luongId: id, cidChu: id, chu: id, canhTranh, deXuat: "", khoi });
    },
  };
}

test("threads wait for overlapping blocks and behind the queue; a running one does not queue", () => {
  const { book, ask, letThrough } = bookOf("abcd");
  // c touches a at block 10 and waits; d overlaps nobody but may not pass c; b already runs, so it
  // moves to 21 without queueing.
  expect([ask("a", 0, 10), ask("b", 20), ask("c", 10), ask("d", 40), ask("b", 21)]).toEqual(
    "cap cap cho cho cap".split(" "),
  );
  expect(letThrough()).toEqual(["d"]);
  book.traLuot("a");
  expect(letThrough()).toEqual(["c"]);
  // Running spares b the queue, not the overlap: d has held block 40 since the first pass.
  expect(ask("b", 40)).toBe("cho");
});

test("an issue refuses its blocks, or all; a second one takes its place and its agreements", () => {
  const { book, ask, states, raise } = bookOf("abc");
  raise("a", [{ tu: 1, den: 2 }]);
  expect([ask("c", 2), ask("c", 3), book.dongThuan("a")]).toEqual(["tu-choi", "cap", "chua"]);
  raise("b", null);
  expect(ask("c", 3)).toBe("tu-choi");
  expect(states()).toEqual(["a moi", "b hoa-giai", "c moi"]);
  // Had a's agreement to the first issue survived, b's would settle this one at once. c is no
  // party, so its voice changes nothing.
  expect([..."bca"].map(name => book.dongThuan(name))).toEqual(["chua", "chua", "du"]);
  expect(states()).toContain("b xong");
});

test.each([
  ["a", ["b dang-chay"]],
  ["b", ["a moi", "b xong"]],
])("when %s leaves, the issue of two ends", (leaver, left) => {
  const { book, ask, states, raise } = bookOf("ab");
  ask("b", 9);
  raise("a", []);
  book.khachRoi(leaver, leaver);
  expect([book.vanDeMo, states()]).toEqual([null, left]);
});

test("fifty done threads are kept, for five minutes", () => {
  vi.useFakeTimers();
  const ids = Array.from({ length: 51 }, (_, i) => `${i}`);
  const { book, states } = bookOf([...ids, "open"]);
  for (const id of ids) book.traLuot(id);
  // Thread 0, the oldest of 51 done ones, is dropped; open does not count towards the fifty.
  expect(states()[0]).toBe("1 xong");
  vi.advanceTimersByTime(300_001);
  expect(states()).toEqual(["open moi"]);
});
