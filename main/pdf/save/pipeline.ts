/** From a file and a page's edits to the saved file. */
import type { PdfEditSkip, PdfEdits, PdfSkips } from "../../../bridge/records/pdf.ts";
import { savePdf } from "../../common/pdf/index.ts";
import { applyAnnotDeletes } from "../engine/annot-deletes.ts";
import { withDocument } from "../engine/documents.ts";
import { refuseIssues } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { applyImageEdits } from "../images/edits.ts";
import { verifyImageEdits } from "../images/find.ts";
import { applyTextEdits } from "../text/edits.ts";
import { verifyTextEdits } from "../text/verify.ts";
import { applyObjectEdits } from "./object-steps.ts";
import { openObjects } from "./open-objects.ts";

/**
 * Gives the saved file in pieces, some of which lie in the source. An edit that cannot be applied is skipped. One that
 * was applied and cannot be found again fails it all.
 */
export async function applyPdfEdits(
  source: PdfFile,
  edits: PdfEdits,
): Promise<PdfSkips & { pieces: Uint8Array[] }> {
  const { annotDeletes, textEdits, imageEdits } = edits;
  // Each step takes the file that the step before it gave. Without annotation deletes the source
  // itself goes on to the text step.
  const withoutMarks = annotDeletes?.length
    ? await applyAnnotDeletes(source, annotDeletes)
    : source;
  const texts = await applyTextEdits(withoutMarks, textEdits ?? []);
  const pictures = await applyImageEdits(texts.file, imageEdits ?? []);
  // From here on the file is held as one object document, so the changes to its texts and pictures
  // have to be finished by now.
  const document = await openObjects(pictures.file);
  const { order, skippedTextInserts, skippedPictures } = await applyObjectEdits(document, edits);
  const skips = {
    skippedTextEdits: logged("text edit", texts.skipped),
    skippedTextInserts: logged("text insert", skippedTextInserts),
    skippedImageEdits: [...pictures.skipped, ...skippedPictures],
  };
  const pieces = await savePdf(document);
  // A check that throws here keeps the pieces from the caller.
  await verifyPdfEdits(pieces, edits, skips, order);
  return { pieces, ...skips };
}

function logged(what: string, skips: PdfEditSkip[]): PdfEditSkip[] {
  for (const { pageIndex, reason } of skips) {
    console.warn(`[pdf] ${what} skipped on page ${pageIndex + 1}: ${reason}`);
  }
  return skips;
}

async function verifyPdfEdits(
  saved: readonly Uint8Array[],
  { textEdits = [], textInserts = [], imageEdits = [] }: PdfEdits,
  { skippedTextEdits, skippedTextInserts, skippedImageEdits }: PdfSkips,
  order: readonly number[],
): Promise<void> {
  // A skip names its edit by its place in the list as it was given, so this filter has to run
  // before any other shortens the list.
  const applied = <Edit>(list: Edit[], skips: PdfEditSkip[]) =>
    list.filter((_, index) => !skips.some(skip => skip.editIndex === index));
  // `order` lists the old page indexes in their new order. With [2, 0] an edit of page 2 is sought
  // on page 0, and one of page 1 gets -1 and is dropped with its page.
  const asSaved = <Edit extends { pageIndex: number }>(list: Edit[]) =>
    list
      .map(edit => ({ ...edit, pageIndex: order.indexOf(edit.pageIndex) }))
      .filter(edit => edit.pageIndex >= 0);

  // Skips of text edits are matched by page and old text, the two things by which applyTextEdits
  // names them. A moved text keeps its wording, so it is sought by its old text.
  const changed = textEdits
    .filter(
      edit =>
        !skippedTextEdits.some(
          skip => skip.pageIndex === edit.pageIndex && skip.oldText === edit.oldText,
        ),
    )
    .map(edit => (edit.translate ? { ...edit, newText: edit.oldText } : edit));
  const inserted = applied(textInserts, skippedTextInserts).map(({ pageIndex, text }) => ({
    pageIndex,
    newText: text,
  }));
  // A deleted picture leaves nothing to be found.
  const pictures = applied(imageEdits, skippedImageEdits).filter(
    edit => edit.kind !== "deleteImage",
  );
  const [texts, places] = [asSaved([...changed, ...inserted]), asSaved(pictures)];
  if (!texts.length && !places.length) return;
  refuseIssues(
    await withDocument(saved, async document => [
      ...(await verifyTextEdits(document, texts)),
      ...(await verifyImageEdits(document, places)),
    ]),
  );
}
