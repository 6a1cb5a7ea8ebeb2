import {
  PDFArray,
  type PDFContext,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  type PDFName,
  PDFNull,
  type PDFObject,
  PDFPage,
  type PDFPageLeaf,
  PDFRef,
  PDFStream,
  PDFString,
} from "@cantoo/pdf-lib";
import { calledBy, namedDestinations } from "./destinations.ts";
import { createPdf, loadPdf, savePdf } from "./document.ts";
import { fieldsOn } from "./fields.ts";
import { arrayAt, dictAt, entriesAt, nameOf, textAt } from "./lookup.ts";
import { pagesOf, setPages } from "./page-tree.ts";
import { ownedBy } from "./removed-pages.ts";
import { separatePictures } from "./resources.ts";

/** The pages of all files, one after the other. */
export async function joinPdfs(files: readonly Uint8Array[]): Promise<Uint8Array> {
  const joined = await createPdf();
  const pages: PDFPage[][] = [];
  for (const bytes of files) pages.push(copyPages(joined, pagesOf(await loadPdf(bytes))));
  setPages(joined, pages.flat());
  return Buffer.concat(await savePdf(joined));
}

/**
 * Copies some of `all` pages of a document into another, with their form fields, for `setPages` to place. Nothing
 * of the other pages comes along. A page may be named more than once. Fields come as they are drawn: readers are not
 * asked to draw them anew, for they would do so with all fields of the other document.
 */
export function copyPages(
  target: PDFDocument,
  pages: readonly PDFPage[],
  all: readonly PDFPage[] = pages,
): PDFPage[] {
  const [first] = pages;
  if (!first) return [];
  const chosen = new Set(pages);
  const others = all.filter(page => !chosen.has(page));
  separatePictures([...chosen], others);
  const copier = new Copier(first.doc, target, ownedBy(others, pages));
  const placed = new Set<PDFPage>();
  const copies = pages.map(page => {
    const ref = copier.copy(page.ref) as PDFRef;
    const copy = PDFPage.of(target.context.lookup(ref) as PDFPageLeaf, ref, target);
    if (placed.has(page)) return twinOf(copy);
    placed.add(page);
    return copy;
  });
  adoptFields(target, copies, dictAt(first.doc.catalog, "AcroForm"), copier);
  adoptLayers(target, first.doc, copier);
  return copies;
}

/** Entries that lead from a page into the rest of its document. */
const outwards = new Set(["Parent", "B", "StructParents"].map(nameOf));

class Copier {
  readonly #source: PDFDocument;
  readonly #target: PDFDocument;
  readonly #refs = new Map<PDFRef, PDFRef>();
  readonly #waiting: [PDFRef, PDFRef][] = [];
  readonly #leftOut: Set<PDFObject | undefined>;
  readonly #places: Map<string, PDFObject>;

  constructor(source: PDFDocument, target: PDFDocument, leftOut: Set<PDFObject | undefined>) {
    this.#source = source;
    this.#target = target;
    this.#leftOut = leftOut.add(source.context.trailerInfo.Root);
    this.#places = namedDestinations(source);
  }

  /** References wait in a list: chains of them can be longer than the stack is deep. */
  copy(object: PDFObject): PDFObject {
    const copy = this.#inside(object);
    for (let next = this.#waiting.pop(); next; next = this.#waiting.pop()) {
      const original = this.#source.context.lookup(next[0]) ?? PDFNull;
      this.#target.context.assign(next[1], this.#inside(original));
    }
    return copy;
  }

  #inside(object: PDFObject): PDFObject {
    const { context } = this.#target;
    if (object instanceof PDFRef) return this.#leftOut.has(object) ? PDFNull : this.#ref(object);
    if (object instanceof PDFArray) {
      return context.obj(object.asArray().map(value => this.#inside(value)));
    }
    if (object instanceof PDFDict) return this.#fill(object.clone(context));
    if (!(object instanceof PDFStream)) return object;
    const stream = object.clone(context);
    this.#fill(stream.dict);
    return stream;
  }

  #fill(dict: PDFDict): PDFDict {
    const isPage = dict.get(nameOf("Type")) === nameOf("Page");
    for (const [key, given] of dict.entries()) {
      const value = this.#placeAt(dict, key) ?? given;
      if ((isPage && outwards.has(key)) || this.#leadsOut(value)) dict.delete(key);
      else if (key !== nameOf("Kids")) dict.set(key, this.#inside(value));
      else {
        const kids = this.#source.context.lookup(value);
        const left = kids instanceof PDFArray ? kids.asArray() : [];
        const copies = left.filter(kid => !this.#leftOut.has(kid)).map(kid => this.#inside(kid));
        dict.set(key, dict.context.obj(copies));
      }
    }
    return dict;
  }

  /** Names stay behind with their document: the place itself goes along. */
  #placeAt(dict: PDFDict, key: PDFName): PDFObject | undefined {
    const isLink =
      key === nameOf("Dest") || (key === nameOf("D") && dict.get(nameOf("S")) === nameOf("GoTo"));
    const name = isLink ? calledBy(this.#source.context.lookup(dict.get(key))) : undefined;
    return name === undefined ? undefined : this.#places.get(name);
  }

  /** Also true for a link's destination, and for its action. */
  #leadsOut(value: PDFObject): boolean {
    if (this.#leftOut.has(value)) return true;
    const object = this.#source.context.lookup(value);
    const place =
      object instanceof PDFDict
        ? (this.#placeAt(object, nameOf("D")) ?? object.lookup(nameOf("D")))
        : object;
    if (!(place instanceof PDFArray) || place.get(1) instanceof PDFRef) return false;
    return place.size() > 1 && this.#leftOut.has(place.get(0));
  }

  #ref(ref: PDFRef): PDFRef {
    const known = this.#refs.get(ref);
    if (known) return known;
    const fresh = this.#target.context.nextRef();
    this.#refs.set(ref, fresh);
    this.#waiting.push([ref, fresh]);
    return fresh;
  }
}

/** A page that shows the same. An annotation belongs to one page alone, so it gets its own. */
function twinOf({ node, doc }: PDFPage): PDFPage {
  const { context } = doc;
  const twin = node.clone();
  const ref = context.register(twin);
  const annotations = entriesAt(node, "Annots").flatMap(entry => {
    const original = context.lookup(entry);
    if (!(original instanceof PDFDict)) return [];
    const copy = original.clone();
    copy.set(nameOf("P"), ref);
    const copyRef = context.register(copy);
    arrayAt(dictAt(copy, "Parent"), "Kids")?.push(copyRef);
    return [copyRef];
  });
  if (annotations.length) twin.set(nameOf("Annots"), context.obj(annotations));
  return PDFPage.of(twin, ref, doc);
}

/** Lists the fields of copied pages in the form. Fields of one name share their value, so a taken name gets a number. */
function adoptFields(
  target: PDFDocument,
  pages: readonly PDFPage[],
  sourceForm: PDFDict | undefined,
  copier: Copier,
): void {
  const { context } = target;
  const fields = fieldsOn(pages);
  if (!fields.size) return;
  const form = target.catalog.getOrCreateAcroForm().dict;
  const listed = entriesAt(form, "Fields");
  const dictsOf = (refs: PDFObject[]) =>
    refs.map(ref => context.lookup(ref)).filter(field => field instanceof PDFDict);
  const taken = new Set(dictsOf(listed).map(field => textAt(field, "T")));
  for (const field of dictsOf([...fields])) {
    const name = textAt(field, "T");
    let free = name;
    for (let n = 2; name && taken.has(free); n++) free = `${name}-${n}`;
    if (free !== name) field.set(nameOf("T"), PDFHexString.fromText(free));
    taken.add(free);
  }
  form.set(nameOf("Fields"), context.obj([...listed, ...fields]));
  // What a form says for all of its fields is not what the other one says.
  const general = ["DA", "Q"].map(nameOf);
  for (const field of dictsOf([...fields]))
    for (const key of general) {
      const value = sourceForm?.get(key);
      if (value && !field.has(key)) field.set(key, copier.copy(value));
    }
  const fonts = dictAt(dictAt(sourceForm, "DR"), "Font");
  if (!fonts) return;
  const ours = ensureDict(ensureDict(form, "DR"), "Font");
  const renamed = new Map<string, string>();
  for (const [name, font] of fonts.entries()) {
    const copy = copier.copy(font);
    let free = name;
    for (let n = 2; ours.has(free) && !isSameFont(context, ours.get(free), copy); n++)
      free = nameOf(`${name.decodeText()}-${n}`);
    if (free !== name) renamed.set(String(name), String(free));
    if (!ours.has(free)) ours.set(free, copy);
  }
  if (renamed.size) renameFonts(dictsOf([...fields]), renamed);
}

/** Two forms may call different fonts by one name. Those of one program differ only in their objects' numbers. */
function isSameFont(context: PDFContext, a: PDFObject | undefined, b: PDFObject): boolean {
  const told = (font: PDFObject | undefined) => {
    const dict = context.lookup(font);
    if (!(dict instanceof PDFDict) || !dict.has(nameOf("BaseFont"))) return undefined;
    const entries = ["BaseFont", "Encoding", "FontDescriptor"];
    return entries.map(key => String(dict.lookup(nameOf(key))).replace(/\d+ \d+ R/g, "")).join();
  };
  const ours = told(a);
  return ours !== undefined && ours === told(b);
}

/** In what these fields and all below them say of their text. */
function renameFonts(fields: PDFDict[], names: ReadonlyMap<string, string>): void {
  const all = new Set(fields);
  for (const field of all) {
    for (const entry of entriesAt(field, "Kids")) {
      const kid = field.context.lookup(entry);
      if (kid instanceof PDFDict) all.add(kid);
    }
    const look = textAt(field, "DA");
    const changed = look.replace(/\/[^\s/]+(?=\s+[-+.\d]+\s+Tf)/g, name => names.get(name) ?? name);
    if (changed !== look) field.set(nameOf("DA"), PDFString.of(changed));
  }
}

function ensureDict(dict: PDFDict, key: string): PDFDict {
  if (!dictAt(dict, key)) dict.set(nameOf(key), dict.context.obj({}));
  return dictAt(dict, key) as PDFDict;
}

/** Without its document's settings a hidden layer would show. */
function adoptLayers(target: PDFDocument, source: PDFDocument, copier: Copier): void {
  const theirs = dictAt(source.catalog, "OCProperties");
  const ours = dictAt(target.catalog, "OCProperties");
  if (!theirs) return;
  const copy = copier.copy(theirs) as PDFDict;
  if (!ours) target.catalog.set(nameOf("OCProperties"), copy);
  const join = (into: PDFDict | undefined, from: PDFDict | undefined, key: string) =>
    into?.set(nameOf(key), target.context.obj([...entriesAt(into, key), ...entriesAt(from, key)]));
  join(ours, copy, "OCGs");
  for (const key of ["ON", "OFF", "Order"]) join(dictAt(ours, "D"), dictAt(copy, "D"), key);
}
