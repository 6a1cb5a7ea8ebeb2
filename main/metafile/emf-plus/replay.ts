/*
 * Walks the records packed into one EMF comment and hands each to the handler listed for its type,
 * all of them working on the same state. The state's clip goes onto the canvas before the first
 * record and comes off after the last, so between comments it lives on in the state alone.
 */
import { applyClipRegions, liftClip } from "../canvas/clip.ts";
import { type Fields, type Handlers, play } from "../fields.ts";
import { defaultMaxEmfPlusRecords, RecordCount, warn } from "../limits.ts";
import type { EmfPlusState } from "./context.ts";
import { drawingRecords } from "./drawing-records.ts";
import { takeObjectRecord } from "./object-records.ts";
import { Plus } from "./records.ts";
import { stateRecords } from "./state-records.ts";

const recordHead = 12;

const handlers: Handlers<EmfPlusState> = {
  [Plus.Object]: [0, takeObjectRecord],
  ...drawingRecords,
  ...stateRecords,
};

/** Draws the EMF+ records of one comment, up to the first that is damaged. */
export function replayEmfPlusRecords(state: EmfPlusState, comment: Fields): void {
  const count = new RecordCount("EMF+", state.options.maxRecords ?? defaultMaxEmfPlusRecords);
  applyClipRegions(state, state.clip);
  // A header record that sets isDouble stops this loop, and the flag stays in the state for later
  // comments.
  for (let at = 0; comment.has(at, recordHead) && !count.isSpent && !state.isDouble; ) {
    const [type, flags, size] = [comment.u16(at), comment.u16(at + 2), comment.u32(at + 4)];
    // A size of zero would keep the loop on the same record for ever.
    if (size < recordHead || !comment.has(at, size)) break;
    count.add();
    if (type === Plus.EndOfFile) break;
    const data = comment.from(at + recordHead, Math.min(comment.u32(at + 8), size - recordHead));
    if (!play(handlers, state, type, data, flags)) {
      warn(`Unhandled EMF+ record type: 0x${type.toString(16)}`);
    }
    at += size;
  }
  // The records between two comments save and restore the canvas too.
  liftClip(state);
  state.ctx.resetTransform();
}
