/** The list of what was written on a form without fields. It lives in the file's catalogue. */
import { type StaticFormFill, staticFormFill } from "../../../bridge/records/pdf-edits.ts";
import { tryParseJson } from "../../common/loose-values.ts";
import { nameOf, type PDFDocument, PDFHexString, textAt } from "../../common/pdf/index.ts";

const key = "DunmoStaticFormFills";

export function readStaticFormFills({ catalog }: PDFDocument): StaticFormFill[] {
  const list = tryParseJson(textAt(catalog, key));
  return Array.isArray(list) ? list.filter(fill => staticFormFill.safeParse(fill).success) : [];
}

/** Stores the fills of the pages that `order` names by their former indices, each with its page's new one. */
export function storeStaticFormFills(
  { catalog }: PDFDocument,
  fills: readonly StaticFormFill[],
  order: readonly number[],
): void {
  const kept = fills
    .map(fill => ({ ...fill, pageIndex: order.indexOf(fill.pageIndex) }))
    .filter(fill => fill.pageIndex >= 0);
  if (kept.length) catalog.set(nameOf(key), PDFHexString.fromText(JSON.stringify(kept)));
  else catalog.delete(nameOf(key));
}
