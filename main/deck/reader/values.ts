import { tryParseXml, type XmlElement } from "../../common/xml/tree.ts";

/** The whole number at the start of a text; what follows it is ignored. */
export function integerOf(value: string | undefined): number | undefined {
  if (value === undefined) return undefined;
  const number = Number.parseInt(value, 10);
  return Number.isNaN(number) ? undefined : number;
}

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

/** A share held between two bounds. */
export function clamp(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most);
}

export function isTrue(value: string | undefined): boolean {
  return value === "1" || value === "true";
}

export function isFalse(value: string | undefined): boolean {
  return value === "0" || value === "false";
}

/** A text, unless it is empty. */
export function notEmpty(value: string | undefined): string | undefined {
  return value || undefined;
}

/** What a table holds under a name from a file, which may be any text: "constructor" is no entry. */
export function lookup<T>(
  table: Readonly<Record<string, T>> | undefined,
  name: string | undefined,
): T | undefined {
  return table && name !== undefined && Object.hasOwn(table, name) ? table[name] : undefined;
}

/** A record of its own, down to its last field: an edit of one element must not reach another one. */
export function copyOf<T>(value: T): T {
  if (Array.isArray(value)) return value.map(copyOf) as T;
  if (typeof value !== "object" || value === null) return value;
  const copy: Partial<T> = {};
  for (const key in value) copy[key] = copyOf(value[key]);
  return copy as T;
}

/** The value for a flag that is only ever true or absent. */
export function flag(value: boolean | undefined): true | undefined {
  return value || undefined;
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

/** The record without the keys that have no value. */
export function defined<T extends object>(record: T): T {
  const result: Partial<T> = {};
  for (const key in record) if (record[key] !== undefined) result[key] = record[key];
  return result as T;
}
