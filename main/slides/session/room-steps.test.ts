/*
 * Checks undo and redo by ops on two decks that start alike. Random ops are applied to a session
 * and, with shared keys, to a peer, and the text of the session is recorded after each step that
 * did something. Then all steps are taken back and made again, and each time both decks are
 * compared with each other and with the recorded state. At the end the session's deck is written,
 * read again and checked for faults.
 */
import fc from "fast-check";
import { expect, test } from "vitest";
import { applyOps, type EditOp } from "../../deck/ops/index.ts";
import type { OpenedDeck } from "../../deck/reader/index.ts";
import { reopened } from "../../deck/testing/edited-deck.ts";
import { mixedDeck } from "../../deck/testing/mixed-deck.ts";
import type { Picker } from "../../deck/testing/random-fields.ts";
import { randomOp } from "../../deck/testing/random-ops.ts";
import { packageFaults, shownDeck } from "../../deck/testing/soundness.ts";
import { readSpeakerNotes, takeDeckSnapshot } from "../../deck/writers/index.ts";
import { withSharedKeys } from "./cowork.ts";
import { noteOwnStep, stepBack } from "./room-steps.ts";
import { newSession } from "./session.ts";

/**
 * The same numbers lead to the same choices, so a failing case can be repeated and shrunk. With
 * the choices 7 and 3, a pick among three values takes the second, then the first, and a third
 * pick starts again at 7.
 */
function pickerOf(choices: readonly number[]): Picker {
  let taken = 0;
  return (...values) => values[(choices[taken++ % choices.length] ?? 0) % values.length] as never;
}

/**
 * A clone, so that later edits to the deck cannot change a state already recorded.
 */
const textOf = (opened: OpenedDeck) => ({
  shown: structuredClone(shownDeck(opened)),
  slides: opened.deck.slides.map(({ path }) => [path, readSpeakerNotes(opened.archive, path)]),
});

test("any step of a slide can be taken back and made again by an op that peers make alike", async () => {
  const steps = fc.array(fc.array(fc.noBias(fc.nat(100_000)), { minLength: 40, maxLength: 40 }), {
    maxLength: 6,
    size: "max",
  });
  const property = fc.asyncProperty(steps, async choices => {
    const [session, peer] = [mixedDeck(), mixedDeck()].map(opened =>
      newSession(1, "", opened, 960),
    );
    if (!session || !peer) return;
    // All have opened it from one file.
    for (const { opened } of [session, peer]) opened.archive.noteOpened();
    let number = 1000;
    const apply = (op: EditOp) => {
      // Each op gets a number of its own, 1000 apart, unless it brings a `firstNumber`, which
      // wins.
      number += 1000;
      const numbered = { firstNumber: number, ...op };
      // Made before the op is applied, while the session still has what the op refers to.
      const shared = withSharedKeys(session, numbered);
      const { records = [] } = applyOps(session.opened, { ops: [numbered] });
      if (records.length > 0) applyOps(peer.opened, { ops: [shared] });
      return records;
    };
    // `states[n]` is the deck after n steps, so the first entry is the untouched deck.
    const states = [textOf(session.opened)];
    for (const pick of choices.map(pickerOf)) {
      const before = takeDeckSnapshot(session.opened);
      const op = randomOp(session.opened, pick);
      const records = apply(op);
      // An op without effect adds neither a step nor a state, which keeps the two in line.
      if (records.length === 0) continue;
      noteOwnStep(session, before, before, records);
      // A step with an obstacle ends this case early, without a failure.
      if (session.roomSteps.undo.at(-1)?.obstacle) return;
      states.push(textOf(session.opened));
    }
    const ops = session.roomSteps.undo.length;
    for (const from of ["undo", "redo"] as const)
      for (let left = ops; left > 0; left--) {
        const step = stepBack(session, from);
        if (!step?.op) throw new Error(`${from}: ${step?.notUndone}`);
        const failed = applyOps(session.opened, { ops: [step.op], dryRun: true }).failures;
        expect(failed).toBeUndefined();
        expect(apply(step.op)).toHaveLength(1);
        step.done(0);
        // With three steps, undo compares with states 2, 1 and 0, and redo with 1, 2 and 3.
        const at = from === "undo" ? left - 1 : ops - left + 1;
        expect(textOf(session.opened)).toMatchObject(states[at] ?? {});
        expect(textOf(peer.opened)).toEqual(textOf(session.opened));
      }
    const read = await reopened(session.opened);
    expect(packageFaults(read.archive)).toEqual([]);
    expect(shownDeck(read)).toMatchObject(shownDeck(session.opened));
  });
  // The fixed seed gives the same 100 cases in every run.
  await fc.assert(property, { numRuns: 100, seed: 1 });
});
