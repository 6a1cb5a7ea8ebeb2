import { createHash, randomUUID } from "node:crypto";
import { attributeOf, findTag } from "../../../common/xml/tags.ts";
import type { PptxArchive } from "../../reader/index.ts";

export const PRESENTATION_PATH = "ppt/presentation.xml";

/** The first children of that part, in the order that they must have. */
export const PRESENTATION_ORDER = [
  "p:sldMasterIdLst",
  "p:notesMasterIdLst",
  "p:handoutMasterIdLst",
  "p:sldIdLst",
  "p:sldSz",
  "p:notesSz",
  "p:smartTags",
  "p:embeddedFontLst",
  "p:custShowLst",
  "p:photoAlbum",
  "p:custDataLst",
  "p:kinsoku",
  "p:defaultTextStyle",
  "p:modifyVerifier",
  "p:extLst",
];

/** Stores a part, a text as UTF-8. A part that is there keeps its place in the package. */
export function writePart(archive: PptxArchive, path: string, content: string | Uint8Array): void {
  if (typeof content === "string") archive.writeText(path, content);
  else archive.entries.set(path, content);
}

/** Replaces a part's text by what `edit` makes of it. A missing part stays missing. */
export function editPart(archive: PptxArchive, path: string, edit: (xml: string) => string): void {
  const before = archive.readText(path);
  if (before === null) return;
  const after = edit(before);
  if (after !== before) writePart(archive, path, after);
}

let numbersBegin: number | undefined;
let guids = 0;

/** Runs a change whose new slides and elements are numbered from here on, and not from the largest number that is there. */
export function numberingFrom<T>(first: number | undefined, change: () => T): T {
  const before = numbersBegin;
  numbersBegin = first;
  guids = 0;
  try {
    return change();
  } finally {
    numbersBegin = before;
  }
}

/** A GUID for something new, in upper case and in braces: at random, or the one that a peer who makes the same change gives too. */
export function newGuid(): string {
  const from = numbersBegin === undefined ? randomUUID() : `${numbersBegin} ${guids++}`;
  const digits = createHash("sha256").update(from).digest("hex").toUpperCase();
  return `{${digits.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*/, "$1-$2-4$3-8$4-$5")}}`;
}

/** A number for something new: one that none has, and that a peer who makes the same change gives it too. */
export function nextNumber(texts: readonly string[], pattern: RegExp, least = 0): number {
  if (numbersBegin === undefined) return largestNumber(texts, pattern, least) + 1;
  const taken = new Set(
    texts.flatMap(text => Array.from(text.matchAll(pattern), ([, digits]) => Number(digits))),
  );
  let next = numbersBegin;
  while (taken.has(next)) next++;
  return next;
}

/** The largest number that the first group of a pattern finds in some texts, and at least `least`. */
export function largestNumber(texts: Iterable<string>, pattern: RegExp, least = 0): number {
  let largest = least;
  for (const text of texts)
    for (const [, digits] of text.matchAll(pattern)) largest = Math.max(largest, Number(digits));
  return largest;
}

/**
 * The path of the next part of a series, such as "ppt/slides/slide" and ".xml"; gaps are never filled. `series`
 * finds the numbers in use where more parts count than those that begin with the prefix.
 */
export function nextPartPath(
  archive: PptxArchive,
  prefix: string,
  ending: string,
  series = new RegExp(`^${RegExp.escape(prefix)}(\\d+)\\.`, "gi"),
): string {
  return `${prefix}${largestNumber(archive.entries.keys(), series) + 1}${ending}`;
}

function largestId(xml: string | null, name: string, least: number): number {
  let largest = least;
  const text = xml ?? "";
  for (let tag = findTag(text, name); tag; tag = findTag(text, name, tag.end))
    largest = Math.max(largest, Number(attributeOf(text, tag, "id")) || 0);
  return largest;
}

/** The id of the next entry of the slide list. */
export function nextSlideId(archive: PptxArchive): number {
  return largestId(archive.readText(PRESENTATION_PATH), "p:sldId", 255) + 1;
}

/** The id of the next master or layout: the two kinds share one series, over all masters. */
export function nextMasterOrLayoutId(archive: PptxArchive, kind: "master" | "layout"): number {
  const least = kind === "master" ? 2 ** 31 - 1 : 2 ** 31;
  let largest = largestId(archive.readText(PRESENTATION_PATH), "p:sldMasterId", least);
  for (const path of archive.entries.keys())
    if (/^ppt\/slideMasters\/[^/]+\.xml$/.test(path))
      largest = largestId(archive.readText(path), "p:sldLayoutId", largest);
  return largest + 1;
}
