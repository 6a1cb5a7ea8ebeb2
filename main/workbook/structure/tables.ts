/*
 * Decides whether a table can follow a structural edit of its sheet and, if it can, rewrites the
 * table's XML to match. The extent is read from the XML, a reason to refuse is looked for, and
 * only when there is none are the filters and the ref moved. Row and column shifts have separate
 * rules, because a table may gain or lose data rows but must keep its columns as they are. A
 * refusal is plain text until shiftTablePart turns it into an error, so the check can also be run
 * alone on an extent.
 */
import { editChildren, ownAttribute, withAttributes } from "../../common/xml/patch.ts";
import { StructureEditError } from "../errors.ts";
import { numberAttribute } from "../package/elements.ts";
import type { StructuralOp } from "../records/cell-edits.ts";
import type { CellRange } from "../records/shared.ts";
import { parseRangeRef, rangeRef, rangesOverlap } from "../references/a1.ts";
import {
  type AxisShift,
  describeShift,
  movesWhole,
  type Span,
  shiftSpan,
  spanOf,
  spansOverlap,
} from "../references/shift.ts";
import { shiftFilters, shiftRef } from "./ranges.ts";

interface TableExtent extends CellRange {
  readonly name: string;
  readonly headerRows: number;
  readonly totalsRows: number;
}

/**
 * Without a headerRowCount attribute the table counts as having one header row; a table without
 * headers has to say 0.
 */
function readTableExtent(xml: string): TableExtent {
  const range = parseRangeRef(ownAttribute(xml, "ref") ?? "");
  if (!range)
    throw new StructureEditError(
      "An Excel table part has no readable ref — aborted.",
      "BROKEN_PART",
    );
  return {
    ...range,
    name: ownAttribute(xml, "name") ?? "Table",
    headerRows: numberAttribute(xml, "headerRowCount", 1),
    totalsRows: numberAttribute(xml, "totalsRowCount"),
  };
}

/** A table that follows an operation on its sheet. Fails when the table would lose its shape. */
export function shiftTablePart(xml: string, op: StructuralOp): string {
  // These operations leave before the ref is parsed, so an unreadable table part does not make
  // them fail.
  if ("start" in op) return xml;
  const table = readTableExtent(xml);
  if ("range" in op) {
    if (op.kind === "merge-cells" && rangesOverlap(op.range, table))
      throw new StructureEditError(
        `Merging cells over table "${table.name}" is not supported.`,
        "TORN_TABLE",
      );
    return xml;
  }
  const shift = describeShift(op);
  const refusal = tableRefusal(table, shift);
  if (refusal) throw new StructureEditError(refusal, "TORN_TABLE");
  const moved = shiftRef(shiftFilters(xml, shift), shift);
  // The extent is read a second time because the filter has to fit the moved ref: a table now
  // ending at row 12 with one totals row gets a filter ending at row 11.
  const { totalsRows, ...range } = readTableExtent(moved);
  // Rows that come in just above the totals make the table longer, but lie behind the old filter.
  const ref = rangeRef({ ...range, endRow: range.endRow - totalsRows });
  return editChildren(moved, "autoFilter", filter => withAttributes(filter, { ref }));
}

/** Why a table cannot follow a shift; nothing when it can. */
export function tableRefusal(table: TableExtent, shift: AxisShift): string | undefined {
  return shift.axis === "row" ? rowRefusal(table, shift) : columnRefusal(table, shift);
}

function columnRefusal(table: TableExtent, shift: AxisShift): string | undefined {
  if (movesWhole(spanOf(table, "column"), shift)) return undefined;
  return shift.deleted
    ? `Deleting columns of table "${table.name}" is not supported — delete the table first.`
    : `Inserting columns inside table "${table.name}" is not supported.`;
}

function rowRefusal(table: TableExtent, shift: AxisShift): string | undefined {
  const { name, startRow, endRow, headerRows, totalsRows } = table;
  // A swap touches everything from the start of its first block to the end of its second. An
  // insertion touches no existing row, which leaves this undefined and lets the insertion pass
  // below.
  const touched = shift.swap
    ? { start: shift.swap.first.start, end: shift.swap.second.end }
    : shift.deleted;
  if (!touched || movesWhole(spanOf(table, "row"), shift)) return undefined;
  // A table with no header or totals rows yields a band whose end lies before its start; the first
  // test keeps such an empty band from counting as hit.
  const hits = (band: Span) => band.start <= band.end && spansOverlap(band, touched);
  const doing = shift.swap ? "Moving" : "Deleting";
  if (hits({ start: startRow, end: startRow + headerRows - 1 }))
    return `${doing} the header row of table "${name}" is not supported.`;
  if (hits({ start: endRow - totalsRows + 1, end: endRow }))
    return `${doing} the totals row of table "${name}" is not supported.`;
  // At least one data row must remain. With one header row and no totals, a table on rows 4 to 9
  // survives the deletion of 5 to 8, as two rows are more than one, but not that of 5 to 9.
  const left = shiftSpan(startRow, endRow, shift);
  if (left && left.end - left.start + 1 > headerRows + totalsRows) return undefined;
  return `Deleting these rows would leave table "${name}" without data rows — not supported.`;
}
