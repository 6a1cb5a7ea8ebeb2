import type { SlideElement } from "../model/index.ts";

/** So much of an element may lie beside another one, and it still stands below it. */
const overlap = 0.2;

const axes = { down: ["y", "cy"], across: ["x", "cx"] } as const;
type Axis = (typeof axes)[keyof typeof axes];

/**
 * Rows from top to bottom, and each from left to right. A slide keeps its elements in the order in which they were
 * drawn: the question may come last.
 */
export function inReadingOrder(elements: readonly SlideElement[]): SlideElement[] {
  const rest = byPlace(byPlace(elements, axes.across), axes.down);
  const order: SlideElement[] = [];
  while (rest.length > 1) {
    const parts = [axes.down, axes.across].map(axis => cut(rest, axis)).find(one => one.length > 1);
    if (parts) return [...order, ...parts.flatMap(inReadingOrder)];
    // One that lies behind all others keeps them together.
    order.push(...rest.splice(0, 1));
  }
  return [...order, ...rest];
}

const byPlace = (elements: readonly SlideElement[], [start]: Axis) =>
  elements.toSorted((one, other) => one.transform.offset[start] - other.transform.offset[start]);

/** Parts between which a line can be drawn. */
function cut(elements: readonly SlideElement[], axis: Axis): SlideElement[][] {
  const [start, length] = axis;
  const parts: SlideElement[][] = [];
  let end = Number.NEGATIVE_INFINITY;
  for (const element of byPlace(elements, axis)) {
    const { [start]: from, [length]: size } = element.transform.offset;
    if (from + size * overlap >= end) parts.push([]);
    parts.at(-1)?.push(element);
    end = Math.max(end, from + size * (1 - overlap));
  }
  return parts;
}
