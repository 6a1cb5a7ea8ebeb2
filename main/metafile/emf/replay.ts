import type { CanvasHost, Surface } from "../canvas/contract.ts";
import { createEmfPlusState, type DeferredImage } from "../emf-plus/context.ts";
import { replayEmfPlusRecords } from "../emf-plus/replay.ts";
import { type Fields, type Handlers, play } from "../fields.ts";
import type { Rectangle } from "../geometry.ts";
import { defaultMaxEmfRecords, type MetafileOptions, RecordCount, warn } from "../limits.ts";
import { clipRecords } from "./clip-records.ts";
import { createEmfContext, type EmfReplayContext } from "./context.ts";
import { objectRecords } from "./object-records.ts";
import { pictureRecords } from "./picture-records.ts";
import { EMR, recordHead } from "./records.ts";
import { shapeRecords } from "./shape-records.ts";
import { stateRecords } from "./state-records.ts";

/** "EMF+" */
const emfPlusComment = 0x2b464d45;

const handlers: Handlers<EmfReplayContext> = {
  ...stateRecords,
  ...objectRecords,
  ...shapeRecords,
  ...pictureRecords,
  ...clipRecords,
};

/**
 * Draws the part of an EMF file that lies within the bounds over the whole canvas, the EMF+ records in its comments
 * too. Gives the pictures that these ask for, which take time to decode. A damaged record ends the drawing.
 */
export function replayEmfRecords(
  file: Fields,
  host: CanvasHost,
  surface: Surface,
  bounds: Rectangle,
  options: MetafileOptions,
): DeferredImage[] {
  const replay = createEmfContext(host, surface, bounds, options);
  const plus = createEmfPlusState(surface.ctx, replay.toCanvas, options);
  const count = new RecordCount("EMF", options.maxRecords ?? defaultMaxEmfRecords);
  for (let at = 0; file.has(at, recordHead) && !count.isSpent; ) {
    const [type, size] = [file.u32(at), file.u32(at + 4)];
    if (size < recordHead || !file.has(at, size)) break;
    count.add();
    if (type === EMR.EOF) break;
    const data = file.from(at + recordHead, size - recordHead);
    if (type !== EMR.COMMENT) {
      if (!play(handlers, replay, type, data)) warn(`Unhandled EMR record type: ${type}`);
    } else if (data.size >= 8 && data.u32(4) === emfPlusComment) {
      replayEmfPlusRecords(plus, data.from(8, data.u32(0) - 4));
    }
    at += size;
  }
  // A clip or a mix that the file leaves behind must not touch the pictures that follow.
  const open = replay.saved.length + replay.clipSaveDepth;
  for (let left = open; left > 0; left--) surface.ctx.restore();
  surface.ctx.globalCompositeOperation = "source-over";
  return plus.deferredImages;
}
