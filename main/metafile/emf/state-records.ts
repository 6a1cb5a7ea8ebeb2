/** The records that draw nothing: mapping, transforms, colours and modes, and saving them. */
import { applyClipRegions, liftClip } from "../canvas/clip.ts";
import { type Fields, type Handler, type Handlers, ignored } from "../fields.ts";
import { type MappedArea, setColour, setMode } from "../gdi/state.ts";
import { identity, multiplyMatrix, readMatrix, readPoint } from "../geometry.ts";
import type { EmfReplayContext } from "./context.ts";
import { EMR } from "./records.ts";

type Area = "window" | "viewport";

/**
 * The map mode in which one unit is one device unit.
 */
const textMode = 1;

export const stateRecords: Handlers<EmfReplayContext> = {
  [EMR.SETMAPMODE]: [4, setMapMode],
  [EMR.SETWINDOWEXTEX]: [8, setWindowExtent],
  [EMR.SETWINDOWORGEX]: setArea("window", "origin"),
  [EMR.SETVIEWPORTEXTEX]: setArea("viewport", "extent"),
  [EMR.SETVIEWPORTORGEX]: setArea("viewport", "origin"),
  [EMR.SCALEWINDOWEXTEX]: [16, ({ window }, data) => scaleArea(window, data)],
  [EMR.SCALEVIEWPORTEXTEX]: [16, ({ viewport }, data) => scaleArea(viewport, data)],
  [EMR.SETWORLDTRANSFORM]: [
    24,
    ({ state }, data) => Object.assign(state, { worldTransform: readMatrix(data, 0) }),
  ],
  [EMR.MODIFYWORLDTRANSFORM]: [28, modifyWorldTransform],
  [EMR.SETTEXTCOLOR]: setColour("textColor"),
  [EMR.SETBKCOLOR]: setColour("bkColor"),
  [EMR.SETBKMODE]: setMode("bkMode", 4),
  [EMR.SETPOLYFILLMODE]: setMode("polyFillMode", 4),
  [EMR.SETROP2]: setMode("rop2", 4),
  [EMR.SETTEXTALIGN]: setMode("textAlign", 4),
  [EMR.SETARCDIRECTION]: setMode("arcDirection", 4),
  [EMR.SAVEDC]: [0, saveState],
  [EMR.RESTOREDC]: [4, restoreState],
  [EMR.HEADER]: ignored,
  [EMR.SETBRUSHORGEX]: ignored,
  [EMR.SETMETARGN]: ignored,
  [EMR.SETICMMODE]: ignored,
  [EMR.SETLAYOUT]: ignored,
  [EMR.SETSTRETCHBLTMODE]: ignored,
  [EMR.SETMITERLIMIT]: ignored,
};

/** One unit a device unit again, from the same origins. The other modes go by the extents that follow them. */
function setMapMode({ window, viewport, size }: EmfReplayContext, data: Fields): void {
  // Equal extents make the scale between the two areas 1. Both get the same size array, which
  // holds up because the records here replace an extent and do not change its numbers.
  if (data.u32(0) === textMode) for (const area of [window, viewport]) area.extent = size;
}

/**
 * The area is looked up when the record is played, because restoring a state puts other objects in
 * its place.
 */
function setArea(area: Area, part: keyof MappedArea): Handler<EmfReplayContext> {
  return [8, (replay, data) => Object.assign(replay[area], { [part]: readPoint(data, 0, "i32") })];
}

/** A window of one unit onto the whole picture would show nothing: its file means a viewport of one unit too. */
function setWindowExtent({ window, viewport }: EmfReplayContext, data: Fields): void {
  // Arrays are equal only when they are the same object, so the pairs are compared as text: [1, 1]
  // becomes "1,1". This has to happen before the new extent is set, or the areas would already
  // differ.
  const isUnmapped =
    `${window.extent}` === `${viewport.extent}` && `${window.origin}` === `${viewport.origin}`;
  window.extent = readPoint(data, 0, "i32");
  if (!isUnmapped || `${window.extent}` !== "1,1") return;
  for (const area of [window, viewport]) Object.assign(area, { origin: [0, 0], extent: [1, 1] });
}

/**
 * Each axis has its factor and then its divisor, x at 0 and y at 8. An extent of 100 with 3 and 2
 * becomes 150; a divisor of zero leaves that axis as it was.
 */
function scaleArea(area: MappedArea, data: Fields): void {
  const scaled = (axis: 0 | 1) => {
    const [times, by] = readPoint(data, 8 * axis, "i32");
    return by ? Math.round((area.extent[axis] * times) / by) : area.extent[axis];
  };
  area.extent = [scaled(0), scaled(1)];
}

/**
 * Mode 1 resets the transform, mode 2 lets the given matrix act before the current one, and mode 3
 * after it. With a world that scales by 2 and a given shift of 10, mode 2 shifts by 20 and mode 3
 * by 10.
 */
function modifyWorldTransform({ state }: EmfReplayContext, data: Fields): void {
  const [given, mode] = [readMatrix(data, 0), data.u32(24)];
  if (mode === 1) state.worldTransform = identity;
  if (mode === 2) state.worldTransform = multiplyMatrix(given, state.worldTransform);
  if (mode === 3) state.worldTransform = multiplyMatrix(state.worldTransform, given);
}

function saveState(replay: EmfReplayContext): void {
  // The canvas saves that belong to the clip come off first, so that each saved state matches one
  // canvas save with no clip of ours beneath it.
  liftClip(replay);
  const { state, clip, window, viewport } = replay;
  // Copies, because later records assign into the state and both areas in place and would change
  // the saved ones too.
  replay.saved.push({
    state: { ...state },
    clip,
    window: { ...window },
    viewport: { ...viewport },
  });
  replay.ctx.save();
  replay.clipUntracked = false;
  // The clip goes back on above the new save, where it can be lifted without undoing that save.
  applyClipRegions(replay, replay.clip);
}

/** The record names a saved state by its number, or counts back from the newest. */
function restoreState(replay: EmfReplayContext, data: Fields): void {
  const { saved, ctx } = replay;
  // The clip's canvas saves lie above those of the saved states, so without this the restores
  // below would undo the wrong ones.
  liftClip(replay);
  const named = data.i32(0);
  // Counted from 1 for the oldest. With three saved states, -1 gives 3, the newest, -3 gives 1,
  // and 5 is cut to 3.
  const depth = Math.min(saved.length, named < 0 ? saved.length + named + 1 : named);
  // The named state and all newer ones leave the stack, and each takes one canvas save with it:
  // naming 2 of 3 drops two.
  const dropped = saved.splice(Math.max(depth - 1, 0));
  for (const _ of dropped) ctx.restore();
  const [restored] = dropped;
  if (!restored || depth < 1) return;
  // The saved copies can be used as they are, since they have just left the stack and nothing
  // there shares them.
  Object.assign(replay, restored, { clipUntracked: false });
  applyClipRegions(replay, replay.clip);
}
