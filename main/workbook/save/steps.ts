/*
 * Carries out a save as a fixed list of steps that run one after another over one shared job. Each
 * step picks its own families of edits from the request, finds their sheets through bySheet or
 * withSheet, and changes parts in the overlay, where later steps see the result. Sheet parts come
 * first, then the sheet list, then the settings of the workbook. A step with nothing to do mostly
 * falls through its empty loops, so the order in the list matters more than any condition.
 */
import { applyHyperlinkEdits } from "../annotations/hyperlinks.ts";
import { applyNoteState } from "../annotations/notes.ts";
import { applySparklineAdditions } from "../annotations/sparklines.ts";
import { dropCalculationChain, setFullCalcOnLoad } from "../cells/recalculation.ts";
import { fitRows, writeCells, writeFormulaValues } from "../cells/writes.ts";
import { applyChartPartEdit } from "../charts/edits.ts";
import { ThemeError } from "../errors.ts";
import { workbookPath } from "../package/overlay.ts";
import { usualPaths } from "../package/parts.ts";
import { relatedParts } from "../package/relationships.ts";
import { addPivot } from "../pivots/additions.ts";
import { applyPivotRefreshUpdate, setRefreshOnLoad } from "../pivots/refresh.ts";
import { describeShift } from "../references/shift.ts";
import { applyConditionalFormats } from "../rules/conditional-formats.ts";
import { applyFilterState } from "../rules/filter.ts";
import { applyDataValidations } from "../rules/validations.ts";
import { applyDefinedNames } from "../settings/defined-names.ts";
import { applyPageSetupState } from "../settings/page-setup.ts";
import { applyPrintNames } from "../settings/print-names.ts";
import {
  applyProtectedRanges,
  applySheetProtection,
  applyWorkbookProtection,
} from "../settings/protection.ts";
import { applyThemeState } from "../settings/theme.ts";
import { dropFormulasOf, withoutDoomedFormulas } from "../structure/doomed-formulas.ts";
import { restructureSheet } from "../structure/index.ts";
import { addTable } from "../tables/additions.ts";
import {
  type ColumnRenames,
  renameColumnReferences,
  renameTableColumns,
} from "../tables/headers.ts";
import { addVisual } from "../visuals/additions.ts";
import { applyVisualEdits } from "../visuals/edits.ts";
import { editFrame } from "../worksheet/frame.ts";
import { countsFrom1904 } from "../worksheet/serial-dates.ts";
import { bySheet, type SaveJob, withSheet } from "./job.ts";

/**
 * A save, in its order. Rows and columns move before anything is written, so every other edit names
 * cells by their final place; sheets are removed and renamed late, so that the new formulas count too.
 */
export const steps: readonly ((job: SaveJob) => Promise<void>)[] = [
  dropDoomedFormulas,
  moveRowsAndColumns,
  growPivots,
  writeAllCells,
  writeHeights,
  writeResults,
  writeSheetStates,
  writeDrawings,
  writeSheetObjects,
  finishSheets,
  writeWorkbookStates,
  addPivots,
  askForRecalculation,
];

async function dropDoomedFormulas({ edits, overlay, sheets }: SaveJob): Promise<void> {
  // Keeps the operations that act on a block of rows or columns; merges, for example, carry a
  // range and no index.
  const ops = edits.structuralOps?.filter(op => "index" in op) ?? [];
  // Also returns when there are no such operations, since every is true for an empty list.
  // Inserting or taking rows alone needs no such pass.
  if (ops.every(op => /^(insert|take)-/.test(op.kind))) return;
  for (const path of sheets.leavingPaths) await dropFormulasOf(overlay, path);
  const { edits: cells = [], bulkConstantFills: fills = [] } = edits;
  // Three kinds of record are grouped together so that each sheet is edited once. They are told
  // apart again by a field: kind for an operation, writeValue for a cell edit, startRow for a
  // fill. A record type that gains one of these fields would end up in the wrong list.
  for (const [{ path }, changes] of bySheet(sheets, [...ops, ...cells, ...fills])) {
    const shifts = changes.filter(change => "kind" in change).map(describeShift);
    const writes = {
      edits: changes.filter(change => "writeValue" in change),
      fills: changes.filter(change => "startRow" in change),
    };
    await overlay.edit(path, xml => withoutDoomedFormulas(xml, shifts, writes));
  }
}

async function moveRowsAndColumns({ edits, overlay, sheets, styles }: SaveJob): Promise<void> {
  // Grouping keeps the given order, so the operations of one sheet arrive in the order of the
  // request.
  for (const [sheet, ops] of bySheet(sheets, edits.structuralOps))
    await restructureSheet(overlay, sheet, ops, styles.resolveStyle);
}

/** Before any cell is written, since a pivot may grow only over cells that the file has empty. */
async function growPivots({ edits, overlay, sheets }: SaveJob): Promise<void> {
  for (const [sheet, update] of withSheet(sheets, edits.pivotRefreshUpdates)) {
    const { relayout } = update;
    // The update names its source sheet by id, while the layout also needs the name. Without a
    // relayout the value stays undefined.
    const layout = relayout && {
      ...relayout,
      sourceSheetName: sheets.nameOf(relayout.sourceSheetId),
    };
    await applyPivotRefreshUpdate(overlay, sheet.path, { ...update, relayout: layout });
  }
  // These are paths of parts and not sheet ids, so no sheet is looked up and none is left out.
  for (const path of edits.pivotCacheRefreshPaths ?? []) await overlay.edit(path, setRefreshOnLoad);
}

async function writeAllCells({ edits, overlay, sheets, styles }: SaveJob): Promise<void> {
  const fills = new Map(
    bySheet(sheets, edits.bulkConstantFills).map(([{ path }, list]) => [path, list]),
  );
  const cells = new Map(bySheet(sheets, edits.edits).map(([{ path }, list]) => [path, list]));
  const renamed: ColumnRenames[] = [];
  // The set joins the sheets of both maps, so a sheet with fills and edits is written once, with
  // both in the same call.
  for (const path of new Set([...fills.keys(), ...cells.keys()])) {
    const given = { fills: fills.get(path) ?? [], edits: cells.get(path) ?? [] };
    // Writing over a table's header cell can rename its column. The corrections that come back are
    // added after the given edits and written with them.
    const { corrections, renames } = await renameTableColumns(overlay, path, given);
    const writes = { ...given, edits: given.edits.concat(corrections) };
    overlay.write(path, writeCells(await overlay.readText(path), writes, styles.resolveStyle));
    renamed.push(...renames);
  }
  // Waits until all sheets have their cells, so that formulas written by this same save are there
  // when the references are renamed.
  for (const renames of renamed) await renameColumnReferences(overlay, renames);
}

async function writeHeights({ edits, overlay, sheets }: SaveJob): Promise<void> {
  for (const [{ path }, fitted] of bySheet(sheets, edits.fittedRows))
    await overlay.edit(path, xml => fitRows(xml, fitted));
}

/** Results alone are no reason to rewrite a sheet: they go into those that the save edits anyway. */
async function writeResults({ edits, overlay, sheets }: SaveJob): Promise<void> {
  if (!edits.formulaValues?.length) return;
  // The families that count as editing a sheet. One that is not listed, such as noteStates or
  // tableAdditions, does not bring results along; a new family that should do so has to be added
  // here.
  const families = [
    edits.edits,
    edits.bulkConstantFills,
    edits.structuralOps,
    edits.filterStates,
    edits.hyperlinkEdits,
    edits.cfStates,
    edits.dvStates,
    edits.sheetProtections,
    edits.pageSetupStates,
    edits.protectedRangeStates,
  ];
  const edited = new Set<string>();
  for (const family of families) for (const { sheetId } of family ?? []) edited.add(sheetId);
  // All values of a group share one sheet, so the first is enough to find its id. With an edit on
  // S and a result for T, T is left as it is.
  for (const [sheet, values] of bySheet(sheets, edits.formulaValues))
    if (values[0] && edited.has(values[0].sheetId))
      await overlay.edit(sheet.path, xml => writeFormulaValues(xml, values));
}

async function writeSheetStates({ edits, overlay, sheets, styles }: SaveJob): Promise<void> {
  // Runs a synchronous change on the frame of each sheet named by the states, one state after
  // another.
  const inFrames = async <T extends { sheetId: string }>(
    states: T[] | undefined,
    apply: (frame: string, state: T) => string,
  ) => {
    for (const [sheet, state] of withSheet(sheets, states))
      await overlay.edit(sheet.path, xml => editFrame(xml, frame => apply(frame, state)));
  };
  // Read ahead because the functions applied to a frame are synchronous and cannot fetch the
  // workbook themselves.
  const date1904 = countsFrom1904(await overlay.readText(workbookPath));
  for (const [sheet, links] of bySheet(sheets, edits.hyperlinkEdits))
    await applyHyperlinkEdits(overlay, sheet.path, links);
  await inFrames(edits.cfStates, (frame, { rules }) =>
    applyConditionalFormats(frame, rules, styles.internDxf),
  );
  await inFrames(edits.dvStates, (frame, { rules }) =>
    applyDataValidations(frame, rules, { date1904 }),
  );
  await inFrames(edits.sheetProtections, (frame, state) =>
    applySheetProtection(frame, state.protected),
  );
  await inFrames(edits.protectedRangeStates, (frame, { ranges }) =>
    applyProtectedRanges(frame, ranges),
  );
  await inFrames(edits.pageSetupStates, applyPageSetupState);
  // The filter gets the whole sheet and not just its frame, since its state also says which rows
  // are hidden.
  for (const [sheet, state] of withSheet(sheets, edits.filterStates))
    await overlay.edit(sheet.path, xml => applyFilterState(xml, state));
}

async function writeDrawings({ edits, overlay, sheets }: SaveJob): Promise<void> {
  // Chart edits name the chart's part directly, so they do not depend on a sheet being found.
  for (const edit of edits.chartEdits ?? [])
    await overlay.edit(edit.chartPath, xml => applyChartPartEdit(xml, edit));
  // Existing visuals are named by drawing and index, so they are edited before new ones join the
  // drawings.
  await applyVisualEdits(overlay, edits.visualEdits ?? []);
  for (const [sheet, addition] of withSheet(sheets, edits.visualAdditions))
    await addVisual(overlay, sheet.path, addition);
}

async function writeSheetObjects({ edits, overlay, sheets }: SaveJob): Promise<void> {
  for (const [sheet, { notes }] of withSheet(sheets, edits.noteStates))
    await applyNoteState(overlay, sheet.path, notes);
  for (const [sheet, table] of withSheet(sheets, edits.tableAdditions))
    await addTable(overlay, sheet.path, table);
  // The groups of one sheet go in together, with a single edit of its frame.
  for (const [sheet, groups] of bySheet(sheets, edits.sparklineAdditions))
    await overlay.edit(sheet.path, xml =>
      editFrame(xml, frame => applySparklineAdditions(frame, groups)),
    );
}

async function finishSheets({
  edits: { sheetOps = [], sheetOrder = [] },
  overlay,
  sheets,
}: SaveJob): Promise<void> {
  // Renaming or hiding leaves the same sheets in the same order; every other kind counts as a
  // change of the list.
  const listChanges = sheetOps.some(
    ({ kind }) => kind !== "rename-sheet" && kind !== "set-sheet-hidden",
  );
  // The overlay is asked what has been touched so far, so this has to come after the steps that
  // write cells and sheet states. The order of computing names cells by sheet and could be stale
  // after either change.
  if (listChanges || overlay.touches(usualPaths.worksheet)) await dropCalculationChain(overlay);
  if (sheetOps.length > 0) await sheets.finish(sheetOrder);
}

async function writeWorkbookStates({ edits, overlay, sheets }: SaveJob): Promise<void> {
  const { definedNamesState, workbookProtectionState, themeState } = edits;
  if (definedNamesState)
    await overlay.edit(workbookPath, xml => applyDefinedNames(xml, definedNamesState));
  if (workbookProtectionState)
    await overlay.edit(workbookPath, xml =>
      applyWorkbookProtection(xml, workbookProtectionState.lockStructure),
    );
  // The page setup is used a second time here, because print areas and titles are stored as
  // defined names in the workbook. They go in after the edited names, and under the name the sheet
  // has after the save.
  for (const [sheet, state] of withSheet(sheets, edits.pageSetupStates))
    await overlay.edit(workbookPath, xml => applyPrintNames(xml, sheet.finalName, state));
  if (!themeState) return;
  // The theme is found through the workbook's relationships, not by a fixed path. Even an empty
  // theme state needs one and is refused without it.
  const [theme] = await relatedParts(overlay, workbookPath, "theme");
  if (!theme)
    throw new ThemeError("The workbook has no theme part — theme changes cannot be saved.");
  await overlay.edit(theme, xml => applyThemeState(xml, themeState));
}

async function addPivots({ edits, overlay, sheets }: SaveJob): Promise<void> {
  // A new pivot is never combined with sheet operations, which checkCombination refuses, so no
  // rename is pending when the source's name is looked up.
  for (const [sheet, pivot] of withSheet(sheets, edits.pivotAdditions))
    await addPivot(overlay, sheet.path, {
      ...pivot,
      sourceSheetName: sheets.nameOf(pivot.sourceSheetId),
    });
}

function askForRecalculation({ overlay }: SaveJob): Promise<void> {
  // Has no condition, so a save without any edits still rewrites the workbook part.
  return overlay.edit(workbookPath, setFullCalcOnLoad);
}
