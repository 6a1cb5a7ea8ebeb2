// biome-ignore-all format: the commands of an outline read best side by side
import { clamp, type Pair } from "../numbers.ts";
import { calloutWedge, HALF_SIGN, type OutlineBox, type Presets } from "./outline-box.ts";
import { type Drawing, type PathBuilder, path } from "./path-builder.ts";
import { diamond } from "./polygons.ts";

/** Clockwise from the top left. */
export const corners = (l: number, t: number, r: number, b: number): Pair[] => [[l, t], [r, t], [r, b], [l, b]];

const rectangle = ({ w, h }: OutlineBox) => path().polygon(corners(0, 0, w, h));

/**
 * The size is the distance from the box's corner at which the shaping starts on both sides; "none"
 * goes with 0, so that the two ends coincide in the corner.
 */
type Corner = readonly [kind: "none" | "round" | "snip", size: number];
const sharp: Corner = ["none", 0];
const round = ({ ss, a }: OutlineBox, name: string, usual: number): Corner => ["round", ss * a(name, usual)];

/** The box with its corners shaped, clockwise from the top left one. */
function cornerRectPath({ w, h }: OutlineBox, tl: Corner, tr: Corner, br: Corner, bl: Corner): PathBuilder {
  // The outline starts just after the top left corner, which is therefore shaped last and ends
  // where the path began.
  const outline = path().M(tl[1], 0);
  // Each call draws the side up to `from` and then the corner. An arc finds its own end, 90
  // degrees after `angle`, so `to` serves the straight cut alone. With a round corner of 10 and a
  // cut of 20 in a 100 by 100 box, the path runs from (10, 0) to (80, 0), cuts to (100, 20), and
  // finally rounds from (0, 10) back to (10, 0).
  const turn = ([kind, r]: Corner, from: Pair, centre: Pair, angle: number, to: Pair) => {
    outline.L(...from);
    if (kind === "round") outline.arc(...centre, r, r, angle, 90);
    if (kind === "snip") outline.L(...to);
  };
  turn(tr, [w - tr[1], 0], [w - tr[1], tr[1]], 270, [w, tr[1]]);
  turn(br, [w, h - br[1]], [w - br[1], h - br[1]], 0, [w - br[1], h]);
  turn(bl, [bl[1], h], [bl[1], h - bl[1]], 90, [0, h - bl[1]]);
  turn(tl, [0, tl[1]], [tl[1], tl[1]], 180, [tl[1], 0]);
  return outline.Z();
}

/** `y` turns a share of the height into a place, from the top or from the bottom. */
function ribbon({ w }: OutlineBox, y: (share: number) => number): Drawing {
  const shares: Pair[][] = [
    [[0, 0.25], [0.25, 0.25], [0.25, 1], [0, 1], [0.0833, 0.625]],
    [[1, 0.25], [0.75, 0.25], [0.75, 1], [1, 1], [0.9167, 0.625]],
    corners(0.125, 0, 0.875, 0.75),
  ];
  // All parts are added to the one builder that seeds the reduction, so they form a single path
  // with three closed stretches.
  return { path: shares.reduce((all, part) => all.polygon(part.map(([u, v]) => [u * w, y(v)])), path()) };
}

export const boxPaths: Presets<Drawing> = {
  frame(box) {
    const { w, h } = box;
    const t = box.ss * box.a("adj1", 12500);
    // The inner rectangle runs counterclockwise, against the outer one, so that the nonzero fill
    // rule of SVG leaves it as a hole.
    return { path: rectangle(box).polygon([[t, t], [t, h - t], [w - t, h - t], [w - t, t]]) };
  },
  round1Rect: box => ({ path: cornerRectPath(box, sharp, round(box, "adj", 16667), sharp, sharp) }),
  round2SameRect(box) {
    // The first value shapes the top pair and the second the bottom pair, which stays sharp unless
    // adj2 is given.
    const [r, q] = [round(box, "adj1", 16667), round(box, "adj2", 0)];
    return { path: cornerRectPath(box, r, r, q, q) };
  },
  round2DiagRect(box) {
    // Here the values go to opposite corners: the first to top left and bottom right, the second
    // to the other two.
    const [r, q] = [round(box, "adj1", 16667), round(box, "adj2", 0)];
    return { path: cornerRectPath(box, r, q, r, q) };
  },
  snipRoundRect: box => ({
    path: cornerRectPath(box, round(box, "adj1", 16667), ["snip", box.ss * box.a("adj2", 16667)], sharp, sharp),
  }),
  wedgeRoundRectCallout(box) {
    const r = round(box, "adj3", 16667);
    return { path: cornerRectPath(box, r, r, r, r).polygon(calloutWedge(box).wedge) };
  },
  plaque({ w, h, ss, a }) {
    const t = ss * a("adj", 16667);
    // The arcs are centred on the box's own corners and swept backwards, which makes them bite
    // into the box. The first runs from (w - t, 0) to (w, t).
    const right = path().M(t, 0).L(w - t, 0).arc(w, 0, t, t, 180, -90).L(w, h - t).arc(w, h, t, t, 270, -90);
    return { path: right.L(t, h).arc(0, h, t, t, 0, -90).L(0, t).arc(0, 0, t, t, 90, -90).Z() };
  },
  bevel(box) {
    const { w, h } = box;
    const t = box.ss * box.a("adj", 12500);
    const face = path().polygon(corners(t, t, w - t, h - t));
    // The fill is the whole box; the inner face and the four lines from its corners are only
    // stroked. Each `M` starts a new stretch, so no line joins one corner to the next.
    return {
      path: rectangle(box),
      strokePath: face.M(0, 0).L(t, t).M(w, 0).L(w - t, t).M(w, h).L(w - t, h - t).M(0, h).L(t, h - t),
    };
  },
  foldedCorner({ w, h, ss, a }) {
    const t = ss * a("adj", 16667);
    return {
      path: path().polygon([[0, 0], [w, 0], [w, h - t], [w - t, h], [0, h]]),
      strokePath: path().M(w - t, h).L(w - 0.8 * t, h - 0.8 * t).L(w, h - t),
    };
  },
  cube({ w, h, ss, a }) {
    const t = ss * a("adj", 25000);
    return {
      path: path().polygon([[0, t], [t, 0], [w, 0], [w, h - t], [w - t, h], [0, h]]),
      strokePath: path().M(0, t).L(w - t, t).L(w, 0).M(w - t, t).L(w - t, h),
    };
  },
  mathEqual({ w, h, cx, cy, a }) {
    const thickness = Math.min(a("adj1", 23520), 0.36745);
    // `gap` is half the space between the bars. Its limit keeps gap + t within half the height, so
    // the bars cannot leave the box. At a height of 100 the usual values give t = 23.52 and gap =
    // 5.88, hence bars from 20.6 to 44.12 and from 55.88 to 79.4.
    const [t, gap] = [h * thickness, cy * Math.min(a("adj2", 11760), 1 - 2 * thickness)];
    const bar = (top: number) => corners(cx - w * HALF_SIGN, top, cx + w * HALF_SIGN, top + t);
    return { path: path().polygon(bar(cy - gap - t)).polygon(bar(cy + gap)) };
  },
  mathDivide({ w, h, cx, cy, a }) {
    const thickness = clamp(a("adj1", 23520), 0.01, 0.36745);
    // The dot's radius is limited by what the bar leaves over, and by half the bar's length so
    // that a narrow box gets no dots wider than the bar.
    const dot = Math.min(a("adj3", 11760), (2 * HALF_SIGN - thickness) / 4, (HALF_SIGN * w) / h);
    // This limit needs the final dot and thickness. In a square box the usual 0.0588 is cut to
    // 0.7349 - 0.4704 - 0.2352 = 0.0293.
    const gap = Math.min(a("adj2", 5880), 2 * HALF_SIGN - 4 * dot - thickness);
    const [t, r, dy] = [(h * thickness) / 2, h * dot, h * (thickness / 2 + gap + dot)];
    const bar = corners(cx - w * HALF_SIGN, cy - t, cx + w * HALF_SIGN, cy + t);
    return { path: path().polygon(bar).ellipse(cx, cy - dy, r, r).ellipse(cx, cy + dy, r, r) };
  },
  ribbon: box => ribbon(box, share => share * box.h),
  // The same shares are measured from the bottom: at a height of 80, 0.25 lies at 60 instead of
  // 20.
  ribbon2: box => ribbon(box, share => (1 - share) * box.h),

  flowChartPredefinedProcess(box) {
    const { w, h } = box;
    return { path: rectangle(box), strokePath: path().M(w / 8, 0).L(w / 8, h).M((7 * w) / 8, 0).L((7 * w) / 8, h) };
  },
  flowChartInternalStorage(box) {
    const { w, h } = box;
    return { path: rectangle(box), strokePath: path().M(w / 8, 0).L(w / 8, h).M(0, h / 8).L(w, h / 8) };
  },
  flowChartSort: box => ({ path: path().polygon(diamond(box)), strokePath: path().M(0, box.cy).L(box.w, box.cy) }),
};
