import { numberOf } from "../conversions.ts";
import { type Definition, define, type Surroundings } from "../definition.ts";
import { keyOf } from "../places.ts";
import { gridOf, singleOf } from "../taking.ts";
import { errors, Failure, Grid, Reference, type Scalar, type Value } from "../values.ts";
import { forNumbers, numbersIn, sum } from "./numbers.ts";

export function average(numbers: readonly number[]): number {
  if (numbers.length === 0) throw errors.division;
  return sum(numbers) / numbers.length;
}

/** The sum of the squared distances from the average. */
function spread(numbers: readonly number[]): number {
  const middle = average(numbers);
  return sum(numbers.map(number => (number - middle) ** 2));
}

function variance(numbers: readonly number[], lost: 0 | 1): number {
  if (numbers.length <= lost) throw errors.division;
  return spread(numbers) / (numbers.length - lost);
}

const ascending = (numbers: readonly number[]) => numbers.toSorted((a, b) => a - b);

/** Like `numbersIn`, but texts among cells count as 0 and truth values as 1 and 0. */
const allIn = (values: readonly (Scalar | Grid)[]) =>
  values.flatMap(value =>
    value instanceof Grid
      ? [...value].flatMap(cell =>
          cell === null ? [] : typeof cell === "string" ? 0 : numberOf(cell),
        )
      : numberOf(value),
  );

const extreme = (choose: (a: number, b: number) => number) => (numbers: readonly number[]) =>
  numbers.length === 0 ? 0 : numbers.reduce(choose);
export const greatest = extreme((a, b) => Math.max(a, b));
export const least = extreme((a, b) => Math.min(a, b));

const countNumbers = (values: readonly (Scalar | Grid)[]) => {
  let count = 0;
  for (const value of values)
    if (value instanceof Grid) for (const cell of value) count += Number(typeof cell === "number");
    else count += Number(isNumeric(value));
  return count;
};

function isNumeric(value: Scalar): boolean {
  try {
    numberOf(value);
    return true;
  } catch {
    return false;
  }
}

function countFilled(values: readonly (Scalar | Grid)[]): number {
  let count = 0;
  for (const value of values)
    if (value instanceof Grid) for (const cell of value) count += Number(cell !== null);
    else count++;
  return count;
}

function countBlank(cells: Grid): number {
  let filled = 0;
  for (const cell of cells) filled += Number(cell !== null && cell !== "");
  return cells.height * cells.width - filled;
}

function commonest(numbers: readonly number[]): number {
  const counts = new Map<number, number>();
  for (const number of numbers) counts.set(number, (counts.get(number) ?? 0) + 1);
  const most = Math.max(...counts.values());
  const found = numbers.find(number => counts.get(number) === most);
  if (found === undefined || most < 2) throw errors.missing;
  return found;
}

function nth(numbers: readonly number[], place: number): number {
  const found = numbers[Math.ceil(place) - 1];
  if (found === undefined) throw errors.number;
  return found;
}

/** The place that a number takes; `above` and `equal` are how many come before it and beside it. */
function rank(number: number, cells: Grid, order: number) {
  let [above, equal] = [0, 0];
  forNumbers(cells, other => {
    if (other === number) equal++;
    else if (order ? other < number : other > number) above++;
  });
  if (equal === 0) throw errors.missing;
  return { above, equal };
}

const firstRank = define(
  "ng?n",
  (number, cells, order = 0) => rank(number, cells, order).above + 1,
);

/** The value at a share of the way through sorted numbers; without the ends when `isExclusive`. */
function quantile(cells: Grid, share: number, isExclusive: boolean): number {
  const numbers = ascending(numbersIn([cells]));
  const place = isExclusive ? share * (numbers.length + 1) - 1 : share * (numbers.length - 1);
  const [below, above] = [numbers[Math.floor(place)], numbers[Math.ceil(place)]];
  if (below === undefined || above === undefined) throw errors.number;
  return below + (above - below) * (place - Math.floor(place));
}

const quantiles = (isExclusive: boolean, parts = 1) =>
  define("gn", (cells, part) =>
    quantile(cells, (parts > 1 ? Math.trunc(part) : part) / parts, isExclusive),
  );

function shareBelow(cells: Grid, number: number, digits = 3): number {
  const numbers = ascending(numbersIn([cells]));
  const next = numbers.findIndex(other => other >= number);
  const [above, below] = [numbers[next], numbers[next - 1] ?? 0];
  if (above === undefined || number < (numbers[0] as number)) throw errors.missing;
  const place = above === number ? next : next - 1 + (number - below) / (above - below);
  const share = numbers.length === 1 ? 1 : place / (numbers.length - 1);
  return Math.floor(share * 10 ** digits + 1e-9) / 10 ** digits;
}

function frequencies(cells: Grid, limits: Grid): Grid {
  const bounds = numbersIn([limits]);
  const counts = new Array<number>(bounds.length + 1).fill(0);
  const sorted = ascending(bounds);
  for (const number of numbersIn([cells])) {
    const bound = sorted.find(limit => number <= limit);
    const place = bound === undefined ? bounds.length : bounds.indexOf(bound);
    counts[place] = (counts[place] as number) + 1;
  }
  return new Grid([counts], counts.length);
}

const summaries: Readonly<Record<number, (values: readonly (Scalar | Grid)[]) => number>> = {
  1: values => average(numbersIn(values)),
  2: countNumbers,
  3: countFilled,
  4: values => greatest(numbersIn(values)),
  5: values => least(numbersIn(values)),
  6: values => numbersIn(values).reduce((product, number) => product * number, 1),
  7: values => Math.sqrt(variance(numbersIn(values), 1)),
  8: values => Math.sqrt(variance(numbersIn(values), 0)),
  9: values => sum(numbersIn(values)),
  10: values => variance(numbersIn(values), 1),
  11: values => variance(numbersIn(values), 0),
  12: values => quantile(values[0] as Grid, 0.5, false),
  13: values => commonest(numbersIn(values)),
};
const ofPlace: Readonly<Record<number, (cells: Grid, place: number) => number>> = {
  14: (cells, place) => nth(ascending(numbersIn([cells])).reverse(), place),
  15: (cells, place) => nth(ascending(numbersIn([cells])), place),
  16: (cells, share) => quantile(cells, share, false),
  17: (cells, part) => quantile(cells, part / 4, false),
  18: (cells, share) => quantile(cells, share, true),
  19: (cells, part) => quantile(cells, part / 4, true),
};

/** The cells of ranges that are in sight, without other totals. */
function visible(
  around: Surroundings,
  { areas }: Reference,
  leavesOut: { readonly hidden: boolean; readonly totals: boolean; readonly errors: boolean },
): Scalar[] {
  return areas.flatMap(area => {
    const { rows, filtered } = around.hidingOf(area.sheet);
    const skipsHidden = leavesOut.hidden || filtered;
    const cells = around.read(area);
    return cells.rows().flatMap((values, i) => {
      const row = area.startRow + i;
      if (skipsHidden && rows.has(row)) return [];
      return values.filter((value, column) => {
        const key = keyOf(area.sheet, row, area.startColumn + column);
        const isLeftOut = leavesOut.errors && value instanceof Failure;
        return !isLeftOut && !(leavesOut.totals && around.isSubtotal(key));
      });
    });
  });
}

const column = (values: readonly Scalar[]) => new Grid([values], values.length);

export const statistics: Readonly<Record<string, Definition>> = {
  AVERAGE: define("*a", values => average(numbersIn(values))),
  AVERAGEA: define("*a", values => average(allIn(values))),
  COUNT: define("*a", countNumbers),
  COUNTA: define("*a", countFilled),
  COUNTBLANK: define("g", countBlank),
  MAX: define("*a", values => greatest(numbersIn(values))),
  MAXA: define("*a", values => greatest(allIn(values))),
  MIN: define("*a", values => least(numbersIn(values))),
  MINA: define("*a", values => least(allIn(values))),
  AVEDEV: define("*a", values => {
    const numbers = numbersIn(values);
    const middle = average(numbers);
    return average(numbers.map(number => Math.abs(number - middle)));
  }),
  DEVSQ: define("*a", values => spread(numbersIn(values))),
  MEDIAN: define("*a", values => quantile(column(numbersIn(values)), 0.5, false)),
  MODE: define("*a", values => commonest(numbersIn(values))),
  "MODE.SNGL": define("*a", values => commonest(numbersIn(values))),
  VAR: define("*a", values => variance(numbersIn(values), 1)),
  "VAR.S": define("*a", values => variance(numbersIn(values), 1)),
  VARP: define("*a", values => variance(numbersIn(values), 0)),
  "VAR.P": define("*a", values => variance(numbersIn(values), 0)),
  STDEV: define("*a", values => Math.sqrt(variance(numbersIn(values), 1))),
  "STDEV.S": define("*a", values => Math.sqrt(variance(numbersIn(values), 1))),
  STDEVP: define("*a", values => Math.sqrt(variance(numbersIn(values), 0))),
  "STDEV.P": define("*a", values => Math.sqrt(variance(numbersIn(values), 0))),
  LARGE: define("an", (cells, place) => nth(ascending(numbersIn([cells])).reverse(), place)),
  SMALL: define("an", (cells, place) => nth(ascending(numbersIn([cells])), place)),
  RANK: firstRank,
  "RANK.EQ": firstRank,
  "RANK.AVG": define("ng?n", (number, cells, order = 0) => {
    const { above, equal } = rank(number, cells, order);
    return above + (equal + 1) / 2;
  }),
  PERCENTILE: quantiles(false),
  "PERCENTILE.INC": quantiles(false),
  "PERCENTILE.EXC": quantiles(true),
  QUARTILE: quantiles(false, 4),
  "QUARTILE.INC": quantiles(false, 4),
  "QUARTILE.EXC": quantiles(true, 4),
  PERCENTRANK: define("gn?n", shareBelow),
  "PERCENTRANK.INC": define("gn?n", shareBelow),
  FREQUENCY: define("gg", frequencies),
  SUBTOTAL: define("@n*r", (around, kind, ranges) => {
    const summarize = summaries[kind % 100];
    if (!summarize || kind % 100 > 11) throw errors.value;
    const leavesOut = { hidden: kind > 100, totals: true, errors: false };
    return summarize([column(ranges.flatMap(range => visible(around, range, leavesOut)))]);
  }),
  AGGREGATE: define("@nn*w", (around, kind, option, values) => {
    const leavesOut = {
      hidden: [1, 3, 5, 7].includes(option),
      totals: option < 4,
      errors: [2, 3, 6, 7].includes(option),
    };
    const [first, place] = values;
    const cells = (value: Value) =>
      value instanceof Reference
        ? visible(around, value, leavesOut)
        : [...gridOf(value, around)].filter(cell => !(leavesOut.errors && cell instanceof Failure));
    const [summarize, pick] = [summaries[kind], ofPlace[kind]];
    if (summarize) return summarize([column(values.flatMap(cells))]);
    if (!pick || first === undefined || place === undefined) throw errors.value;
    return pick(column(cells(first)), numberOf(singleOf(place, around)));
  }),
};
