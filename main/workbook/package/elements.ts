import {
  appendContent,
  childSpans,
  childXml,
  contentOf,
  editChildren,
  nameOf,
  ownAttribute,
  sliceOf,
  splice,
  withAttributes,
  xmlElement,
} from "../../common/xml/patch.ts";
import { decodeXml, nextTag } from "../../common/xml/tags.ts";

/** The children of a workbook, in the order of the standard. */
export const workbookOrder = [
  "fileVersion",
  "fileSharing",
  "workbookPr",
  "workbookProtection",
  "bookViews",
  "sheets",
  "functionGroups",
  "externalReferences",
  "definedNames",
  "calcPr",
  "oleSize",
  "customWorkbookViews",
  "pivotCaches",
  "smartTagPr",
  "smartTagTypes",
  "webPublishing",
  "fileRecoveryPr",
  "webPublishObjects",
  "extLst",
];

/** Whether a part has a root of that name, and its end. */
export function isWholePart(xml: string, root: string): boolean {
  return (
    nameOf(xml) === root && (nextTag(xml)?.kind === "empty" || xml.lastIndexOf(`</${root}>`) !== -1)
  );
}

/** The text of an element, decoded. */
export const textOf = (xml: string) => decodeXml(contentOf(xml));

/** Whether an attribute of an element says yes, in either spelling. */
export function isOn(xml: string | undefined, name: string): boolean {
  const value = ownAttribute(xml, name);
  return value === "1" || value === "true";
}

/** The value of an attribute that is written only when it says yes. */
export const onlyIfOn = (on: unknown) => (on ? 1 : null);

/** A numeric attribute, or what its absence stands for. */
export function numberAttribute(xml: string | undefined, name: string, absent = 0): number {
  return Number(ownAttribute(xml, name) ?? absent);
}

/** The highest number that a pattern's first group finds in a text; 0 when it finds none. */
export function highestNumber(text: string, pattern: RegExp): number {
  return text.matchAll(pattern).reduce((highest, match) => Math.max(highest, Number(match[1])), 0);
}

/** A list element with the `count` of its entries. */
export function countedList(name: string, entries: readonly string[]): string {
  return xmlElement(name, { count: entries.length }, entries.join(""));
}

/** A list element with its `count` set right; nothing when it has no entry left. */
export function recounted(list: string): string {
  const count = childSpans(list).length;
  return count === 0 ? "" : withAttributes(list, { count });
}

/** The element, or nothing when it has no child. */
export const unlessEmpty = (xml: string) => (childSpans(xml).length > 0 ? xml : "");

/** Puts a child before the first that an order wants later. A set of alternatives counts as the element that it offers. */
function placeChild(xml: string, child: string, order: readonly string[]): string {
  const rankOf = (element: string): number =>
    nameOf(element).startsWith("mc:") ? rankOf(contentOf(element)) : order.indexOf(nameOf(element));
  const next = childSpans(xml).find(span => rankOf(sliceOf(xml, span)) > rankOf(child));
  return next
    ? splice(xml, { start: next.start, end: next.start }, child)
    : appendContent(xml, child);
}

/** Adds a child behind those of its name, where an order wants it. */
export function insertChild(xml: string, child: string, order: readonly string[]): string {
  const last = childSpans(xml, nameOf(child)).at(-1);
  return last
    ? splice(xml, { start: last.end, end: last.end }, child)
    : placeChild(xml, child, order);
}

/** Replaces a child by what `change` makes of it, or of an empty one. An empty text removes it. */
export function changeChild(
  xml: string,
  name: string,
  order: readonly string[],
  change: (child: string) => string,
): string {
  const old = childXml(xml, name);
  const changed = change(old ?? `<${name}/>`);
  if (old !== undefined)
    return editChildren(xml, name, (child, index) => (index === 0 ? changed : child));
  return changed === "" ? xml : placeChild(xml, changed, order);
}

/** Adds an entry to a counted list, which is made when it is missing. */
export function appendToList(
  xml: string,
  list: string,
  order: readonly string[],
  entry: string,
): string {
  return changeChild(xml, list, order, old => recounted(appendContent(old, entry)));
}
