/*
 * Checks that queued work receives no arguments, even after work that returned a value.
 */
import { expect, test } from "vitest";
import { takingTurns } from "./turns.ts";

test("work is not called with what the work before it gave", async () => {
  const inTurn = takingTurns();
  void inTurn(() => "a whole deck");
  expect(await inTurn((...given: unknown[]) => given)).toEqual([]);
});
