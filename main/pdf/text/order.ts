/** The orders in which the text objects of a page can be read. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { boundsOf } from "../geometry.ts";
import { commonEnds, foldMap, originsOf } from "./fold.ts";

export interface PlacedText {
  readonly text: string;
  readonly bounds: PdfRect;
}

const heightOf = ({ bounds }: PlacedText) => bounds[3] - bounds[1];

export function joinTexts(objects: readonly PlacedText[]): string {
  return objects.map(object => object.text).join("");
}

export function boundsUnion(objects: readonly PlacedText[]): PdfRect {
  return boundsOf(objects.flatMap(object => object.bounds));
}

export function leftToRight<T extends PlacedText>(objects: readonly T[]): T[] {
  return objects.toSorted((a, b) => a.bounds[0] - b.bounds[0]);
}

/** Line by line from the top, each from the left. */
export function readingOrder<T extends PlacedText>(objects: readonly T[]): T[] {
  const lines: [T, ...T[]][] = [];
  for (const object of objects.toSorted((a, b) => b.bounds[3] - a.bounds[3])) {
    const line = lines.at(-1);
    if (line && sharesLine(line[0], object)) line.push(object);
    else lines.push([object]);
  }
  return lines.flatMap(leftToRight);
}

/**
 * In the order in which they spell most of the beginning and the end of a text. Where each glyph is an object, the
 * order of reading takes a comma for a line of its own.
 */
export function orderedLike<T extends PlacedText>(
  objects: readonly T[],
  text: string,
): readonly T[] {
  const { units } = foldMap(text);
  const likeness = (order: readonly T[]) => {
    const { head, tail } = commonEnds(foldMap(joinTexts(order)).units, units);
    return head + tail;
  };
  const orders = [readingOrder(objects), objects, leftToRight(objects)];
  return orders.reduce((best, order) => (likeness(order) > likeness(best) ? order : best));
}

/** The object that each unit of a changed text comes from, or whose place it takes. */
export function sourcesOf<T extends PlacedText>(objects: readonly T[], text: string): T[] {
  const ordered = orderedLike(objects, text);
  const unitsOf = (object: T) => foldMap(object.text).units;
  const owners = ordered.flatMap(object => unitsOf(object).map(() => object));
  return originsOf(ordered.flatMap(unitsOf), foldMap(text).units).flatMap(
    ({ unit }) => owners[unit] ?? [],
  );
}

function sharesLine(a: PlacedText, b: PlacedText): boolean {
  const overlap = Math.min(a.bounds[3], b.bounds[3]) - Math.max(a.bounds[1], b.bounds[1]);
  return overlap >= Math.min(heightOf(a), heightOf(b)) / 2;
}

/** Tells apart texts that are drawn over each other: each run goes from left to right without overlapping itself. */
export function splitIntoRuns<T extends PlacedText>(objects: readonly T[]): T[][] {
  const heights = objects.map(heightOf).sort((a, b) => a - b);
  return chainRuns(leftToRight(objects), (heights[heights.length >> 1] ?? 0) / 2);
}

function chainRuns<T extends PlacedText>(objects: readonly T[], tolerance: number): T[][] {
  const chains: T[][] = [];
  for (const object of objects) {
    const [left, , right] = object.bounds;
    const candidates = chains
      .flatMap(chain => {
        const [lastLeft, , lastRight] = (chain.at(-1) as T).bounds;
        const overlap = Math.min(right, lastRight) - Math.max(left, lastLeft);
        const fits = overlap <= 0.3 * Math.min(right - left, lastRight - lastLeft);
        return fits ? [{ chain, gap: Math.abs(left - lastRight) }] : [];
      })
      .sort((a, b) => a.gap - b.gap);
    const [longest] = candidates
      .filter(({ gap }) => gap - (candidates[0]?.gap ?? 0) <= tolerance)
      .sort((a, b) => b.chain.length - a.chain.length);
    if (longest) longest.chain.push(object);
    else chains.push([object]);
  }
  return chains;
}
