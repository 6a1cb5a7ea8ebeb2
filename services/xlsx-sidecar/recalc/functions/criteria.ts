/** The functions that look only at the cells that meet a condition. */
import { lastColumn, lastRow } from "../../../../main/workbook/references/a1.ts";
import { compareTexts, differenceOf, isSameText, readNumber, textOf } from "../conversions.ts";
import { type Definition, define, type Surroundings } from "../definition.ts";
import { errors, Grid, type Reference, type Scalar, scalarOf } from "../values.ts";
import { numbersIn, sum } from "./numbers.ts";
import { average, greatest, least } from "./statistics.ts";

type Test = (value: Scalar) => boolean;

const wildcards = /[*?~]/;

/** Finds a text in which "?" stands for one character and "*" for any, unless "~" stands before them. */
export function patternOf(text: string, isWhole: boolean): RegExp {
  const source = text.replace(/~([*?~])|[*?]|[^*?~]+|~/g, (part, escaped?: string) => {
    if (part === "*") return ".*";
    return part === "?" ? "." : RegExp.escape(escaped ?? part);
  });
  return new RegExp(isWhole ? `^${source}$` : source, "isu");
}

export function textTest(text: string): (value: string) => boolean {
  if (!wildcards.test(text)) return value => isSameText(value, text);
  const pattern = patternOf(text, true);
  return value => pattern.test(value);
}

const operator = /^(<>|<=|>=|[<>=])?(.*)$/s;

/** A number in a condition, read as it would be if it were typed beside the cells that the condition is for. */
function numberBeside(cells: Grid | undefined, text: string): number | undefined {
  const number = readNumber(text);
  if (number === undefined || !text.includes(".") || !cells) return number;
  const hasFractions = cells[Symbol.iterator]().some(cell => typeof cell === "number" && cell % 1);
  return hasFractions ? readNumber(text, ",.") : number;
}

/** A condition as COUNTIF takes it: a value, or a text such as ">=6,5" or "<>P". */
export function conditionOf(condition: Scalar, cells?: Grid): Test {
  if (typeof condition !== "string") return equalTo(condition ?? 0);
  const [, sign = "", text = ""] = operator.exec(condition) ?? [];
  if (text === "") return withoutText(sign);
  const isTruth = /^(?:true|false)$/i.test(text);
  const value = isTruth
    ? text.toUpperCase() === "TRUE"
    : (numberBeside(cells, text) ?? scalarOf(text));
  const isEqual = equalTo(value);
  if (sign === "" || sign === "=") return isEqual;
  if (sign === "<>") return cell => !isEqual(cell);
  const passes = (order: number) =>
    sign === "<" ? order < 0 : sign === ">" ? order > 0 : sign === "<=" ? order <= 0 : order >= 0;
  // An average of thirds may have lost its last digits in a text, and would be above itself.
  if (typeof value === "number")
    return cell => typeof cell === "number" && passes(differenceOf(cell, value));
  if (typeof value !== "string") return () => false;
  return cell => typeof cell === "string" && passes(compareTexts(cell, value));
}

function withoutText(sign: string): Test {
  if (sign === "") return cell => cell === null || cell === "";
  if (sign === "=") return cell => cell === null;
  return sign === "<>" ? cell => cell !== null : () => false;
}

/** A number counts also where it was typed as a text. */
function equalTo(value: Scalar): Test {
  if (typeof value === "number")
    return cell =>
      typeof cell === "number"
        ? differenceOf(cell, value) === 0
        : typeof cell === "string" && readNumber(cell) === value;
  if (typeof value !== "string") return cell => cell === value;
  const isAlike = textTest(value);
  return cell => typeof cell === "string" && isAlike(cell);
}

type Pair = [Grid, Scalar];

/**
 * Goes to each place at which all conditions are met and something may stand, also in other cells of the same shape.
 * Tells how many empty places meet them beyond those.
 */
function forMatches(
  pairs: readonly Pair[],
  others: readonly Grid[],
  visit: (row: number, column: number) => void,
): number {
  const grids = [...pairs.map(([grid]) => grid), ...others];
  const [{ height, width }] = grids as [Grid, ...Grid[]];
  if (grids.some(grid => grid.height !== height || grid.width !== width)) throw errors.value;
  const tests = pairs.map(([grid, condition]) => [grid, conditionOf(condition, grid)] as const);
  const rows = Math.max(...grids.map(grid => grid.filled));
  const columns = Math.max(...grids.map(grid => grid.reach));
  const isMet = (row: number, column: number) => {
    for (const [grid, test] of tests) if (!test(grid.at(row, column))) return false;
    return true;
  };
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++) if (isMet(row, column)) visit(row, column);
  return tests.every(([, test]) => test(null)) ? height * width - rows * columns : 0;
}

function countOf(pairs: readonly Pair[]): number {
  let count = 0;
  const empty = forMatches(pairs, [], () => count++);
  return count + empty;
}

function matching(values: Grid, pairs: readonly Pair[]): Grid {
  const found: Scalar[] = [];
  forMatches(pairs, [values], (row, column) => found.push(values.at(row, column)));
  return new Grid([found], found.length);
}

/** The range of the values is as large as that of the condition, whatever it says. */
function besides(
  around: Surroundings,
  { height, width }: Grid,
  values?: Reference,
): Grid | undefined {
  if (!values) return undefined;
  const { sheet, startRow, startColumn } = values.area;
  const endRow = Math.min(startRow + height - 1, lastRow);
  const endColumn = Math.min(startColumn + width - 1, lastColumn);
  return around.read({ sheet, startRow, startColumn, endRow, endColumn });
}

/** The values of a column of a list with headings, in the rows that meet one line of a table of conditions. */
function entriesOf(list: Grid, field: Scalar, conditions: Grid): Scalar[] {
  const headings = list.row(0).map(textOf);
  const named = (name: string) => headings.findIndex(heading => isSameText(heading, name));
  const column = typeof field === "number" ? field - 1 : named(textOf(field));
  if (field && !(column in headings)) throw errors.value;
  const columns = conditions.row(0).map(heading => named(textOf(heading)));
  const lines = conditions.rows().slice(1);
  const tests = lines.map(line =>
    line.flatMap((condition, i) => {
      const place = columns[i] as number;
      return condition === null || place < 0 ? [] : [[place, beginning(condition)] as const];
    }),
  );
  const rows = list.rows().slice(1);
  const meets = (row: Scalar[]) =>
    tests.some(line => line.every(([place, test]) => test(row[place] ?? null)));
  return rows.filter(meets).map(row => (field ? (row[column] ?? null) : 0));
}

/** In such a table a text means all that begin with it. */
const beginning = (condition: Scalar) =>
  conditionOf(
    typeof condition === "string" &&
      !/^[<>=]/.test(condition) &&
      readNumber(condition) === undefined
      ? `${condition}*`
      : condition,
  );

const overList = (summarize: (values: Grid) => Scalar) =>
  define("gvg", (list, field, conditions) => {
    const values = entriesOf(list, field, conditions);
    return summarize(new Grid([values], values.length));
  });

export const criteria: Readonly<Record<string, Definition>> = {
  COUNTIF: define("ge", (cells, condition) => countOf([[cells, condition]])),
  COUNTIFS: define("*ge", countOf),
  SUMIF: define("@ge?r", (around, cells, condition, values) =>
    sum(numbersIn([matching(besides(around, cells, values) ?? cells, [[cells, condition]])])),
  ),
  SUMIFS: define("g*ge", (values, pairs) => sum(numbersIn([matching(values, pairs)]))),
  AVERAGEIF: define("@ge?r", (around, cells, condition, values) =>
    average(numbersIn([matching(besides(around, cells, values) ?? cells, [[cells, condition]])])),
  ),
  AVERAGEIFS: define("g*ge", (values, pairs) => average(numbersIn([matching(values, pairs)]))),
  MAXIFS: define("g*ge", (values, pairs) => greatest(numbersIn([matching(values, pairs)]))),
  MINIFS: define("g*ge", (values, pairs) => least(numbersIn([matching(values, pairs)]))),
  DSUM: overList(values => sum(numbersIn([values]))),
  DAVERAGE: overList(values => average(numbersIn([values]))),
  DCOUNT: overList(values => numbersIn([values]).length),
  DCOUNTA: overList(values => [...values].filter(value => value !== null).length),
  DMAX: overList(values => greatest(numbersIn([values]))),
  DMIN: overList(values => least(numbersIn([values]))),
  DGET: overList(values => {
    if (values.filled !== 1) throw values.filled === 0 ? errors.value : errors.number;
    return values.at(0, 0);
  }),
};
