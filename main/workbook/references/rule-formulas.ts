import type { CellRange } from "../records/shared.ts";
import {
  type FormulaScope,
  inScope,
  mapReferences,
  shiftFormulaReferences,
  translateFormula,
} from "./formula.ts";
import { type Axis, parseReference } from "./reference.ts";
import { type AxisShift, movesWhole, type Span, shiftIndex, shiftRange, spanOf } from "./shift.ts";

/** How far from its own cell a formula's references without "$" lie along an axis, one number for each corner. */
export function relativeDistances(
  formula: string,
  ownIndex: number,
  axis: Axis,
  scope: FormulaScope,
): number[] {
  const distances: number[] = [];
  mapReferences(formula, (reference, sheet) => {
    for (const { [axis]: corner } of (inScope(sheet, scope) && parseReference(reference)) || [])
      if (corner && !corner.fixed) distances.push(corner.index - ownIndex);
    return reference;
  });
  return distances;
}

/**
 * The formula of a format or a validation after a shift of its sheet. It is written for the first cell of the rule's
 * ranges, and each other cell reads it from its own place. So it is shifted as a cell reads it that stays and whose
 * references all go its way, and is then written for the new first cell. Some cell of the rule has to stay.
 */
export function shiftRuleFormula(
  formula: string,
  ranges: readonly CellRange[],
  shift: AxisShift,
  scope: FormulaScope,
): string {
  const { axis } = shift;
  const [first] = ranges;
  const [newFirst] = ranges.flatMap(range => shiftRange(range, shift) ?? []);
  if (!first || !newFirst) return shiftFormulaReferences(formula, shift, scope);
  const distances = [0, ...relativeDistances(formula, spanOf(first, axis).start, axis, scope)];
  const reach = { start: Math.min(...distances), end: Math.max(...distances) };
  const readers = ranges.flatMap(range =>
    indexesToTry(spanOf(range, axis), reach, shift).map(index => ({ range, index })),
  );
  const reader =
    readers.find(({ index }) =>
      movesWhole({ start: index + reach.start, end: index + reach.end }, shift),
    ) ?? readers[0];
  if (!reader) return shiftFormulaReferences(formula, shift, scope);
  const place = { ...reader.range, [axis === "row" ? "startRow" : "startColumn"]: reader.index };
  const moved = shiftRange(
    { ...place, endRow: place.startRow, endColumn: place.startColumn },
    shift,
  );
  const read = shiftFormulaReferences(between(formula, first, place), shift, scope);
  return between(read, moved ?? newFirst, newFirst);
}

/** A formula as it reads in another cell. */
function between(formula: string, from: CellRange, to: CellRange): string {
  return translateFormula(formula, to.startRow - from.startRow, to.startColumn - from.startColumn);
}

/** Of the cells that stay, the first, and the first whose references all lie behind what the shift touches. */
function indexesToTry({ start, end }: Span, reach: Span, shift: AxisShift): number[] {
  const { deleted, swap } = shift;
  const behind = swap ? swap.second.end + 1 : deleted ? deleted.end + 1 : shift.boundary;
  const firstLeft = shiftIndex(start, shift) === null && deleted ? deleted.end + 1 : start;
  return [firstLeft, Math.max(start, behind - reach.start)].filter(index => index <= end);
}
