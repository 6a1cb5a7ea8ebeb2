/** The functions that make arrays, and those that call a function of the formula's own. */

import { compare, truthOf } from "../conversions.ts";
import { type Definition, define, type Surroundings } from "../definition.ts";
import { gridOf, singleOf } from "../taking.ts";
import {
  errors,
  failure,
  Grid,
  gridFrom,
  gridOfRows,
  Lambda,
  type Scalar,
  type Value,
} from "../values.ts";

/**
 * Swaps rows and columns: the cell at row 0, column 2 ends up at row 2, column 0. The functions
 * below use it so that they need only one way of working, on rows.
 */
const turned = (grid: Grid) =>
  gridFrom(grid.width, grid.extent, (row, column) => grid.at(column, row));

/** Works on the rows of an array, or on its columns. */
function alongRows(
  grid: Grid,
  byColumn: boolean | undefined,
  work: (rows: Scalar[][]) => Scalar[][],
) {
  // Columns are laid down as rows first and the result is turned back, so the work passed in
  // handles rows in either case.
  const result = work((byColumn ? turned(grid) : grid).rows());
  // A grid without rows is not made; the caller gets the one error that FILTER can recognize.
  if (result.length === 0) throw failureOfNone;
  return byColumn ? turned(gridOfRows(result)) : gridOfRows(result);
}

/**
 * FILTER compares with this very object by identity, so alongRows has to throw it and not another
 * one of the same kind.
 */
const failureOfNone = failure("#CALC!");

/** Empty cells come last, whichever way the others are sorted. */
const inOrder = (a: Scalar, b: Scalar, direction: number) =>
  a === null || b === null ? Number(a === null) - Number(b === null) : compare(a, b) * direction;

function filtered(values: Grid, kept: Grid): Grid {
  // A single row of conditions picks columns when it is as wide as the values. Where the values
  // have just one column, a lone condition is taken as one for a row.
  const isAlong = kept.height === 1 && kept.width === values.width && values.width > 1;
  // Otherwise it must be one column with a condition for each row; other shapes give an error,
  // which FILTER does not replace.
  if (!isAlong && (kept.width !== 1 || kept.height !== values.height)) throw errors.value;
  return alongRows(values, isAlong, rows =>
    rows.filter((_, i) => truthOf(isAlong ? kept.at(0, i) : kept.at(i, 0))),
  );
}

/**
 * After the first key and its direction come more keys in pairs, each with a direction that counts
 * as 1 when it is left out.
 */
function sortedBy(values: Grid, [by, direction = 1, ...others]: readonly (Scalar | Grid)[]): Grid {
  if (!(by instanceof Grid)) throw errors.value;
  const keys: [Grid, number][] = [[by, Number(direction)]];
  for (let i = 0; i < others.length; i += 2)
    keys.push([others[i] as Grid, Number(others[i + 1] ?? 1)]);
  const isAlong = by.height === 1 && values.height > 1;
  return alongRows(values, isAlong, rows => {
    // Row numbers are sorted instead of the rows, because the keys stand in other grids and are
    // found by the row's first place.
    const places = rows.map((_, i) => i);
    const keyAt = (grid: Grid, i: number) => (isAlong ? grid.at(0, i) : grid.at(i, 0));
    // The first key that differs decides. With keys 2, 1, 2 and then 5, 9, 3, both ascending, the
    // places come out as 1, 2, 0.
    places.sort((a, b) => {
      for (const [grid, way] of keys) {
        const result = inOrder(keyAt(grid, a), keyAt(grid, b), way);
        if (result !== 0) return result;
      }
      return a - b;
    });
    return places.map(i => rows[i] as Scalar[]);
  });
}

/**
 * Rows are alike when their JSON is, with texts in lower case: "Ab" equals "ab", but the number 1
 * differs from the text "1". Groups keep the order in which they first appear, each shown by its
 * first row. Of a, A, b this leaves a, b, or only b with onlyOnce.
 */
function distinct(rows: Scalar[][], onlyOnce: boolean | undefined): Scalar[][] {
  const groups = Map.groupBy(rows, row =>
    JSON.stringify(row.map(value => (typeof value === "string" ? value.toLowerCase() : value))),
  );
  return [...groups.values()].flatMap(group =>
    onlyOnce && group.length > 1 ? [] : [group[0] as Scalar[]],
  );
}

/** The function that comes last among some arguments, and the arrays before it. */
function callers(around: Surroundings, values: readonly Value[]) {
  // The lambda must be the last value. What it returns is brought down to a single value, since
  // each call fills one cell.
  const [grids, lambda] = [values.slice(0, -1).map(value => gridOf(value, around)), values.at(-1)];
  if (!(lambda instanceof Lambda)) throw errors.value;
  const call = (...args: Value[]) => singleOf(lambda.call(...args), around);
  return { grids, first: grids[0] as Grid, call };
}

const whole = (grid: Grid, row: number) => gridOfRows([grid.row(row)]);

export const arrays: Readonly<Record<string, Definition>> = {
  TRANSPOSE: define("g", turned),
  SEQUENCE: define("n?nnn", (rows, columns = 1, start = 1, step = 1) =>
    gridFrom(
      Math.trunc(rows),
      Math.trunc(columns),
      (row, column) => start + (row * Math.trunc(columns) + column) * step,
    ),
  ),
  FILTER: define("gg?x", (values, kept, instead) => {
    try {
      return filtered(values, kept);
    } catch (error) {
      // Only an empty result calls for the substitute, which is worked out no sooner than here;
      // other errors pass through.
      if (error === failureOfNone && instead) return instead();
      throw error;
    }
  }),
  SORT: define("g?nnb", (values, index = 1, direction = 1, byColumn = false) =>
    alongRows(values, byColumn, rows =>
      rows.toSorted((a, b) => inOrder(a[index - 1] ?? null, b[index - 1] ?? null, direction)),
    ),
  ),
  SORTBY: define("g*a", sortedBy),
  UNIQUE: define("g?bb", (values, byColumn, onlyOnce) =>
    alongRows(values, byColumn, rows => distinct(rows, onlyOnce)),
  ),
  MAP: define("@*w", (around, values) => {
    const { grids, first, call } = callers(around, values);
    return gridFrom(first.extent, first.width, (row, column) =>
      call(...grids.map(grid => grid.at(row, column))),
    );
  }),
  REDUCE: define("@*w", (around, [start = null, ...values]) => {
    // The start value is split off before callers sees the rest, so that first is the array and
    // not the start.
    const { first, call } = callers(around, values);
    return [...first].reduce<Value>((result, value) => call(result, value), start);
  }),
  BYROW: define("@*w", (around, values) => {
    const { first, call } = callers(around, values);
    return gridFrom(first.extent, 1, row => call(whole(first, row)));
  }),
  BYCOL: define("@*w", (around, values) => {
    const { first, call } = callers(around, values);
    return gridFrom(1, first.width, (_, column) => call(whole(turned(first), column)));
  }),
  MAKEARRAY: define("@nnw", (around, rows, columns, lambda) => {
    // There is no array to go over, so null stands before the lambda and only call is used. The
    // lambda gets places counted from 1.
    const { call } = callers(around, [null, lambda]);
    return gridFrom(rows, columns, (row, column) => call(row + 1, column + 1));
  }),
};
