import { clamp } from "../../common/values.ts";
import {
  childrenNamed,
  firstChild,
  type Maybe,
  textContent,
  type XmlElement,
} from "../xml/nodes.ts";
import { integerOf, isBlank, numberOf } from "../xml/values.ts";

/** How far the points of a list may reach beyond their count: a forged index must not fill the memory. */
const mostMissingPoints = 1000;

/** As many as Office draws in one chart. */
export const mostSeries = 255;

/** Values at the places that they name, with null between them, in a list of at least `length`. */
export function placePoints<T>(
  points: readonly (readonly [index: string | undefined, value: T])[],
  length = 0,
): (T | null)[] {
  const ceiling = points.length * 4 + mostMissingPoints;
  const list = new Array<T | null>(clamp(length, 0, ceiling)).fill(null);
  for (const [written, value] of points) {
    const index = integerOf(written) ?? -1;
    if (index < 0 || index >= ceiling) continue;
    while (list.length < index) list.push(null);
    list[index] = value;
  }
  return list;
}

/** Where a source of a classic chart keeps its points. */
export function cacheOf(source: Maybe): Maybe {
  const reference = firstChild(source, "c:strRef") ?? firstChild(source, "c:numRef");
  return childrenNamed(reference ?? source, "c:strCache", "c:numCache", "c:strLit", "c:numLit")[0];
}

export function readChartStrings(source: Maybe): (string | null)[] {
  const cache = cacheOf(source);
  const pointOf = (point: XmlElement) =>
    [point.attributes.idx, textContent(firstChild(point, "c:v"))] as const;
  return placePoints(
    childrenNamed(cache, "c:pt").map(pointOf),
    integerOf(firstChild(cache, "c:ptCount")?.attributes.val),
  );
}

export function toNumbers(texts: readonly (string | null)[]): (number | null)[] {
  return texts.map(text => (text === null || isBlank(text) ? null : (numberOf(text) ?? null)));
}
