import { type AstExpression, type CallExpression, parse, tokenize } from "@borgar/fx/xlsx";
import { withSheetsQuoted } from "./formula.ts";

/**
 * Which arguments of a function take all values of a range: those marked "r". What stands behind "*" comes again and
 * again. All arguments of other functions take a single value.
 */
const takingRanges = {
  "*r": `AND AVEDEV AVERAGE AVERAGEA BYCOL BYROW CONCAT CORREL COUNT COUNTA DEVSQ GCD GEOMEAN HARMEAN LCM MAP MAX MAXA
    MEDIAN MIN MINA MODE MODE.SNGL OR PRODUCT REDUCE STDEV STDEV.P STDEV.S STDEVA STDEVP SUM SUMPRODUCT SUMSQ VAR VAR.P
    VAR.S VARA VARP XOR`,
  "*rv": "COUNTIFS",
  r: `AREAS COLUMNS COUNTBLANK COUNTIF INDEX ISFORMULA ISREF LARGE OFFSET PERCENTILE PERCENTILE.EXC
    PERCENTILE.INC PERCENTRANK PERCENTRANK.INC QUARTILE QUARTILE.EXC QUARTILE.INC ROWS SHEET SHEETS SMALL SORT
    TRANSPOSE UNIQUE`,
  "r*r": "SORTBY",
  "r*rv": "AVERAGEIFS MAXIFS MINIFS SUMIFS",
  rr: "FILTER FREQUENCY MMULT",
  rvr: "AVERAGEIF DAVERAGE DCOUNT DCOUNTA DGET DMAX DMIN DSUM SUMIF",
  "v*r": "SUBTOTAL",
  vr: "CELL HLOOKUP MATCH RANK RANK.AVG RANK.EQ VLOOKUP XMATCH",
  vrr: "LOOKUP XLOOKUP",
  vvr: "MAKEARRAY NETWORKDAYS WORKDAY",
  "vv*r": "AGGREGATE TEXTJOIN",
};

type Node = AstExpression | null | undefined;

const patterns: ReadonlyMap<string, string> = new Map(
  Object.entries(takingRanges).flatMap(([pattern, names]) =>
    names.split(/\s+/).map(name => [name, pattern] as const),
  ),
);

/** Whether a function takes all values of a range for one of its arguments, which are counted from 0. */
export function takesRange(name: string, argument: number): boolean {
  const [first = "", group = ""] = (patterns.get(name) ?? "").split("*");
  const kind = first[argument] ?? group[(argument - first.length) % group.length];
  return kind === "r";
}

/** They have their arguments worked out for each value in any formula, but for what a choice depends on. */
const worksOnArrays: ReadonlySet<string> = new Set(["AGGREGATE", "LOOKUP", "MMULT", "SUMPRODUCT"]);
const choices: ReadonlySet<string> = new Set(["CHOOSE", "IF", "IFERROR", "IFNA", "IFS", "SWITCH"]);

/** Their results are arrays or ranges, whatever they are given. */
const givesSeveral: ReadonlySet<string> = new Set(
  "BYCOL BYROW FILTER FREQUENCY INDIRECT MAKEARRAY MAP MMULT OFFSET SEQUENCE SORT SORTBY TRANSPOSE UNIQUE".split(
    " ",
  ),
);

/**
 * Whether a function of a formula sums up what another gives for each value of a range, as in
 * `AVERAGE(IF(B2:B9="6A",C2:C9))`. Excel does so only where the file says that it is an array formula: in any other it
 * takes one cell of the range, and the average is wrong.
 */
export function isArrayFormula(formula: string): boolean {
  if (!formula.includes("(")) return false;
  try {
    const tree = parse(tokenize(`=${withSheetsQuoted(formula).replace(/_xl(?:fn|ws|pm)\./g, "")}`));
    // Of a result that is an array itself, a cell shows the value that stands beside it.
    return !givesArray(tree, false) && spreads(tree);
  } catch {
    return false;
  }
}

/** Where a node stands: among all values of a range, in a function that works on arrays or in another. */
type Place = "array" | "range" | undefined;

function spreads(node: Node, place?: Place): boolean {
  switch (node?.type) {
    case "UnaryExpression":
    case "BinaryExpression":
      return (
        (place === "range" &&
          !makesReference.test(node.operator) &&
          node.arguments.some(isArray)) ||
        node.arguments.some(argument => spreads(argument, place))
      );
    case "CallExpression": {
      const name = nameOf(node);
      const isChoice = choices.has(name);
      const isSpread = (argument: Node, i: number) =>
        !takesRange(name, i) &&
        isArray(argument) &&
        !(isChoice && i > 0 && argument?.type === "ReferenceIdentifier");
      if ((place === "range" || (place && isChoice)) && node.arguments.some(isSpread)) return true;
      const inner = worksOnArrays.has(name) ? "array" : (place ?? "range");
      return node.arguments.some((argument, i) =>
        spreads(argument, takesRange(name, i) ? inner : place),
      );
    }
    case "LetExpression":
      return (
        node.declarations.some(({ init }) => spreads(init, "range")) || spreads(node.body, place)
      );
    default:
      return false;
  }
}

const isArray = (node: Node) => givesArray(node, true);

/** A name may stand for a range or for one value. */
function givesArray(node: Node, isNameRange: boolean): boolean {
  switch (node?.type) {
    case "ReferenceIdentifier":
      return node.kind === "name" ? isNameRange : !oneCell.test(node.value);
    case "UnaryExpression":
    case "BinaryExpression":
      return (
        makesReference.test(node.operator) ||
        (node.operator !== "@" && node.arguments.some(one => givesArray(one, isNameRange)))
      );
    case "CallExpression": {
      const name = nameOf(node);
      return (
        givesSeveral.has(name) ||
        node.arguments.some((one, i) => !takesRange(name, i) && givesArray(one, isNameRange))
      );
    }
    case "LetExpression":
      return givesArray(node.body, isNameRange);
    default:
      return false;
  }
}

const oneCell = /(?:^|!)\$?[A-Z]+\$?\d+$|\[(?:@|\[#This Row\],)[^:]*$/i;

const makesReference = /^[:, #]$/;

const nameOf = ({ callee }: CallExpression) =>
  callee.type === "Identifier" ? callee.name.toUpperCase() : "";
