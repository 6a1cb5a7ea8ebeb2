import { parse, parseStructRef, stringifyStructRef, tokenize, tokenTypes } from "@borgar/fx/xlsx";
import type { DecimalMarks } from "../../../../main/common/typed-numbers.ts";
import {
  nameCharacter,
  quotedName,
  withSheetsQuoted,
} from "../../../../main/workbook/references/formula.ts";
import {
  argumentCounts,
  takesArguments,
} from "../../../../main/workbook/references/function-arguments.ts";
import {
  mapReferences,
  renameSheetsInFormula,
} from "../../../../main/workbook/references/index.ts";
import { type Book, sheetNamed } from "./model.ts";
import { refusal } from "./texts.ts";

const MOST_IN_FORMULA = 8192;

/** Texts, quoted sheet names, and what stands in brackets or braces. */
const literal = /("[^"]*"|'(?:[^']|'')*'|\[(?:[^[\]]|\[[^\]]*\])*\]|\{[^}]*\})/;

/** A formula with each stretch outside its literals replaced. */
export function mapCode(formula: string, change: (code: string) => string): string {
  return formula
    .split(literal)
    .map((piece, i) => (i % 2 ? piece : change(piece)))
    .join("");
}

/** Texts and names, and each number whose points would part thousands in a cell. */
const grouped =
  /"[^"]*"|'(?:[^']|'')*'|\[[^\]]*\]|(?<![\p{L}\p{N}_.$])([1-9]\d{0,2}(?:\.\d{3})+)(?![\p{L}\p{N}_.]| ?%)/gu;

const mapGrouped = (formula: string, change: (number: string) => string) =>
  formula.replace(grouped, (piece, number) => (number ? change(number) : piece));

/**
 * A typed formula as files write it: in capitals, with decimal points, commas between arguments and all its brackets
 * closed. Refuses one that Excel could not read. Its points part thousands as in cells, unless `marks` has them.
 */
export function formulaFromInput(book: Book, input: string, marks: DecimalMarks = ","): string {
  const plain = marks.includes(".")
    ? input
    : mapGrouped(input, number => number.replaceAll(".", ""));
  const typed = withEvenArrays(plain.slice(1).trim());
  const read = (commasAreDecimal: boolean) => {
    const formula = withSheetsAsNamed(book, inCapitals(withSeparators(typed, commasAreDecimal)));
    if (formula.length > MOST_IN_FORMULA) throw refusal("tooLong");
    return { formula, fault: faultOf(book, formula) };
  };
  const [usual, other] = [read(false), read(true)];
  if (usual.formula === other.formula || other.fault) {
    if (usual.fault) throw usual.fault;
    return usual.formula;
  }
  // "MIN(A1*2,5)" may mean two and a half, or the smaller of two numbers.
  if (!usual.fault) throw refusal("ambiguousComma", input);
  return other.formula;
}

/**
 * A formula with its references to tables as files write them: in a row of the table Lop6A, "[@Điểm]" is
 * "Lop6A[[#This Row],[Điểm]]". `own` is the table in which it stands; without one, such a reference means nothing.
 */
export function withTablesNamed(formula: string, own?: string): string {
  if (!formula.includes("[")) return formula;
  const pieces = tokenize(`=${formula}`).map(({ type, value }) => {
    const reference = type === tokenTypes.REF_STRUCT ? parseStructRef(value) : undefined;
    const table = reference?.table || own;
    if (!reference || (reference.table && !value.includes("[@"))) return value;
    if (!table) throw refusal("badFormula", `=${formula}`);
    return stringifyStructRef({ ...reference, table }, { thisRow: true });
  });
  return pieces.join("").slice(1);
}

const inCapitals = (formula: string) =>
  mapCode(formula, code =>
    code.replace(
      /(?<![\p{L}\p{N}_.])(?:[a-z][\w.]*(?=\()|(?:\$?[a-z]{1,3}\$?\d+|\$?[a-z]{1,3}:\$?[a-z]{1,3}|true|false)(?![\p{L}\p{N}_.!]))/giu,
      name => name.toUpperCase(),
    ),
  );

/** A formula as the user reads and types it, where it then means the same again. */
export function formulaAsTyped(book: Book, stored: string): string {
  const plain = stored.replace(/_xl(fn|ws|pm)\./g, "");
  const number = /(?<![\p{L}\p{N}_.$])(\d+)\.(\d+)|,/gu;
  const shown = mapCode(plain, code =>
    code.replace(number, (mark, whole, part) => (mark === "," ? ";" : `${whole},${part}`)),
  );
  try {
    const again = formulaFromInput(book, `=${shown}`);
    if (again.toLowerCase() === withSheetsQuoted(plain).toLowerCase()) return `=${shown}`;
  } catch {
    // Files hold formulas that nobody could type.
  }
  return `=${mapGrouped(plain, number => `${number}0`)}`;
}

/**
 * With a semicolon anywhere, every comma is a decimal one; without, those that can part no arguments. Behind a factor
 * it can be either; behind a 0 it is a decimal one, and so it is in `AND(A1>=6,5,A1<8)`: nobody asks whether 5 is true.
 */
function withSeparators(formula: string, commasAreDecimal: boolean): string {
  const hasSemicolon = formula
    .split(literal)
    .some((piece, i) => i % 2 === 0 && piece.includes(";"));
  /** What stands before each open bracket: the name of a function, or nothing. */
  const open: string[] = [];
  const separated = mapCode(formula, code =>
    code.replace(/[\w.]*\(|[);]|(?<=\d),(?=\d)/g, (mark, at: number) => {
      if (mark.endsWith("(")) open.push(mark.slice(0, -1));
      if (mark === ")") open.pop();
      if (mark === ",") {
        const [before, after] = [code.slice(0, at), code.slice(at + 1)];
        const [, factor] = /[*/]\s*(\d+)$/.exec(before) ?? [];
        const isCompared =
          /^(?:and|or)$/i.test(open.at(-1) ?? "") &&
          /[<>=]\s*\d+$/.test(before) &&
          /^\d+\s*[,)]/.test(after);
        const isDecimal = factor === "0" || (factor && commasAreDecimal) || isCompared;
        return hasSemicolon || !open.at(-1) || isDecimal ? "." : ",";
      }
      return mark === ";" ? "," : mark;
    }),
  );
  return separated + ")".repeat(open.length);
}

/** In {0;5;6,5} the comma can only be a decimal one, as all rows of an array are equally long. */
function withEvenArrays(formula: string): string {
  return formula.replace(/"[^"]*"|\{[^}"]*\}/g, piece => {
    const widths = new Set(piece.split(";").map(row => row.split(",").length));
    return piece.startsWith("{") && widths.size > 1 ? piece.replace(/(?<=\d),(?=\d)/g, ".") : piece;
  });
}

/** Whether Excel could read a formula in this workbook as it stands. */
export const isReadable = (book: Book, formula: string): boolean =>
  formula.length <= MOST_IN_FORMULA && !faultOf(book, formula);

type Node = ReturnType<typeof parse>;

/** Cells that were deleted, with the name of their sheet. */
const lostCells = new RegExp(`(?:${quotedName}|${nameCharacter}+)!#REF!`, "gu");

/** Why Excel could not read a formula. */
function faultOf(book: Book, formula: string): Error | undefined {
  let tree: Node;
  try {
    tree = parse(tokenize(`=${formula.replace(lostCells, "#REF!")}`));
  } catch {
    return refusal("badFormula", `=${formula}`);
  }
  const nodes = [...nodesIn(tree)];
  const own = nodes.flatMap(node =>
    node.type === "LetExpression"
      ? node.declarations.map(({ id }) => id)
      : node.type === "LambdaExpression"
        ? node.params
        : [],
  );
  const names = new Set([...own, ...book.names].map(({ name }) => name.toUpperCase()));
  for (const node of nodes) {
    if (node.type === "ArrayExpression" && new Set(node.elements.map(row => row.length)).size > 1)
      return refusal("badFormula", `=${formula}`);
    if (node.type !== "CallExpression") continue;
    const { callee } = node;
    // One with accents, like TỔNG, is read as a reference.
    const called = callee.type === "Identifier" ? callee.name : "value" in callee && callee.value;
    if (typeof called !== "string") continue;
    const name = called.toUpperCase().replace(/^_XL(FN|WS)\./, "");
    const wanted = argumentCounts.get(name);
    // A workbook with macros may bring functions of its own.
    if (!wanted && !names.has(name) && !/\.xlsm$/i.test(book.file.name))
      return refusal("noFunction", name);
    if (wanted && !takesArguments(wanted, node.arguments.length))
      return refusal("badArguments", name, wanted.replace(/\+.*/, "+"));
  }
  return undefined;
}

function* nodesIn(value: unknown): Generator<Node> {
  if (!value || typeof value !== "object") return;
  if ("type" in value) yield value as Node;
  for (const inner of Object.values(value)) yield* nodesIn(inner);
}

function withSheetsAsNamed(book: Book, formula: string): string {
  const names = new Map<string, string>();
  mapReferences(formula, (reference, typed) => {
    if (!typed || typed.includes(":")) return reference;
    const sheet = sheetNamed(book, typed);
    if (!sheet) throw refusal("badRange", `${typed}!${reference}`);
    names.set(typed, sheet.name);
    return reference;
  });
  return renameSheetsInFormula(formula, names);
}
