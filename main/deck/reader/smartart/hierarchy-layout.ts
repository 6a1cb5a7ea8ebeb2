import type { Box } from "../../model/index.ts";
import { lookup } from "../values.ts";
import type { HierarchyFactors } from "./hierarchy-factors.ts";
import type { SmartArtNode } from "./tree.ts";

/** A subtree in widths of a box, seen from the centre of its top box. */
interface SubtreeLayout {
  rows: number;
  /** The outline: the left and the right edge of everything in each row. */
  readonly l: number[];
  readonly r: number[];
  readonly boxes: { readonly node: SmartArtNode; readonly cx: number; readonly row: number }[];
  /** Horizontal or vertical lines; y counts from the top of the first row. */
  readonly lines: Segment[];
}

interface Segment {
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

/** Boxes and lines in EMU inside the frame. */
export interface HierarchyLayout {
  readonly boxes: readonly (Box & { readonly node: SmartArtNode })[];
  readonly lines: readonly Box[];
}

type BranchStyle = "std" | "hangL" | "hangR";

const isAssistant = (node: SmartArtNode) => node.asst === true && node.children.length === 0;

/** How many rows a node and all below it take when nothing hangs. */
function orgTreeDepth(node: SmartArtNode): number {
  const others = node.children.filter(child => !isAssistant(child));
  const below = others.reduce((depth, child) => Math.max(depth, orgTreeDepth(child)), 0);
  return 1 + (others.length < node.children.length ? 1 : 0) + below;
}

const namedStyles: Readonly<Record<string, BranchStyle>> = {
  l: "hangL",
  r: "hangR",
  hang: "hangR",
  std: "std",
};

/** Children stand side by side unless the diagram says otherwise, or many leaves would make a deep tree too wide. */
function chooseBranchStyle(
  node: SmartArtNode,
  level: number,
  children: readonly SmartArtNode[],
  treeDepth: number,
): BranchStyle {
  if (children.length === 0) return "std";
  const leavesOnly = node.children.every(child => child.children.length === 0);
  const crowded = treeDepth >= 4 && level >= 2 && children.length >= 2 && leavesOnly;
  return lookup(namedStyles, node.hierBranch) ?? (crowded ? "hangR" : "std");
}

/** Lays out organisation charts as trees, as large as the frame allows; nothing without a node or without room. */
export function layoutHierarchy(
  roots: readonly SmartArtNode[],
  factors: HierarchyFactors,
  frameWidth: number,
  frameHeight: number,
): HierarchyLayout | undefined {
  const { boxAspect, sp } = factors;
  const pitch = boxAspect + sp;
  const treeDepth = roots.reduce((depth, root) => Math.max(depth, orgTreeDepth(root)), 0);
  const whole: SubtreeLayout = { rows: 0, l: [], r: [], boxes: [], lines: [] };
  const trees = roots.map(root => layoutSubtree(root, 1, treeDepth, factors));
  const offsets = packSubtrees(trees, factors.sibSp);
  trees.forEach((tree, i) => {
    mergeSubtreeLayout(tree, offsets[i] as number, 0, whole, 0);
  });

  let left = 0;
  let right = 0;
  const reach = (from: number, to: number) => {
    left = Math.min(left, from);
    right = Math.max(right, to);
  };
  whole.l.forEach((edge, row) => {
    reach(edge, whole.r[row] as number);
  });
  for (const { x1, x2 } of whole.lines) reach(Math.min(x1, x2), Math.max(x1, x2));
  const width = right - left;
  const height = whole.rows * boxAspect + (whole.rows - 1) * sp;
  const scale = Math.min(frameWidth / width, frameHeight / height);
  if (!(width > 0 && height > 0 && scale > 0)) return undefined;
  const x0 = (frameWidth - width * scale) / 2 - left * scale;
  const y0 = (frameHeight - height * scale) / 2;
  return {
    boxes: whole.boxes.map(({ node, cx, row }) => ({
      node,
      x: x0 + (cx - 0.5) * scale,
      y: y0 + row * pitch * scale,
      cx: scale,
      cy: boxAspect * scale,
    })),
    lines: whole.lines.map(({ x1, y1, x2, y2 }) => ({
      x: x0 + Math.min(x1, x2) * scale,
      y: y0 + Math.min(y1, y2) * scale,
      cx: Math.abs(x2 - x1) * scale,
      cy: Math.abs(y2 - y1) * scale,
    })),
  };
}

function layoutSubtree(
  node: SmartArtNode,
  level: number,
  treeDepth: number,
  factors: HierarchyFactors,
): SubtreeLayout {
  const { boxAspect, sibSp, sp, trunkOff, hangIndent } = factors;
  const pitch = boxAspect + sp;
  const layout: SubtreeLayout = {
    rows: 1,
    l: [-0.5],
    r: [0.5],
    boxes: [{ node, cx: 0, row: 0 }],
    lines: [],
  };
  const line = (x1: number, y1: number, x2: number, y2: number) =>
    layout.lines.push({ x1, y1, x2, y2 });

  const assistants = node.children.filter(isAssistant);
  const children = node.children.filter(child => !isAssistant(child));
  const style = chooseBranchStyle(node, level, children, treeDepth);
  const side = style === "hangL" ? -1 : 1;
  const trunk = style === "std" ? 0 : side * (trunkOff - 0.5);
  const firstRow = assistants.length > 0 ? 2 : 1;

  assistants.forEach((assistant, j) => {
    const edge = trunk - sp / 2 - j * (1 + sibSp);
    layout.boxes.push({ node: assistant, cx: edge - 0.5, row: 1 });
    line(edge, pitch + boxAspect / 2, trunk, pitch + boxAspect / 2);
    layout.l[1] = edge - 1;
    layout.r[1] = trunk;
    layout.rows = 2;
  });
  if (children.length === 0) {
    if (assistants.length > 0) line(trunk, boxAspect, trunk, pitch + boxAspect / 2);
    return layout;
  }

  const below = children.map(child => layoutSubtree(child, level + 1, treeDepth, factors));
  if (style === "std") {
    const offsets = packSubtrees(below, sibSp);
    const centre = ((offsets[0] as number) + (offsets.at(-1) as number)) / 2;
    const top = firstRow * pitch;
    const bus = top - sp / 2;
    line(trunk, boxAspect, trunk, bus);
    below.forEach((child, i) => {
      const x = (offsets[i] as number) - centre;
      line(trunk, bus, x, bus);
      line(x, bus, x, top);
      mergeSubtreeLayout(child, x, firstRow, layout, top);
    });
    return layout;
  }

  const x = side * hangIndent;
  let row = firstRow;
  let middle = 0;
  for (const child of below) {
    middle = row * pitch + boxAspect / 2;
    line(trunk, middle, x - side * 0.5, middle);
    mergeSubtreeLayout(child, x, row, layout, row * pitch);
    row += child.rows;
  }
  line(trunk, boxAspect, trunk, middle);
  return layout;
}

/** Where subtrees stand side by side, each as close to those before it as their outlines allow. */
function packSubtrees(trees: readonly SubtreeLayout[], gap: number): number[] {
  const right: number[] = [];
  return trees.map((tree, i) => {
    let offset = i === 0 ? 0 : Number.NEGATIVE_INFINITY;
    if (i > 0)
      tree.l.forEach((edge, row) => {
        const packed = right[row];
        if (packed !== undefined) offset = Math.max(offset, packed + gap - edge);
      });
    tree.r.forEach((edge, row) => {
      right[row] = Math.max(right[row] ?? Number.NEGATIVE_INFINITY, edge + offset);
    });
    return offset;
  });
}

/** Copies a subtree into another one, moved to the side by `dx` and down to a row whose top is at `dy`. */
function mergeSubtreeLayout(
  tree: SubtreeLayout,
  dx: number,
  row: number,
  into: SubtreeLayout,
  dy: number,
): void {
  tree.l.forEach((edge, k) => {
    into.l[row + k] = Math.min(into.l[row + k] ?? Number.POSITIVE_INFINITY, edge + dx);
    into.r[row + k] = Math.max(
      into.r[row + k] ?? Number.NEGATIVE_INFINITY,
      (tree.r[k] as number) + dx,
    );
  });
  for (const box of tree.boxes) into.boxes.push({ ...box, cx: box.cx + dx, row: box.row + row });
  for (const { x1, y1, x2, y2 } of tree.lines)
    into.lines.push({ x1: x1 + dx, y1: y1 + dy, x2: x2 + dx, y2: y2 + dy });
  into.rows = Math.max(into.rows, row + tree.rows);
}
