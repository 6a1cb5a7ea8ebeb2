/*
 * Reads a region, stored as a tree of shapes and the operations that combine them, and turns it
 * into a clip for the canvas. Reading is recursive: each node hands back the data behind it, where
 * its sibling begins. The tree stays in the units of the records until regionNodeToClip applies a
 * matrix, so one region can serve under different transforms.
 */
import {
  type Clip,
  type ClipMode,
  combineClipRegions,
  emptyClip,
  simpleRegion,
} from "../../canvas/clip.ts";
import { type Outline, rectangle, transformOutline } from "../../canvas/outline.ts";
import type { Fields } from "../../fields.ts";
import type { Matrix } from "../../geometry.ts";
import { readEmfPlusRect } from "../records.ts";
import { parseEmfPlusPathObject } from "./path.ts";

export type RegionNode =
  | { readonly mode: ClipMode; readonly left: RegionNode; readonly right: RegionNode }
  | { readonly outline: Outline }
  | "empty"
  | "infinite";

export interface RegionObject {
  readonly kind: "plus-region";
  readonly root: RegionNode;
}

/** By their numbers in records and in regions. */
export const clipModes: readonly ClipMode[] = [
  "replace",
  "intersect",
  "union",
  "xor",
  "exclude",
  "complement",
];

/**
 * Keeps a deeply nested file from exhausting the call stack, both here and when the tree is turned
 * into a clip.
 */
const MAX_REGION_DEPTH = 64;
const mostNodes = 100_000;
const leaves = { rectangle: 0x10000000, path: 0x10000001, infinite: 0x10000003 };

/** Its count leaves the root out: a region of one rectangle counts none. */
export function parseEmfPlusRegionObject(data: Fields): RegionObject | undefined {
  // The count is just held against the limit; the tree's own shape decides how many nodes are
  // read.
  const [root] =
    (data.size >= 8 && data.u32(4) <= mostNodes && parseRegionNode(data.from(8), 0)) || [];
  return root && { kind: "plus-region", root };
}

/** A node, and the data behind it. */
function parseRegionNode(data: Fields, depth: number): [RegionNode, Fields] | undefined {
  if (data.size < 4 || depth > MAX_REGION_DEPTH) return undefined;
  const [type, rest] = [data.u32(0), data.from(4)];
  // Type 0 is read as 1, intersect, so "replace" does not occur inside a region. Leaf types lie
  // far beyond the list and give no mode.
  const mode = clipModes[type || 1];
  if (mode) {
    const left = parseRegionNode(rest, depth + 1);
    // The right side starts where the left one ended, so a side that cannot be read fails the
    // whole region.
    const right = left && parseRegionNode(left[1], depth + 1);
    return left && right && [{ mode, left: left[0], right: right[0] }, right[1]];
  }
  if (type === leaves.rectangle) {
    const box = readEmfPlusRect(rest, 0, "f32");
    return box && [{ outline: rectangle(box) }, rest.from(16)];
  }
  if (type !== leaves.path) return [type === leaves.infinite ? "infinite" : "empty", rest];
  const size = rest.has(0, 4) ? rest.i32(0) : 0;
  if (size <= 0 || !rest.has(4, size)) return undefined;
  // A path that cannot be read counts as empty, but its size still leads to the next node.
  return [parseEmfPlusPathObject(rest.from(4, size)) ?? "empty", rest.from(4 + size)];
}

export function regionNodeToClip(node: RegionNode, matrix: Matrix): Clip {
  // A null clip means no limit, as in a fresh EmfPlusState.
  if (node === "infinite") return null;
  if (node === "empty") return emptyClip;
  if ("outline" in node) return [simpleRegion(transformOutline(matrix, node.outline))];
  const [left, right] = [regionNodeToClip(node.left, matrix), regionNodeToClip(node.right, matrix)];
  return combineClipRegions(left, right, node.mode);
}
