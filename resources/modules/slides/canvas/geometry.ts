/** Boxes that are turned about their centres, and what dragging makes of them. */
import type { Point, Rect, RenderNode } from "../../../../main/deck/render/scene/index.ts";

export interface Box extends Rect {
  readonly rotationDeg: number;
}

/** A corner or the middle of a side: -1, 0 or 1 across and down. */
export type Handle = Point;

const LEAST_SIDE = 4;
const TURN_STEP = 15;
/** So near a right angle, the user means it. */
const SQUARE_WITHIN = 3;

export const between = (from: Point, to: Point): Point => ({ x: to.x - from.x, y: to.y - from.y });
export const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);
const centreOf = ({ x, y, w, h }: Rect): Point => ({ x: x + w / 2, y: y + h / 2 });

function turn({ x, y }: Point, degrees: number): Point {
  const angle = (degrees * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** A point of the parent as the box sees it, from its own corner. */
export function toInside(box: Box, point: Point): Point {
  const { x, y } = turn(between(centreOf(box), point), -box.rotationDeg);
  return { x: x + box.w / 2, y: y + box.h / 2 };
}

export function toOutside(box: Box, point: Point): Point {
  const { x, y } = turn({ x: point.x - box.w / 2, y: point.y - box.h / 2 }, box.rotationDeg);
  return { x: x + centreOf(box).x, y: y + centreOf(box).y };
}

/** A point of the slide in the space of a group's children. */
export function inGroup(group: RenderNode | undefined, point: Point): Point {
  if (!group) return point;
  const { w, h, flipH, flipV } = group.box;
  const { x, y } = toInside(group.box, point);
  return { x: flipH ? w - x : x, y: flipV ? h - y : y };
}

export function holds({ x, y, w, h }: Rect, point: Point): boolean {
  return point.x >= x && point.x <= x + w && point.y >= y && point.y <= y + h;
}

export function rectAround(points: readonly Point[]): Rect {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  const [x, y] = [xs.reduce((a, b) => Math.min(a, b)), ys.reduce((a, b) => Math.min(a, b))];
  return {
    x,
    y,
    w: xs.reduce((a, b) => Math.max(a, b)) - x,
    h: ys.reduce((a, b) => Math.max(a, b)) - y,
  };
}

export function cornersOf(box: Box): Point[] {
  return [0, box.w].flatMap(x => [0, box.h].map(y => toOutside(box, { x, y })));
}

export const moved = (box: Box, by: Point): Box => ({ ...box, x: box.x + by.x, y: box.y + by.y });

/** The side or corner opposite the handle stays where it is. Only a corner can keep the proportions. */
export function resized(box: Box, handle: Handle, by: Point, keepsShape: boolean): Box {
  const inside = turn(by, -box.rotationDeg);
  let w = handle.x ? Math.max(box.w + handle.x * inside.x, LEAST_SIDE) : box.w;
  let h = handle.y ? Math.max(box.h + handle.y * inside.y, LEAST_SIDE) : box.h;
  if (keepsShape && handle.x && handle.y && box.w && box.h) {
    const factor = (w * box.w + h * box.h) / (box.w ** 2 + box.h ** 2);
    [w, h] = [box.w * factor, box.h * factor];
  }
  const grown = { x: (handle.x * (w - box.w)) / 2, y: (handle.y * (h - box.h)) / 2 };
  const shift = turn(grown, box.rotationDeg);
  const centre = centreOf(box);
  return { ...box, x: centre.x + shift.x - w / 2, y: centre.y + shift.y - h / 2, w, h };
}

/** With its top towards a point. */
export function turnedTo(box: Box, point: Point, inSteps: boolean): Box {
  const { x, y } = between(centreOf(box), point);
  const free = (Math.atan2(x, -y) * 180) / Math.PI + 360;
  const nearest = (step: number) => Math.round(free / step) * step;
  const step = Math.abs(free - nearest(90)) <= SQUARE_WITHIN ? 90 : 1;
  return { ...box, rotationDeg: nearest(inSteps ? TURN_STEP : step) % 360 };
}

/** The points of a line or connector in its parent; none for any other node. */
export function routeOf(node: RenderNode): Point[] {
  const numbers = "line" in node ? (node.line?.points ?? []) : [];
  return numbers.flatMap((x, i) =>
    i % 2 ? [] : toOutside(node.box, { x, y: numbers[i + 1] ?? 0 }),
  );
}

export function distanceToRoute(route: readonly Point[], point: Point): number {
  const distances = route.slice(1).map((end, i) => {
    const start = route[i] as Point;
    const [along, to] = [between(start, end), between(start, point)];
    const share = (along.x * to.x + along.y * to.y) / (along.x ** 2 + along.y ** 2) || 0;
    const t = Math.min(Math.max(share, 0), 1);
    return distance(to, { x: along.x * t, y: along.y * t });
  });
  return Math.min(...distances);
}
