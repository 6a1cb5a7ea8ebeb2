/*
 * Turns flat columns of labels and sizes into a tree, then draws the tree as rings of wedges
 * around a hole. The depth of the tree sets the width of a ring, so it must be complete before
 * drawing starts. Drawing then goes down branch by branch, each child taking its part of its
 * parent's angle. Labels go to the sheet on the way, the wedges in one list at the end.
 */
import type { SunburstData } from "../../model/index.ts";
import { cosDeg, largest, radians, sinDeg } from "../numbers.ts";
import type { ChartWedge } from "../scene/index.ts";
import { type ChartSheet, LABEL_INSIDE } from "./sheet.ts";

const HOLE = 0.2;
/** More rings could not be told apart. */
const MOST_RINGS = 64;

/**
 * Its value sums the sizes of the data points whose paths pass through it or end here, so its
 * children may add up to less and leave part of its angle open.
 */
interface Branch {
  value: number;
  /** By label, in the order in which they were met. */
  children: Map<string, Branch>;
  /** The first data point whose path ends here. */
  point?: number;
}

/** A hierarchy as rings: large parts first, clockwise from the top. */
export function layoutSunburstChart(sheet: ChartSheet): boolean {
  const {
    chart: { sunburst },
    w,
    h,
  } = sheet;
  const root = sunburst && treeOf(sunburst);
  if (!root?.children.size) return false;
  const radius = Math.max(Math.min(w, h) / 2 - Math.max(4, 0.02 * Math.min(w, h)), 5);
  const ring = (radius * (1 - HOLE)) / depthOf(root);
  // Palette colours follow the order of the data, not the sorted order in which wedges are drawn.
  const firstMet = [...new Set(sunburst?.levels.at(-1)?.filter(Boolean))];
  const wedges: ChartWedge[] = [];

  const drawChildren = (
    parent: Branch,
    innerR: number,
    startDeg: number,
    whole: number,
    inherited?: string,
  ) => {
    for (const [label, branch] of [...parent.children].sort(([, a], [, b]) => b.value - a.value)) {
      const own = sunburst?.pointColors?.[branch.point ?? -1];
      const color = own || (inherited ?? sheet.paletteColor(firstMet.indexOf(label)));
      // A child worth 25 of its parent's 100 takes 90 of 360 degrees.
      const sweepDeg = (whole * branch.value) / parent.value;
      const wedge = {
        cx: w / 2,
        cy: h / 2,
        outerR: innerR + ring,
        innerR,
        startDeg,
        sweepDeg,
        color,
      };
      // A colour with an alpha of 00 hides the wedge and its label, but the branch keeps its angle
      // and its children are still visited.
      if (!/^#[\da-f]{6}00$/i.test(own ?? "")) {
        wedges.push(wedge);
        drawLabel(sheet, label, wedge);
      }
      drawChildren(branch, wedge.outerR, startDeg, sweepDeg, color);
      startDeg += sweepDeg;
    }
  };
  drawChildren(root, HOLE * radius, -90, 360);
  sheet.drawn.wedges = wedges;
  return true;
}

function treeOf({ levels, sizes }: SunburstData): Branch {
  const root: Branch = { value: 0, children: new Map() };
  // The last level is the outermost grouping, so reversing puts it in the innermost ring.
  const fromRoot = levels.toReversed().slice(0, MOST_RINGS);
  for (const [point, signed] of sizes.entries()) {
    const size = Math.abs(signed ?? 0);
    // Skipping empty sizes means that no branch has a value of 0, which the division by the
    // parent's value relies on.
    if (!size || !fromRoot[0]?.[point]) continue;
    let branch = root;
    root.value += size;
    for (const { [point]: label } of fromRoot) {
      // A path ends at its first empty label, and deeper labels of that point are ignored.
      if (!label) break;
      const child = branch.children.get(label) ?? { value: 0, children: new Map() };
      branch.children.set(label, child);
      child.value += size;
      branch = child;
    }
    branch.point ??= point;
  }
  return root;
}

const depthOf = ({ children }: Branch): number =>
  largest([...children.values()].map(child => 1 + depthOf(child)));

/** Along the ring and never upside down; left out where it does not fit. */
function drawLabel(
  sheet: ChartSheet,
  text: string,
  { cx, cy, innerR, outerR, startDeg, sweepDeg }: ChartWedge,
): void {
  const font = { px: 0.8 * sheet.textPx, color: LABEL_INSIDE };
  const [width, radius, middle] = [
    sheet.measure(text, font),
    (innerR + outerR) / 2,
    startDeg + sweepDeg / 2,
  ];
  if (width >= 0.9 * radians(sweepDeg) * radius || font.px >= 0.9 * (outerR - innerR)) return;
  // Keeps the turn above -90 and at most 90 degrees: a middle of 45 gives -45, and 200 gives -70
  // instead of 290.
  const turn = middle + 90 - 180 * Math.ceil(middle / 180);
  const x = cx + radius * cosDeg(middle) - (width * cosDeg(turn) - font.px * sinDeg(turn)) / 2;
  const y = cy + radius * sinDeg(middle) - (width * sinDeg(turn) + font.px * cosDeg(turn)) / 2;
  sheet.label(text, x, y, font, "start", turn);
}
