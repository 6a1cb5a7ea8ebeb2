/*
 * Keeps the clip in two places, as regions in the replay and as the clip of the canvas. Boxes are
 * mapped to the canvas and combined with the held regions, and the result is then written to both
 * places. A path clips the canvas alone and marks the clip as untracked; after that, boxes can
 * only narrow the canvas until a replacing record sets regions that are known again.
 */
import {
  applyClipRegions,
  type Clip,
  type ClipMode,
  clipToRegions,
  combineClipRegions,
  complementRegion,
  liftClip,
  offsetClipRegions,
  simpleRegion,
} from "../canvas/clip.ts";
import { rectangle, transformOutline } from "../canvas/outline.ts";
import type { Fields, Handlers } from "../fields.ts";
import { fillRuleOf } from "../gdi/state.ts";
import { type Rectangle, readPoint, transformVector } from "../geometry.ts";
import type { EmfReplayContext } from "./context.ts";
import { readBox } from "./header.ts";
import { EMR } from "./records.ts";

const regionModes: Readonly<Record<number, ClipMode>> = {
  1: "intersect",
  2: "union",
  3: "xor",
  4: "exclude",
  5: "replace",
};
/**
 * The bytes before the first box of a region; each box takes 16 more.
 */
const regionHead = 32;

export const clipRecords: Handlers<EmfReplayContext> = {
  [EMR.INTERSECTCLIPRECT]: [
    16,
    (replay, data) => setEmfClip(replay, [readBox(data, 0)], "intersect"),
  ],
  [EMR.EXCLUDECLIPRECT]: [16, (replay, data) => setEmfClip(replay, [readBox(data, 0)], "exclude")],
  [EMR.EXTSELECTCLIPRGN]: [8, selectRegion],
  [EMR.OFFSETCLIPRGN]: [8, offsetClip],
  [EMR.SELECTCLIPPATH]: [0, selectPath],
};

function holdClip(replay: EmfReplayContext, clip: Clip): void {
  Object.assign(replay, { clip, clipUntracked: false });
  applyClipRegions(replay, clip);
}

function setEmfClip(replay: EmfReplayContext, boxes: readonly Rectangle[], mode: ClipMode): void {
  const region = simpleRegion(transformOutline(replay.matrix(), boxes.flatMap(rectangle)));
  // Replacing needs nothing from the old clip, so it works after a path too and ends the untracked
  // state.
  if (!replay.clipUntracked || mode === "replace") {
    holdClip(replay, combineClipRegions(replay.clip, [region], mode));
  } else if (mode !== "union") {
    // A path that only the canvas knows can be narrowed, and no more.
    clipToRegions(replay, [mode === "intersect" ? region : complementRegion(region)]);
  }
}

function selectRegion(replay: EmfReplayContext, data: Fields): void {
  const [region, mode] = [data.from(8, data.u32(0)), regionModes[data.u32(4)]];
  // Replacing the clip with an empty region takes it away; the size check that follows then ends
  // the call.
  if (mode === "replace" && region.size === 0) holdClip(replay, null);
  if (!mode || region.size < regionHead) return;
  // The announced number of boxes is cut to what the data can hold: a region of 80 bytes has room
  // for (80 - 32) / 16 = 3, even if it announces 10.
  const length = Math.min(
    region.u32(8),
    Math.floor((Math.min(region.size, data.size - 8) - regionHead) / 16),
  );
  const boxes = Array.from({ length }, (_, index) => readBox(region, regionHead + 16 * index));
  if (boxes.length) setEmfClip(replay, boxes, mode);
}

function offsetClip(replay: EmfReplayContext, data: Fields): void {
  // Only regions that are held can be moved.
  if (replay.clipUntracked || !replay.clip) return;
  const offset = transformVector(replay.matrix(), readPoint(data, 0, "i32"));
  holdClip(replay, offsetClipRegions(replay.clip, offset));
}

function selectPath(replay: EmfReplayContext, data: Fields): void {
  // A canvas clip can only narrow the one before it, so replacing has to lift the old one first.
  if (data.size < 4 || regionModes[data.u32(0)] === "replace") liftClip(replay);
  replay.ctx.save();
  // Counts the save above, so that the end of the replay knows how many restores are due.
  replay.clipSaveDepth++;
  replay.ctx.clip(fillRuleOf(replay));
  Object.assign(replay, { clip: null, clipUntracked: true });
}
