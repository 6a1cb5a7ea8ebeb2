// biome-ignore-all format: the points of an outline read best side by side
import type { AdjustValues } from "../../model/index.ts";
import { clamp, type Pair, radians, upTo } from "../numbers.ts";
import { arrowPolygons } from "./arrow-polygons.ts";
import { around, calloutWedge, construct, HALF_SIGN, type OutlineBox, type Presets } from "./outline-box.ts";
import { IRREGULAR_SEAL1_POINTS, IRREGULAR_SEAL2_POINTS, LIGHTNING_BOLT_POINTS } from "./point-tables.ts";

/** The corners of a preset whose edges are all straight, x and y in turn; null for any other. */
export function presetPolygon(name: string, w: number, h: number, adjust?: AdjustValues): number[] | null {
  // `construct` gives null for an unknown name or an empty box, and that null is passed on instead
  // of an empty list.
  return construct(polygons, name, w, h, adjust)?.flat() ?? null;
}

export const diamond = ({ w, h, cx, cy }: OutlineBox): Pair[] => [[cx, 0], [w, cy], [cx, h], [0, cy]];

/** The box with its corners cut off, clockwise from the top left one. */
function snipped({ w, h }: OutlineBox, tl: number, tr: number, br: number, bl: number): Pair[] {
  // Each corner gives two points, so a size of 0 leaves the same point twice, which does not
  // change the shape.
  return [[tl, 0], [w - tr, 0], [w, tr], [w, h - br], [w - br, h], [bl, h], [0, h - bl], [0, tl]];
}

/**
 * The tables use a grid of 21600 units a side, stretched to the box: 10800 becomes half the width
 * or height.
 */
const tablePolygon = (table: readonly Pair[]) => ({ w, h }: OutlineBox): Pair[] =>
  table.map(([x, y]) => [(x / 21600) * w, (y / 21600) * h]);

const onEllipse = (box: OutlineBox, degrees: number, factor: number) =>
  around(box, degrees, box.cx * factor, box.cy * factor);

const starPolygon = (points: number, usual: number) => (box: OutlineBox): Pair[] => {
  // The adjust value is doubled because 50000 already means the full radius; beyond that the inner
  // points stay on the outer ellipse. At 0 they all fall on the middle.
  const inner = Math.min(2 * box.a("adj", usual), 1);
  // Even steps are tips and odd ones the inner points, starting at the top. Five points give steps
  // of 36 degrees.
  return upTo(2 * points).map(j => onEllipse(box, -90 + (j * 180) / points, j % 2 ? inner : 1));
};

const gearPolygon = (teeth: number, usual: number) => (box: OutlineBox): Pair[] => {
  // Teeth take at most 0.6 of the radius, so a body of 0.4 remains. The usual 15000 of six teeth
  // gives a root of 0.7.
  const root = 1 - Math.min(2 * box.a("adj1", usual), 0.6);
  // Angles are shares of one tooth's pitch, counted from the tooth's middle, with a factor for the
  // radius. With six teeth the pitch is 60 degrees: the foot spans 22.8 degrees to either side and
  // the top 9.6.
  const tooth: Pair[] = [[-0.38, root], [-0.16, 1], [0.16, 1], [0.38, root]];
  return upTo(teeth).flatMap(k => tooth.map(([at, factor]) => onEllipse(box, -90 + ((k + at) * 360) / teeth, factor)));
};

function calloutWedgePolygon(box: OutlineBox): Pair[] {
  const { w, h } = box;
  const { edge, wedge } = calloutWedge(box);
  const on = (side: typeof edge) => (side === edge ? wedge : []);
  // The walk around the box is clockwise, but wedges come from left to right or downward, so those
  // of the bottom and left edges are reversed. Otherwise the outline would cross itself. The three
  // other edges add nothing.
  return [[0, 0], ...on("t"), [w, 0], ...on("r"), [w, h], ...on("b").toReversed(), [0, h], ...on("l").toReversed()];
}

function mathNotEqual({ w, h, cx, cy, a, raw }: OutlineBox): Pair[] {
  const thickness = Math.min(a("adj1", 23520), 0.5);
  const [t, gap] = [h * thickness, cy * Math.min(a("adj3", 11760), 1 - 2 * thickness)];
  const [left, right] = [cx - w * HALF_SIGN, cx + w * HALF_SIGN];
  const [y1, y2, y3, y4] = [cy - gap - t, cy - gap, cy + gap, cy + gap + t];
  // The stroke's angle is held between 70 and 110 degrees and then counted from the upright, so
  // `tilt` runs from -20 to 20. It is read with `raw` because `a` would treat it as a share.
  const tilt = (clamp(raw("adj2", 6600000), 4200000, 6600000) - 5400000) / 60000;
  // How far the stroke moves sideways between the middle and the top edge: about 18.2 for a height
  // of 100 and a tilt of 20.
  const lean = cy * Math.tan(radians(tilt));
  const length = Math.hypot(lean, cy);
  // The stroke's width along a level line, larger than `t` because the stroke slants. With t =
  // 23.52 and a tilt of 20 degrees it is about 25.03.
  const across = (length * t) / cy;
  const top = cx + lean - across / 2;
  // The left and right sides of the stroke at a given height; both bars are joined to it at these
  // points.
  const near = (y: number): Pair => [top - (lean * y) / cy, y];
  const far = (y: number): Pair => [near(y)[0] + across, y];
  const [ex, ey] = [(t * cy) / length, (t * lean) / length];
  // The end is cut square to the stroke. Its higher corner lies on the top edge, on the left for a
  // positive tilt and otherwise on the right, and the other corner lies lower, inside the box.
  const end: Pair[] = tilt > 0 ? [[top, 0], [top + ex, ey]] : [[top + across - ex, -ey], [top + across, 0]];
  // One closed outline covers both bars and the stroke. The lower end is the upper one turned by
  // 180 degrees about the middle, which keeps the points in walking order.
  return [
    [left, y1], near(y1), ...end, far(y1), [right, y1], [right, y2], far(y2), far(y3), [right, y3], [right, y4],
    far(y4), ...end.map(([x, y]): Pair => [w - x, h - y]), near(y4), [left, y4], [left, y3], near(y3), near(y2), [left, y2],
  ];
}

const polygons: Presets<Pair[]> = {
  ...arrowPolygons,
  triangle: ({ w, h, a }) => [[w * a("adj", 50000), 0], [w, h], [0, h]],
  rtTriangle: ({ w, h }) => [[0, 0], [w, h], [0, h]],
  diamond,
  parallelogram({ w, h, ss, a }) {
    const t = ss * a("adj", 25000);
    return [[t, 0], [w, 0], [w - t, h], [0, h]];
  },
  trapezoid({ w, h, ss, a }) {
    const t = ss * a("adj", 25000);
    return [[t, 0], [w - t, 0], [w, h], [0, h]];
  },
  pentagon: ({ w, h, cx }) => [[cx, 0], [w, 0.382 * h], [0.809 * w, h], [0.191 * w, h], [0, 0.382 * h]],
  hexagon({ w, h, cy, ss, a }) {
    const t = ss * a("adj", 25000);
    return [[t, 0], [w - t, 0], [w, cy], [w - t, h], [t, h], [0, cy]];
  },
  octagon(box) {
    // In a 100 by 100 box the usual cut of 29.289 leaves straight sides of 41.42, as long as the
    // cut edges.
    const t = box.ss * box.a("adj", 29289);
    return snipped(box, t, t, t, t);
  },
  plus({ w, h, ss, a }) {
    const t = ss * a("adj", 25000);
    const [r, b] = [w - t, h - t];
    return [[t, 0], [r, 0], [r, t], [w, t], [w, b], [r, b], [r, h], [t, h], [t, b], [0, b], [0, t], [t, t]];
  },
  diagStripe({ w, h, a }) {
    // One share serves both axes, so the inner edge stays parallel to the diagonal from the top
    // right to the bottom left.
    const t = a("adj", 50000);
    return [[0, h * t], [w * t, 0], [w, 0], [0, h]];
  },
  snip1Rect({ w, h, ss, a }) {
    const t = ss * a("adj", 16667);
    return [[0, 0], [w - t, 0], [w, t], [w, h], [0, h]];
  },
  snip2SameRect(box) {
    const [t, u] = [box.ss * box.a("adj1", 16667), box.ss * box.a("adj2", 0)];
    return snipped(box, t, t, u, u);
  },
  snip2DiagRect(box) {
    // Unlike the variant above, the first value belongs to top left and bottom right and is 0
    // unless given.
    const [t, u] = [box.ss * box.a("adj1", 0), box.ss * box.a("adj2", 16667)];
    return snipped(box, t, u, t, u);
  },
  halfFrame({ w, h, ss, a }) {
    const [t, u] = [ss * a("adj1", 33333), ss * a("adj2", 33333)];
    // Both ends are cut parallel to the box's diagonal. The lower bounds stop a thick arm's end
    // from passing the inner corner at (u, t).
    return [[0, 0], [w, 0], [Math.max(w - (t * w) / h, u), t], [u, t], [u, Math.max(h - (u * h) / w, t)], [0, h]];
  },
  corner({ w, h, ss, a }) {
    const [t, u] = [ss * a("adj1", 50000), ss * a("adj2", 50000)];
    return [[0, 0], [u, 0], [u, h - t], [w, h - t], [w, h], [0, h]];
  },
  lightningBolt: tablePolygon(LIGHTNING_BOLT_POINTS),

  flowChartDecision: diamond,
  flowChartPreparation: ({ w, h, cy }) => [[0.2 * w, 0], [0.8 * w, 0], [w, cy], [0.8 * w, h], [0.2 * w, h], [0, cy]],
  flowChartManualInput: ({ w, h }) => [[0, h / 5], [w, 0], [w, h], [0, h]],
  flowChartManualOperation: ({ w, h }) => [[0, 0], [w, 0], [0.8 * w, h], [0.2 * w, h]],
  flowChartOffpageConnector: ({ w, h, cx }) => [[0, 0], [w, 0], [w, 0.8 * h], [cx, h], [0, 0.8 * h]],
  flowChartExtract: ({ w, h, cx }) => [[cx, 0], [w, h], [0, h]],
  flowChartMerge: ({ w, h, cx }) => [[0, 0], [w, 0], [cx, h]],
  // The middle is visited twice, so that two triangles meet there in one outline.
  flowChartCollate: ({ w, h, cx, cy }) => [[0, 0], [w, 0], [cx, cy], [w, h], [0, h], [cx, cy]],

  star4: starPolygon(4, 12500),
  star5: starPolygon(5, 19098),
  star6: starPolygon(6, 28868),
  star7: starPolygon(7, 34601),
  star8: starPolygon(8, 37500),
  star10: starPolygon(10, 42533),
  star12: starPolygon(12, 37500),
  star16: starPolygon(16, 37500),
  star24: starPolygon(24, 37500),
  star32: starPolygon(32, 37500),
  irregularSeal1: tablePolygon(IRREGULAR_SEAL1_POINTS),
  irregularSeal2: tablePolygon(IRREGULAR_SEAL2_POINTS),
  gear6: gearPolygon(6, 15000),
  gear9: gearPolygon(9, 10000),
  wedgeRectCallout: calloutWedgePolygon,

  mathPlus({ w, h, cx, cy, ss, a }) {
    const [t, dx, dy] = [ss * a("adj1", 23520), w * HALF_SIGN, h * HALF_SIGN];
    const fromMiddle: Pair[] = [
      [-dx, -t], [-t, -t], [-t, -dy], [t, -dy], [t, -t], [dx, -t], [dx, t], [t, t], [t, dy], [-t, dy], [-t, t], [-dx, t],
    ];
    return fromMiddle.map(([x, y]) => [cx + x, cy + y]);
  },
  mathMinus({ w, h, cx, cy, a }) {
    const [dx, dy] = [w * HALF_SIGN, (h * a("adj1", 23520)) / 2];
    return [[cx - dx, cy - dy], [cx + dx, cy - dy], [cx + dx, cy + dy], [cx - dx, cy + dy]];
  },
  /** Two bars along the diagonals. */
  mathMultiply({ w, h, cx, cy, ss, a }) {
    const [diagonal, most] = [Math.hypot(w, h), 0.51965];
    const [sin, cos] = [h / diagonal, w / diagonal];
    // `t` is half a bar's thickness and `arm` half its length. In a 100 by 100 box they are about
    // 11.76 and 36.75.
    const [t, arm] = [(ss * Math.min(a("adj1", 23520), most)) / 2, (diagonal * most) / 2];
    /** The end of an arm, on the side of the upright middle and on that of the level one. */
    const [near, far]: [Pair, Pair] = [[cos * arm - sin * t, sin * arm + cos * t], [cos * arm + sin * t, sin * arm - cos * t]];
    // Where the edges of the two bars cross on the level and the upright axis, measured from the
    // middle: 11.76 / 0.7071, about 16.63, in a square box. These are the four inner corners.
    const [dx, dy] = [t / sin, t / cos];
    const fromMiddle: Pair[] = [
      [-far[0], -far[1]], [-near[0], -near[1]], [0, -dy], [near[0], -near[1]], [far[0], -far[1]], [dx, 0],
      [far[0], far[1]], [near[0], near[1]], [0, dy], [-near[0], near[1]], [-far[0], far[1]], [-dx, 0],
    ];
    return fromMiddle.map(([x, y]) => [cx + x, cy + y]);
  },
  mathNotEqual,
};
