import { matrixOf } from "../engine/objects.ts";
import type { PageTextObject } from "./objects.ts";

/** How high letters are in a font of size 1, and how deep. */
const heights: [letters: RegExp, height: number][] = [
  [/[\p{Lu}\p{Nd}bdfhklđ]/u, 0.72],
  [/[a-z]/, 0.5],
];
const deep = /[gjpqy]/;

/** The size in which a text shows, roughly: of one that is not turned the height of its letters tells it. */
export function shownSize({ obj, text, bounds }: PageTextObject): number | undefined {
  const [, b, c] = matrixOf(obj);
  if (Math.abs(b) > 0.0001 || Math.abs(c) > 0.0001) return undefined;
  const height = heights.find(([letters]) => letters.test(text))?.[1];
  return height && (bounds[3] - bounds[1]) / (height + (deep.test(text) ? 0.21 : 0));
}

/** Letters differ in height from font to font, but never that much. */
export function isFarFrom(size: number, shown: number): boolean {
  return size > 4 * shown || shown > 4 * size;
}
