/*
 * Defines the arithmetic functions, from roots and logarithms to matrix products, and the helpers
 * that gather and add numbers. Single numbers reach the functions ready converted, while those
 * that take ranges walk the cells themselves. There the rules differ: numbersIn skips texts and
 * empty cells, SUMPRODUCT takes them as 0, and MMULT refuses them.
 */
import { numberOf } from "../conversions.ts";
import { type Definition, define } from "../definition.ts";
import { errors, Failure, Grid, gridFrom, type Scalar } from "../values.ts";
import { power } from "./operators.ts";
import { whole } from "./rounding.ts";

/** Goes through the numbers among some cells, and stops at an error. */
export function forNumbers(cells: Grid, visit: (number: number) => void): void {
  // Cells are visited row by row, so of several errors the first in that order is thrown. By then
  // visit has already seen the numbers before it.
  const { filled, reach } = cells;
  for (let row = 0; row < filled; row++)
    for (let column = 0; column < reach; column++) {
      const value = cells.at(row, column);
      if (typeof value === "number") visit(value);
      else if (value instanceof Failure) throw value;
    }
}

/** The numbers among cells; texts and truth values count only where they stand in the formula itself. */
export function numbersIn(values: readonly (Scalar | Grid)[]): number[] {
  // SUMSQ("3",A1) with the text "3" in A1 gives 9: the written one is converted, the one in the
  // cell is passed over.
  const numbers: number[] = [];
  for (const value of values)
    if (value instanceof Grid) forNumbers(value, number => numbers.push(number));
    else numbers.push(numberOf(value));
  return numbers;
}

export function sum(numbers: readonly number[]): number {
  let total = 0;
  for (const number of numbers) total += number;
  return total;
}

function sumOfProducts(grids: readonly Grid[]): number {
  const [first, ...others] = grids as [Grid, ...Grid[]];
  if (others.some(({ height, width }) => height !== first.height || width !== first.width))
    throw errors.value;
  // Beyond the shortest all products are 0, but an error still counts.
  const filled = Math.max(...grids.map(grid => grid.filled));
  // In SUMPRODUCT(M1:M6,O1:O6) of the tests, M is filled to row 2 and O to row 4. Four rows are
  // gone through, and so the error in O4 is met.
  let total = 0;
  for (let row = 0; row < filled; row++)
    for (let column = 0; column < first.width; column++) {
      let product = 1;
      for (const grid of grids) {
        const value = grid.at(row, column);
        if (value instanceof Failure) throw value;
        // A product of 0 does not end the loop, since a later range may still hold an error in
        // this place.
        product *= typeof value === "number" ? value : 0;
      }
      total += product;
    }
  return total;
}

function remainder(number: number, divisor: number): number {
  if (divisor === 0) throw errors.division;
  const multiple = divisor * whole(number / divisor);
  // A rest this small beside the number comes from rounding, and counts as no rest.
  return Math.abs(number - multiple) < 1e-15 * Math.abs(number) ? 0 : number - multiple;
}

function logarithm(number: number, base: number): number {
  if (number <= 0 || base <= 0) throw errors.number;
  if (base === 1) throw errors.division;
  // Dividing logarithms is slightly off for whole powers: for 1000 to base 10 it gives
  // 2.9999999999999996, where Math.log10 gives 3.
  return base === 10
    ? Math.log10(number)
    : base === 2
      ? Math.log2(number)
      : Math.log(number) / Math.log(base);
}

function multiplied(a: Grid, b: Grid): Grid {
  if (a.width !== b.height) throw errors.value;
  const factor = (value: Scalar) => {
    if (typeof value === "number") return value;
    throw value instanceof Failure ? value : errors.value;
  };
  // Each cell adds up a row of the first times a column of the second: {1,2} and {3;4} give 1*3 +
  // 2*4 = 11.
  return gridFrom(a.height, b.width, (row, column) =>
    sum(a.row(row).map((value, i) => factor(value) * factor(b.at(i, column)))),
  );
}

const ofOneNumber = (names: string) =>
  Object.fromEntries(
    names.split(" ").map(name => {
      // Each name in small letters must be a function of Math with one argument; the cast to "sin"
      // only lends its type.
      const run = Math[name.toLowerCase() as "sin"];
      return [name, define("n", run)];
    }),
  );

export const numeric: Readonly<Record<string, Definition>> = {
  ...ofOneNumber("ABS SIGN SQRT EXP SIN COS TAN ASIN ACOS ATAN SINH COSH TANH ASINH ACOSH ATANH"),
  LN: define("n", number => logarithm(number, Math.E)),
  LOG10: define("n", number => logarithm(number, 10)),
  LOG: define("n?n", (number, base = 10) => logarithm(number, base)),
  PI: define("", () => Math.PI),
  DEGREES: define("n", angle => (angle * 180) / Math.PI),
  RADIANS: define("n", angle => (angle * Math.PI) / 180),
  POWER: define("nn", power),
  MOD: define("nn", remainder),
  QUOTIENT: define("nn", (number, divisor) => {
    if (divisor === 0) throw errors.division;
    // Cuts towards zero, so -7 by 2 gives -3.
    return Math.trunc(number / divisor);
  }),
  RAND: define("", Math.random),
  RANDBETWEEN: define("nn", (least, most) => {
    if (least > most) throw errors.number;
    // Both limits can come up. For 1.5 and 4.2 they become 2 and 4, and 2 plus a whole number from
    // 0 to 2 is given.
    return Math.ceil(least) + Math.floor(Math.random() * (Math.floor(most) - Math.ceil(least) + 1));
  }),
  SUMSQ: define("*a", values => sum(numbersIn(values).map(number => number ** 2))),
  SUMPRODUCT: define("*g", sumOfProducts),
  MMULT: define("gg", multiplied),
};
