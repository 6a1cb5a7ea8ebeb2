import { StructureEditError } from "../errors.ts";
import type { StructuralOp } from "../records/cell-edits.ts";
import type { CellRange } from "../records/shared.ts";
import { parseRangeRef } from "./a1.ts";
import {
  type Axis,
  formatReference,
  lastIndex,
  parseReference,
  type Reference,
} from "./reference.ts";

/** Rows or columns from `start` to `end`, both included. */
export interface Span {
  readonly start: number;
  readonly end: number;
}

/** How an operation renumbers the rows or the columns of a sheet. A move swaps two blocks that touch. */
export type AxisShift = { readonly axis: Axis } & (
  | {
      readonly boundary: number;
      readonly delta: number;
      readonly deleted: Span | null;
      /** Whatever reaches over several rows up to here, or from here on, takes the inserted rows in. */
      readonly joins?: "above" | "below" | undefined;
      /**
       * Rows that stand there already join the list of these columns, or leave it: below its last pupil, or above the
       * `first` of those who stay. The delta is 0.
       */
      readonly taken?:
        | {
            readonly first: number;
            readonly count: number;
            readonly columns: Span;
            readonly leaves: boolean;
          }
        | undefined;
      readonly swap?: undefined;
    }
  | {
      readonly swap: { readonly first: Span; readonly second: Span };
      readonly deleted?: undefined;
      readonly joins?: undefined;
      readonly taken?: undefined;
    }
);

/** An operation that inserts, removes or moves. */
export type ShiftingOp = Extract<StructuralOp, { index: number }>;

export function describeShift(op: ShiftingOp): AxisShift {
  const block = { start: op.index, end: op.index + op.count - 1 };
  if (op.kind === "move-rows") return { axis: "row", swap: swapOf(block, op.before) };
  if (op.kind === "take-rows" || op.kind === "give-rows") {
    const { index: boundary, first, count, columns } = op;
    const taken = { first, count, columns, leaves: op.kind === "give-rows" };
    const joins = boundary < first ? "below" : "above";
    return { axis: "row", boundary, delta: 0, deleted: null, joins, taken };
  }
  const axis = op.kind.endsWith("cols") ? "column" : "row";
  const joins = op.kind === "insert-rows" ? op.joins : undefined;
  return op.kind.startsWith("insert")
    ? { axis, boundary: op.index, delta: op.count, deleted: null, joins }
    : { axis, boundary: op.index, delta: -op.count, deleted: block };
}

function swapOf(block: Span, before: number): { first: Span; second: Span } {
  if (before < block.start)
    return { first: { start: before, end: block.start - 1 }, second: block };
  if (before > block.end + 1)
    return { first: block, second: { start: block.end + 1, end: before - 1 } };
  throw new StructureEditError(
    "A row move has a target inside the moved block — aborted.",
    "ACROSS_MOVED_ROWS",
  );
}

/** For merged areas and the like, which take in only what is put between their own rows. */
export const withoutJoining = (shift: AxisShift): AxisShift => ({ ...shift, joins: undefined });

/** The rows or the columns of a range. */
export function spanOf(range: CellRange, axis: Axis): Span {
  return axis === "row"
    ? { start: range.startRow, end: range.endRow }
    : { start: range.startColumn, end: range.endColumn };
}

export const spansOverlap = (a: Span, b: Span) => a.start <= b.end && b.start <= a.end;
const covers = (outer: Span, start: number, end = start) =>
  start >= outer.start && end <= outer.end;
const lengthOf = (span: Span) => span.end - span.start + 1;

/** The new index of a row or column; null when it is removed or pushed off the sheet. */
export function shiftIndex(index: number, shift: AxisShift): number | null {
  if (shift.deleted && covers(shift.deleted, index)) return null;
  const moved = index + distance(index, shift);
  return moved > lastIndex[shift.axis] ? null : moved;
}

/** The same after several shifts, one after the other. */
export const shiftedIndex = (index: number, shifts: readonly AxisShift[]): number | null =>
  shifts.reduce<number | null>((at, shift) => (at === null ? null : shiftIndex(at, shift)), index);

function distance(index: number, shift: AxisShift): number {
  if (!shift.swap) return index >= shift.boundary ? shift.delta : 0;
  const { first, second } = shift.swap;
  return covers(first, index) ? lengthOf(second) : covers(second, index) ? -lengthOf(first) : 0;
}

/** Whether all of a span goes the same way: nothing is put into it, taken from it or moved within it. */
export function movesWhole(span: Span, shift: AxisShift): boolean {
  if (shift.swap) {
    const { first, second } = shift.swap;
    const touched = [first, second].filter(block => spansOverlap(block, span));
    return touched.every(block => covers(block, span.start, span.end));
  }
  if (shift.deleted) return !spansOverlap(span, shift.deleted);
  if (shift.taken || span.end < shift.boundary) return true;
  return span.start >= shift.boundary && span.end + shift.delta <= lastIndex[shift.axis];
}

/**
 * A span after the shift: grown by what is inserted into it, less what is removed or leaves the sheet,
 * null when nothing is left. Fails when a move would tear it apart. `isList`: what joins it at an end belongs to it.
 */
export function shiftSpan(
  start: number,
  end: number,
  shift: AxisShift,
  isList = start < end && !shift.taken,
): Span | null {
  if (shift.swap && !movesWhole({ start, end }, shift)) {
    if (start <= shift.swap.first.start && end >= shift.swap.second.end) return { start, end };
    throw new StructureEditError(
      "A range partially overlaps the moved rows — the move cannot be saved.",
      "ACROSS_MOVED_ROWS",
    );
  }
  const { deleted } = shift;
  const [before, after] = isList ? joinedRows(start, end, shift) : [0, 0];
  const newStart =
    deleted && covers(deleted, start) ? deleted.start : start + distance(start, shift) - before;
  const newEnd =
    deleted && covers(deleted, end) ? deleted.start - 1 : end + distance(end, shift) + after;
  const clipped = Math.min(newEnd, lastIndex[shift.axis]);
  return clipped < newStart ? null : { start: newStart, end: clipped };
}

/** How many inserted rows a span takes in before its start, and after its end. */
function joinedRows(start: number, end: number, shift: AxisShift): [number, number] {
  if (!shift.joins) return [0, 0];
  const { joins, boundary, delta, taken } = shift;
  if (taken) {
    const next = boundary + taken.count;
    if (joins === "below") {
      const edge = taken.leaves ? boundary : next;
      return [start === edge && end >= next ? (taken.leaves ? -taken.count : taken.count) : 0, 0];
    }
    if (taken.leaves) return [0, end === next - 1 && start < boundary ? -taken.count : 0];
    // What has reached into empty rows below the list goes as far as all others, be the rows taken one by one or at once.
    return [0, end >= boundary - 1 && end < next - 1 ? next - 1 - end : 0];
  }
  return [
    joins === "below" && start === boundary ? delta : 0,
    joins === "above" && end === boundary - 1 ? delta : 0,
  ];
}

/** What a list takes in joins only what lies in its columns, and names all of its rows: not the last three pupils. */
const meansTaken = ({ taken }: AxisShift, columns: Span, firstRow: number) =>
  !taken || (covers(taken.columns, columns.start, columns.end) && firstRow <= taken.first);

/** A range after the shift, as `shiftSpan` has it. */
export function shiftRange(range: CellRange, shift: AxisShift): CellRange | undefined {
  const { start, end } = spanOf(range, shift.axis);
  const isList = start < end && meansTaken(shift, spanOf(range, "column"), range.startRow);
  const span = shiftSpan(start, end, shift, isList);
  if (!span) return undefined;
  return shift.axis === "row"
    ? { ...range, startRow: span.start, endRow: span.end }
    : { ...range, startColumn: span.start, endColumn: span.end };
}

/**
 * A reference of a formula after the shift, "$" kept and not heeded; null when its cells are gone. `ownRow`: where the
 * formula stands after the shift, if that is in the same sheet.
 */
export function shiftReferenceToken(
  token: string,
  shift: AxisShift,
  ownRow?: number,
): string | null {
  const { axis } = shift;
  const corners = parseReference(token);
  const [from, to] = [corners?.[0]?.[axis]?.index, corners?.at(-1)?.[axis]?.index];
  if (!corners || from === undefined || to === undefined) return token;
  const span = shiftSpan(
    Math.min(from, to),
    Math.max(from, to),
    shift,
    !!shift.joins && readsList(corners, shift, ownRow),
  );
  if (!span) return null;
  const indexes = from <= to ? [span.start, span.end] : [span.end, span.start];
  if (indexes[0] === from && indexes[1] === to) return token;
  return formatReference(
    corners.map((corner, i) => ({
      ...corner,
      [axis]: { index: indexes[i], fixed: corner[axis]?.fixed },
    })),
  );
}

/** Whether a reference means all rows of a list: C5:C12, in a class of one C5:C5, but not the cells of one pupil. */
function readsList(
  [from, to]: Reference,
  shift: Extract<AxisShift, { boundary: number }>,
  ownRow?: number,
): boolean {
  if (!from?.row || !to?.row) return false;
  const { joins, boundary, delta, taken } = shift;
  const ends = [from.column?.index ?? 0, to.column?.index ?? lastIndex.column];
  const columns = { start: Math.min(...ends), end: Math.max(...ends) };
  // "SUM(K6:K$45)" sums up from its own row to the last.
  const isFromOwn = to.row.fixed && !from.row.fixed;
  if (!meansTaken(shift, columns, isFromOwn ? 0 : from.row.index)) return false;
  const isOneCell = from.column?.index === to.column?.index;
  const [edge, own] = joins === "above" ? [to.row, boundary - 1] : [from.row, boundary + delta];
  // "COUNTIF(K$6:K45,K45)" goes as far as its own row, or to the one above, and so does each of its like.
  const isRunning = taken
    ? (joins === "above" ? from : to).row?.fixed &&
      ownRow !== undefined &&
      ownRow >= (joins === "above" ? edge.index : boundary) &&
      ownRow < boundary + taken.count + Number(joins === "below")
    : ownRow === own;
  return (from.row.index !== to.row.index || isOneCell) && (edge.fixed || !isRunning);
}

/** A cell or range of an attribute after the shift; any other text is returned as it is. */
export function shiftPlainReference(ref: string, shift: AxisShift): string | null {
  return parseRangeRef(ref) ? shiftReferenceToken(ref.replaceAll("$", ""), shift) : ref;
}
