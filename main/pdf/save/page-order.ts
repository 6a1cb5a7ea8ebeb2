import type { PdfEdits } from "../../../bridge/records/pdf.ts";

/** The pages that the saved file holds, by their indices in the source. One always stays; an order that does not name each once is ignored. */
export function savedPageOrder(
  { deletedPages, pageOrder = [] }: PdfEdits,
  count: number,
): number[] {
  const deleted = new Set(deletedPages);
  const left = new Set(Array.from({ length: count }, (_, index) => index)).difference(deleted);
  if (!left.size) return count ? [0] : [];
  const wanted = pageOrder.filter(index => left.has(index));
  return wanted.length === left.size && new Set(wanted).size === left.size ? wanted : [...left];
}
