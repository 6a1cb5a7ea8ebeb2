import { integerOf } from "../../common/values.ts";
import { tryParseXml, type XmlElement } from "../../common/xml/tree.ts";

export * from "../../common/values.ts";

/** `integerOf`, or a default where there is no number. */
export function parseIntOr(value: string | undefined, otherwise: number): number {
  return integerOf(value) ?? otherwise;
}

/** A percentage in thousandths of a percent, as which it is written unless it ends in "%". */
export function thousandthsOf(value: string | undefined): number | undefined {
  if (!value?.endsWith("%")) return integerOf(value);
  const percent = Number.parseFloat(value);
  return Number.isFinite(percent) ? Math.round(percent * 1000) : undefined;
}

/** A percentage as a share of the whole. */
export function shareOf(value: string | undefined, otherwise = 0): number {
  return (thousandthsOf(value) ?? otherwise * 100_000) / 100_000;
}

/** A record of its own, down to its last field: an edit of one element must not reach another one. */
export function copyOf<T>(value: T): T {
  if (Array.isArray(value)) return value.map(copyOf) as T;
  if (typeof value !== "object" || value === null) return value;
  const copy: Partial<T> = {};
  for (const key in value) copy[key] = copyOf(value[key]);
  return copy as T;
}

/** The root of a part that is given as its text or parsed already; nothing for a text that is no XML. */
export function rootOf(part: string | XmlElement): XmlElement | undefined {
  return typeof part === "string" ? tryParseXml(part) : part;
}

/** An element that says anything: by itself it may stand for "nothing set". */
export function withContent(element: XmlElement | undefined): XmlElement | undefined {
  if (!element) return undefined;
  for (const _ in element.attributes) return element;
  return element.children.some(child => typeof child !== "string") ? element : undefined;
}
