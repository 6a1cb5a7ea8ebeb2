import { brackets, nameCharacter, quotedName, stringLiteral } from "./formula.ts";
import { FUTURE_FUNCTIONS, XLWS_FUNCTIONS } from "./function-names.ts";

/** Groups: a name, and the "(" or "," behind it. The other matches are punctuation or passed over. */
const token = new RegExp(
  String.raw`${stringLiteral}|${quotedName}|${brackets}|\{(?:${stringLiteral}|[^"}])*\}|\b[A-Z]{1,3}:[A-Z]{1,3}\b|[(),]` +
    String.raw`|(?<!${nameCharacter}|[$!])([\p{L}_]${nameCharacter}*)(?!${nameCharacter}|[!$[])(?=\s*([(,])?)`,
  "gu",
);

/** A call whose ")" is still to come. */
interface Call {
  readonly name: string;
  readonly parameters: Set<string>;
  argument: number;
  argumentStart: number;
}

/** A formula with the prefixes that the file wants before newer functions and the parameters of LET and LAMBDA. */
export function prefixFutureFunctions(formula: string): string {
  if (!formula.includes("(")) return formula;
  const calls: Call[] = [];
  let called = "";
  return formula.replace(
    token,
    (text, name: string | undefined, next: string | undefined, at: number) => {
      const call = calls.at(-1);
      if (text === "(")
        calls.push({ name: called, parameters: new Set(), argument: 0, argumentStart: at + 1 });
      else if (text === ")") calls.pop();
      else if (text === "," && call)
        Object.assign(call, { argument: call.argument + 1, argumentStart: at + 1 });
      const upper = name?.toUpperCase() ?? "";
      called = next === "(" ? upper.replace("_XLFN.", "") : "";
      if (!name || upper.startsWith("_XL")) return text;
      if (
        next === "," &&
        call &&
        declares(call) &&
        formula.slice(call.argumentStart, at).trim() === ""
      )
        call.parameters.add(upper);
      if (calls.some(({ parameters }) => parameters.has(upper))) return `_xlpm.${name}`;
      if (XLWS_FUNCTIONS.has(called)) return `_xlfn._xlws.${upper}`;
      return FUTURE_FUNCTIONS.has(called) ? `_xlfn.${upper}` : text;
    },
  );
}

const declares = ({ name, argument }: Call) =>
  name === "LAMBDA" || (name === "LET" && argument % 2 === 0);

/** A formula as the user typed it, in the form in which the file stores it. */
export const storedFormula = (typed: string) => prefixFutureFunctions(typed.replace(/^=/, ""));

const storedPrefix = new RegExp(
  String.raw`${stringLiteral}|${quotedName}|_xlpm\.|_xlfn\.(?:_xlws\.)?([A-Z\d.]+)`,
  "g",
);

/** The reverse of `storedFormula`. A prefix that it would not put back stays. */
export function typedFormula(stored: string): string {
  if (!stored.includes("_xl")) return `=${stored}`;
  const plain = stored.replace(storedPrefix, (text, name = "") => {
    if (text === "_xlpm.") return "";
    return FUTURE_FUNCTIONS.has(name) || XLWS_FUNCTIONS.has(name) ? name : text;
  });
  return `=${plain}`;
}
