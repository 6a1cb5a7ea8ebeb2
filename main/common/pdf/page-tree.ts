import {
  PDFDict,
  type PDFDocument,
  type PDFObject,
  PDFPage,
  PDFPageLeaf,
  PDFPageTree,
  PDFRef,
} from "@cantoo/pdf-lib";
import { Failure } from "../failures.ts";
import { arrayAt, entriesAt, nameOf } from "./lookup.ts";
import { forgetPages } from "./removed-pages.ts";

const inheritable = ["Resources", "MediaBox", "CropBox", "Rotate"].map(nameOf);
/** What readers take for a page that names no size. */
const letter = [0, 0, 612, 792];

/** The pages in their order. From now on each holds what it had inherited, so that it can stand anywhere. */
export function pagesOf(document: PDFDocument): PDFPage[] {
  const { context, catalog } = document;
  const pages: PDFPage[] = [];
  const seen = new Set<PDFDict>();
  const visit = (entry: PDFObject | undefined, above?: PDFObject, parent?: PDFDict) => {
    const node = context.lookup(entry);
    if (!(node instanceof PDFDict) || seen.has(node)) {
      throw new Failure("DAMAGED", "pdf: the file is damaged: its list of pages is broken");
    }
    seen.add(node);
    for (const key of inheritable) {
      const value = parent?.get(key);
      if (value && !node.lookup(key)) node.set(key, value);
    }
    // Some files name anything as a page's parent, and the library follows it.
    if (above instanceof PDFRef) node.set(nameOf("Parent"), above);
    if (!arrayAt(node, "Kids")) pages.push(asPage(document, node, entry));
    else if (entry instanceof PDFRef && !(node instanceof PDFPageTree))
      context.assign(entry, PDFPageTree.fromMapWithContext(node.asMap(), context));
    for (const kid of entriesAt(node, "Kids")) visit(kid, entry, node);
  };
  visit(catalog.get(nameOf("Pages")));
  return pages;
}

function asPage(document: PDFDocument, node: PDFDict, entry: PDFObject | undefined): PDFPage {
  const { context } = document;
  const leaf =
    node instanceof PDFPageLeaf ? node : PDFPageLeaf.fromMapWithContext(node.asMap(), context);
  const ref = entry instanceof PDFRef ? entry : context.nextRef();
  context.assign(ref, leaf);
  leaf.set(nameOf("Type"), nameOf("Page"));
  if (!arrayAt(leaf, "MediaBox")) leaf.set(nameOf("MediaBox"), context.obj(letter));
  return PDFPage.of(leaf, ref, document);
}

/** Makes these the document's pages. Of the others nothing stays in the file. */
export function setPages(document: PDFDocument, pages: readonly PDFPage[]): void {
  const { context, catalog } = document;
  const kept = new Set(pages.map(page => page.ref));
  const removed = pagesOf(document).filter(page => !kept.has(page.ref));
  const tree = PDFPageTree.withContext(context);
  const root = context.register(tree);
  tree.set(nameOf("Kids"), context.obj([...kept]));
  tree.set(nameOf("Count"), context.obj(kept.size));
  for (const page of pages) page.node.setParent(root);
  catalog.set(nameOf("Pages"), root);
  if (removed.length) forgetPages(document, removed, pages);
}
