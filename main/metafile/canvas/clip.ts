/**
 * A clip as data, so that it can be combined, moved, and put back after the canvas has forgotten it. No geometry is
 * computed: what fill rules cannot express is approximated.
 */
import type { Point } from "../geometry.ts";
import type { Context, FillRule } from "./contract.ts";
import { type Outline, rectangle, trace, transformOutline } from "./outline.ts";

export interface ClipRegion {
  readonly outline: Outline;
  readonly fillRule: FillRule;
  /** Never merged with another: only such a region can be turned inside out. */
  readonly simple: boolean;
}

/** What all of the regions cover; null is the whole plane. */
export type Clip = readonly ClipRegion[] | null;

/** "exclude" takes the new region from the clip, "complement" the clip from the new region. */
export type ClipMode = "replace" | "intersect" | "union" | "xor" | "exclude" | "complement";

/** Whoever lays clips on a canvas, each time in a saved state of its own. */
export interface ClipHolder {
  readonly ctx: Context;
  clipSaveDepth: number;
}

const far = 2 ** 24;
const plane = rectangle([-far, -far, 2 * far, 2 * far]);

export function simpleRegion(outline: Outline): ClipRegion {
  return { outline, fillRule: "nonzero", simple: true };
}

export const emptyClip: Clip = [simpleRegion(rectangle([0, 0, 0, 0]))];

/** Everything outside a simple region; any other stands for its own outside. */
export function complementRegion(region: ClipRegion): ClipRegion {
  return region.simple ? merged(simpleRegion(plane), region, "evenodd") : region;
}

function merged(one: ClipRegion, other: ClipRegion, fillRule: FillRule): ClipRegion {
  return { outline: [...one.outline, ...other.outline], fillRule, simple: false };
}

function onlyOf(clip: Clip): ClipRegion | undefined {
  return clip?.length === 1 ? clip[0] : undefined;
}

export function offsetClipRegions(clip: Clip, [dx, dy]: Point): Clip {
  const moved = (outline: Outline) => transformOutline([1, 0, 0, 1, dx, dy], outline);
  return clip?.map(region => ({ ...region, outline: moved(region.outline) })) ?? null;
}

export function combineClipRegions(clip: Clip, other: Clip, mode: ClipMode): Clip {
  if (mode === "replace") return other;
  if (mode === "intersect") return clip && other ? [...clip, ...other] : (clip ?? other);
  const [held, region] = [onlyOf(clip), onlyOf(other)];
  if (mode === "complement") {
    if (!clip) return emptyClip;
    if (!held || (region && !held.simple)) return other ?? clip;
    return [...(other ?? []), complementRegion(held)];
  }
  if (!other) {
    if (mode === "union") return null;
    return mode === "xor" ? combineClipRegions(clip, null, "complement") : emptyClip;
  }
  if (!region) return mode === "xor" ? (clip ?? other) : clip;
  if (mode !== "exclude" && held?.simple && region.simple) {
    return [merged(held, region, mode === "union" ? "nonzero" : "evenodd")];
  }
  return mode === "union" ? clip : [...(clip ?? []), complementRegion(region)];
}

/** Takes the holder's clips off the canvas, and with them every setting made since. */
export function liftClip(holder: ClipHolder): void {
  for (; holder.clipSaveDepth > 0; holder.clipSaveDepth--) holder.ctx.restore();
}

/** Narrows what the canvas shows to the regions, which are in its pixels. Its current path is lost. */
export function clipToRegions(holder: ClipHolder, regions: readonly ClipRegion[]): void {
  const { ctx } = holder;
  ctx.save();
  holder.clipSaveDepth++;
  ctx.resetTransform();
  for (const { outline, fillRule } of regions) {
    ctx.beginPath();
    trace(ctx, outline);
    ctx.clip(fillRule);
  }
}

/** Makes a clip the only one of its holder. */
export function applyClipRegions(holder: ClipHolder, clip: Clip): void {
  liftClip(holder);
  if (clip) clipToRegions(holder, clip);
}
