import { PDFDict, type PDFDocument, type PDFObject, type PDFPage } from "@cantoo/pdf-lib";
import { dictAt, entriesAt, nameOf } from "./lookup.ts";

/** The topmost fields of the widgets on these pages, as a form lists them. A widget without a type belongs to none. */
export function fieldsOn(pages: readonly PDFPage[]): Set<PDFObject> {
  const fieldsOf = ({ doc, node }: PDFPage) =>
    entriesAt(node, "Annots").flatMap(entry => topFieldOf(doc, entry) ?? []);
  return new Set(pages.flatMap(fieldsOf));
}

function topFieldOf({ context }: PDFDocument, widget: PDFObject): PDFObject | undefined {
  const dict = context.lookup(widget);
  if (!(dict instanceof PDFDict) || dict.get(nameOf("Subtype")) !== nameOf("Widget")) {
    return undefined;
  }
  const way = new Map([[widget, dict]]);
  for (const [, field] of way) {
    const parent = parentOf(field);
    if (parent) way.set(field.get(nameOf("Parent")) as PDFObject, parent);
  }
  const isTyped = [...way.values()].some(field => field.has(nameOf("FT")));
  return isTyped ? [...way.keys()].at(-1) : undefined;
}

/** Some files name the page, or the list of all pages, in its place. */
function parentOf(field: PDFDict): PDFDict | undefined {
  const parent = dictAt(field, "Parent");
  const type = String(parent?.lookup(nameOf("Type")));
  return type === "/Pages" || type === "/Page" ? undefined : parent;
}
