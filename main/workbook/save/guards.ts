/*
 * Stops a save whose edits would conflict, by looking only at which families and sheets the
 * request names. It throws at the first conflict it finds and otherwise returns nothing.
 */
import { DefinedNameError, Refusal } from "../errors.ts";
import type { WorkbookEdits } from "../records/save.ts";

/** Refuses edits that cannot be saved together, because one would move what the other names. */
export function checkCombination(edits: WorkbookEdits): void {
  const { pivotAdditions = [], tableAdditions = [], sheetOps = [] } = edits;
  // These two kinds do not count as restructuring here, so they may accompany a new pivot, a new
  // table or defined-name edits.
  const structuralOps = (edits.structuralOps ?? []).filter(
    ({ kind }) => kind !== "take-rows" && kind !== "give-rows",
  );
  const restructured = new Set(structuralOps.map(op => op.sheetId));
  if (pivotAdditions.length > 0 && sheetOps.length > 0)
    throw new Refusal(
      "A new pivot cannot be saved together with sheet management changes — save the pivot first.",
      "SAVE_BETWEEN",
    );
  if (
    pivotAdditions.some(
      pivot => restructured.has(pivot.sheetId) || restructured.has(pivot.sourceSheetId),
    )
  )
    throw new Refusal(
      "A new pivot cannot be saved together with row/column changes on its sheets — save the pivot first.",
      "SAVE_BETWEEN",
    );
  if (tableAdditions.some(table => restructured.has(table.sheetId)))
    throw new Refusal(
      "A new table cannot be saved together with row/column changes on its sheet — save the table first.",
      "SAVE_BETWEEN",
    );
  // The presence of the state is enough: it conflicts even when its list of names is empty.
  if (edits.definedNamesState && structuralOps.length + sheetOps.length > 0)
    throw new DefinedNameError(
      "Defined-name edits cannot be saved together with row/column or sheet changes — save one of them first.",
      "SAVE_BETWEEN",
    );
}
