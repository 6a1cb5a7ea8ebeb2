/*
 * Takes markups and notes off the pages of a PDF. Requests are grouped by page, and each one is
 * tried by object number first, then against the page's list of annotations. Either way a
 * candidate has to agree in subtype, place and, where given, text. A request that finds nothing is
 * passed over, and the document is written anew only when something was removed.
 */
import type { PdfAnnotDelete, PdfRect } from "../../../bridge/records/pdf.ts";
import { boundsOf, edgeDistance } from "../geometry.ts";
import { saveDoc, withPage } from "./documents.ts";
import { byPage, withChangeable } from "./passes.ts";
import type { PdfFile } from "./pdf-file.ts";
import { engine, readNumbers, readText } from "./pdfium.ts";

const FPDF_ANNOT_TEXT = 1;
const subtypes = new Map([
  ["highlight", 9],
  ["underline", 10],
  ["strikeout", 12],
  ["note", FPDF_ANNOT_TEXT],
]);
const tolerance = 2;

/** The file without these markups and notes; the very input when none of them is there. */
export function applyAnnotDeletes(
  file: PdfFile,
  deletes: readonly PdfAnnotDelete[],
): Promise<PdfFile> {
  return withChangeable(file, async document => {
    let removed = 0;
    for (const [index, wanted] of byPage(deletes)) {
      // A page that does not exist or load counts as 0.
      removed +=
        (await withPage(document, index, ({ page }) => removeMatchingAnnots(page, wanted))) ?? 0;
    }
    return removed ? saveDoc(document) : file;
  });
}

/** Takes at most one annotation for each request off an open page, and tells how many. */
export function removeMatchingAnnots(page: number, deletes: readonly PdfAnnotDelete[]): number {
  // Requests run one after another on the changing page, so two equal ones can take two equal
  // annotations.
  return deletes.filter(wanted => removeOne(page, wanted)).length;
}

function removeOne(page: number, wanted: PdfAnnotDelete): boolean {
  // Closes the handle before the answer is used, so it is not open while the annotation is
  // removed. A handle of 0 means there is none.
  const isWanted = (annot: number) => {
    if (!annot) return false;
    try {
      return matches(annot, wanted);
    } finally {
      engine.FPDFPage_CloseAnnot(annot);
    }
  };
  // The number alone is not enough, as it may belong to a different annotation.
  const isNumbered = isWanted(engine.EPDFPage_GetAnnotByObjectNumber(page, wanted.objNum));
  if (isNumbered && engine.EPDFPage_RemoveAnnotByObjectNumber(page, wanted.objNum)) return true;
  // Returns at the first match, so the shift of later indexes does no harm.
  for (let index = 0; index < engine.FPDFPage_GetAnnotCount(page); index++) {
    if (isWanted(engine.FPDFPage_GetAnnot(page, index)))
      return engine.FPDFPage_RemoveAnnot(page, index);
  }
  return false;
}

function matches(annot: number, { subtype, rect, contents }: PdfAnnotDelete): boolean {
  // A subtype missing from the map gives undefined, which equals no number.
  if (engine.FPDFAnnot_GetSubtype(annot) !== subtypes.get(subtype)) return false;
  const stored = readNumbers<PdfRect>("float", 4, at => engine.FPDFAnnot_GetRect(annot, at(0)));
  if (!stored) return false;
  // Readers give a note's icon a size of their own, from its top left corner.
  const compared = ([x0, y0, x1, y1]: PdfRect): PdfRect =>
    subtype === "note" ? [x0, y1, x0, y1] : [x0, y0, x1, y1];
  // A note asked for at [100, 700, 120, 720] and stored as [100, 702, 118, 720] is compared as
  // [100, 720, 100, 720] on both sides.
  if (edgeDistance(compared(boundsOf(stored)), compared(boundsOf(rect))) > tolerance) return false;
  const text = (buffer: number, length: number) =>
    engine.FPDFAnnot_GetStringValue(annot, "Contents", buffer, length);
  // A request without contents fits whatever the annotation says.
  return contents === undefined || readText("utf16le", text) === contents;
}
