import { tooLargeMessage } from "../cells/writes.ts";
import { Refusal } from "../errors.ts";
import { type ArchiveSourceReader, PackageOverlay, type SavePlan } from "../package/overlay.ts";
import type { WorkbookEdits } from "../records/save.ts";
import { SaveSheets } from "../sheets/index.ts";
import { planSheets } from "../sheets/plan.ts";
import { StyleSheetInterner } from "../styles/interner.ts";
import { ensureStylesheet } from "../styles/stylesheet.ts";
import { checkCombination } from "./guards.ts";
import type { SaveJob } from "./job.ts";
import { steps } from "./steps.ts";

/**
 * The plan that turns a package into one with the edits. Nothing is written; an edit that cannot be
 * stored faithfully fails the whole call, with a message for the user.
 *
 * @param edits A validated save request, or any of its families. Cells are named by their place after the
 *   row and column operations, and formulas name sheets as they are called after the save.
 * @param sheetNames For the id of each sheet of the package, its name there.
 */
export async function applyWorkbookEdits(
  source: ArchiveSourceReader,
  edits: WorkbookEdits,
  sheetNames: ReadonlyMap<string, string>,
): Promise<SavePlan> {
  checkCombination(edits);
  const plan = planSheets(sheetNames, edits.sheetOps ?? []);
  const overlay = await PackageOverlay.over(source);
  try {
    const sheets = await SaveSheets.begin(overlay, plan);
    await withStyles(overlay, edits, async styles => {
      for (const step of steps) await step({ edits, overlay, sheets, styles });
    });
    return await overlay.toPlan();
  } catch (error) {
    const outgrown = error instanceof RangeError && error.message === "Invalid string length";
    throw outgrown ? new Refusal(tooLargeMessage, "TOO_LARGE", { cause: error }) : error;
  }
}

/** Lends the stylesheet, and writes back what it gained. A save that formats nothing neither reads nor needs one. */
async function withStyles(
  overlay: PackageOverlay,
  edits: WorkbookEdits,
  use: (styles: SaveJob["styles"]) => Promise<void>,
): Promise<void> {
  const needed =
    edits.cfStates?.length ||
    edits.edits?.some(edit => edit.style) ||
    edits.structuralOps?.some(op => "style" in op);
  if (!needed) return use({ resolveStyle: base => base, internDxf: () => 0 });
  const path = await ensureStylesheet(overlay);
  const interner = new StyleSheetInterner(await overlay.readText(path));
  await use(interner);
  await overlay.edit(path, () => interner.serialize());
}
