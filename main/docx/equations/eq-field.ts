/** Equations that are written as fields, as old exam papers have them: EQ \f(1;2) is a half. */
import { writtenEquation } from "../../common/equations/written.ts";
import { firstChild, type XmlElement, type XmlNode } from "../xml/nodes.ts";
import { textsOf } from "../xml/raw-text.ts";

/** Fields can lie in each other far deeper than any equation does. */
const greatestDepth = 50;

class UnknownCodeError extends Error {}

export const isEquationField = (code: string): boolean => /^\s*EQ\b/i.test(code);

/** The codes of those that lie whole in a piece of XML, without a result of their own. */
export const equationFieldsIn = (xml: string): string[] =>
  (xml.match(/"begin"(?:(?!"begin").)*?"end"/gs) ?? [])
    .map(field => textsOf(field, "w:instrText").join(""))
    .filter(isEquationField);

/** Such a field as text: what `write` makes of its equation, or its code where none can be made of that. */
export function writtenEquationField(code: string, write = writtenEquation): string {
  const equation = equationOfField(code);
  return equation ? write(equation) : code.trim();
}

/** The `m:oMath` of such a field; nothing when it holds a code that is drawn in no equation. */
export function equationOfField(code: string): XmlElement | undefined {
  try {
    const layout = /\\\*\s*(?:jc\d+|hps\d+|"[^"]*"|\w+)/gi;
    const reader = new CodeReader(
      code
        .replace(/^\s*EQ\b/i, "")
        .replace(layout, "")
        .trim(),
    );
    return element("m:oMath", ...reader.row(""));
  } catch (error) {
    if (error instanceof UnknownCodeError) return undefined;
    throw error;
  }
}

const element = (name: string, ...children: XmlNode[]): XmlElement => ({
  name,
  attributes: {},
  children,
});
const value = (name: string, val: string): XmlElement => ({
  name,
  attributes: { "m:val": val },
  children: [],
});
const run = (text: string) => element("m:r", element("m:t", text));

type Row = readonly XmlElement[];

/** One walk through one code. */
class CodeReader {
  readonly #code: string;
  #at = 0;
  #depth = 0;

  constructor(code: string) {
    this.#code = code;
  }

  /** What stands before one of the characters in `ends`, or before the end. */
  row(ends: string): Row {
    const row: XmlElement[] = [];
    let text = "";
    const flush = () => {
      if (text) row.push(run(text));
      text = "";
    };
    for (; this.#at < this.#code.length; ) {
      const character = this.#code.charAt(this.#at);
      if (ends.includes(character)) break;
      this.#at++;
      if (character !== "\\") text += character;
      else if (/[a-z]/i.test(this.#code.charAt(this.#at))) {
        flush();
        row.push(...this.#command());
      } else text += this.#code.charAt(this.#at++);
    }
    flush();
    return row;
  }

  #command(): Row {
    const name = this.#code.charAt(this.#at++).toLowerCase();
    const options = this.#take(/(?:\s*\\(?:[lrb]c\s*\\?.|(?:up|do|ai|di|a[lrcd])\s*\d*))*\s*/iy);
    const parts = this.#arguments();
    const [first = [], second] = parts;
    switch (name) {
      case "f":
        return [element("m:f", element("m:num", ...first), element("m:den", ...(second ?? [])))];
      case "r": {
        const [degree, radicand] = second ? [first, second] : [[], first];
        const hidden = degree.length > 0 ? [] : [element("m:radPr", value("m:degHide", "1"))];
        return [
          element("m:rad", ...hidden, element("m:deg", ...degree), element("m:e", ...radicand)),
        ];
      }
      case "s":
        return [raised(options, first, second)];
      case "b":
        return [bracketed(options, first)];
      case "o":
        return overstruck(parts);
      default:
        throw new UnknownCodeError();
    }
  }

  /** They are parted by the sign that the writer's language has for lists. */
  #arguments(): Row[] {
    if (this.#code.charAt(this.#at) !== "(" || ++this.#depth > greatestDepth)
      throw new UnknownCodeError();
    const separator = this.#separator();
    const parts: Row[] = [];
    do {
      this.#at++;
      parts.push(this.row(`${separator})`));
    } while (this.#code.charAt(this.#at) === separator);
    if (this.#code.charAt(this.#at++) !== ")") throw new UnknownCodeError();
    this.#depth--;
    return parts;
  }

  /** A comma, unless there are semicolons: then it belongs to a number. */
  #separator(): string {
    let depth = 0;
    for (let at = this.#at; at < this.#code.length; at++) {
      const character = this.#code.charAt(at);
      if (character === "\\") at++;
      else if (character === "(") depth++;
      else if (character === ")" && --depth === 0) break;
      else if (character === ";" && depth === 1) return ";";
    }
    return ",";
  }

  #take(pattern: RegExp): string {
    pattern.lastIndex = this.#at;
    const [found = ""] = pattern.exec(this.#code) ?? [];
    this.#at += found.length;
    return found;
  }
}

/** Of two parts the first stands above the second. */
function raised(options: string, first: Row, second: Row | undefined): XmlElement {
  const base = element("m:e");
  if (second)
    return element("m:sSubSup", base, element("m:sub", ...second), element("m:sup", ...first));
  return /\\do/i.test(options)
    ? element("m:sSub", base, element("m:sub", ...first))
    : element("m:sSup", base, element("m:sup", ...first));
}

const closing: Readonly<Record<string, string>> = { "(": ")", "[": "]", "{": "}", "<": ">" };

function bracketed(options: string, content: Row): XmlElement {
  const sign = (name: string) => new RegExp(`\\\\${name}\\s*\\\\?(.)`, "i").exec(options)?.[1];
  const both = sign("bc");
  const [left, right] = [sign("lc"), sign("rc")];
  const open = both ?? left ?? (right ? "" : "(");
  const close = both ? (closing[both] ?? both) : (right ?? (left ? "" : ")"));
  return element(
    "m:d",
    element("m:dPr", value("m:begChr", open), value("m:endChr", close)),
    element("m:e", ...content),
  );
}

/** What is drawn over each other. Mostly it is a letter and the arrow, bar or hat above it. */
function overstruck(parts: readonly Row[]): Row {
  const above = parts.find(([only, ...more]) => only?.name === "m:sSup" && more.length === 0);
  const below = parts.filter(part => part !== above).flat();
  const sign = firstChild(above?.[0], "m:sup");
  if (!sign)
    return parts.flatMap((part, i) => (i < parts.length - 1 ? [withoutWidth(part)] : part));
  return [element("m:limUpp", element("m:e", ...below), element("m:lim", ...sign.children))];
}

const withoutWidth = (part: Row) =>
  element("m:phant", element("m:phantPr", value("m:zeroWid", "1")), element("m:e", ...part));
