// biome-ignore-all format: the points of an outline read best side by side
import { clamp, type Pair } from "../numbers.ts";
import type { OutlineBox, Presets } from "./outline-box.ts";

type Polygon = (box: OutlineBox) => Pair[];

/** The same outline pointing the other way, or turned from lying to standing. */
const mirroredX = (build: Polygon): Polygon => box => build(box).map(([x, y]) => [box.w - x, y]);
/**
 * Mirroring reverses the direction in which the points run; their order in the list stays.
 */
const mirroredY = (build: Polygon): Polygon => box => build(box).map(([x, y]) => [x, box.h - y]);
/**
 * The builder sees a box with its sides swapped, and x and y are swapped back afterwards. `ss`
 * needs no change, being the shorter side either way. For a down arrow in a 100 by 80 box, the
 * point at (80, 50) of the 80 by 100 box becomes (50, 80).
 */
const transposed = (build: Polygon): Polygon => box =>
  build({ ...box, w: box.h, h: box.w, cx: box.cy, cy: box.cx }).map(([x, y]) => [y, x]);

/** The edges of a lying arrow's shaft, and the length of its head. */
function shaft({ h, ss, a }: OutlineBox, longestHead: number) {
  // The shaft is a share of the height, but the head's length is a share of the shorter side, so a
  // long box does not stretch the head.
  const t = h * a("adj1", 50000);
  return { y1: (h - t) / 2, y2: (h + t) / 2, head: Math.min(longestHead, ss * a("adj2", 50000)) };
}

export function rightArrow(box: OutlineBox, start = 0): Pair[] {
  const { w, h, cy } = box;
  const { y1, y2, head } = shaft(box, w);
  return [[start, y1], [w - head, y1], [w - head, 0], [w, cy], [w - head, h], [w - head, y2], [start, y2]];
}

function homePlate({ w, h, cy, ss, a }: OutlineBox): Pair[] {
  const t = ss * a("adj", 50000);
  return [[0, 0], [w - t, 0], [w, cy], [w - t, h], [0, h]];
}

function upArrowCallout({ w, h, cx, ss, raw }: OutlineBox): Pair[] {
  // Each limit depends on sizes found before it, so the order matters: head before shaft, and head
  // length `p` before the body. With adj1 and adj4 at 900000 in an 80 by 100 box, halfHead is 20,
  // halfShaft is cut to 20, and p and q are both 20: the shaft shrinks to nothing but never turns
  // inside out.
  const share = (name: string, usual: number, most: number) => clamp(raw(name, usual) / 100_000, 0, most);
  const halfHead = ss * share("adj2", 25000, cx / ss);
  const halfShaft = (ss * share("adj1", 25000, (2 * halfHead) / ss)) / 2;
  const p = ss * share("adj3", 25000, h / ss);
  const q = h - h * share("adj4", 64977, 1 - p / h);
  const [x1, x2, x3, x4] = [cx - halfHead, cx - halfShaft, cx + halfShaft, cx + halfHead];
  return [[0, q], [x2, q], [x2, p], [x1, p], [cx, 0], [x4, p], [x3, p], [x3, q], [w, q], [w, h], [0, h]];
}

export const arrowPolygons: Presets<Pair[]> = {
  rightArrow,
  leftArrow: mirroredX(rightArrow),
  downArrow: transposed(rightArrow),
  upArrow: mirroredY(transposed(rightArrow)),
  notchedRightArrow(box) {
    // The notch runs parallel to the head's edges: a head of 40 with a shaft of 40 in a height of
    // 80 gives a depth of 20.
    const { y1, y2, head } = shaft(box, box.w);
    return [...rightArrow(box), [(head * (y2 - y1)) / box.h, box.cy]];
  },
  leftRightArrow(box) {
    const { w, h, cx, cy } = box;
    // Each head may reach the middle at most, so the two can meet but not cross.
    const { y1, y2, head: u } = shaft(box, cx);
    return [[0, cy], [u, 0], [u, y1], [w - u, y1], [w - u, 0], [w, cy], [w - u, h], [w - u, y2], [u, y2], [u, h]];
  },
  upDownArrow({ w, h, cx, cy, ss, a }) {
    const [t, u] = [w * a("adj1", 50000), Math.min(cy, ss * a("adj2", 50000))];
    const [x1, x2] = [(w - t) / 2, (w + t) / 2];
    return [[cx, 0], [w, u], [x2, u], [x2, h - u], [w, h - u], [cx, h], [0, h - u], [x1, h - u], [x1, u], [0, u]];
  },
  quadArrow({ w, h, cx, cy, ss, a }) {
    const [t, u, v] = [(ss * a("adj1", 22500)) / 2, ss * a("adj2", 22500), ss * a("adj3", 22500)];
    // The half from the top point clockwise to the lower barb on the right. Turned by 180 degrees
    // about the middle, it continues with the bottom point and closes the outline.
    const half: Pair[] = [
      [cx, 0], [cx + u, v], [cx + t, v], [cx + t, cy - t], [w - v, cy - t], [w - v, cy - u],
      [w, cy], [w - v, cy + u], [w - v, cy + t], [cx + t, cy + t], [cx + t, h - v], [cx + u, h - v],
    ];
    return [...half, ...half.map(([x, y]): Pair => [w - x, h - y])];
  },
  bentArrow({ w, h, ss, a }) {
    const [t, u, x] = [ss * a("adj1", 25000), ss * a("adj2", 25000), w - ss * a("adj3", 25000)];
    // The head's centre line is kept low enough that neither head nor shaft rises above the top
    // edge.
    const y = Math.max(u, t / 2);
    return [[0, h], [0, y - t / 2], [x, y - t / 2], [x, y - u], [w, y], [x, y + u], [x, y + t / 2], [t, y + t / 2], [t, h]];
  },
  homePlate,
  // The added point cuts a notch as deep as the plate's point is long.
  chevron: box => [...homePlate(box), [box.ss * box.a("adj", 50000), box.cy]],
  upArrowCallout,
  downArrowCallout: mirroredY(upArrowCallout),
  leftArrowCallout: transposed(upArrowCallout),
  rightArrowCallout: mirroredX(transposed(upArrowCallout)),
};
