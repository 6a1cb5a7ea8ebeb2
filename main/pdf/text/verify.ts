import type { PdfRect, PdfTextEdit } from "../../../bridge/records/pdf.ts";
import { withTextPage } from "../engine/documents.ts";
import { checkPages, type PdfVerifyIssue } from "../engine/passes.ts";
import { insideShare } from "../geometry.ts";
import { norm } from "./fold.ts";
import { listTextObjects, type PageTextObject } from "./objects.ts";
import { joinTexts, leftToRight, readingOrder } from "./order.ts";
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
      const missing = lines.find(
        line =>
          !readings.some(reading => reading.includes(line)) &&
          !(edit.rect && readingAt(edit.rect, objects, line).includes(line)),
      );
      return missing
        ? `replacement text missing from saved output ("${missing.slice(0, 20)}")`
        : [];
    });
  });
}

/** Formulas are drawn in any order, and their signs stand between the lines: this reads only what belongs to the line. */
function readingAt([x0, y0, x1, y1]: PdfRect, objects: readonly PageTextObject[], line: string) {
  const [width, height] = [x1 - x0, y1 - y0];
  // The new text may be longer than the old one.
  const area: PdfRect =
    width > height ? [x0 - 2, y0, x1 + width, y1] : [x0, y0 - height, x1, y1 + height];
  const own = objects.filter(
    ({ text, bounds }) => insideShare(bounds, area) >= 0.5 && line.includes(norm(text)),
  );
  return norm(joinTexts(leftToRight(own)));
}

/** Whether an object has new words of a line, much smaller or larger than the others. */
function hasLostSize(object: PageTextObject, edit: NewText): boolean {
  const { rect, fontSize, oldText = "", newFontSize, styleRuns, origin } = edit;
  if (!rect || !fontSize || newFontSize || styleRuns || origin) return false;
  const shown = insideShare(object.bounds, rect) >= 0.5 && shownSize(object);
  return Boolean(shown && isFarFrom(fontSize, shown) && !norm(oldText).includes(norm(object.text)));
}
