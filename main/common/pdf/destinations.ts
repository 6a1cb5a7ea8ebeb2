/*
 * Gathers the destinations that a document knows by name into one map, from the catalog's plain
 * dictionary and from its name tree. Names are decoded the same way for the map's keys and for
 * links, so a link finds its place whether it is written as a name or as a string. A link that
 * holds the place itself has no name to look up.
 */
import {
  PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFObject,
  PDFString,
} from "@cantoo/pdf-lib";
import { dictAt, entriesAt, nameOf } from "./lookup.ts";

/** The places in a document that its links call by a name. */
export function namedDestinations({ catalog, context }: PDFDocument): Map<string, PDFObject> {
  const places = new Map<string, PDFObject>();
  const add = (name: PDFObject | undefined, place: PDFObject | undefined) => {
    const found = context.lookup(place);
    const target = found instanceof PDFDict ? found.lookup(nameOf("D")) : found;
    const key = calledBy(context.lookup(name));
    // The tree is read after the dictionary, so its entry wins when both use one name.
    if (key !== undefined && target) places.set(key, target);
  };
  for (const [name, place] of dictAt(catalog, "Dests")?.entries() ?? []) add(name, place);
  const trees = new Set([dictAt(dictAt(catalog, "Names"), "Dests")]);
  // A Set also visits what is added during the loop, and each node once, so kids that lead back to
  // a parent cannot make it endless.
  for (const tree of trees) {
    const names = entriesAt(tree, "Names");
    // Names and places alternate; a last name without a place is skipped.
    for (let at = 0; at < names.length; at += 2) add(names[at], names[at + 1]);
    for (const kid of entriesAt(tree, "Kids")) {
      const inner = context.lookup(kid);
      if (inner instanceof PDFDict) trees.add(inner);
    }
  }
  return places;
}

/** The name by which a link calls its destination; undefined when it tells the place itself. */
export function calledBy(destination: PDFObject | undefined): string | undefined {
  const isName =
    destination instanceof PDFName ||
    destination instanceof PDFString ||
    destination instanceof PDFHexString;
  return isName ? destination.decodeText() : undefined;
}
