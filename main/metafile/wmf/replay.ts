/*
 * Plays the records of a WMF file in order through one table of handlers, merged from those that
 * set state and those that draw. The handlers share a single replay object, made anew for each
 * call, so the effect of a record depends on the ones before it.
 */
import type { CanvasHost, Surface } from "../canvas/contract.ts";
import { type Fields, type Handlers, play } from "../fields.ts";
import { createDefaultPlaybackState, type MappedArea, windowToViewport } from "../gdi/state.ts";
import { defaultMaxEmfRecords, type MetafileOptions, RecordCount } from "../limits.ts";
import { drawingRecords } from "./drawing-records.ts";
import type { WmfHeader } from "./header.ts";
import { wmfRecords } from "./records.ts";
import { stateRecords, type WmfReplay } from "./state-records.ts";

const handlers: Handlers<WmfReplay> = { ...stateRecords, ...drawingRecords };

/** Draws a WMF file so that its window always fills the canvas. Unknown records are passed over. */
export function replayWmfRecords(
  file: Fields,
  host: CanvasHost,
  { canvas, ctx }: Surface,
  { headerSize, bounds: [left, top, width, height] }: WmfHeader,
  options: MetafileOptions,
): void {
  // Seeded from the header, so the drawing has a window even before a record sets one.
  const window: MappedArea = { origin: [left, top], extent: [width, height] };
  const replay: WmfReplay = {
    ...{ host, ctx, options, window },
    state: createDefaultPlaybackState(),
    inPath: false,
    objects: [],
    saved: [],
    // Worked out at each call, because window records change this same window object while the
    // file plays.
    matrix: () =>
      windowToViewport(window, { origin: [0, 0], extent: [canvas.width, canvas.height] }),
  };
  const count = new RecordCount("WMF", options.maxRecords ?? defaultMaxEmfRecords);
  for (const [type, data] of wmfRecords(file, headerSize)) {
    if (count.isSpent) return;
    count.add();
    play(handlers, replay, type, data);
  }
}
