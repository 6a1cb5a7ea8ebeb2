import { withTextPage } from "../engine/documents.ts";
import { checkPages, type PdfVerifyIssue } from "../engine/passes.ts";
import { norm } from "./fold.ts";
import { listTextObjects } from "./objects.ts";
import { joinTexts, readingOrder } from "./order.ts";

/** The new texts of which a line cannot be read back from their pages, however it is spaced. */
export function verifyTextEdits(
  document: number,
  texts: readonly { pageIndex: number; newText: string }[],
): Promise<PdfVerifyIssue[]> {
  return checkPages(document, texts, async ({ page }, checks) => {
    const objects = await withTextPage(page, textPage => listTextObjects(page, textPage));
    const readings = [objects, readingOrder(objects)].map(order => norm(joinTexts(order)));
    return checks.flatMap(({ newText }) => {
      const lines = newText.split("\n").map(norm);
      const missing = lines.find(line => !readings.some(reading => reading.includes(line)));
      return missing
        ? `replacement text missing from saved output ("${missing.slice(0, 20)}")`
        : [];
    });
  });
}
