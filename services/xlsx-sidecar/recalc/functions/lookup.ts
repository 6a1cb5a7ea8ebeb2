/** The functions that search a list. Only values of the kind that is looked for are looked at: no text is near a number. */

import { compareTexts, differenceOf, isSameText } from "../conversions.ts";
import { type Definition, define, type Surroundings } from "../definition.ts";
import { gridOf } from "../taking.ts";
import { errors, Failure, type Grid, gridFrom, type Scalar, type Value } from "../values.ts";
import { textTest } from "./criteria.ts";

/** A row or a column as a list. */
interface List {
  readonly length: number;
  at(place: number): Scalar;
}

/**
 * Only the filled part counts as the list, so a search in B:B ends with the last filled row.
 */
const columnOf = (grid: Grid, column = 0): List => ({
  length: grid.filled,
  at: row => grid.at(row, column),
});
const rowOf = (grid: Grid, row = 0): List => ({
  length: grid.reach,
  at: column => grid.at(row, column),
});

/**
 * A single cell passes as a column. A block with several rows and columns is no list and gives
 * #N/A.
 */
function listOf(grid: Grid): List {
  if (grid.width === 1) return columnOf(grid);
  if (grid.height === 1) return rowOf(grid);
  throw errors.missing;
}

type Wanted = Exclude<Scalar, Failure>;

/**
 * An empty wanted value matches nothing here, so callers turn it into 0 first or look for an empty
 * cell separately.
 */
const isOfKind = (value: Scalar, wanted: Wanted): value is string | number | boolean =>
  typeof value === typeof wanted && value !== null && !(value instanceof Failure);

/**
 * Both values must be of one kind already, as the cast relies on it. Truth values are compared as
 * 0 and 1.
 */
const order = (a: string | number | boolean, b: Wanted) =>
  typeof a === "string" ? compareTexts(a, b as string) : differenceOf(Number(a), Number(b));

/** The first place with the value, or -1. */
function exactly(list: List, wanted: Wanted, hasWildcards = true): number {
  const { length } = list;
  if (typeof wanted !== "string") {
    for (let place = 0; place < length; place++) {
      const value = list.at(place);
      if (isOfKind(value, wanted) && order(value, wanted) === 0) return place;
    }
    return -1;
  }
  const test = hasWildcards ? textTest(wanted) : (text: string) => isSameText(text, wanted);
  for (let place = 0; place < length; place++) {
    const value = list.at(place);
    if (typeof value === "string" && test(value)) return place;
  }
  return -1;
}

/**
 * Moves to the end of a run of equal values: 2 in 1, 2, 2, 3 is found at place 2, not 1.
 */
function lastAlike(list: List, place: number): number {
  let last = place;
  while (last + 1 < list.length && list.at(last + 1) === list.at(place)) last++;
  return last;
}

/** The last place whose value is not beyond the one that is looked for, in a list that is sorted. */
function nearest(list: List, wanted: Wanted, direction = 1): number {
  // Halves the list at each step. For MATCH(9.99E+307,B:B) in the tests, 4.95 at place 2 is below,
  // then 10 at place 4; place 5 holds a text, so the search ends with 4, and MATCH gives 5.
  let [low, high, found] = [0, list.length - 1, -1];
  while (low <= high) {
    const middle = (low + high) >> 1;
    let place = middle;
    // Steps over empty cells and other kinds. If none of the wanted kind is left up to high, the
    // distance of 1 sends the search to the left.
    while (place <= high && !isOfKind(list.at(place), wanted)) place++;
    // A direction of -1 turns the comparison round for falling lists: for 6 in 9, 7, 5 the 7
    // counts as not beyond, which gives place 1.
    const distance = place > high ? 1 : order(list.at(place) as string, wanted) * direction;
    if (distance === 0) return lastAlike(list, place);
    if (distance < 0) [found, low] = [place, place + 1];
    else high = middle - 1;
  }
  return found;
}

/** The place of the greatest value below, or of the least one above, in a list in any order. */
function closest(list: List, wanted: Wanted, side: number): number {
  let best = -1;
  for (let place = 0; place < list.length; place++) {
    const value = list.at(place);
    // With side 1 smaller values are skipped, with -1 greater ones. For 5.5 in 0, 5, 6.5, 8 and
    // side 1, 6.5 is taken and 8 does not replace it. Of equal values the first one seen stays.
    if (!isOfKind(value, wanted) || order(value, wanted) * side < 0) continue;
    if (best < 0 || order(value, list.at(best) as Wanted) * side < 0) best = place;
  }
  return best;
}

function present(place: number): number {
  if (place < 0) throw errors.missing;
  return place;
}

/**
 * An empty cell is looked for as 0, though empty cells in the list never match it.
 */
const looked = (value: Wanted) => value ?? 0;

function match(value: Wanted, cells: Grid, kind = 1): number {
  const [list, wanted] = [listOf(cells), looked(value)];
  // Only the sign of the kind matters: above 0 the list must rise, below 0 it must fall.
  const place = kind === 0 ? exactly(list, wanted) : nearest(list, wanted, Math.sign(kind));
  return present(place) + 1;
}

/** Like MATCH, but with other kinds: 0 exactly, -1 or the next below, 1 or the next above, 2 with wildcards. */
function matchAnywhere(wanted: Wanted, list: List, kind = 0, direction = 1): number {
  const isBackward = direction === -1;
  // Searching from the end reads the same list through mirrored places, without a copy. The place
  // found is mirrored back at the end: 1 of 6 becomes 4.
  const seen: List = isBackward
    ? { length: list.length, at: place => list.at(list.length - 1 - place) }
    : list;
  const exact = wanted === null ? emptyPlace(seen) : exactly(seen, wanted, kind === 2);
  const place = exact < 0 && Math.abs(kind) === 1 ? closest(seen, looked(wanted), kind) : exact;
  // The call to present is there to throw #N/A; once it returns, its comparison holds.
  return present(place) === place && isBackward ? list.length - 1 - place : place;
}

function emptyPlace(list: List): number {
  for (let place = 0; place < list.length; place++) if (list.at(place) === null) return place;
  return -1;
}

/**
 * Turns a number counted from 1 into a place: 2.9 gives 1. Below 1 it is #VALUE!, beyond the size
 * #REF!.
 */
function within(index: number, size: number): number {
  const place = Math.trunc(index) - 1;
  if (place < 0) throw errors.value;
  if (place >= size) throw errors.reference;
  return place;
}

function lookUp(value: Wanted, cells: Grid, results?: Grid): Scalar {
  // A wide block is searched along its first row and answers from its last; a tall or square one
  // does the same with columns.
  const isWide = cells.width > cells.height;
  const place = present(nearest(isWide ? rowOf(cells) : columnOf(cells), looked(value)));
  if (!results)
    return isWide ? cells.at(cells.height - 1, place) : cells.at(place, cells.width - 1);
  return results.width > results.height ? results.at(0, place) : results.at(place, 0);
}

function lookUpAnywhere(
  around: Surroundings,
  [value, cells, results, instead, kind, direction]: [
    Wanted,
    Grid,
    Value,
    (() => Value)?,
    number?,
    number?,
  ],
): Value {
  let place: number;
  try {
    place = matchAnywhere(value, listOf(cells), kind, direction);
  } catch (error) {
    // Only a value that is not found calls for the substitute, which is worked out no sooner than
    // here.
    if (error === errors.missing && instead) return instead();
    throw error;
  }
  const given = gridOf(results, around);
  // A match in a column gives the whole row of the results at that place, a match in a row the
  // whole column.
  return cells.width === 1
    ? gridFrom(1, given.width, (_, column) => given.at(place, column))
    : gridFrom(given.height, 1, row => given.at(row, place));
}

export const lookups: Readonly<Record<string, Definition>> = {
  VLOOKUP: define("vgn?b", (value, table, index, isNear = true) => {
    // The column number is checked before the search, so a wrong one gives its own error even if
    // the value is not in the table.
    const [list, wanted, column] = [columnOf(table), looked(value), within(index, table.width)];
    return table.at(present(isNear ? nearest(list, wanted) : exactly(list, wanted)), column);
  }),
  HLOOKUP: define("vgn?b", (value, table, index, isNear = true) => {
    const [list, wanted, row] = [rowOf(table), looked(value), within(index, table.height)];
    return table.at(row, present(isNear ? nearest(list, wanted) : exactly(list, wanted)));
  }),
  LOOKUP: define("vg?g", lookUp),
  MATCH: define("vg?n", match),
  XMATCH: define(
    "vg?nn",
    (value, cells, kind, direction) => matchAnywhere(value, listOf(cells), kind, direction) + 1,
  ),
  XLOOKUP: define("@vgw?xnn", (around, ...args) => lookUpAnywhere(around, args)),
};
