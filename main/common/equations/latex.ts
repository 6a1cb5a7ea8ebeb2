/*
 * Writes an Office Math tree as LaTeX by recursion: `convert` picks a writer by element name, and
 * that writer converts its children through the same function. Anything without a LaTeX form
 * throws from whatever depth it is found at, and `ommlToLatex` alone catches this and answers
 * undefined. Commands made from single characters end in a blank so that the next letter does not
 * join them; surplus blanks are collapsed at the end.
 */
import { lookup } from "../values.ts";
import {
  childrenNamed,
  elementsOf,
  firstChild,
  textContent,
  type XmlElement,
} from "../xml/tree.ts";
import {
  accentCommands,
  delimiterForms,
  functionNames,
  groupCommands,
  matrixEnvironments,
  naryCommands,
  symbolCommands,
} from "./latex-tables.ts";
import {
  argumentsOf,
  characterOf,
  delimitersOf,
  hasDegree,
  isHidden,
  isPlainRun,
  propertyOf,
  rowsOf,
  textsOfRun,
} from "./omml.ts";

class UnsupportedMathError extends Error {}

/**
 * The `never` type lets this stand behind `??` or in a conditional wherever a string is expected,
 * and narrows what was checked before the call.
 */
function unsupported(): never {
  throw new UnsupportedMathError();
}

const convertAll = (parent: XmlElement | undefined) => argumentsOf(parent).map(convert).join("");
const inner = (element: XmlElement, name: string) => convertAll(firstChild(element, `m:${name}`));
const group = (element: XmlElement, name: string) => `{${inner(element, name)}}`;
const command = (table: Readonly<Record<string, string>>, element: XmlElement) =>
  `\\${lookup(table, characterOf(element)) ?? unsupported()}`;
/**
 * Reads only runs directly inside the element. A function name holding just a subscripted `log`
 * therefore gives an empty name, which `functionCommand` refuses.
 */
const nameIn = (element: XmlElement, name: string) =>
  childrenNamed(firstChild(element, name), "m:r").flatMap(textsOfRun).join("").trim();

/**
 * An element missing here is refused, not skipped. `m:eqArr` has no entry because only `delimited`
 * can write it, between brackets that name an environment.
 */
const constructs: Readonly<Record<string, (element: XmlElement) => string>> = {
  "m:r": run,
  "m:t": text => escapeText(textContent(text)),
  "m:f": e =>
    (propertyOf(e, "m:type") ?? "bar") === "bar"
      ? `\\frac${group(e, "num")}${group(e, "den")}`
      : unsupported(),
  "m:sSup": e => `${group(e, "e")}^${group(e, "sup")}`,
  "m:sSub": e => `${group(e, "e")}_${group(e, "sub")}`,
  "m:sSubSup": e => `${group(e, "e")}_${group(e, "sub")}^${group(e, "sup")}`,
  "m:rad": e => `\\sqrt${hasDegree(e) ? `[${inner(e, "deg")}]` : ""}${group(e, "e")}`,
  "m:d": delimited,
  "m:nary": nary,
  "m:func": e => `${functionCommand(nameIn(e, "m:fName"))} ${group(e, "e")}`,
  "m:limLow": e => (nameIn(e, "m:e") === "lim" ? `\\lim_${group(e, "lim")}` : unsupported()),
  "m:acc": e => command(accentCommands, e) + group(e, "e"),
  "m:bar": e => `\\${propertyOf(e, "m:pos") === "top" ? "overline" : "underline"}${group(e, "e")}`,
  "m:groupChr": e => command(groupCommands, e) + group(e, "e"),
  "m:m": e => environment("matrix", e),
  "m:box": e => inner(e, "e"),
  "m:borderBox": e => inner(e, "e"),
  "m:phant": e => inner(e, "e"),
};

/** An `m:oMath` as LaTeX; nothing when any part of it has no such form, for half an equation would be a wrong one. */
export function ommlToLatex(equation: XmlElement): string | undefined {
  try {
    return elementsOf(equation)
      .map(convert)
      .join("")
      .trim()
      .replace(/\s{2,}/g, " ");
  } catch (error) {
    if (error instanceof UnsupportedMathError) return undefined;
    // Other errors pass on, so a bug is not mistaken for an equation without a LaTeX form.
    throw error;
  }
}

function convert(element: XmlElement): string {
  return (lookup(constructs, element.name) ?? unsupported)(element);
}

function run(element: XmlElement): string {
  const text = textsOfRun(element).join("");
  if (!isPlainRun(element)) return escapeText(text);
  const name = text.trim();
  if (!name) return " ";
  if (functionNames.includes(name)) return `\\${name} `;
  // Braces or a backslash would upset the `\text` group, so such a run is refused.
  return /[{}\\]/.test(text) ? unsupported() : `\\text{${text}}`;
}

function escapeText(text: string): string {
  if (/[\\\n]/.test(text)) unsupported();
  // The `u` flag keeps a character outside the basic plane whole. "αb" becomes `\alpha b`, where
  // the blank ends the command.
  return text.replace(/./gsu, character => {
    const name = "{}_^&%$#".includes(character) ? character : lookup(symbolCommands, character);
    return name ? `\\${name} ` : character;
  });
}

function functionCommand(name: string): string {
  if (functionNames.includes(name)) return `\\${name}`;
  return /^[A-Za-z]+$/.test(name) ? `\\operatorname{${name}}` : unsupported();
}

function nary(element: XmlElement): string {
  const limit = (part: "sub" | "sup", sign: string) =>
    isHidden(element, part) ? "" : sign + group(element, part);
  return `${command(naryCommands, element)}${limit("sub", "_")}${limit("sup", "^")} ${group(element, "e")}`;
}

function environment(name: string, element: XmlElement): string {
  const rows = rowsOf(element).map(cells => cells.map(convertAll).join(" & "));
  return `\\begin{${name}} ${rows.join(" \\\\ ")} \\end{${name}}`;
}

function delimited(element: XmlElement): string {
  const [item, ...more] = childrenNamed(element, "m:e");
  // Brackets around several arguments with separators are refused too.
  if (!item || more.length > 0) unsupported();
  const pair = delimitersOf(element);
  const content = argumentsOf(item);
  const only = content.length === 1 ? content[0] : undefined;
  const matrix = lookup(matrixEnvironments, pair.join(" "));
  // Must come before the general case, where the fraction without a bar would be refused.
  if (only?.name === "m:f" && pair.join("") === "()" && propertyOf(only, "m:type") === "noBar")
    return `\\binom${group(only, "num")}${group(only, "den")}`;
  // Applies only when the matrix is all the brackets hold, since the environment draws them
  // itself. With anything beside it, `\left` and `\right` go around a plain `matrix`.
  if (matrix && (only?.name === "m:m" || only?.name === "m:eqArr"))
    return environment(matrix, only);
  const [left, right] = pair.map(character => lookup(delimiterForms, character) ?? unsupported());
  // A command would swallow a letter that follows it.
  return `\\left${left} ${convertAll(item)} \\right${right}${/[a-z]$/.test(right ?? "") ? " " : ""}`;
}
