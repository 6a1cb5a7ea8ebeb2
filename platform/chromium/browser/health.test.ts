/*
 * Runs watchHealth on fake time against a made-up session whose answers and events the test
 * releases by hand. The hooks write into `told`, so its order shows what was reported and when
 * nothing was.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Emitter } from "../../signal.ts";
import type { DevToolsEvent, Session } from "./devtools.ts";
import { watchHealth } from "./health.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A page that answers when the test lets it. */
function page() {
  const events = new Emitter<DevToolsEvent>();
  const told: string[] = [];
  let answer = () => {};
  const session = {
    events,
    detached: new Emitter(),
    run: () => new Promise(resolve => (answer = () => resolve(true))),
  };
  watchHealth(
    session as unknown as Session,
    { unresponsive: () => told.push("hangs"), responsive: () => told.push("answers") },
    { every: 10, patience: 30 },
  );
  return {
    told,
    // Looks `answer` up at the call, because each `run` puts a new resolver there.
    answer: () => answer(),
    happens: (method: string) => events.emit({ method, params: {} }),
  };
}

test("a page hangs when it does not answer in time, until it does", async () => {
  const { told, answer } = page();
  await vi.advanceTimersByTimeAsync(30);
  answer();
  await vi.advanceTimersByTimeAsync(30);
  expect(told).toEqual([]);
  // The second question is asked at 40: at 60 it is 20 old, and at 70 it reaches the patience of
  // 30.
  await vi.advanceTimersByTimeAsync(15);
  answer();
  await vi.advanceTimersByTimeAsync(1);
  expect(told).toEqual(["hangs", "answers"]);
});

test.each(["Page.javascriptDialogOpening", "Inspector.targetCrashed"])(
  "a page is no hanging one after %s",
  async reason => {
    const { told, happens } = page();
    // The question asked at 10 is open by now; without an excuse it would count as hanging at 40.
    await vi.advanceTimersByTimeAsync(15);
    happens(reason);
    await vi.advanceTimersByTimeAsync(200);
    expect(told).toEqual([]);
  },
);
