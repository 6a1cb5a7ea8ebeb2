import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { write } from "../../workbook/testing/books.ts";
import { SaveTransferStore } from "./transfers.ts";

let store: SaveTransferStore;
const begin = (transferId = "t", sessionId = "s") =>
  store.begin({ sessionId, transferId, total: 3 });
const chunk = (seq: number, count: number, sessionId = "s") =>
  store.addChunk({ sessionId, transferId: "t", seq, edits: Array(count).fill(write("A1", seq)) });
const take = () => store.take("t", "s").map(edit => edit.value);

beforeEach(() => {
  vi.useFakeTimers();
  store = new SaveTransferStore();
  begin();
  chunk(0, 2);
});
afterEach(() => void vi.useRealTimers());

test.each<[string, () => unknown, "stays" | "is gone"]>([
  ["Save transfer already exists.", begin, "stays"],
  ["Too many open save transfers.", () => [..."abcd"].map(id => begin(id)), "stays"],
  ["Unknown save transfer.", () => chunk(1, 1, "other"), "stays"],
  ["Save transfer chunk out of order.", () => chunk(2, 1), "is gone"],
  ["Save transfer exceeds its declared size.", () => chunk(1, 2), "is gone"],
  ["Save transfer is incomplete.", take, "is gone"],
])("%s", (message, mistake, outcome) => {
  expect(mistake).toThrow(message);
  if (outcome === "stays") {
    chunk(1, 1);
    expect(take()).toEqual([0, 0, 1]);
  }
  expect(take).toThrow("Unknown save transfer.");
});

test("a transfer ends after two idle minutes, or with its own session", () => {
  vi.advanceTimersByTime(120_000);
  store.discardSession("other");
  chunk(1, 1);
  vi.advanceTimersByTime(120_000);
  expect(begin).toThrow("already exists");
  vi.advanceTimersByTime(1);
  begin();
  store.discardSession("s");
  expect(take).toThrow("Unknown save transfer.");
});
