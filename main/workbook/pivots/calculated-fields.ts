/*
 * Reads the formula of a calculated field into a tree and writes such a tree back as text. The
 * formula is first cut into tokens; a recursive descent then takes them from the front of one
 * shared array, with a function for each level of precedence. Fields are resolved against the
 * source's names during parsing, so a finished tree holds no unknown field. Problems are thrown as
 * CalcFormulaError, which calcFormulaProblem turns into a message.
 */
import { CalcFormulaError } from "../errors.ts";
import { quoteName } from "../references/formula.ts";

/** The formula of a calculated field: the four operations over numbers and source fields. */
export type CalcFormulaNode =
  | { readonly t: "num"; readonly value: number }
  | { readonly t: "field"; readonly name: string }
  | { readonly t: "neg"; readonly operand: CalcFormulaNode }
  | {
      readonly t: "bin";
      readonly op: string;
      readonly left: CalcFormulaNode;
      readonly right: CalcFormulaNode;
    };

interface Token {
  readonly kind: "sign" | "field" | "num";
  readonly text: string;
}

/**
 * The order of the alternatives matters: a number is tried before a bare name, so a name that
 * begins with a digit, or has a space or a sign in it, must be quoted. The closing quote is
 * optional and a lone dot counts as a number, so that both match and can be reported.
 */
const tokenPattern =
  /([-+*/()])|'((?:[^']|'')*)('?)|(\d*\.?\d+(?:e[-+]?\d+)?|\.)|([^\s+\-*/()']+)/gi;

function tokenizeCalcFormula(formula: string): Token[] {
  return Array.from(formula.matchAll(tokenPattern), (match): Token => {
    const [text, sign, quoted, closed, number] = match;
    if (sign) return { kind: "sign", text };
    if (number) {
      // Refuses a lone dot, which gives NaN, and a number such as 1e999, which overflows to
      // Infinity.
      if (Number.isFinite(Number(number))) return { kind: "num", text };
      throw new CalcFormulaError(
        `Cannot parse a number in the formula: "${formula.slice(match.index, match.index + 8)}"`,
      );
    }
    if (quoted === undefined) return { kind: "field", text };
    if (!closed) throw new CalcFormulaError("Unclosed quote in the formula.");
    if (quoted.trim() === "")
      throw new CalcFormulaError("The formula references an empty field name.");
    return { kind: "field", text: quoted.replaceAll("''", "'").trim() };
  });
}

/** The tree of a formula, with its fields spelt as the source spells them. */
export function parseCalcFormula(formula: string, fieldNames: readonly string[]): CalcFormulaNode {
  const tokens = tokenizeCalcFormula(formula.replace(/^\s*=/, ""));
  // Removes and returns the next token if it is one of these signs; otherwise leaves the tokens as
  // they are.
  const take = (signs: string) =>
    tokens[0]?.kind === "sign" && signs.includes(tokens[0].text) ? tokens.shift()?.text : undefined;
  // Groups from the left: 8-3-2 becomes (8-3)-2, which is 3, and not 8-(3-2).
  const chain = (signs: string, operand: () => CalcFormulaNode) => {
    let left = operand();
    for (let op = take(signs); op; op = take(signs))
      left = { t: "bin", op, left, right: operand() };
    return left;
  };
  // The operands of a sum are whole products, so 2+3*4 becomes 2+(3*4).
  const expression = () => chain("+-", () => chain("*/", unary));

  function unary(): CalcFormulaNode {
    // A minus binds closer than a product: -2*3 is read as (-2)*3. The recursion lets signs
    // repeat, as in 2--3.
    if (take("-")) return { t: "neg", operand: unary() };
    if (take("+")) return unary();
    if (!take("(")) return atom(tokens.shift(), fieldNames);
    const inner = expression();
    if (take(")")) return inner;
    throw new CalcFormulaError(
      tokens.length > 0 ? "Unclosed parenthesis in the formula." : endedEarly,
    );
  }

  const tree = expression();
  // Whatever is left over was not joined by an operation, as the second word of an unquoted Net
  // Sales.
  if (tokens[0])
    throw new CalcFormulaError(`The formula cannot be parsed further at "${tokens[0].text}".`);
  return tree;
}

const endedEarly = "The formula ended unexpectedly.";

function atom(token: Token | undefined, fieldNames: readonly string[]): CalcFormulaNode {
  if (!token) throw new CalcFormulaError(endedEarly);
  if (token.kind === "sign")
    throw new CalcFormulaError(`Unexpected "${token.text}" in the formula.`);
  if (token.kind === "num") return { t: "num", value: Number(token.text) };
  // Case and outer spaces are ignored; of two names that differ in nothing else, the first is
  // taken.
  const name = fieldNames.find(field => field.trim().toLowerCase() === token.text.toLowerCase());
  if (name === undefined)
    throw new CalcFormulaError(`The formula references a nonexistent field "${token.text}".`);
  return { t: "field", name };
}

/** Why a formula cannot be parsed; nothing when it can. */
export function calcFormulaProblem(
  formula: string,
  fieldNames: readonly string[],
): string | undefined {
  try {
    parseCalcFormula(formula, fieldNames);
    return undefined;
  } catch (error) {
    if (error instanceof CalcFormulaError) return error.message;
    // Any other error is a fault of the program and not of the formula, so it goes on to the
    // caller.
    throw error;
  }
}

/** The text that the file stores: every field quoted, every operation in parentheses. */
export function formatCalcFormula(node: CalcFormulaNode): string {
  // The parentheses keep the shape of the tree without regard to precedence: 1-2*3 is stored as
  // (1-(2*3)).
  switch (node.t) {
    case "num":
      return String(node.value);
    case "field":
      return quoteName(node.name);
    case "neg":
      return `(-${formatCalcFormula(node.operand)})`;
    case "bin":
      return `(${formatCalcFormula(node.left)}${node.op}${formatCalcFormula(node.right)})`;
  }
}
