/*
 * Summarises numbers and picks single ones out of many: averages, variances, counts, ranks,
 * quantiles and frequencies. Arguments arrive as scalars and grids, are mostly flattened by
 * `numbersIn`, and then go to small functions that work on plain number lists. `summaries` and
 * `picks` hold the functions that are also chosen by position elsewhere, so their order is part of
 * their meaning. `statistics` joins these with the remaining definitions and the older names.
 */
import { differenceOf, numberOf } from "../conversions.ts";
import { type Definition, define } from "../definition.ts";
import { errors, Grid, type Scalar } from "../values.ts";
import { forNumbers, numbersIn, sum } from "./numbers.ts";

type Values = readonly (Scalar | Grid)[];

export function average(numbers: readonly number[]): number {
  // An empty list would otherwise give 0 / 0, which is NaN.
  if (numbers.length === 0) throw errors.division;
  return sum(numbers) / numbers.length;
}

/** The sum of the squared distances from the average. */
function spread(numbers: readonly number[]): number {
  const middle = average(numbers);
  return sum(numbers.map(number => (number - middle) ** 2));
}

/**
 * `lost` is 1 for a sample and 0 for a whole population. For 2 and 4 the spread is 2, so the
 * sample variance is 2 / 1 = 2 and the other 2 / 2 = 1. More than `lost` numbers are needed, or
 * the divisor would not be positive.
 */
function variance(numbers: readonly number[], lost: 0 | 1): number {
  if (numbers.length <= lost) throw errors.division;
  return spread(numbers) / (numbers.length - lost);
}

/**
 * `toSorted` leaves the given list as it is, and the comparison is needed because the default
 * order goes by text.
 */
const ascending = (numbers: readonly number[]) => numbers.toSorted((a, b) => a - b);

/** Like `numbersIn`, but texts among cells count as 0 and truth values as 1 and 0. */
const allIn = (values: Values) =>
  values.flatMap(value =>
    value instanceof Grid
      ? [...value].flatMap(cell =>
          cell === null ? [] : typeof cell === "string" ? 0 : numberOf(cell),
        )
      : numberOf(value),
  );

/**
 * `reduce` without a starting value throws on an empty list, so that case is answered with 0
 * first.
 */
const extreme = (choose: (a: number, b: number) => number) => (numbers: readonly number[]) =>
  numbers.length === 0 ? 0 : numbers.reduce(choose);
export const greatest = extreme((a, b) => Math.max(a, b));
export const least = extreme((a, b) => Math.min(a, b));

/**
 * Cells count only when they hold a real number, while a value given directly counts when
 * `numberOf` can convert it.
 */
function countNumbers(values: Values): number {
  let count = 0;
  for (const value of values)
    if (value instanceof Grid) for (const cell of value) count += Number(typeof cell === "number");
    else count += Number(isNumeric(value));
  return count;
}

function isNumeric(value: Scalar): boolean {
  // `numberOf` reports failure by throwing, so the attempt itself is the test.
  try {
    numberOf(value);
    return true;
  } catch {
    return false;
  }
}

/**
 * Empty texts and errors in cells count as filled; null cells do not. A direct argument counts
 * whatever it is.
 */
function countFilled(values: Values): number {
  let count = 0;
  for (const value of values)
    if (value instanceof Grid) for (const cell of value) count += Number(cell !== null);
    else count++;
  return count;
}

function countBlank(cells: Grid): number {
  let filled = 0;
  for (const cell of cells) filled += Number(cell !== null && cell !== "");
  // Blanks are the full size less the filled cells, so the result does not depend on the loop
  // visiting the empty ones. Empty texts count as blank here, unlike in `countFilled`.
  return cells.height * cells.width - filled;
}

function commonest(numbers: readonly number[]): number {
  const counts = new Map<number, number>();
  for (const number of numbers) counts.set(number, (counts.get(number) ?? 0) + 1);
  const most = greatest([...counts.values()]);
  // Searching the list in its given order settles ties: 3, 5, 5, 3 gives 3. When no number occurs
  // twice there is no answer.
  const found = numbers.find(number => counts.get(number) === most);
  if (found === undefined || most < 2) throw errors.missing;
  return found;
}

function nth(numbers: readonly number[], place: number): number {
  // Places count from 1 and fractions go up, so 1.2 takes the second number. A place outside the
  // list finds undefined and becomes a number error.
  const found = numbers[Math.ceil(place) - 1];
  if (found === undefined) throw errors.number;
  return found;
}

/** The place that a number takes; `above` and `equal` are how many come before it and beside it. */
function rank(number: number, cells: Grid, order: number) {
  let [above, equal] = [0, 0];
  forNumbers(cells, other => {
    // `differenceOf` decides equality here instead of `===`. With a nonzero `order` the smaller
    // numbers come before, otherwise the greater ones.
    const difference = differenceOf(other, number);
    if (difference === 0) equal++;
    else if (order ? difference < 0 : difference > 0) above++;
  });
  if (equal === 0) throw errors.missing;
  return { above, equal };
}

/** The value at a share of the way through sorted numbers; without the ends when `isExclusive`. */
function quantile(numbers: readonly number[], share: number, isExclusive: boolean): number {
  const sorted = ascending(numbers);
  // For 1, 2, 3, 4 and a share of 0.25, the inclusive place is 0.75 and gives 1.75; the exclusive
  // place is 0.25 and gives 1.25. A place before the first or after the last number finds
  // undefined and becomes a number error.
  const place = isExclusive ? share * (sorted.length + 1) - 1 : share * (sorted.length - 1);
  const [below, above] = [sorted[Math.floor(place)], sorted[Math.ceil(place)]];
  if (below === undefined || above === undefined) throw errors.number;
  return below + (above - below) * (place - Math.floor(place));
}

function shareBelow(cells: Grid, number: number, digits = 3): number {
  const numbers = ascending(numbersIn([cells]));
  const next = numbers.findIndex(other => other >= number);
  const [above, below] = [numbers[next], numbers[next - 1] ?? 0];
  if (above === undefined || number < (numbers[0] as number)) throw errors.missing;
  // Between two numbers the place is interpolated. For 3 among 1, 2, 4 it is 1 + 1 / 2 = 1.5, and
  // the share is 1.5 / 2 = 0.75.
  const place = above === number ? next : next - 1 + (number - below) / (above - below);
  const share = numbers.length === 1 ? 1 : place / (numbers.length - 1);
  // Digits are cut off, not rounded, so 2 / 3 gives 0.666. The small addend keeps a product just
  // short of a whole number from losing its last digit.
  return Math.floor(share * 10 ** digits + 1e-9) / 10 ** digits;
}

function frequencies(cells: Grid, limits: Grid): Grid {
  const bounds = numbersIn([limits]);
  // The extra count at the end takes the numbers above the highest limit.
  const counts = new Array<number>(bounds.length + 1).fill(0);
  const sorted = ascending(bounds);
  for (const number of numbersIn([cells])) {
    const bound = sorted.find(limit => differenceOf(number, limit) <= 0);
    // The search runs over sorted limits, but the count goes to the place where the limit was
    // given. With limits 10 and 5, the number 3 falls under 5 and is counted second. Of equal
    // limits the first gets the count and the others stay 0.
    const place = bound === undefined ? bounds.length : bounds.indexOf(bound);
    counts[place] = (counts[place] as number) + 1;
  }
  return new Grid([counts], counts.length);
}

/**
 * An empty list gives 0, not the neutral 1 from which the multiplication starts.
 */
const product = (numbers: readonly number[]) =>
  numbers.length === 0 ? 0 : numbers.reduce((result, number) => result * number, 1);
const partVariance = (numbers: readonly number[]) => variance(numbers, 1);
const wholeVariance = (numbers: readonly number[]) => variance(numbers, 0);

const ofNumbers = (summarize: (numbers: readonly number[]) => number) => (values: Values) =>
  summarize(numbersIn(values));

/** What one number says of many, in the order in which SUBTOTAL and AGGREGATE count these functions. */
export const summaries = {
  AVERAGE: ofNumbers(average),
  COUNT: countNumbers,
  COUNTA: countFilled,
  MAX: ofNumbers(greatest),
  MIN: ofNumbers(least),
  PRODUCT: ofNumbers(product),
  "STDEV.S": ofNumbers(numbers => Math.sqrt(partVariance(numbers))),
  "STDEV.P": ofNumbers(numbers => Math.sqrt(wholeVariance(numbers))),
  SUM: ofNumbers(sum),
  "VAR.S": ofNumbers(partVariance),
  "VAR.P": ofNumbers(wholeVariance),
  MEDIAN: ofNumbers(numbers => quantile(numbers, 0.5, false)),
  "MODE.SNGL": ofNumbers(commonest),
};

const among =
  (pick: (numbers: readonly number[], place: number) => number) =>
  (values: Scalar | Grid, place: number) =>
    pick(numbersIn([values]), place);

/** One number among many, in the order in which AGGREGATE goes on. */
export const picks = {
  LARGE: among((numbers, place) => nth(ascending(numbers).reverse(), place)),
  SMALL: among((numbers, place) => nth(ascending(numbers), place)),
  "PERCENTILE.INC": among((numbers, share) => quantile(numbers, share, false)),
  "QUARTILE.INC": among((numbers, part) => quantile(numbers, Math.trunc(part) / 4, false)),
  "PERCENTILE.EXC": among((numbers, share) => quantile(numbers, share, true)),
  "QUARTILE.EXC": among((numbers, part) => quantile(numbers, Math.trunc(part) / 4, true)),
};

/**
 * Entries of `summaries` and `picks` become functions by their key. A new one appears here by
 * itself, but also moves the numbers by which SUBTOTAL and AGGREGATE find those after it.
 */
const definitions: Readonly<Record<string, Definition>> = {
  ...Object.fromEntries(
    Object.entries(summaries).map(([name, summarize]) => [name, define("*a", summarize)]),
  ),
  ...Object.fromEntries(Object.entries(picks).map(([name, pick]) => [name, define("an", pick)])),
  AVERAGEA: define("*a", values => average(allIn(values))),
  MAXA: define("*a", values => greatest(allIn(values))),
  MINA: define("*a", values => least(allIn(values))),
  COUNTBLANK: define("g", countBlank),
  AVEDEV: define("*a", values => {
    const numbers = numbersIn(values);
    const middle = average(numbers);
    return average(numbers.map(number => Math.abs(number - middle)));
  }),
  DEVSQ: define("*a", ofNumbers(spread)),
  "RANK.EQ": define("ng?n", (number, cells, order = 0) => rank(number, cells, order).above + 1),
  "RANK.AVG": define("ng?n", (number, cells, order = 0) => {
    const { above, equal } = rank(number, cells, order);
    // Equal numbers share the mean of their places: for 5 among 5, 5, 3 it is 0 + 3 / 2 = 1.5.
    return above + (equal + 1) / 2;
  }),
  "PERCENTRANK.INC": define("gn?n", shareBelow),
  FREQUENCY: define("gg", frequencies),
};

const olderNames = {
  MODE: "MODE.SNGL",
  PERCENTILE: "PERCENTILE.INC",
  PERCENTRANK: "PERCENTRANK.INC",
  QUARTILE: "QUARTILE.INC",
  RANK: "RANK.EQ",
  STDEV: "STDEV.S",
  STDEVP: "STDEV.P",
  VAR: "VAR.S",
  VARP: "VAR.P",
};

/**
 * An older name gets the very definition of its newer one, so the two cannot drift apart.
 */
export const statistics: Readonly<Record<string, Definition | undefined>> = {
  ...definitions,
  ...Object.fromEntries(
    Object.entries(olderNames).map(([older, name]) => [older, definitions[name]]),
  ),
};
