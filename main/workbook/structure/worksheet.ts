/*
 * Rewrites the rows and the frame of a worksheet for one shift of its rows or columns. Shared
 * formulas that the shift would bend are written out first, while cells still have their old
 * positions; then cells move, formula texts follow, and last come the ranges that formula tags
 * fill. The order matters, since formula texts are shifted under the row index that their row has
 * already reached. Steps that cannot keep the content whole throw, so the caller gets either a
 * complete new worksheet or an error.
 */
import { editSpans, ownAttribute, sliceOf, withAttributes } from "../../common/xml/patch.ts";
import { StructureEditError } from "../errors.ts";
import { columnLetters, parseRangeRef } from "../references/a1.ts";
import {
  type FormulaScope,
  shiftFormulaReferences,
  translateFormula,
} from "../references/formula.ts";
import { heightOf } from "../references/ranges.ts";
import { relativeDistances } from "../references/rule-formulas.ts";
import {
  type AxisShift,
  movesWhole,
  shiftIndex,
  shiftPlainReference,
  spanOf,
  withoutJoining,
} from "../references/shift.ts";
import type { Worksheet } from "../worksheet/frame.ts";
import { cellsOf, rowsOf, withPositions } from "../worksheet/rows.ts";
import { type SharedFormula, unshareFormulas } from "../worksheet/shared-formulas.ts";
import { shiftSheetControls } from "./controls.ts";
import { shiftFormulas, shiftSheetReferences } from "./ranges.ts";

/** A worksheet after its own rows or columns were inserted, removed or moved. */
export function shiftWorksheet(sheet: Worksheet, shift: AxisShift, sheetName: string): Worksheet {
  const scope = { sheetName, qualifiedOnly: false };
  // The moving steps rewrite r attributes that are already there, so rows and cells need explicit
  // positions before anything else happens.
  const rows = unshareBentFormulas(withPositions(sheet.rows), shift, scope);
  const moved = shift.axis === "row" ? shiftRows(rows, shift) : shiftColumns(rows, shift);
  const followed = editSpans(moved, [...rowsOf(moved)], (xml, _, { index }) =>
    shiftFormulas(xml, shift, { ...scope, row: index }),
  );
  return {
    rows: shiftFormulaRanges(followed, withoutJoining(shift)),
    frame: shiftSheetReferences(shiftSheetControls(sheet.frame, shift, scope), shift, scope),
  };
}

/** Writes out the shared formulas that one text could no longer stand for after the shift. */
export function unshareBentFormulas(rows: string, shift: AxisShift, scope: FormulaScope): string {
  return unshareFormulas(rows, group => isBent(group, shift, scope));
}

/**
 * A group holds when its cells go one way together, and so do all the cells that each relative reference reaches. Where
 * rows join a list, some cells of a group may read it to that end and others not.
 */
function isBent(
  { formula, origin, range }: SharedFormula,
  shift: AxisShift,
  scope: FormulaScope,
): boolean {
  const own = spanOf(range, shift.axis);
  const distances = relativeDistances(formula, origin[shift.axis], shift.axis, scope);
  // Distance 0 stands for the group's own cells. It is left out when only qualified references
  // count, because the cells themselves then stay where they are.
  if (!scope.qualifiedOnly) distances.push(0);
  // Each distance slides the group's span to the cells that one reference reaches. A group on rows
  // 5 to 8 that refers three rows up reaches 2 to 5; if rows from 4 on move down, that span is
  // torn and the group is bent.
  const reached = distances.map(distance => ({
    start: own.start + distance,
    end: own.end + distance,
  }));
  if (reached.some(span => !movesWhole(span, shift))) return true;
  if (!shift.joins) return false;
  // Gives the formula as it stands in one row of the group, shifted under the row's new index, or
  // its old one if the row goes.
  const readAt = (row: number) =>
    shiftFormulaReferences(translateFormula(formula, row - origin.row, 0), shift, {
      ...scope,
      row: scope.qualifiedOnly ? undefined : (shiftIndex(row, shift) ?? row),
    });
  // Two ways to each row are compared: translate and then shift, or shift at the origin and then
  // translate. One differing row is enough to show that a single text no longer serves the group.
  const shared = readAt(origin.row);
  return Array.from({ length: heightOf(range) }, (_, i) => range.startRow + i).some(
    row => readAt(row) !== translateFormula(shared, row - origin.row, 0),
  );
}

/**
 * The g flag does no harm in a shared constant here, as matchAll works on a copy and replace
 * resets lastIndex; test or exec would carry a position from call to call.
 */
const formulaWithRange = /<f\s[^>]*\bref=["']([^"']*)[^>]*>/g;
const lostAnchor = () =>
  new StructureEditError(
    "Deletion would remove a shared formula anchor — aborted.",
    "SHARED_FORMULA",
  );

/** The new index of a row or cell. Content is never pushed off the sheet, nor a formula taken from cells that stay. */
function placeOf(xml: string, index: number, shift: AxisShift): number | null {
  const moved = shiftIndex(index, shift);
  if (moved !== null) return moved;
  // Content means a value, a formula or an inline string. An empty cell that merely carries a
  // format may drop off the edge without an error.
  if (!shift.deleted && /<(?:v|f|is)[\s/>]/.test(xml))
    throw new StructureEditError(
      "Inserting here would push cells with content off the edge of the sheet — aborted.",
      "OFF_THE_SHEET",
    );
  // An anchor may go only if its whole range goes with it. With an anchor in A2 that fills A2:A5,
  // deleting row 2 throws, while deleting rows 2 to 5 passes.
  if (xml.matchAll(formulaWithRange).some(([, ref = ""]) => shiftPlainReference(ref, shift)))
    throw lostAnchor();
  return null;
}

/**
 * Matches the number in the r attribute of a row and of its cells, with any column letters kept in
 * the named group. A row moved to index 9 turns B7 into B10, as indexes count from zero.
 */
const rowNumber = /(?<before><(?:row|c)\s(?:[^>]*?\s)??r=["'][A-Z]*)\d+/g;

function shiftRows(rows: string, shift: AxisShift): string {
  const renumber = (xml: string, index: number) => {
    const moved = placeOf(xml, index, shift);
    return moved === null
      ? ""
      : moved === index
        ? xml
        : xml.replace(rowNumber, `$<before>${moved + 1}`);
  };
  const placed = [...rowsOf(rows)];
  if (!shift.swap) return editSpans(rows, placed, (xml, _, { index }) => renumber(xml, index));
  // The move joins the rows anew and loses whatever stands between them, so anything there but
  // whitespace stops it.
  if (editSpans(rows, placed, () => "").trim() !== "")
    throw new StructureEditError("sheetData holds content other than rows — move aborted.");
  // Renumbering alone would leave the rows out of ascending order in the XML, so they are sorted
  // by their new index first.
  return placed
    .sort((a, b) => (shiftIndex(a.index, shift) ?? 0) - (shiftIndex(b.index, shift) ?? 0))
    .map(row => renumber(sliceOf(rows, row), row.index))
    .join("");
}

function shiftColumns(rows: string, shift: AxisShift): string {
  return editSpans(rows, [...rowsOf(rows)], row => {
    const cells = [...cellsOf(row).filter(({ index }) => shiftIndex(index, shift) !== index)];
    if (cells.length === 0) return row;
    const shifted = editSpans(row, cells, (cell, _, { index }) => {
      const moved = placeOf(cell, index, shift);
      if (moved === null) return "";
      // Points just past the opening quote of r, where the column letters begin. Exactly the old
      // letters are cut, so Z3 moved one column right becomes AA3 although the name grows longer.
      const start = cell.search(/\sr=/) + ' r="'.length;
      return (
        cell.slice(0, start) +
        columnLetters(moved) +
        cell.slice(start + columnLetters(index).length)
      );
    });
    // The spans attribute is an optional hint about the columns in use. It would be out of date
    // after the move, and a row without it is still valid.
    return shifted.replace(/^(<row[^>]*?)\sspans=["'][^"']*["']/, "$1");
  });
}

/** Moves the ranges that shared formulas, array formulas and data tables fill, and the inputs of the last. */
function shiftFormulaRanges(rows: string, shift: AxisShift): string {
  return rows.replace(formulaWithRange, (tag, filled: string) => {
    const range = parseRangeRef(filled);
    // A range that the swap cuts would end up in separate pieces, which a single ref cannot name.
    if (range && shift.swap && !movesWhole(spanOf(range, "row"), shift))
      throw new StructureEditError(
        "A shared formula anchor overlaps the moved rows — the move cannot be saved.",
        "ACROSS_MOVED_ROWS",
      );
    const moved = (name: string) => {
      const old = ownAttribute(tag, name);
      const ref = old && shiftPlainReference(old, shift);
      // An absent r1 or r2 stays undefined and passes through; null means that the shift removed
      // the cells the reference named.
      if (ref === null) throw lostAnchor();
      return ref;
    };
    return withAttributes(tag, { ref: moved("ref"), r1: moved("r1"), r2: moved("r2") });
  });
}
