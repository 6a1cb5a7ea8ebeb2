/*
 * Takes removed pages out of a document: it works out which objects belonged to them alone, prunes
 * form fields and structure tags, then sweeps the indirect objects to delete or unlink the rest.
 * One set of gone objects runs through these steps and still grows while tags are pruned, so the
 * sweep has to come last.
 */
import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFNull,
  PDFNumber,
  type PDFObject,
  type PDFPage,
} from "@cantoo/pdf-lib";
import { arrayAt, dictAt, entriesAt, nameOf } from "./lookup.ts";
import { separatePictures } from "./resources.ts";

/**
 * Membership goes by identity, which works for references because the library keeps one PDFRef
 * object for each number.
 */
type Gone = Set<PDFObject | undefined>;

/** Cuts every way to pages that have left the document: links, bookmarks, form fields and tags lead there too. */
export function forgetPages(
  document: PDFDocument,
  removed: readonly PDFPage[],
  kept: readonly PDFPage[],
): void {
  const { context, catalog } = document;
  const gone = ownedBy(removed, kept);
  const form = dictAt(catalog, "AcroForm");
  if (form) dropFields(form, "Fields", gone);
  const tags = dictAt(catalog, "StructTreeRoot");
  if (tags) dropTags(tags, undefined, gone, new Set());
  separatePictures(kept, removed);
  // A copy loses the list, because a page may use the same dictionary as its own resources.
  const defaults = dictAt(form, "DR")?.clone();
  defaults?.delete(nameOf("XObject"));
  if (defaults) form?.set(nameOf("DR"), defaults);

  for (const [ref, object] of context.enumerateIndirectObjects()) {
    if (gone.has(ref)) context.delete(ref);
    else unlink(object, gone);
  }
}

/** The pages themselves, the annotations that none of the `kept` shows, and the fields that have no other widgets. */
export function ownedBy(pages: readonly PDFPage[], kept: readonly PDFPage[]): Gone {
  const annotationsOf = (some: readonly PDFPage[]) =>
    new Set(some.flatMap(page => entriesAt(page.node, "Annots")));
  const owned: Gone = annotationsOf(pages).difference(annotationsOf(kept));
  // Parents added here are visited by this same loop, so it climbs: once widgets A and B of a
  // field are both owned, the field is too, and then perhaps its own parent.
  for (const entry of owned) {
    const kid = pages[0]?.doc.context.lookup(entry);
    if (!(kid instanceof PDFDict)) continue;
    const kids = entriesAt(dictAt(kid, "Parent"), "Kids");
    if (kids.length && kids.every(one => owned.has(one))) owned.add(kid.get(nameOf("Parent")));
  }
  // Added only after the loop: a page also has a parent with kids, and the loop would take page
  // tree nodes for fields.
  for (const page of pages) owned.add(page.ref);
  return owned;
}

function dropFields(parent: PDFDict, key: string, gone: Gone, seen = new Set<PDFDict>()): void {
  seen.add(parent);
  const left = entriesAt(parent, key).filter(entry => !gone.has(entry));
  parent.set(nameOf(key), parent.context.obj(left));
  for (const field of left.map(entry => parent.context.lookup(entry))) {
    if (field instanceof PDFDict && !seen.has(field) && arrayAt(field, "Kids"))
      dropFields(field, "Kids", gone, seen);
  }
}

/** Tags may repeat a page's text. Tells whether anything is left of this one. */
function dropTags(tag: PDFDict, above: PDFObject | undefined, gone: Gone, seen: Gone): boolean {
  if (seen.has(tag)) return true;
  seen.add(tag);
  const page = tag.get(nameOf("Pg")) ?? above;
  const kids = arrayAt(tag, "K")?.asArray() ?? [tag.get(nameOf("K")) ?? []].flat();
  if (!kids.length) return !gone.has(page);
  const left = kids.filter(entry => {
    const kid = tag.context.lookup(entry);
    // A number marks content on the tag's page, its own or inherited from above, so it goes with
    // that page.
    if (!(kid instanceof PDFDict)) return !(kid instanceof PDFNumber && gone.has(page));
    if (dropTags(kid, page, gone, seen)) return true;
    // Other objects may refer to this tag too, and the sweep then cuts those references.
    gone.add(entry);
    return false;
  });
  if (left.length < kids.length) tag.set(nameOf("K"), tag.context.obj(left));
  return left.length > 0;
}

/** Removes the entries that lead to what is gone, so that no reader stumbles over them. */
function unlink(object: PDFObject, gone: Gone): void {
  if (object instanceof PDFArray) {
    for (const [index, value] of object.asArray().entries()) {
      if (gone.has(value)) object.set(index, PDFNull);
      else unlink(value, gone);
    }
  } else if (object instanceof PDFDict) {
    for (const [key, value] of object.entries()) {
      if (gone.has(value) || leadsTo(object, key.decodeText(), gone)) object.delete(key);
      else unlink(value, gone);
    }
  }
}

function leadsTo(dict: PDFDict, key: string, gone: Gone): boolean {
  if (key !== "Dest" && key !== "A" && key !== "OpenAction") return false;
  const page = (arrayAt(dict, key) ?? arrayAt(dictAt(dict, key), "D"))?.get(0);
  // The sweep may have reached a shared destination array first and turned [page, /XYZ, 0, 700, 0]
  // into [null, /XYZ, 0, 700, 0].
  return page === PDFNull || gone.has(page);
}
