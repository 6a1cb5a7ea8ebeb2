import { PDFDict, type PDFDocument, type PDFObject, type PDFPage } from "@cantoo/pdf-lib";
import { dictAt, entriesAt, nameOf } from "./lookup.ts";

/** The topmost fields of the widgets on these pages, as a form lists them. */
export function fieldsOn(pages: readonly PDFPage[]): Set<PDFObject> {
  const fieldsOf = ({ doc, node }: PDFPage) =>
    entriesAt(node, "Annots").flatMap(entry => topFieldOf(doc, entry) ?? []);
  return new Set(pages.flatMap(fieldsOf));
}

function topFieldOf({ context }: PDFDocument, widget: PDFObject): PDFObject | undefined {
  let field = context.lookup(widget);
  if (!(field instanceof PDFDict) || field.get(nameOf("Subtype")) !== nameOf("Widget")) {
    return undefined;
  }
  const way = new Set([widget]);
  while (field instanceof PDFDict && dictAt(field, "Parent")) {
    const parent = field.get(nameOf("Parent")) as PDFObject;
    if (way.has(parent)) break;
    way.add(parent);
    field = context.lookup(parent);
  }
  return [...way].at(-1);
}
