/** What a value stands for where cells or a single value are wanted. */
import { sizeOf } from "../../../main/workbook/references/ranges.ts";
import type { Surroundings } from "./definition.ts";
import { areaOfCell, holds, keyOf, placeOf } from "./places.ts";
import {
  errors,
  failure,
  Grid,
  isScalar,
  Lambda,
  Reference,
  type Scalar,
  type Value,
} from "./values.ts";

/** The values of cells; those of a union below each other. */
export function gridOf(value: Value, around: Surroundings): Grid {
  if (value instanceof Grid) return value;
  if (!(value instanceof Reference)) return new Grid([[scalarIn(value)]], 1);
  const [first, ...others] = value.areas;
  if (!first) throw errors.reference;
  if (others.length === 0) return around.read(first);
  return new Grid([value.areas.flatMap(area => [...around.read(area)])], 2 ** 20);
}

function scalarIn(value: Value): Scalar {
  if (isScalar(value)) return value;
  throw errors.value;
}

/** One value, or several as a grid. */
export function oneOrMore(value: Value, around: Surroundings): Value {
  const grid = value instanceof Reference ? gridOf(value, around) : value;
  return grid instanceof Grid && grid.height === 1 && grid.width === 1 ? grid.at(0, 0) : grid;
}

/** The cell of a range that stands in the row or the column of the formula. */
export function intersection({ area }: Reference, around: Surroundings): Scalar {
  if (sizeOf(area) === 1) return around.read(area).at(0, 0);
  const own = placeOf(around.at);
  const row = area.startRow === area.endRow ? area.startRow : own.row;
  const column = area.startColumn === area.endColumn ? area.startColumn : own.column;
  const cell = keyOf(area.sheet, row, column);
  return holds(area, cell) ? around.read(areaOfCell(cell)).at(0, 0) : errors.value;
}

/** The one value that a result stands for. */
export function singleOf(value: Value, around: Surroundings): Scalar {
  if (isScalar(value)) return value;
  if (value instanceof Grid) return value.at(0, 0);
  if (value instanceof Lambda) return failure("#CALC!");
  return intersection(value, around);
}

/** The value at a place of an array; a single row or column goes with all the others. */
export function elementOf(grid: Grid, row: number, column: number): Scalar {
  const [y, x] = [grid.height === 1 ? 0 : row, grid.width === 1 ? 0 : column];
  return y < grid.height && x < grid.width ? grid.at(y, x) : errors.missing;
}
