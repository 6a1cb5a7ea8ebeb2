/** Reading the elements of a workbook's parts, which come with any prefixes and any nonsense in their attributes. */
import { clamp, isFalse, isTrue } from "../../../main/common/values.ts";
import {
  elementsOf,
  firstChild,
  parseXml,
  type XmlElement,
} from "../../../main/common/xml/tree.ts";
import type { CellRange } from "../../../main/workbook/records/index.ts";
import { lastColumn, lastRow } from "../../../main/workbook/references/a1.ts";
import { parseReference } from "../../../main/workbook/references/reference.ts";

/** An element, or none where the file has none. */
export type Found = XmlElement | undefined;

const drawingNamespace = /\/drawingml\/(?:2006\/)?main$/;

/** The root of a part, with names free of prefixes; only those of drawings' own namespace begin with "a:". */
export function parsePart(text: string): XmlElement {
  return renamed(parseXml(text.trimStart()), new Set());
}

function renamed({ name, attributes, children }: XmlElement, outer: Set<string>): XmlElement {
  let drawing = outer;
  for (const key in attributes) {
    if (!key.startsWith("xmlns")) continue;
    drawing = new Set(drawing);
    drawing[drawingNamespace.test(attributes[key] ?? "") ? "add" : "delete"](key.slice(6));
  }
  const colon = name.indexOf(":");
  return {
    name: (drawing.has(name.slice(0, Math.max(colon, 0))) ? "a:" : "") + name.slice(colon + 1),
    attributes,
    children: children.map(child => (typeof child === "string" ? child : renamed(child, drawing))),
  };
}

/** The elements of some names at any depth, in document order, without those inside them. */
export function descendants(parent: Found, ...names: string[]): XmlElement[] {
  return elementsOf(parent).flatMap(child =>
    names.includes(child.name) ? child : descendants(child, ...names),
  );
}

/** The entries of a list such as `fonts`; of alternatives, the one that every reader understands. */
export function listOf(parent: Found, list: string): XmlElement[] {
  return elementsOf(firstChild(parent, list)).flatMap(entry => {
    if (entry.name !== "AlternateContent") return entry.name === "extLst" ? [] : entry;
    return elementsOf(firstChild(entry, "Fallback") ?? firstChild(entry, "Choice"));
  });
}

/** The `val` of a child. */
export const val = (parent: Found, name: string, ...path: string[]) =>
  firstChild(parent, name, ...path)?.attributes.val;

/** Whether a child such as `<b/>` stands and is not switched off. */
export const switchedOn = (parent: Found, name: string) =>
  firstChild(parent, name) !== undefined && !isFalse(val(parent, name));

export const on = (element: Found, name: string) => isTrue(element?.attributes[name]);
export const notOff = (element: Found, name: string) => !isFalse(element?.attributes[name]);

/** A finite number within bounds, else nothing. */
export function numberIn(text: string | undefined, least = -Infinity, most = Infinity) {
  const number = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(number) && number >= least && number <= most ? number : undefined;
}

export function wholeIn(text: string | undefined, least = 0, most = Number.MAX_SAFE_INTEGER) {
  const number = numberIn(text, least, most);
  return number === undefined ? undefined : Math.trunc(number);
}

export const oneOf = <const T extends string>(text: string | undefined, ...choices: T[]) =>
  choices.find(choice => choice === text);

/** The cells of B3, B3:D9, B:D or 3:9. */
export function rangeOf(text: string | undefined): CellRange | undefined {
  const corners = parseReference(text ?? "");
  if (!corners) return undefined;
  const span = (axis: "row" | "column", last: number) => {
    const ends = corners.flatMap(corner => corner[axis]?.index ?? [0, last]);
    return [Math.min(...ends), clamp(Math.max(...ends), 0, last)] as const;
  };
  const [startRow, endRow] = span("row", lastRow);
  const [startColumn, endColumn] = span("column", lastColumn);
  return { startRow, startColumn, endRow, endColumn };
}

/** The ranges of a list separated by blanks. */
export const rangesOf = (text = "") => text.split(/\s+/).flatMap(part => rangeOf(part) ?? []);

/** Whether an element that protects something asks for a password. */
export const hasPassword = (element: XmlElement) =>
  Object.entries(element.attributes).some(
    ([name, value]) => /^(?:workbook)?(?:password|hashValue)$/i.test(name) && !/^0*$/.test(value),
  );
