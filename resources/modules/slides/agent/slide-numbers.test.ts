/*
 * Checks that slide numbers from the agent's last reading still find their slides after moves and
 * removals, and when they must be refused.
 */
import { expect, test } from "vitest";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { deck } from "../deck/state.ts";
import { keepingNumbers, noteNumbers, placeOf } from "./slide-numbers.ts";

/**
 * Each letter becomes a slide with nothing but a durableId.
 */
const stand = (order: string) =>
  deck.set({ slides: Array.from(order, durableId => ({ durableId }) as SlideRender) });

test("a number means the slide that had it when the agent read the deck, wherever that is now", async () => {
  stand("abc");
  noteNumbers();
  stand("cab");
  expect([0, 1, 2].map(placeOf)).toEqual([1, 2, 0]);
  stand("ca");
  expect(() => placeOf(1)).toThrow("Slide 1 is gone");
  expect(() => placeOf(3)).toThrow("from 0 to 2");
  // The agent's own changes it knows; on top of the user's they would be anybody's guess.
  noteNumbers();
  await keepingNumbers(async () => stand("cax"));
  expect(placeOf(2)).toBe(2);
  // The user's swap makes the noted order stale before the agent's own step adds y.
  stand("acx");
  await keepingNumbers(async () => stand("acxy"));
  expect(() => placeOf(0)).toThrow("Call read_deck");
});
