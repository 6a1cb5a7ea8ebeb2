// biome-ignore-all format: the commands of an outline read best side by side
import { clamp, type Pair, wrapDeg } from "../numbers.ts";
import { around, calloutTip, type OutlineBox, type Presets } from "./outline-box.ts";
import { type Drawing, path } from "./path-builder.ts";

const oval = ({ cx, cy }: OutlineBox) => path().ellipse(cx, cy, cx, cy);

/** Where an arc starts and how far it runs clockwise; `whenEqual` when both ends are one. */
function span({ angle }: OutlineBox, from: number, to: number, whenEqual: number): Pair {
  const start = angle("adj1", from);
  // Ends at 270 and 0 degrees differ by -270, which wraps to a clockwise run of 90. Equal ends
  // leave 0, and `||` puts `whenEqual` in its place, since an arc of no length would draw nothing.
  return [start, wrapDeg(angle("adj2", to) - start) || whenEqual];
}

/** The radii inside a band along the ellipse of the box. */
const inside = ({ cx, cy }: OutlineBox, band: number): Pair => [Math.max(cx - band, 0), Math.max(cy - band, 0)];

/**
 * The second ellipse is the edge of the hole. When the band is as wide as a half-axis, that radius
 * is 0 and the hole has no area.
 */
const ring = (box: OutlineBox, band: number) => oval(box).ellipse(box.cx, box.cy, ...inside(box, band), true);

/**
 * `t` is half the height of the lid. The body runs down the left side, round the front of the
 * base, up the right side and back over the far rim; the near rim would cross the body, so it is a
 * stroke of its own.
 */
function cylinder({ w, h, cx }: OutlineBox, t: number): Drawing {
  return {
    path: path().M(0, t).L(0, h - t).arc(cx, h - t, cx, t, 180, -180).L(w, t).arc(cx, t, cx, t, 0, -180).Z(),
    strokePath: path().arc(cx, t, cx, t, 180, -180, "M"),
  };
}

/**
 * Angles are in degrees, clockwise from the right, because y grows downwards: 90 is the bottom and
 * 270 the top. A negative sweep runs counterclockwise.
 */
export const roundPaths: Presets<Drawing> = {
  arc(box) {
    const { cx, cy } = box;
    const angles = span(box, 16200000, 0, 90);
    // The fill is a wedge closed through the centre, while the stroke is the curve alone, without
    // the two straight sides.
    return {
      fillPath: path().M(cx, cy).arc(cx, cy, cx, cy, ...angles, "L").Z(),
      strokePath: path().arc(cx, cy, cx, cy, ...angles, "M"),
    };
  },
  chord(box) {
    const { cx, cy } = box;
    return { path: path().arc(cx, cy, cx, cy, ...span(box, 2700000, 16200000, 180), "M").Z() };
  },
  pie(box) {
    const { cx, cy } = box;
    return { path: path().M(cx, cy).arc(cx, cy, cx, cy, ...span(box, 0, 16200000, 270), "L").Z() };
  },
  blockArc(box) {
    const { cx, cy, ss, a } = box;
    const [start, sweep] = span(box, 10800000, 0, 180);
    // The inner arc begins where the outer one ends and runs back by the same sweep, so that
    // closing the path joins the two starts. Inner radii of 0 turn the band into a full wedge.
    const inner = inside(box, ss * a("adj3", 25000));
    return { path: path().arc(cx, cy, cx, cy, start, sweep, "M").arc(cx, cy, ...inner, start + sweep, -sweep, "L").Z() };
  },
  donut: box => ({ path: ring(box, box.ss * box.a("adj", 25000)) }),
  noSmoking(box) {
    const t = box.ss * box.a("adj", 18750);
    const [[px, py], [rx, ry]] = [around(box, 225, ...inside(box, t)), around(box, 45, ...inside(box, t))];
    // Scales the line between the two points to a normal of half the bar's width: points 60 apart
    // with `t` 12 give 0.1, so the normal is 6 long. `|| 1` avoids a division by zero when the
    // hole has shrunk to a point.
    const half = t / (2 * (Math.hypot(rx - px, ry - py) || 1));
    const [nx, ny] = [(py - ry) * half, (rx - px) * half];
    return { path: ring(box, t).polygon([[px + nx, py + ny], [rx + nx, ry + ny], [rx - nx, ry - ny], [px - nx, py - ny]]) };
  },
  // Both arcs are centred on the right edge and share their top and bottom ends. The inner one
  // returns with a smaller horizontal radius, so at mid-height the moon is as thick as the
  // adjustment's share of the width.
  moon: ({ w, cy, a }) => ({
    path: path().arc(w, cy, w, cy, 270, -180, "M").arc(w, cy, w * (1 - a("adj", 50000)), cy, 90, 180).Z(),
  }),
  sun(box) {
    const [u, v] = [box.w * box.a("adj", 25000), box.h * box.a("adj", 25000)];
    // The feet stand off the disc by 0.35 of its radius, which leaves a gap between disc and rays.
    const foot = (angle: number) => around(box, angle, 1.35 * u, 1.35 * v);
    const rays = path();
    for (let angle = 0; angle < 360; angle += 45) rays.polygon([foot(angle - 12), around(box, angle), foot(angle + 12)]);
    return { path: rays.ellipse(box.cx, box.cy, u, v) };
  },
  teardrop({ w, cx, cy, signed }) {
    // A reach of 1 puts the tip in the upper right corner of the box, and more than 1 carries it
    // outside. The arc below leaves just that quarter open for the two curves.
    const reach = Math.max(signed("adj", 100000), 0);
    const [x, y] = [cx + cx * reach, cy - cy * reach];
    return { path: path().arc(cx, cy, cx, cy, 0, 270, "M").Q(cx + (x - cx) / 2, y, x, y).Q(w, (y + cy) / 2, w, cy).Z() };
  },
  smileyFace(box) {
    const { w, h, cx, signed } = box;
    // Height of the curve's control point, with the corners of the mouth at 0.67. The default
    // gives 0.67 + 4 * 0.04653, about 0.86, a smile; a negative adjustment lifts the point above
    // the corners and makes a frown.
    const mouth = clamp(0.67 + 4 * signed("adj", 4653), 0.4, 0.95);
    const eyes = path().ellipse(0.35 * w, 0.37 * h, 0.05 * w, 0.05 * h).ellipse(0.65 * w, 0.37 * h, 0.05 * w, 0.05 * h);
    return { path: oval(box), strokePath: eyes.M(0.3 * w, 0.67 * h).Q(cx, h * mouth, 0.7 * w, 0.67 * h) };
  },
  funnel({ w, h, cx, ss }) {
    const [t, ry] = [ss / 20, h / 4];
    // The upper arc goes over the top from 172 to 8 degrees, and the lower one round the bottom
    // from 8 to 172, so the straight sides join matching points of both ellipses.
    const body = path().arc(cx, ry, cx, ry, 172, 196, "M").arc(cx, h - h / 16, w / 8, h / 16, 8, 164, "L").Z();
    // The opening runs counterclockwise, against the body, so that nonzero filling leaves it
    // empty.
    return { path: body.arc(cx, ry, Math.max(cx - t, 0), Math.max(ry - t, 0), 180, -360, "M").Z() };
  },
  // The adjustment measures the whole lid, hence the half: a height of 200 at 0.25 gives a lid 50
  // high and a `t` of 25.
  can: box => cylinder(box, (box.h * box.a("adj", 25000)) / 2),
  wedgeEllipseCallout(box) {
    const tip = calloutTip(box);
    const toward = Math.atan2(tip[1] - box.cy, tip[0] - box.cx);
    // `turn` is in radians, as `atan2` answers, but `around` takes degrees. The feet lie about 17
    // degrees to either side of the direction of the tip.
    const foot = (turn: number) => around(box, ((toward + turn) * 180) / Math.PI);
    return { path: oval(box).polygon([foot(-0.3), tip, foot(0.3)]) };
  },

  flowChartConnector: box => ({ path: oval(box) }),
  flowChartOr(box) {
    const { w, h, cx, cy } = box;
    return { path: oval(box), strokePath: path().M(cx, 0).L(cx, h).M(0, cy).L(w, cy) };
  },
  flowChartSummingJunction: box => ({
    path: oval(box),
    strokePath: path().through([around(box, 225), around(box, 45)]).through([around(box, 315), around(box, 135)]),
  }),
  flowChartDelay: ({ h, cx, cy }) => ({ path: path().M(0, 0).L(cx, 0).arc(cx, cy, cx, cy, 270, 180).L(0, h).Z() }),
  flowChartDisplay({ w, h, cy }) {
    const t = w / 6;
    return { path: path().M(0, cy).L(t, 0).L(w - t, 0).arc(w - t, cy, t, cy, 270, 180).L(t, h).Z() };
  },
  flowChartMagneticDisk: box => cylinder(box, box.h / 6),
  // A cylinder on its side: the stroke is the hidden half of the right end's ellipse, which bulges
  // left into the body.
  flowChartMagneticDrum({ w, h, cy }) {
    const t = w / 6;
    return {
      path: path().arc(w - t, cy, t, cy, 270, 180, "M").L(t, h).arc(t, cy, t, cy, 90, 180).Z(),
      strokePath: path().arc(w - t, cy, t, cy, 270, -180, "M"),
    };
  },

  leftBracket({ w, h, cy, ss, a }) {
    // No more than half the height, so that the two corner curves can at most meet in the middle.
    const t = Math.min(cy, ss * a("adj", 8333));
    return { strokePath: path().arc(w, t, w, t, 270, -90, "M").L(0, h - t).arc(w, h - t, w, t, 180, -90) };
  },
  rightBracket({ w, h, cy, ss, a }) {
    const t = Math.min(cy, ss * a("adj", 8333));
    return { strokePath: path().arc(0, t, w, t, 270, 90, "M").L(w, h - t).arc(0, h - t, w, t, 0, 90) };
  },
  leftBrace({ w, h, cx, ss, a }) {
    // `m` is the height of the point. Four curves of height `t` are stacked, so `t` stops at a
    // quarter of the height, which just fits them when the point is in the middle.
    const [t, m] = [Math.min(h / 4, ss * a("adj1", 8333)), h * a("adj2", 50000)];
    const upper = path().arc(w, t, cx, t, 270, -90, "M").L(cx, m - t).arc(0, m - t, cx, t, 0, 90);
    return { strokePath: upper.arc(0, m + t, cx, t, 270, 90).L(cx, h - t).arc(w, h - t, cx, t, 180, -90) };
  },
  // Mirrors `leftBrace`: the centres change sides and each sweep has the opposite sign, so a
  // change to one belongs in the other.
  rightBrace({ w, h, cx, ss, a }) {
    const [t, m] = [Math.min(h / 4, ss * a("adj1", 8333)), h * a("adj2", 50000)];
    const upper = path().arc(0, t, cx, t, 270, 90, "M").L(cx, m - t).arc(w, m - t, cx, t, 180, -90);
    return { strokePath: upper.arc(w, m + t, cx, t, 270, -90).L(cx, h - t).arc(0, h - t, cx, t, 0, 90) };
  },
};
