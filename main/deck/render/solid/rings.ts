/** Outlines as closed rings of points. */
import { clamp, cosDeg, type Pair, pairs, sinDeg, upTo } from "../numbers.ts";

export type Ring = readonly Pair[];

const CURVE_STEPS = 10;

/** Path data of the commands M, L, Q, C and Z, flattened. Rings of fewer than three points are dropped. */
export function pathToRings(path: string): Ring[] {
  const rings: Pair[][] = [];
  let ring: Pair[] = [];
  for (const [, command, written = ""] of path.matchAll(/([MLQCZz])([^MLQCZz]*)/g)) {
    const points = pairs((written.match(/[^\s,]+/g) ?? []).map(Number));
    if (!ring.length || "MZz".includes(command ?? "")) {
      ring = [];
      rings.push(ring);
    }
    const from = ring.at(-1);
    if (from && (command === "Q" || command === "C"))
      ring.push(...upTo(CURVE_STEPS).map(i => onCurve([from, ...points], (i + 1) / CURVE_STEPS)));
    else ring.push(...points);
  }
  return rings.filter(({ length }) => length >= 3).map(withoutRepeats);
}

function onCurve(controls: readonly Pair[], t: number): Pair {
  const between = controls.slice(1).map(([x, y], i): Pair => {
    const [x0, y0] = controls[i] as Pair;
    return [x0 + (x - x0) * t, y0 + (y - y0) * t];
  });
  return between.length ? onCurve(between, t) : (controls[0] as Pair);
}

function withoutRepeats(ring: Ring): Ring {
  const same = (a?: Pair, b?: Pair) =>
    a && b && Math.abs(a[0] - b[0]) <= 0.01 && Math.abs(a[1] - b[1]) <= 0.01;
  const kept: Pair[] = [];
  for (const point of ring) if (!same(point, kept.at(-1))) kept.push(point);
  while (kept.length > 1 && same(kept[0], kept.at(-1))) kept.pop();
  return kept;
}

export function ellipseRing(w: number, h: number): Ring {
  return upTo(48).map(i => [(w / 2) * (1 + cosDeg(7.5 * i)), (h / 2) * (1 + sinDeg(7.5 * i))]);
}

// biome-ignore format: the corners read best side by side
export function roundedRectRing(w: number, h: number, radius: number): Ring {
  const r = clamp(radius, 0, Math.min(w, h) / 2);
  if (r < 0.5) return [[0, 0], [w, 0], [w, h], [0, h]];
  const centres: Pair[] = [[r, r], [w - r, r], [w - r, h - r], [r, h - r]];
  return centres.flatMap(([x, y], corner) =>
    upTo(7).map(i => 180 + 90 * corner + 15 * i).map((angle): Pair => [x + r * cosDeg(angle), y + r * sinDeg(angle)]),
  );
}

/** Each point with the one after it, around the ring. */
export function edgesOf<T>(ring: readonly T[]): [from: T, to: T][] {
  return ring.map((point, i) => [point, ring[(i + 1) % ring.length] as T]);
}

/** By the even-odd rule over the edges of all rings. */
export function pointInRings(edges: readonly [Pair, Pair][], x: number, y: number): boolean {
  let inside = false;
  for (const [[ax, ay], [bx, by]] of edges)
    if (ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax) inside = !inside;
  return inside;
}
