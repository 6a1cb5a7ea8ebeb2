/*
 * Applies random ops to a deck of mixed content and checks what must hold whatever the ops were.
 * Numbers from fast-check become picks, picks become ops, and each op is rolled back in a failing
 * batch before it is applied by itself. At the end the deck is written, read again and compared,
 * then taken back to its first snapshot.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import type { OpenedDeck } from "../reader/index.ts";
import { reopened } from "../testing/edited-deck.ts";
import { mixedDeck } from "../testing/mixed-deck.ts";
import type { Picker } from "../testing/random-fields.ts";
import { OP_MAKERS, randomOp } from "../testing/random-ops.ts";
import { packageFaults, shownDeck } from "../testing/soundness.ts";
import { restoreDeckSnapshot, takeDeckSnapshot } from "../writers/index.ts";
import { applyOps, type EditOp } from "./index.ts";

/**
 * Each pick uses up one number and starts over at the end: with [7, 12], three picks among a, b
 * and c give b, a, b.
 */
function pickerOf(choices: readonly number[]): Picker {
  let taken = 0;
  return (...values) => values[(choices[taken++ % choices.length] ?? 0) % values.length] as never;
}

const stateOf = ({ deck, archive }: OpenedDeck) => ({
  deck: structuredClone(deck),
  parts: [...archive.entries],
});

/** Passes validation, and fails when it is applied. */
const failsLate: EditOp = { op: "flipElements", target: { slide: 0 }, els: ["nothing"], axis: "h" };

test("any ops leave a sound package that reads back to what the model shows, and can be taken back", async () => {
  const applied = new Set<string>();
  // Without noBias small numbers would come up more often, and with them the values listed first.
  const steps = fc.array(fc.array(fc.noBias(fc.nat(100_000)), { minLength: 40, maxLength: 40 }), {
    maxLength: 12,
    size: "max",
  });
  const property = fc.asyncProperty(steps, async choices => {
    const opened = mixedDeck();
    const [atFirst, snapshot] = [stateOf(opened), takeDeckSnapshot(opened)];
    for (const pick of choices.map(pickerOf)) {
      const op = randomOp(opened, pick);
      const before = stateOf(opened);
      // The batch must take back `op` as well, even when only the second one failed.
      expect(applyOps(opened, { ops: [op, failsLate] }).applied).toBe(false);
      expect(stateOf(opened), `${op.op}, rolled back`).toEqual(before);
      const { failures: [failure] = [] } = applyOps(opened, {
        ops: [op],
        isolation: pick("atomic", "per_op"),
      });
      // An op may be refused, but a stray exception would not have a message of this form.
      if (failure) expect(failure.error).toMatch(/^op "/);
      if (failure) expect(stateOf(opened), `${op.op}, failed`).toEqual(before);
      else applied.add(op.op);
    }
    const read = await reopened(opened);
    expect(packageFaults(read.archive)).toEqual([]);
    expect(shownDeck(read)).toMatchObject(shownDeck(opened));
    restoreDeckSnapshot(opened, snapshot);
    expect(stateOf(opened)).toEqual(atFirst);
  });
  await fc.assert(property, { numRuns: 160, seed: 1 });
  // A maker whose ops were never once applied would go untested without notice.
  expect(Object.keys(OP_MAKERS).filter(name => !applied.has(name))).toEqual([]);
});
