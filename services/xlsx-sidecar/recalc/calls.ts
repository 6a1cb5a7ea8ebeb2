/** Calls functions with what a formula gives them. */
import { daysTo1904 } from "../../../main/workbook/worksheet/serial-dates.ts";
import { numberOf, textOf, truthOf } from "./conversions.ts";
import type { Definition, Expression, Surroundings } from "./definition.ts";
import { elementOf, gridOf, intersection, oneOrMore, singleOf } from "./taking.ts";
import { errors, Failure, Grid, gridFrom, Reference, type Scalar, type Value } from "./values.ts";

/** The kind of each argument when there are so many; nothing when the function does not take so many. */
export function kindsOf({ takes }: Definition, count: number): string | undefined {
  const [first = "", group] = takes.replaceAll("@", "").split("*");
  if (group) {
    const repeats = (count - first.length) / group.length;
    return repeats >= 1 && Number.isInteger(repeats) ? first + group.repeat(repeats) : undefined;
  }
  const [needed = "", optional = ""] = first.split("?");
  const isFitting = count >= needed.length && count <= needed.length + optional.length;
  return isFitting ? (needed + optional).slice(0, count) : undefined;
}

const ofOneValue = /[ntbvde]/;

/** Whether a formula that is no array takes, for this argument, one cell of a range: that of its own row or column. */
export const takesOneCell = (kind = "") => /[ntbvdesx]/.test(kind);

/** `isSingle`: a range stands for its cell in the formula's own row or column. */
export function callOf(
  definition: Definition,
  kinds: string,
  args: readonly (Expression | undefined)[],
  isSingle: boolean,
): Expression {
  const places = [...kinds];
  const spreads = places.map(kind => ofOneValue.test(kind));
  const run = runnerOf(definition, places);
  return around => {
    try {
      const values = places.map((kind, i) => argumentFor(kind, args[i], around, isSingle));
      const isSpread = values.some((value, i) => spreads[i] && value instanceof Grid);
      return isSpread ? forEach(values, spreads, run, around) : run(values, around);
    } catch (error) {
      if (error instanceof Failure) return error;
      throw error;
    }
  };
}

type Prepared = Value | (() => Value);

function argumentFor(
  kind: string,
  arg: Expression | undefined,
  around: Surroundings,
  isSingle: boolean,
): Prepared {
  if (kind === "x") return () => arg?.(around) ?? null;
  const value = arg?.(around) ?? null;
  if (kind === "w") return value;
  if (kind === "r") {
    if (value instanceof Failure) throw value;
    if (!(value instanceof Reference)) throw errors.value;
    return value;
  }
  if (kind === "g") return gridOf(value, around);
  if (kind === "a") return value instanceof Reference ? gridOf(value, around) : value;
  return isSingle && value instanceof Reference
    ? intersection(value, around)
    : oneOrMore(value, around);
}

/** `args` is only room for what the function is given, to be used again. */
type Runner = (values: readonly Prepared[], around: Surroundings, args?: unknown[]) => Value;

function runnerOf({ takes, run, givesDay }: Definition, places: readonly string[]): Runner {
  const [first = "", group = ""] = takes.replace("?", "").split("*");
  const fixed = group ? first.replaceAll("@", "").length : places.length;
  const wantsAround = takes.startsWith("@");
  return (values, around, args = []) => {
    let count = 0;
    if (wantsAround) args[count++] = around;
    for (let i = 0; i < fixed; i++)
      args[count++] = converted(places[i] as string, values[i] as Prepared, around);
    if (group) args[count] = groupsOf(group, values.slice(fixed), around);
    const result = run(...(args as never[]));
    if (typeof result !== "number") return result;
    if (!Number.isFinite(result)) throw errors.number;
    return givesDay && around.date1904 ? result - daysTo1904 : result;
  };
}

/** The arguments that come again and again; where several belong together, each time as a list. */
function groupsOf(kinds: string, values: readonly Prepared[], around: Surroundings): unknown[] {
  const all = values.map((value, i) => converted(kinds[i % kinds.length] as string, value, around));
  if (kinds.length === 1) return all;
  return Array.from({ length: all.length / kinds.length }, (_, i) =>
    all.slice(i * kinds.length, (i + 1) * kinds.length),
  );
}

function converted(kind: string, value: Prepared, around: Surroundings): unknown {
  switch (kind) {
    case "n":
      return numberOf(value as Scalar);
    case "d":
      return numberOf(value as Scalar) + (around.date1904 ? daysTo1904 : 0);
    case "t":
      return textOf(value as Scalar);
    case "b":
      return truthOf(value as Scalar);
    case "v":
      if (value instanceof Failure) throw value;
      return value;
    default:
      return value;
  }
}

/** Calls a function for each place of its arrays; one row or column of them goes with all the others. */
function forEach(
  values: readonly Prepared[],
  spreads: readonly boolean[],
  run: Runner,
  around: Surroundings,
): Grid {
  const grids = values.flatMap((grid, place) =>
    spreads[place] && grid instanceof Grid ? { place, grid } : [],
  );
  const rows = Math.max(...grids.map(({ grid }) => grid.extent));
  const width = Math.max(...grids.map(({ grid }) => grid.width));
  const [own, args] = [[...values], [] as unknown[]];
  return gridFrom(rows, width, (row, column) => {
    if (row % 64 === 0) around.checkTime();
    for (const { place, grid } of grids) own[place] = elementOf(grid, row, column);
    try {
      return singleOf(run(own, around, args), around);
    } catch (error) {
      if (error instanceof Failure) return error;
      throw error;
    }
  });
}
