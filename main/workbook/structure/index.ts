/*
 * Carries row, column, merge and format operations through one worksheet's XML, then into the
 * parts of the package that point at its cells. The worksheet is rewritten first, since the step
 * for drawings and tables reads it again, and the later steps take just the shifts that insert,
 * remove or move.
 */
import type { PackageOverlay } from "../package/overlay.ts";
import type { StructuralOp } from "../records/cell-edits.ts";
import { describeShift } from "../references/shift.ts";
import type { SheetPart } from "../sheets/sheet-list.ts";
import type { StyleResolver } from "../styles/interner.ts";
import { joinWorksheet, splitWorksheet, type Worksheet } from "../worksheet/frame.ts";
import { shiftControlParts } from "./controls.ts";
import { applyColumnRangeOp, applyRowRangeOp, refreshOutlineSummary } from "./formats.ts";
import { applyMergeOp } from "./merges.ts";
import { shiftNotes } from "./notes.ts";
import { shiftAnchoredParts, shiftOtherParts } from "./other-parts.ts";
import { shiftWorksheet } from "./worksheet.ts";

/** A worksheet after operations on its rows, columns and merged areas, each on the result of the one before. */
export function applyStructuralOps(
  xml: string,
  ops: readonly StructuralOp[],
  sheetName: string,
  resolveStyle: StyleResolver,
): string {
  const apply = (sheet: Worksheet, op: StructuralOp): Worksheet => {
    // The shape of an operation picks its path: an `index` means a shift, a `range` a merge or
    // unmerge, and the rest format a span of rows or columns.
    if ("index" in op) return shiftWorksheet(sheet, describeShift(op), sheetName);
    if ("range" in op) return { ...sheet, frame: applyMergeOp(sheet.frame, op) };
    if (op.kind.startsWith("set-row")) return { ...sheet, rows: applyRowRangeOp(sheet.rows, op) };
    return { ...sheet, frame: applyColumnRangeOp(sheet.frame, op, resolveStyle) };
  };
  const sheet = ops.reduce(apply, splitWorksheet(xml));
  // The outline summary is worked out once, from the finished sheet, and only when some operation
  // set a level.
  return joinWorksheet(ops.some(op => "level" in op) ? refreshOutlineSummary(sheet) : sheet);
}

/** Applies a sheet's operations, and carries them into everything in the workbook that names its cells. */
export async function restructureSheet(
  overlay: PackageOverlay,
  sheet: SheetPart,
  ops: readonly StructuralOp[],
  resolveStyle: StyleResolver,
): Promise<void> {
  await overlay.edit(sheet.path, xml => applyStructuralOps(xml, ops, sheet.name, resolveStyle));
  // Merges go along too, since a table can refuse one; operations with a `start` change formats
  // and move no cells.
  if (ops.some(op => !("start" in op))) await shiftAnchoredParts(overlay, sheet, ops);
  const shifts = ops.filter(op => "index" in op).map(describeShift);
  if (shifts.length === 0) return;
  await shiftNotes(overlay, sheet.path, shifts);
  await shiftControlParts(overlay, sheet, shifts);
  await shiftOtherParts(overlay, sheet, shifts);
}
