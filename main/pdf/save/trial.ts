/*
 * Tries edits on an open document and answers with the first obstacle, or null, but gives no file
 * back. Inserts are only asked whether they can be written, before the file is opened. Then texts
 * are changed, pictures after them, and the changed texts are sought in the same document. What
 * fails on the way is thrown to one catch, which turns it into an obstacle too.
 */
import type { PdfEdits, PdfObstacle } from "../../../bridge/records/pdf.ts";
import { failedReply } from "../../common/failures.ts";
import { withDocument } from "../engine/documents.ts";
import { editPages, refuseIssues } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { changePictures } from "../images/edits.ts";
import { isAddition, requireWritable } from "../objects/additions.ts";
import { changeTexts } from "../text/edits.ts";
import { verifyTextEdits } from "../text/verify.ts";

type ContentEdits = Pick<PdfEdits, "textEdits" | "textInserts" | "imageEdits">;

/** Why a save could not change the text and the pictures of pages like this; null when it can. */
export async function obstacleTo(
  file: PdfFile,
  { textEdits = [], textInserts = [], imageEdits = [] }: ContentEdits,
): Promise<PdfObstacle | null> {
  try {
    for (const insert of textInserts) await requireWritable(insert);
    if (!textEdits.length && !imageEdits.length) return null;
    return await withDocument(file, async document => {
      const texts = await editPages(document, textEdits, changeTexts);
      const pictures = imageEdits.filter(edit => !isAddition(edit));
      const { skipped } = await editPages(document, pictures, changePictures);
      // A skipped text comes before a skipped picture, and later ones go unreported.
      const [first] = [...texts.skipped, ...skipped];
      if (first) return first.why;
      const changed = textEdits.filter(edit => !edit.translate);
      refuseIssues(await verifyTextEdits(document, changed));
      return null;
    });
  } catch (error) {
    const { error: reason, code } = failedReply(error);
    return { reason, code: code === "PAGES_WOULD_CHANGE" ? "PAGE_FIXED" : code } as PdfObstacle;
  }
}
