// biome-ignore-all format: the commands of an outline read best side by side
import { clamp, radians, wrapDeg } from "../numbers.ts";
import { rightArrow } from "./arrow-polygons.ts";
import { corners } from "./box-paths.ts";
import { around, type OutlineBox, type Presets } from "./outline-box.ts";
import { type Drawing, path } from "./path-builder.ts";

/** `turn` is 1 for an arrow that runs clockwise, else -1. */
function circularArrow(box: OutlineBox, turn: number, usualEnd: number): Drawing {
  const { cx, cy, ss, a, angle } = box;
  const t = ss * a("adj1", 12500);
  // The head's half width is at least 0.75 of the band's thickness, so it stands out beyond the
  // band's own half of 0.5.
  const barb = Math.max(ss * a("adj5", 12500), 0.75 * t);
  // Drawing the outer radii in by `barb` makes room for the head. In a 100 by 100 box with the
  // usual values t and barb are 12.5, the radii 37.5 and 25, and the outer barb reaches 43.75 of
  // the 50 available.
  const [ox, oy] = [Math.max(cx - barb, 0), Math.max(cy - barb, 0)];
  const [ix, iy] = [Math.max(ox - t, 0), Math.max(oy - t, 0)];
  const start = angle("adj4", 10800000);
  // Without the lower bound a damaged value would ask for millions of pieces.
  const head = turn * clamp(angle("adj2", 1142319), -360, 90);
  // The head's angle is taken off the band so that the point, at `base + head`, lands on the end
  // angle. A wrapped difference of 0 is replaced by 250 degrees, or the band would vanish.
  const band = turn * (wrapDeg(turn * (angle("adj3", usualEnd) - start)) || 250) - head;
  const base = start + band;
  const offMiddle = (at: number, by: number) =>
    around(box, at, Math.max((ox + ix) / 2 + by, 0), Math.max((oy + iy) / 2 + by, 0));
  return {
    path: path().arc(cx, cy, ox, oy, start, band, "M")
      .L(...offMiddle(base, barb)).L(...offMiddle(base + head, 0)).L(...offMiddle(base, -barb))
      .arc(cx, cy, ix, iy, base, -band, "L").Z(),
  };
}

export const arrowPaths: Presets<Drawing> = {
  circularArrow: box => circularArrow(box, 1, 20457681),
  leftCircularArrow: box => circularArrow(box, -1, 1142319),
  uturnArrow({ w, h, cy, ss, a }) {
    const t = ss * a("adj1", 25000);
    const [barb, y] = [0.75 * t, h - t];
    const x = w - barb;
    // The outer arc spans from 0 to the right side of the descending leg, at x + t / 2.
    const rx = (x + t / 2) / 2;
    const ry = Math.min(cy, rx);
    return {
      path: path().M(0, h).L(0, ry).arc(rx, ry, rx, ry, 180, 180)
        .L(x + t / 2, y).L(x + barb, y).L(x, h).L(x - barb, y).L(x - t / 2, y).L(x - t / 2, ry)
        .arc(rx, ry, Math.max(rx - t, 0), Math.max(ry - t, 0.2 * ry), 0, -180).L(t, h).Z(),
    };
  },
  curvedRightArrow({ w, h, cy, ss, a }) {
    const t = ss * a("adj1", 25000);
    // The head's inner barb. For a 100 by 100 box t is 25, so the barb is at 62.5 and the point at
    // (81.25, 80).
    const x = Math.max(w - 1.5 * t, 0);
    return {
      path: path().M(0, 0).arc(0, cy, w, cy, 270, 90).L((w + x) / 2, Math.min(h, cy + 1.2 * t)).L(x, cy).L(w - t, cy)
        .arc(0, cy, Math.max(w - t, 0), Math.max(cy - t, 0), 0, -90).L(0, 0).Z(),
    };
  },
  stripedRightArrow(box) {
    const { h, ss, a } = box;
    const t = h * a("adj1", 50000);
    const stripe = (from: number, to: number) => corners(from, (h - t) / 2, to, (h + t) / 2);
    return { path: path().polygon(rightArrow(box, (ss * 5) / 32)).polygon(stripe(0, ss / 32)).polygon(stripe(ss / 16, ss / 8)) };
  },
  swooshArrow({ w, h, ss, raw }) {
    // `raw` is read because these limits differ from the 0 to 1 of `a`: the thickness stays above
    // 0, and the head takes at most 70% of the width.
    const t = (h * clamp(raw("adj1", 25000), 1, 75000)) / 100000;
    const base = w - (ss * clamp(raw("adj2", 16667), 0, (70000 * w) / ss)) / 100000;
    const [barb, lean] = [ss / 8, Math.tan(radians(90 / 14))];
    const [xb, yb] = [base + t * lean, barb + t];
    const [xc, yc] = [xb + barb * lean, yb + barb];
    return {
      path: path().M(0, h).Q(w / 6, h / 3, base, barb).L(base - barb * lean, 0).L(w, yc / 2 + h / 20)
        .L(xc, yc).L(xb, yb).Q(w / 4, yb + h / 12, 0, h).Z(),
    };
  },
};
