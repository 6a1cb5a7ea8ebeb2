import type { PdfTextEdit } from "../../../bridge/records/pdf.ts";
import { withTextPage } from "../engine/documents.ts";
import { checkPages, type PdfVerifyIssue } from "../engine/passes.ts";
import { insideShare } from "../geometry.ts";
import { norm } from "./fold.ts";
import { listTextObjects, type PageTextObject } from "./objects.ts";
import { joinTexts, readingOrder } from "./order.ts";
import { isFarFrom, shownSize } from "./shown-size.ts";

type NewText = Pick<PdfTextEdit, "pageIndex" | "newText"> & Partial<PdfTextEdit>;

/** The new texts of which a line cannot be read back from their pages, however it is spaced, or is no longer as high. */
export function verifyTextEdits(
  document: number,
  texts: readonly NewText[],
): Promise<PdfVerifyIssue[]> {
  return checkPages(document, texts, async ({ page }, checks) => {
    const objects = await withTextPage(page, textPage => listTextObjects(page, textPage));
    const readings = [objects, readingOrder(objects)].map(order => norm(joinTexts(order)));
    return checks.flatMap(edit => {
      const { newText } = edit;
      if (objects.some(object => hasLostSize(object, edit)))
        return `replacement text in another size ("${newText.slice(0, 20)}")`;
      const lines = newText.split("\n").map(norm);
      const missing = lines.find(line => !readings.some(reading => reading.includes(line)));
      return missing
        ? `replacement text missing from saved output ("${missing.slice(0, 20)}")`
        : [];
    });
  });
}

/** Whether an object has new words of a line, much smaller or larger than the others. */
function hasLostSize(object: PageTextObject, edit: NewText): boolean {
  const { rect, fontSize, oldText = "", newFontSize, styleRuns, origin } = edit;
  if (!rect || !fontSize || newFontSize || styleRuns || origin) return false;
  const shown = insideShare(object.bounds, rect) >= 0.5 && shownSize(object);
  return Boolean(shown && isFarFrom(fontSize, shown) && !norm(oldText).includes(norm(object.text)));
}
