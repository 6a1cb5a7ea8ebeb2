/** Changes of rows, columns and merged areas that move nothing. */
import { rangeRef, rangesOverlap } from "../../../../main/workbook/references/index.ts";
import { boundedPart, cellOrBlank, holding, isFilled, mapCells } from "./cells.ts";
import {
  type CellPosition,
  type CellRange,
  type Line,
  layoutOf,
  type Sheet,
  type SheetOperation,
  withLayout,
} from "./model.ts";
import { numbers, placesIn, samePlace, startOf } from "./ranges.ts";
import { refusal } from "./texts.ts";

/**
 * Those that reach from one line to another by number. Merging and unmerging carry a `range`
 * instead.
 */
type LineOperation = Extract<SheetOperation, { start: number }>;

const MOST_CHANGED = 100_000;

/**
 * Adds to the end of a copy, so the sheet of the step before keeps its own, shorter list.
 */
export function recorded(sheet: Sheet, ...operations: SheetOperation[]): Sheet {
  return { ...sheet, operations: [...sheet.operations, ...operations] };
}

/** Sizes, hides, groups or formats rows or columns. */
export function changeLines(sheet: Sheet, operation: LineOperation): Sheet {
  // Both ends count: 0 to 99,999 are 100,000 lines and pass, 0 to 100,000 are refused.
  if (operation.end - operation.start >= MOST_CHANGED) throw refusal("tooLarge");
  const axis = operation.kind.startsWith("set-row") ? "rows" : "columns";
  // A copy, for the map still belongs to the sheet before the change.
  const lines = new Map(layoutOf(sheet)[axis]);
  for (const index of numbers(operation.start, operation.end))
    lines.set(index, changedLine(lines.get(index) ?? {}, operation));
  return recorded(withLayout(sheet, { [axis]: lines }), operation);
}

/**
 * Tells the operations apart by the field they carry, and what has none of the first three sets
 * `hidden`. A size of null takes away the line's own size and its `fixed` mark, while a new style
 * is laid over the earlier `delta`, whose other keys stay.
 */
function changedLine(line: Line, operation: LineOperation): Line {
  if ("size" in operation)
    return { ...line, size: operation.size ?? undefined, fixed: !!operation.size };
  if ("style" in operation) return { ...line, delta: { ...line.delta, ...operation.style } };
  if ("level" in operation) return { ...line, level: operation.level };
  return { ...line, hidden: operation.hidden };
}

/** Refuses a range with hidden rows in it, or hidden columns where `columnsMayHide` does not say otherwise. */
export function requireShown(sheet: Sheet, range: CellRange, columnsMayHide = false): void {
  // A missing entry in either map counts as shown.
  const { rows, columns } = layoutOf(sheet);
  const hides =
    numbers(range.startRow, range.endRow).some(row => rows.get(row)?.hidden) ||
    (!columnsMayHide &&
      numbers(range.startColumn, range.endColumn).some(column => columns.get(column)?.hidden));
  if (hides) throw refusal("hiddenRows");
}

/** Makes one cell of a range. Refuses where that would hide anything but its first content. */
export function mergeCells(sheet: Sheet, selected: CellRange): Sheet {
  const range = boundedPart(sheet, selected);
  requireShown(sheet, range);
  // Looking ends at the second filled cell, as two are enough to refuse.
  const [first, second] = placesIn(range)
    .filter(place => isFilled(sheet, place))
    .take(2);
  if (second) throw refusal("mergeLoses");
  // A single content moves to the top left first. If only C3 of B2:C3 is filled, B2 takes what it
  // holds, C3 is emptied, and then the area is merged.
  return mergeAll(first ? movedToStart(sheet, range, first) : sheet, [range]);
}

/** Merges areas whose cells are empty but for the first. Those that are merged already stay as they are. */
export function mergeAll(sheet: Sheet, ranges: readonly CellRange[]): Sheet {
  // Areas are compared by their reference text, since equal ones may be different objects. An
  // older merge that overlaps a new one gives way to it: A1:C2 replaces A1:B2. Contents are not
  // looked at here, so the caller must have seen to them.
  const { merges, tables } = layoutOf(sheet);
  const isMerged = (range: CellRange) => merges.some(merge => rangeRef(merge) === rangeRef(range));
  const added = ranges.filter(range => !isMerged(range));
  const overlapsAdded = (other: CellRange) => added.some(range => rangesOverlap(other, range));
  const table = tables.find(({ range }) => overlapsAdded(range));
  if (table) throw refusal("inTable", table.name ?? "");
  if (!added.length) return sheet;
  const others = merges.filter(merge => !overlapsAdded(merge));
  return recorded(
    withLayout(sheet, { merges: [...others, ...added] }),
    ...added.map(range => ({ kind: "merge-cells" as const, range })),
  );
}

function movedToStart(sheet: Sheet, range: CellRange, filled: CellPosition): Sheet {
  if (samePlace(filled, startOf(range))) return sheet;
  // The content is read from the sheet as it was, so it does not matter which of the two cells is
  // visited first.
  return mapCells(sheet, range, (cell, place) => {
    if (samePlace(place, startOf(range))) return holding(cell, cellOrBlank(sheet, filled));
    return samePlace(place, filled) ? holding(cell, { value: null }) : undefined;
  });
}

/**
 * A merge that the range only touches is undone whole, and recorded with its own area: B2:D4 parts
 * all of A1:B2. Without any, the same sheet comes back and nothing is recorded.
 */
export function unmergeCells(sheet: Sheet, range: CellRange): Sheet {
  const { merges } = layoutOf(sheet);
  const parted = merges.filter(merge => rangesOverlap(merge, range));
  if (!parted.length) return sheet;
  return recorded(
    withLayout(sheet, { merges: merges.filter(merge => !parted.includes(merge)) }),
    ...parted.map(range => ({ kind: "unmerge-cells" as const, range })),
  );
}
