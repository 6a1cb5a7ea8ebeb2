/** Turns the text of a formula into something that can be worked out. */
import {
  type AstExpression,
  type CallExpression,
  type LambdaExpression,
  type LetExpression,
  parse,
  type Token,
  tokenize,
} from "@borgar/fx/xlsx";
import { lastColumn, lastRow } from "../../../main/workbook/references/a1.ts";
import { withSheetsQuoted } from "../../../main/workbook/references/formula.ts";
import { heightOf, widthOf } from "../../../main/workbook/references/ranges.ts";
import { callOf, kindsOf, takesOneCell } from "./calls.ts";
import type { Definition, Expression } from "./definition.ts";
import { functionNamed } from "./functions/index.ts";
import { binary, joinedCondition, unary } from "./functions/operators.ts";
import type { Area, Key } from "./places.ts";
import { resolve } from "./references.ts";
import type { Scope } from "./scope.ts";
import {
  errors,
  failure,
  gridOfRows,
  Lambda,
  Reference,
  type Scalar,
  type Value,
} from "./values.ts";

/** Names that hold names may never end. */
const deepestName = 16;

export interface Compiled {
  /** Absent when the formula cannot be worked out here. */
  readonly evaluate: Expression | undefined;
  /** In capitals; ":" among them where a range is worked out. */
  readonly functions: ReadonlySet<string>;
}

/**
 * `asArray`: a range stands for all its values, even where one is wanted; else for that in the formula's own row or
 * column. `read` is told of each range that the formula names, and gives the object that stands for it from then on.
 */
export function compile(
  formula: string,
  at: Key,
  asArray: boolean,
  scope: Scope,
  read: (area: Area) => Area,
): Compiled {
  const compiler = new Compiler(at, scope, read);
  const { functions } = compiler;
  try {
    const evaluate = compiler.formula(formula, !asArray);
    return { evaluate: compiler.isReadable ? evaluate : undefined, functions };
  } catch (error) {
    // The parser throws a plain error for what it cannot read, and runs out of stack where brackets are too deep.
    if (error instanceof TypeError) throw error;
    return { evaluate: undefined, functions };
  }
}

type Node = AstExpression | null | undefined;
/** The library's types know only the first. */
type Callee = CallExpression["callee"] | Exclude<AstExpression, CallExpression["callee"]>;

/** A parameter of LET or LAMBDA, and what it stands for while that is worked out. */
interface Variable {
  value: Value;
}

class Compiler {
  readonly functions = new Set<string>();
  /** Whether all is known that the formula calls and names. It is read to its end, to learn what it depends on. */
  isReadable = true;
  readonly #at: Key;
  readonly #scope: Scope;
  readonly #read: (area: Area) => Area;
  #variables: ReadonlyMap<string, Variable> = new Map();
  #depth = 0;

  constructor(at: Key, scope: Scope, read: (area: Area) => Area) {
    this.#at = at;
    this.#scope = scope;
    this.#read = read;
  }

  formula(text: string, isSingle: boolean): Expression {
    return this.#expression(parse(tokensOf(text)), isSingle);
  }

  #expression(node: Node, isSingle: boolean): Expression {
    if (!node) return this.#unreadable();
    switch (node.type) {
      case "Literal":
        return constant(node.value);
      case "ErrorLiteral":
        return constant(failure(node.value));
      case "ReferenceIdentifier":
        return this.#reference(node.value);
      case "ArrayExpression":
        return constant(gridOfRows(node.elements.map(row => row.map(literal))));
      case "UnaryExpression":
        return this.#call(unary[node.operator], node.arguments, isSingle);
      case "BinaryExpression":
        if (node.operator === ":") this.functions.add(":");
        return this.#call(binary[node.operator], node.arguments, isSingle);
      case "LambdaExpression":
        return this.#lambda(node);
      case "LetExpression":
        return this.#let(node, isSingle);
      case "CallExpression":
        return this.#named(node.callee, node.arguments, isSingle);
    }
  }

  #reference(text: string): Expression {
    const variable = this.#variables.get(text.toUpperCase());
    if (variable) return () => variable.value;
    const meaning = resolve(text, this.#at, this.#scope);
    if (!meaning) return this.#unreadable();
    if ("constant" in meaning) return constant(meaning.constant);
    if ("areas" in meaning) return constant(new Reference(meaning.areas.map(this.#read)));
    if (this.#depth >= deepestName) return this.#unreadable();
    this.#depth++;
    const expression = this.formula(meaning.formula, false);
    this.#depth--;
    return expression;
  }

  #named(callee: Callee, args: readonly Node[], isSingle: boolean): Expression {
    if (callee.type !== "Identifier") return this.#invoke(this.#expression(callee, false), args);
    const name = callee.name.toUpperCase();
    if (this.#variables.has(name) || this.#scope.names.has(name))
      return this.#invoke(this.#reference(name), args);
    this.functions.add(name);
    if (matchesShapes.has(name) && args[2]) this.#readBeside(args[0], args[2]);
    return this.#call(functionNamed(name), args, isSingle);
  }

  #call(definition: Definition | undefined, args: readonly Node[], isSingle: boolean): Expression {
    const kinds = definition && kindsOf(definition, args.length);
    const expressions = args.map((arg, i) =>
      arg ? this.#argument(arg, kinds?.[i], isSingle) : undefined,
    );
    if (!definition || kinds === undefined) return this.#unreadable();
    return callOf(definition, kinds, expressions, isSingle);
  }

  #argument(node: AstExpression, kind: string | undefined, isSingle: boolean): Expression {
    const takesOne = isSingle && takesOneCell(kind);
    return kind === "e" && node.type === "BinaryExpression" && node.operator === "&"
      ? this.#call(joinedCondition, node.arguments, takesOne)
      : this.#expression(node, takesOne);
  }

  #unreadable(): Expression {
    this.isReadable = false;
    return constant(errors.name);
  }

  #invoke(lambda: Expression, args: readonly Node[]): Expression {
    const expressions = args.map(arg => (arg ? this.#expression(arg, false) : undefined));
    return around => {
      const called = lambda(around);
      if (!(called instanceof Lambda)) return errors.value;
      return called.call(...expressions.map(arg => arg?.(around) ?? null));
    };
  }

  #let({ declarations, body }: LetExpression, isSingle: boolean): Expression {
    const before = this.#variables;
    const steps = declarations.map(({ id, init }) => {
      const [expression, variable] = [this.#expression(init, false), emptyVariable()];
      this.#variables = new Map(this.#variables).set(id.name.toUpperCase(), variable);
      return { expression, variable };
    });
    const result = this.#expression(body, isSingle);
    this.#variables = before;
    return around => {
      for (const { expression, variable } of steps) variable.value = expression(around);
      return result(around);
    };
  }

  #lambda({ params, body }: LambdaExpression): Expression {
    const before = this.#variables;
    const own = params.map(({ name }) => [name.toUpperCase(), emptyVariable()] as const);
    this.#variables = new Map([...before, ...own]);
    const result = this.#expression(body, false);
    this.#variables = before;
    return around =>
      new Lambda((...args) => {
        // It may be called while it is at work.
        const outer = own.map(([, { value }]) => value);
        for (const [i, [, variable]] of own.entries()) variable.value = args[i] ?? null;
        const value = result(around);
        for (const [i, [, variable]] of own.entries()) variable.value = outer[i] ?? null;
        return value;
      });
  }

  /** The range of values reaches as far as the range of conditions, whatever it says. */
  #readBeside(tested: Node, values: Node): void {
    const [shape, written] = [this.#areaOf(tested), this.#areaOf(values)];
    if (!shape || !written) {
      this.functions.add(":");
      return;
    }
    const endRow = Math.min(written.startRow + heightOf(shape) - 1, lastRow);
    const endColumn = Math.min(written.startColumn + widthOf(shape) - 1, lastColumn);
    if (endRow > written.endRow || endColumn > written.endColumn)
      this.#read({ ...written, endRow, endColumn });
  }

  #areaOf(node: Node): Area | undefined {
    const meaning =
      node?.type === "ReferenceIdentifier" ? resolve(node.value, this.#at, this.#scope) : undefined;
    return meaning && "areas" in meaning ? meaning.areas[0] : undefined;
  }
}

const emptyVariable = (): Variable => ({ value: null });
const constant = (value: Value) => () => value;

const matchesShapes: ReadonlySet<string> = new Set(["AVERAGEIF", "SUMIF"]);

const literal = (node: AstExpression): Scalar =>
  node.type === "Literal"
    ? node.value
    : failure(node.type === "ErrorLiteral" ? node.value : "#VALUE!");

/** The tokens of a formula as the parser takes them. */
function tokensOf(formula: string): Token[] {
  // The tokenizer takes no line break in the name of a table's column.
  const unbroken = formula.replace(/"[^"]*"|[\r\n]/g, text => (text.length > 1 ? text : " "));
  return tokenize(withSheetsQuoted(unbroken))
    .filter(isMeaningful)
    .map(token => ({ ...token, value: withoutPrefix(token) }));
}

/** Newer functions and the parameters of LET and LAMBDA have prefixes in a file. */
const withoutPrefix = ({ type, value }: Token) =>
  type === "string" ? value : value.replace(/^(?:_xl(?:fn|ws|pm)\.)+/i, "");

/** A reference that was deleted may have kept its sheet or its cell, as in "Sheet1!#REF!" and "#REF!A1". */
const isMeaningful = ({ type, value }: Token, i: number, tokens: readonly Token[]) =>
  !type.startsWith("context") &&
  value !== "!" &&
  !(type === "range" && tokens[i - 1]?.value === "#REF!");
