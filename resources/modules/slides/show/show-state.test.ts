/*
 * Checks against written-out results how timeline places animations and how keyReader turns a row
 * of presses into wishes.
 */
import { expect, test } from "vitest";
import { keyReader, timeline } from "./show-state.ts";

test("animations start with their click, with the one before or after it", () => {
  // Trigger, delay, then the expected step and start. Each lasts 500 ms, so the fourth starts at
  // 60 + 500 = 560.
  const lines = [
    ["afterPrev", 100, 0, 100],
    ["onClick", 50, 1, 50],
    ["withPrev", 10, 1, 60],
    ["afterPrev", 0, 1, 560],
    ["onClick", 0, 2, 0],
  ] as const;
  const items = lines.map(([trigger, delayMs]) => ({
    sourceId: "",
    effect: "fade" as const,
    durationMs: 500,
    trigger,
    delayMs,
  }));
  expect(timeline(items)).toMatchObject(lines.map(([, , step, startMs]) => ({ step, startMs })));
});

test("a number and Enter name a slide; Enter alone goes on", () => {
  // One reader takes all presses: B drops the 3, so the last Enter only goes on.
  const wishes = ["1", "2", "Enter", "Enter", "3", "B", "Enter"].map(keyReader());
  expect(wishes.filter(Boolean)).toEqual([{ slide: 11 }, "next", "black", "next"]);
});
