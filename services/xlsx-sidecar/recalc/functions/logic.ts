/*
 * Defines the logical functions so that a choice is worked out only when it is needed. Choices
 * arrive as functions without arguments, and for a single value just the one picked is called. If
 * the value is an array, each choice is worked out once and the result is put together cell by
 * cell. SWITCH alone of the functions with choices does its own comparing and does not go through
 * choose.
 */
import { compare, numberOf, truthOf } from "../conversions.ts";
import { type Definition, define, type Surroundings } from "../definition.ts";
import { elementOf, gridOf } from "../taking.ts";
import { errors, Failure, Grid, gridFrom, isScalar, type Scalar, type Value } from "../values.ts";

type Choice = () => Value;

/** Works out only the choice that a value asks for; of an array, the choices for each of its values. */
export function choose(
  around: Surroundings,
  asked: Scalar | Grid,
  choices: readonly Choice[],
  pick: (value: Scalar) => number,
): Value {
  // A pick outside the list, such as CHOOSE(0,...) with its place of -1, ends here as #VALUE!.
  const take = (value: Scalar) => {
    const choice = choices[pick(value)];
    if (!choice) throw errors.value;
    return choice;
  };
  // This keeps IF(TRUE,1,1/0) from ever meeting its division.
  if (!(asked instanceof Grid)) return take(asked)();
  const grids = new Map(choices.map(choice => [choice, gridOf(choice(), around)]));
  const all = [asked, ...grids.values()];
  // The largest extent and width win: a test of 3 rows and a choice of 2 columns give 3 by 2.
  const rows = Math.max(...all.map(grid => grid.extent));
  const width = Math.max(...all.map(grid => grid.width));
  return gridFrom(rows, width, (row, column) => {
    try {
      return elementOf(grids.get(take(elementOf(asked, row, column))) as Grid, row, column);
    } catch (error) {
      // An error stays in its own cell and the others keep their results; anything else that is
      // thrown stops the whole.
      if (error instanceof Failure) return error;
      throw error;
    }
  });
}

const constant = (value: Scalar) => () => value;

/**
 * Takes tests and choices in pairs. The remaining pairs are wrapped in a function, so a later test
 * is worked out only if this one is false or an array. Running out of pairs gives #N/A.
 */
function firstTrue(around: Surroundings, [test, choice, ...others]: readonly Choice[]): Value {
  if (!test || !choice) throw errors.missing;
  const asked = test();
  const plain = isScalar(asked) ? asked : gridOf(asked, around);
  const rest = () => firstTrue(around, others);
  return choose(around, plain, [choice, rest], value => (truthOf(value) ? 0 : 1));
}

function firstEqual(around: Surroundings, value: Scalar, cases: readonly Choice[]): Value {
  const [candidate, choice, ...others] = cases;
  if (!candidate) throw errors.missing;
  // A last value without a partner is the default: SWITCH(3,1,"a","b") finds 3 unequal to 1, and
  // then "b" stands alone.
  if (!choice) return candidate();
  const other = gridOf(candidate(), around).at(0, 0);
  return compare(value, other) === 0 ? choice() : firstEqual(around, value, others);
}

/** Texts count only where they stand in the formula itself. */
function truthsIn(values: readonly (Scalar | Grid)[]): boolean[] {
  const truths = values.flatMap(value => {
    if (!(value instanceof Grid)) return value === null ? [] : truthOf(value);
    return [...value].flatMap(cell =>
      cell === null || typeof cell === "string" ? [] : truthOf(cell),
    );
  });
  // With nothing to judge, as in AND over empty cells, there is no answer but #VALUE!.
  if (truths.length === 0) throw errors.value;
  return truths;
}

/**
 * In the kinds, a leading @ hands over the surroundings as first argument, and x a choice that is
 * not yet worked out.
 */
export const logic: Readonly<Record<string, Definition>> = {
  TRUE: define("", () => true),
  FALSE: define("", () => false),
  NOT: define("b", value => !value),
  AND: define("*a", values => truthsIn(values).every(Boolean)),
  OR: define("*a", values => truthsIn(values).some(Boolean)),
  XOR: define("*a", values => truthsIn(values).filter(Boolean).length % 2 === 1),
  IF: define("@sx?x", (around, test, yes, no = constant(false)) =>
    choose(around, test, [yes, no], value => (truthOf(value) ? 0 : 1)),
  ),
  IFERROR: define("@sx", (around, value, instead) =>
    choose(around, value, [() => value, instead], one => (one instanceof Failure ? 1 : 0)),
  ),
  IFNA: define("@sx", (around, value, instead) =>
    choose(around, value, [() => value, instead], one => (one === errors.missing ? 1 : 0)),
  ),
  IFS: define("@*x", firstTrue),
  SWITCH: define("@e*x", firstEqual),
  CHOOSE: define("@s*x", (around, index, choices) =>
    choose(around, index, choices, value => Math.trunc(numberOf(value)) - 1),
  ),
};
