/** Equations on one line of plain text, as people type them where nothing else is to be had: "(x+1)/2", "√3", "x²". */
import { raisedText } from "../told/raised.ts";
import { lookup } from "../values.ts";
import { firstChild, textContent, type XmlElement } from "../xml/tree.ts";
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
import { withoutDeleted, writtenEquation } from "./written.ts";

const inner = (element: XmlElement, name: string) => lineOf(firstChild(element, `m:${name}`));
function part(element: XmlElement, name: "sub" | "sup"): string {
  const text = isHidden(element, name) ? "" : inner(element, name).trim();
  // These stand that high by themselves.
  if (name === "sup" && /^[∘°′″]+$/.test(text)) return text.replaceAll("∘", "°");
  return raisedText(text, name === "sub" ? "subscript" : "superscript");
}

/** Whether one pair of brackets stands around all of it. */
function isBracketed(text: string): boolean {
  if (!text.startsWith("(")) return false;
  let depth = 0;
  const end = [...text].findIndex(letter => {
    depth += letter === "(" ? 1 : letter === ")" ? -1 : 0;
    return depth === 0;
  });
  return end === [...text].length - 1;
}

const bracketed = (text: string) => (isBracketed(text) ? text : `(${text})`);
/** Reads as one thing beside a stroke or below a root. */
const asOne = (text: string) =>
  /^(?:[\d.,]+|\p{L}\p{M}*[²³]?|√\d+)$/u.test(text) ? text : bracketed(text);
/** Constructs that have no end on a line: what comes right behind them, or a power, would be read into them. */
const OPEN = /^m:(?:f|rad|func|nary)$/;
const POWER = /^m:sS(?:up|ubSup)$/;
const isFraction = (element: XmlElement) =>
  element.name === "m:f" && propertyOf(element, "m:type") !== "noBar";

/** What a function is of: "sin 2x", but "tan(x/2)". */
function argument(element: XmlElement): string {
  const text = inner(element, "e");
  const isOpen = isBracketed(text) || partsOf(firstChild(element, "m:e")).some(isFraction);
  return isOpen ? bracketed(text) : ` ${text}`;
}

/** What a power is of. */
function base(element: XmlElement): string {
  const inside = firstChild(element, "m:e");
  const text = lineOf(inside);
  const isOpen = partsOf(inside).some(({ name }) => OPEN.test(name) || POWER.test(name));
  return isOpen ? bracketed(text) : text;
}

const rows = (element: XmlElement) =>
  rowsOf(element)
    .map(cells => cells.map(cell => lineOf(cell)).join(" "))
    .join("; ");

const constructs: Readonly<Record<string, (element: XmlElement) => string>> = {
  "m:r": element => textsOfRun(element).join(""),
  "m:f": element =>
    propertyOf(element, "m:type") === "noBar"
      ? `${inner(element, "num")}; ${inner(element, "den")}`
      : `${asOne(inner(element, "num"))}/${asOne(inner(element, "den"))}`,
  "m:sSup": element => base(element) + part(element, "sup"),
  "m:sSub": element => inner(element, "e") + part(element, "sub"),
  "m:sSubSup": element => base(element) + part(element, "sub") + part(element, "sup"),
  "m:rad": element =>
    `${hasDegree(element) ? raisedText(inner(element, "deg"), "superscript") : ""}√${asOne(inner(element, "e"))}`,
  "m:d"(element) {
    const [open, close] = delimitersOf(element);
    const separator = propertyOf(element, "m:sepChr") ?? "|";
    return (
      open +
      argumentsOf(element)
        .map(part => lineOf(part))
        .join(separator) +
      close
    );
  },
  "m:nary": element =>
    `${characterOf(element)}${part(element, "sub")}${part(element, "sup")} ${inner(element, "e")}`,
  "m:func": element => inner(element, "fName") + argument(element),
  "m:limLow": element => inner(element, "e") + raisedText(inner(element, "lim"), "subscript"),
  "m:limUpp": element => inner(element, "e") + raisedText(inner(element, "lim"), "superscript"),
  "m:acc": element => accented(inner(element, "e"), characterOf(element)),
  "m:bar": element => inner(element, "e").replace(/\p{L}/gu, "$&\u0305"),
  "m:m": rows,
  "m:eqArr": rows,
};

/** Above three letters it means the angle at the middle one. */
function accented(text: string, accent: string): string {
  const sign = accent === "→" ? "\u20d7" : accent;
  const letters = [...text];
  const middle = letters.length === 3 ? 2 : letters.length;
  return [...letters.slice(0, middle), sign, ...letters.slice(middle)].join("").normalize();
}

/** The constructs and runs that follow one another in an element. */
const partsOf = (element: XmlElement | undefined): XmlElement[] =>
  argumentsOf(element).flatMap(part => (lookup(constructs, part.name) ? part : partsOf(part)));

const WHOLE_NUMBER = /(?<![\p{L}\d.,])\d+$/u;
/** What multiplies, or divides, the fraction that comes next. */
const FACTOR_BEFORE = /[\p{L}\p{M}\p{N})\]}√!°:÷/∕]\s*$/u;
const FACTOR_BEHIND = /^\s*[\p{L}\p{N}([{√!%°|]/u;

const isName = (part: XmlElement) =>
  isPlainRun(part) && /^\s*[a-z]{2,}\s*$/.test(textContent(part));
/** With or without what it is of: "sin x", "sin", "log₂". */
const isFunction = (part: XmlElement) =>
  part.name === "m:func" ||
  isName(part) ||
  (/^m:(?:s|lim)/.test(part.name) && partsOf(firstChild(part, "m:e")).some(isName));

/** On a line nothing stands above its neighbours: brackets, or a blank, keep apart what must not read into them. */
function lineOf(element: XmlElement | undefined, before = "", after = ""): string {
  const parts = partsOf(element)
    .map(part => ({ part, text: lookup(constructs, part.name)?.(part) ?? "" }))
    .filter(({ text }) => text);
  return parts.reduce((line, { part, text }, i) => {
    const next = parts[i + 1];
    const previous = line || before;
    const isRead = next
      ? !(isFunction(part) && isFunction(next.part)) && FACTOR_BEHIND.test(next.text)
      : FACTOR_BEHIND.test(after);
    if (isFraction(part) && /^\d+\/\d+$/.test(text) && WHOLE_NUMBER.test(previous)) {
      if (!isRead) return `${line} ${text}`;
      return line ? line.replace(WHOLE_NUMBER, number => `(${number} ${text})`) : ` ${text} `;
    }
    const isFactor = isFraction(part) || (part.name === "m:rad" && hasDegree(part));
    const isOpen = (OPEN.test(part.name) && isRead) || (isFactor && FACTOR_BEFORE.test(previous));
    const shown = isOpen && !/^\p{L}+\(.*\)$/u.test(text) ? bracketed(text) : text;
    const isBesideName = [parts[i - 1]?.part, part].some(one => one && isFunction(one));
    const isWord = isBesideName && /[\p{L}\p{N}]$/u.test(previous) && /^[\p{L}\p{N}√]/u.test(shown);
    return line + (isWord ? " " : "") + shown;
  }, "");
}

/**
 * The text of an `m:oMath`. Text that stands right beside it is told, since it would be read into it: "2" and "1/3" are no
 * "21/3".
 */
export function linearEquation(equation: XmlElement, before = "", after = ""): string {
  // Words with a blank between stand for themselves.
  const [left, right] = [before.split(/\s/).at(-1), after.split(/\s/, 1)[0]];
  const line = lineOf(withoutDeleted(equation), left, right).replace(/\s+/g, " ");
  return (before || after ? line : line.trim()) || writtenEquation(equation).trim();
}

/** An equation among the words of a text. */
export interface PlacedEquation {
  readonly equation: XmlElement;
  /** What `read` was given for it. */
  readonly place: string;
  /** As it reads there. */
  readonly words: string;
}

/** Stands around the number of an equation among the words of a text. */
const EQUATION = "\ufdd0";

/** The text that `read` makes with a place for each equation, which then reads as beside the words around it. */
export function withLinearEquations(read: (placeOf: (equation: XmlElement) => string) => string): {
  readonly text: string;
  /** In the order of the text. */
  readonly equations: readonly PlacedEquation[];
} {
  const found: XmlElement[] = [];
  const placeOf = (number: string | number) => `${EQUATION}${number}${EQUATION}`;
  const parts = read(equation => placeOf(found.push(equation) - 1)).split(EQUATION);
  const equations: PlacedEquation[] = [];
  let text = "";
  for (const [i, part] of parts.entries()) {
    const equation = i % 2 === 1 ? found[Number(part)] : undefined;
    const next = found[Number(parts[i + 2])];
    const after = parts[i + 1] || (next && linearEquation(next));
    const words = equation ? linearEquation(equation, text, after) : part;
    if (equation) equations.push({ equation, place: placeOf(part), words });
    text += words;
  }
  return { text, equations };
}
