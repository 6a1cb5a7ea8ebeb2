import { SheetPlanError } from "../errors.ts";
import type { SheetOp } from "../records/cell-edits.ts";
import { validateSheetName } from "./sheet-list.ts";

/** What a save does with one sheet, however many operations led there. */
export interface PlannedSheet {
  /** Its name in the file; absent for a sheet that the save adds. */
  readonly oldName?: string;
  /** The name in the file of the sheet that it is a copy of. */
  readonly sourceName?: string;
  name: string;
  hidden?: boolean;
  removed?: boolean;
}

/** Every sheet by its id, those of the file first. */
export type SheetPlan = ReadonlyMap<string, Readonly<PlannedSheet>>;

export const unknownSheet = (sheetId: string) => new Error(`Unknown worksheet ${sheetId}.`);

/** Folds the operations of a save into what becomes of each sheet, and checks the names that result. */
export function planSheets(
  sheetNames: ReadonlyMap<string, string>,
  ops: readonly SheetOp[],
): SheetPlan {
  const plan = new Map<string, PlannedSheet>(
    [...sheetNames].map(([id, name]) => [id, { oldName: name, name }]),
  );
  for (const op of ops) {
    if (op.kind === "reorder-sheets") continue;
    const sheet = plan.get(op.sheetId);
    if (op.kind === "add-sheet" || op.kind === "duplicate-sheet") {
      if (sheet?.oldName !== undefined)
        throw new SheetPlanError(`The id ${op.sheetId} of a new sheet is taken.`);
      const sourceName = "sourceSheetId" in op ? sheetNames.get(op.sourceSheetId) : undefined;
      if ("sourceSheetId" in op && sourceName === undefined)
        throw new Error(`Unknown duplicate source ${op.sourceSheetId}.`);
      plan.set(op.sheetId, { name: op.name, sourceName });
    } else if (!sheet) throw unknownSheet(op.sheetId);
    else if (op.kind === "rename-sheet") sheet.name = op.newName;
    else if (op.kind === "set-sheet-hidden") sheet.hidden = op.hidden;
    else sheet.removed = true;
  }
  checkNames([...plan.values()]);
  return plan;
}

/** Names that differ only in case clash; a clash that the file has already is left alone. */
function checkNames(sheets: readonly PlannedSheet[]): void {
  for (const sheet of sheets.filter(({ name, oldName }) => name !== oldName)) {
    validateSheetName(sheet.name);
    if (sheet.removed && sheet.oldName !== undefined)
      throw new SheetPlanError(
        `Sheet "${sheet.oldName}" cannot be renamed and removed in one save.`,
      );
    const clashes = (other: PlannedSheet) =>
      other !== sheet && !other.removed && other.name.toLowerCase() === sheet.name.toLowerCase();
    if (!sheet.removed && sheets.some(clashes))
      throw new SheetPlanError("Two sheets would end up with the same name — aborted.");
  }
}
