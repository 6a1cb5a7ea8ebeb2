// biome-ignore-all format: the commands of an outline read best side by side
import type { Pair } from "../numbers.ts";
import { calloutTip, type OutlineBox, type Presets } from "./outline-box.ts";
import { type Drawing, type PathBuilder, path } from "./path-builder.ts";
import { CLOUD_POINTS } from "./point-tables.ts";

const scaled = ({ w, h }: OutlineBox, shares: readonly Pair[]) => shares.map(([x, y]): Pair => [x * w, y * h]);

/** A closed outline in fractions of the box: straight through some points, then curves of three points each. */
function curved(box: OutlineBox, straight: readonly Pair[], curves: readonly Pair[]): PathBuilder {
  // The last of the straight points is also where the first curve begins, so `straight` needs at
  // least one point.
  const outline = path().through(scaled(box, straight));
  const points = scaled(box, curves);
  for (let i = 0; i < points.length; i += 3) {
    // Two control points and an end. The cast hides a short last group, which would fail when
    // spread, so the length of `curves` must be a multiple of three.
    const [first, second, end] = points.slice(i, i + 3) as [Pair, Pair, Pair];
    outline.C(...first, ...second, ...end);
  }
  return outline.Z();
}

const cloudPath = (box: OutlineBox) => curved(box, CLOUD_POINTS.slice(0, 1), CLOUD_POINTS.slice(1));

/** Waves of height `t` along the top and the bottom; `lower` is 1 when the bottom's last bend hangs down, else -1. */
function waves({ w, h }: OutlineBox, t: number, bends: number, lower: number): Drawing {
  const outline = path().M(0, t);
  // `crest` is the height of the control points, not of the wave: a cubic curve with both controls
  // there reaches three quarters of the way. Odd bends swing to the other side of `y`.
  const edge = (from: number, step: number, y: number, firstBulge: number) => {
    for (let i = 0; i < bends; i++) {
      const [x, crest] = [from + i * step, y + (i % 2 ? -firstBulge : firstBulge)];
      outline.C(x + step / 3, crest, x + (2 * step) / 3, crest, x + step, y);
    }
  };
  edge(0, w / bends, t, -t);
  outline.L(w, h - t);
  // Drawn from right to left, so its first bend is the rightmost. With an even number of bends, a
  // `lower` of 1 makes the bottom run parallel to the top, and -1 makes it the mirror image.
  edge(w, -w / bends, h - t, lower * t);
  return { path: outline.Z() };
}

export const wavyPaths: Presets<Drawing> = {
  heart: box => ({
    path: curved(box, [[0.5, 0.3]], [
      [0.5, 0.12], [0.36, 0.01], [0.22, 0.01], [0.06, 0.01], [0, 0.15], [0, 0.28], [0, 0.5], [0.2, 0.65], [0.5, 1],
      [0.8, 0.65], [1, 0.5], [1, 0.28], [1, 0.15], [0.94, 0.01], [0.78, 0.01], [0.64, 0.01], [0.5, 0.12], [0.5, 0.3],
    ]),
  }),
  cloud: box => ({ path: cloudPath(box) }),
  cloudCallout(box) {
    const { cx, cy, ss } = box;
    const [x, y] = calloutTip(box);
    // A point on the line from the centre to the tip: for a tip 100 to the right, the bubbles sit
    // at 72 and 92, the smaller one nearer the tip.
    const toward = (share: number): Pair => [cx + (x - cx) * share, cy + (y - cy) * share];
    return { path: cloudPath(box).ellipse(...toward(0.72), 0.075 * ss, 0.075 * ss).ellipse(...toward(0.92), 0.045 * ss, 0.045 * ss) };
  },
  // The cap keeps the two edges apart: at 0.25 their middle lines are still half the height from
  // each other.
  wave: box => waves(box, box.h * Math.min(box.a("adj1", 12500), 0.25), 2, 1),
  doubleWave: box => waves(box, box.h * Math.min(box.a("adj1", 6250), 0.2), 4, 1),
  flowChartPunchedTape: box => waves(box, 0.1 * box.h, 2, -1),
  flowChartDocument: box => ({
    path: curved(box, [[0, 0], [1, 0], [1, 0.83]],
      [[0.75, 0.72], [0.58, 0.72], [0.5, 0.83], [0.42, 0.94], [0.25, 0.94], [0, 0.83]]),
  }),
  // The sheets behind are open lines that start and end at the edge of the sheet in front, so
  // nothing of them shows through it.
  flowChartMultidocument: box => ({
    path: curved(box, [[0, 0.12], [0.88, 0.12], [0.88, 0.85]],
      [[0.66, 0.74], [0.51, 0.74], [0.44, 0.85], [0.37, 0.96], [0.22, 0.96], [0, 0.85]]),
    strokePath: path()
      .through(scaled(box, [[0.06, 0.12], [0.06, 0.06], [0.94, 0.06], [0.94, 0.6]]))
      .through(scaled(box, [[0.12, 0.06], [0.12, 0], [1, 0], [1, 0.53]])),
  }),
};
