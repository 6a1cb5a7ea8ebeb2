/** Equations written in LaTeX, as Office Math: the way back of `equations/latex.ts`, by the same tables. */
import { xmlElement } from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import {
  accentCommands,
  delimiterForms,
  functionNames,
  groupCommands,
  matrixEnvironments,
  naryCommands,
  symbolCommands,
} from "../equations/latex-tables.ts";

/** Names the piece of an equation that cannot be read; the empty one stands for its end. */
export class LatexError extends Error {}

/**
 * Turns a table from character to name into a map from prefix and name to character: an entry "α":
 * "alpha" becomes "\alpha" → "α". When two characters share a name, the later one wins.
 */
const inverse = (table: Readonly<Record<string, string>>, prefix = "\\") =>
  new Map(Object.entries(table).map(([key, name]) => [prefix + name, key]));
/**
 * The pairs after the spread are further spellings. A later pair replaces an earlier one with the
 * same key, so they must stay below the spread.
 */
const symbols = new Map([
  ...inverse(symbolCommands),
  ["\\leq", "≤"],
  ["\\geq", "≥"],
  ["\\neq", "≠"],
  ["\\rightarrow", "→"],
  ["\\dots", "…"],
  ["\\triangle", "△"],
  ["\\quad", "\u2003"],
  ["\\\\", " "],
]);
const [naries, accents, groups] = [
  inverse(naryCommands),
  inverse(accentCommands),
  inverse(groupCommands),
];
const delimiters = inverse(delimiterForms, "");
/**
 * A value holds the opening and closing delimiter with a space between. For the two names added
 * here both halves are empty, which gives a matrix without delimiters.
 */
const environments = new Map([
  ...inverse(matrixEnvironments, ""),
  ["matrix", " "],
  ["aligned", " "],
]);

const m = (name: string, ...content: string[]) => xmlElement(`m:${name}`, {}, content.join(""));
const value = (name: string, text: string) => xmlElement(`m:${name}`, { "m:val": text });
const run = (text: string, upright = false) =>
  m(
    "r",
    upright ? m("rPr", value("sty", "p")) : "",
    xmlElement("m:t", { "xml:space": "preserve" }, escapeXmlText(text)),
  );
const delimited = (open: string, close: string, content: string) =>
  m("d", m("dPr", value("begChr", open), value("endChr", close)), m("e", content));

/**
 * Tokens that close something begun further out. `sequence` stops in front of them and leaves them
 * for whoever opened it.
 */
const ENDS = ["}", "&", "\\\\", "\\right", "\\end"];

/** The content of an `m:oMath`. Fails with a `LatexError`. */
export function latexToOmml(latex: string): string {
  // The order of the alternatives matters. A command such as `\text{a b}` must match first as one
  // token, or its spaces would be lost, since blanks elsewhere are dropped. Then come named
  // commands, escaped characters and single characters: `\frac{a}{2}` gives `\frac`, `{`, `a`,
  // `}`, `{`, `2`, `}`. Digits are single too, so `x^12` raises only the 1.
  const tokens: string[] =
    latex.match(/\\(?:text|mathrm|operatorname|begin|end)\{[^{}]*\}|\\[a-zA-Z]+|\\.|\S/gu) ?? [];
  const isEnd = (token: string, more: readonly string[]) =>
    ENDS.includes(token) || more.includes(token) || token.startsWith("\\end{");

  // Removes the next token. Fails at the end of the input, or when a wanted token is not the one
  // found.
  function take(wanted?: string): string {
    const token = tokens.shift();
    if (token === undefined || (wanted && token !== wanted)) throw new LatexError(token ?? "");
    return token;
  }
  // Removes the token only if it is next, and tells whether it did. A token is never empty, so the
  // comparison is true after each successful `take`.
  const takes = (token: string) => tokens[0] === token && take() !== "";

  function sequence(...ends: string[]): string {
    let content = "";
    while (tokens[0] !== undefined && !isEnd(tokens[0], ends)) content += scripted();
    return content;
  }

  function enclosed(close: string): string {
    const content = sequence(close);
    take(close);
    return content;
  }

  // Takes both orders, `x_a^b` and `x^b_a`. The key of the assignment is evaluated before its
  // right side, so the mark is gone from the tokens when `atom` reads what follows it.
  function scripts(): { sub?: string; sup?: string } {
    const found: { sub?: string; sup?: string } = {};
    while (tokens[0] === "_" || tokens[0] === "^") found[take() === "_" ? "sub" : "sup"] = atom();
    return found;
  }

  function scripted(): string {
    const [first = ""] = tokens;
    const sign = naries.get(first);
    // A script with nothing before it gets an empty base. At the end of the input `first` is "",
    // and `atom` then fails.
    const base = sign ? take() : first === "_" || first === "^" ? "" : atom();
    const { sub, sup } = scripts();
    if (sign) {
      const hidden = [
        sub === undefined ? value("subHide", "1") : "",
        sup === undefined ? value("supHide", "1") : "",
      ];
      // The operand runs up to the next of these signs or an end: in `\sum_{i=1}^n i + 1` it is
      // `i`, and `+ 1` follows the sum. The "]" keeps a sum inside the degree of a root from
      // running past it.
      return m(
        "nary",
        m("naryPr", value("chr", sign), ...hidden),
        m("sub", sub ?? ""),
        m("sup", sup ?? ""),
        m("e", sequence("=", "+", "-", "]")),
      );
    }
    if (sub === undefined) return sup === undefined ? base : m("sSup", m("e", base), m("sup", sup));
    if (sup !== undefined) return m("sSubSup", m("e", base), m("sub", sub), m("sup", sup));
    // These put a lone subscript beneath the name. With a superscript as well they have already
    // returned above as an ordinary pair.
    return /^\\(?:lim|max|min)$/.test(first)
      ? m("limLow", m("e", base), m("lim", sub))
      : m("sSub", m("e", base), m("sub", sub));
  }

  function delimiter(): string {
    const token = take();
    const character = delimiters.get(token);
    if (character === undefined) throw new LatexError(token);
    return character;
  }

  function matrix(name: string): string {
    const [open, close = ""] = environments.get(name)?.split(" ") ?? [];
    if (open === undefined) throw new LatexError(name);
    const rows: string[] = [];
    do {
      const cells = [sequence()];
      while (takes("&")) cells.push(sequence());
      rows.push(m("mr", ...cells.map(cell => m("e", cell))));
    } while (takes("\\\\"));
    // The name must be the one that began the matrix, so crossed environments fail here.
    take(`\\end{${name}}`);
    return open ? delimited(open, close, m("m", ...rows)) : m("m", ...rows);
  }

  function atom(): string {
    const token = take();
    const [, command, argument = ""] = /^\\(\w+)\{(.*)\}$/s.exec(token) ?? [];
    const [symbol, accent, group] = [symbols, accents, groups].map(table => table.get(token));
    // An end where an operand is due is an error: `x^}` fails with "}".
    if (isEnd(token, [])) throw new LatexError(token);
    if (command) return command === "begin" ? matrix(argument) : run(argument, true);
    if (token === "{") return enclosed("}");
    if (symbol) return run(symbol);
    if (accent) return m("acc", m("accPr", value("chr", accent)), m("e", atom()));
    if (group)
      return m(
        "groupChr",
        m("groupChrPr", value("chr", group), value("pos", token === "\\overbrace" ? "top" : "bot")),
        m("e", atom()),
      );
    // Arguments are evaluated from left to right, so the numerator is read first. An atom may be
    // one character, so `\frac12` is a half.
    if (/^\\[dt]?frac$/.test(token)) return m("f", m("num", atom()), m("den", atom()));
    if (token === "\\binom")
      return delimited(
        "(",
        ")",
        m("f", m("fPr", value("type", "noBar")), m("num", atom()), m("den", atom())),
      );
    if (token === "\\overline" || token === "\\underline")
      return m(
        "bar",
        m("barPr", value("pos", token === "\\overline" ? "top" : "bot")),
        m("e", atom()),
      );
    if (token === "\\sqrt")
      return m(
        "rad",
        takes("[") ? m("deg", enclosed("]")) : m("radPr", value("degHide", "1")) + m("deg"),
        m("e", atom()),
      );
    if (token === "\\left") {
      // The order of reading is the order of the source: opening delimiter, content up to
      // `\right`, closing delimiter. The last is read in the next line, after `enclosed` has
      // removed `\right`.
      const [open, content] = [delimiter(), enclosed("\\right")];
      return delimited(open, delimiter(), content);
    }
    if (functionNames.includes(token.slice(1))) return run(`${token.slice(1)}\u2009`, true);
    // Must come after the lookups of known commands, as it refuses whatever named command is left.
    if (/^\\[a-zA-Z]/.test(token)) throw new LatexError(token);
    return run(
      /^\\[,;: ]$/.test(token) ? "\u2009" : token.replace(/^\\(?=.)/, "").replace("-", "−"),
    );
  }

  const content = sequence();
  // `sequence` also stops at an end that nothing opened, so tokens may remain: `a}` fails with
  // "}". An empty equation fails too.
  if (tokens.length > 0 || !content) throw new LatexError(tokens[0] ?? "");
  return content;
}
