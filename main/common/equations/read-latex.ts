/** Equations written in LaTeX, as Office Math: the way back of `equations/latex.ts`, by the same tables and more. */

import { lookup } from "../values.ts";
import { xmlElement } from "../xml/patch.ts";
import { escapeXmlText } from "../xml/tags.ts";
import {
  alphabets,
  labelledArrows,
  letterStyles,
  moreAccents,
  moreDelimiters,
  moreFunctions,
  moreGroups,
  moreSymbols,
  openEnvironments,
  silentCommands,
} from "./latex-commands.ts";
import {
  accentCommands,
  delimiterForms,
  functionNames,
  groupCommands,
  matrixEnvironments,
  naryCommands,
  symbolCommands,
} from "./latex-tables.ts";

/** Names the piece of an equation that cannot be read; the empty one stands for its end. */
export class LatexError extends Error {}

/**
 * Turns a table of characters and their names round, so that a name leads to its character. Where
 * two characters share a name, the later entry wins.
 */
const inverse = (table: Readonly<Record<string, string>>, prefix = "\\") =>
  new Map(Object.entries(table).map(([key, name]) => [prefix + name, key]));
/**
 * The additions are spread last, so they win over the inverted table for the same command.
 */
const symbols = new Map([...inverse(symbolCommands), ...moreSymbols]);
const naries = inverse(naryCommands);
const accents = new Map([...inverse(accentCommands), ...moreAccents]);
const groups = new Map([...inverse(groupCommands), ...moreGroups]);
const delimiters = new Map([...inverse(delimiterForms, ""), ...moreDelimiters]);
/**
 * The value is the opening and the closing bracket with a blank between them. The lone blank of
 * the open environments splits into two empty texts: known, but without brackets.
 */
const environments = new Map([
  ...inverse(matrixEnvironments, ""),
  ...openEnvironments.map(name => [name, " "] as const),
]);
/**
 * These names have no backslash, so a token is looked up without its first character.
 */
const functions = new Set([...functionNames, ...moreFunctions]);

/**
 * The content goes in as finished XML; bare text has to come through `run`, which escapes it.
 */
const m = (name: string, ...content: string[]) => xmlElement(`m:${name}`, {}, content.join(""));
const value = (name: string, text: string) => xmlElement(`m:${name}`, { "m:val": text });
/** Its style is a word of Office Math: "p" is upright, "b" bold. */
const run = (text: string, style = "") =>
  m(
    "r",
    style && m("rPr", value("sty", style)),
    xmlElement("m:t", { "xml:space": "preserve" }, escapeXmlText(text)),
  );
const delimited = (open: string, close: string, content: string) =>
  m("d", m("dPr", value("begChr", open), value("endChr", close)), m("e", content));
const above = (base: string, label: string) => m("limUpp", m("e", base), m("lim", label));
const below = (base: string, label: string) => m("limLow", m("e", base), m("lim", label));

/** A text in braces is one token with its command, and keeps its blanks. */
const TOKENS =
  /\\(?:text(?:bf|it|rm|normal)?|mbox|operatorname\*?|begin|end)\s*\{[^{}]*\}|\\[a-zA-Z]+|\\.|\S/gu;
/** The room that a line break asks for says nothing of the equation. */
const ROOM = /(?<=\\\\)(?:\*|\s*\[-?[\d.]+\s*[a-z]{2}\])/g;
/** Shows nothing. Without it some readers put a limit above the line of the fraction that follows it. */
const APPLIED = "\u2061";
/**
 * A sequence stops before these whatever construct it is in, and leaves them to its caller. "]" is
 * not among them because it is an ordinary character outside an optional argument.
 */
const ENDS = ["}", "&", "\\\\", "\\right", "\\end"];

/** The content of an `m:oMath`. Fails with a `LatexError`. */
export function latexToOmml(latex: string): string {
  // The functions below share this queue and take from its front, so the order of their calls is
  // the order of reading. Blanks match no token: `\frac12` becomes `\frac`, `1`, `2`.
  const tokens = (latex.replace(ROOM, "").match(TOKENS) ?? []).filter(
    token => token !== APPLIED && !silentCommands.has(token),
  );
  /** Of the letters that are being read. */
  let style = "";

  const isEnd = (token: string, more: readonly string[]) =>
    ENDS.includes(token) || more.includes(token) || token.startsWith("\\end{");

  // Fails with the token found instead of the wanted one, or with the empty text when none are
  // left.
  function take(wanted?: string): string {
    const token = tokens.shift();
    if (token === undefined || (wanted && token !== wanted)) throw new LatexError(token ?? "");
    return token;
  }
  // No token is empty, so the comparison merely turns a successful `take` into true.
  const takes = (token: string) => tokens[0] === token && take() !== "";

  function sequence(...ends: string[]): string {
    let content = "";
    while (tokens[0] !== undefined && !isEnd(tokens[0], ends)) {
      // Has to be asked before `scripted` takes the token. The thin space goes behind the scripts
      // too: `\sin^2 x` gives sin², the space, then x.
      const isFunction = functions.has(tokens[0].slice(1));
      content += scripted() + (isFunction ? run("\u2009", "p") : "");
    }
    return content;
  }

  /** The rows between line breaks. A last one without content is only a break too many. */
  function rows(...ends: string[]): string[][] {
    const found: string[][] = [];
    do {
      const cells = [sequence(...ends)];
      while (takes("&")) cells.push(sequence(...ends));
      found.push(cells);
    } while (takes("\\\\"));
    return found.length > 1 && !found.at(-1)?.join("") ? found.slice(0, -1) : found;
  }

  // Outside an environment the cells of a row are joined, so `&` leaves no trace. A single row
  // stays bare, and several become an array of equations.
  function lines(...ends: string[]): string {
    const found = rows(...ends).map(cells => cells.join(""));
    return found.length > 1 ? m("eqArr", ...found.map(line => m("e", line))) : found.join("");
  }

  // The closing token ends the sequence but is still in the queue, so it is taken here. Any other
  // end in its place fails.
  function enclosed(close: string): string {
    const content = lines(close);
    take(close);
    return content;
  }

  /** An argument that is no mathematics. */
  function words(): string {
    let text = "";
    take("{");
    for (let depth = 1; depth > 0; ) {
      const token = take();
      // Inner braces stay in the text and the outermost pair does not: `{a{b}c}` gives `a{b}c`.
      depth += { "{": 1, "}": -1 }[token] ?? 0;
      if (depth > 0) text += token;
    }
    return text;
  }

  // Takes the two in either order, so `x_i^2` and `x^2_i` give the same.
  function scripts(): { sub?: string; sup?: string } {
    const found: { sub?: string; sup?: string } = {};
    while (tokens[0] === "_" || tokens[0] === "^") found[take() === "_" ? "sub" : "sup"] = atom();
    return found;
  }

  /** An argument is one digit; anywhere else they belong together. */
  function number(): string | undefined {
    let digits = "";
    // A point or comma joins only between digits: `3.14,` gives the run 3.14 and leaves the comma.
    while (/^\d$/.test(tokens[0] ?? "") || (digits && /^[.,]\d$/.test(tokens.slice(0, 2).join(""))))
      digits += take();
    return digits ? run(digits, style) : undefined;
  }

  function scripted(): string {
    const [first = ""] = tokens;
    const sign = naries.get(first);
    // A script with nothing before it gets an empty base. Digits are gathered here and not in
    // `atom`, so `12^2` has the base 12, while `x^12` raises just the 1.
    const base = sign ? take() : first === "_" || first === "^" ? "" : (number() ?? atom());
    const { sub, sup } = scripts();
    if (sign) {
      const hidden = [
        sub === undefined ? value("subHide", "1") : "",
        sup === undefined ? value("supHide", "1") : "",
      ];
      // The operator's body runs up to the next relation or sign: in `\sum_{i=1}^n i + 1` it is i,
      // and `+ 1` follows outside. The "]" is listed because the ends of the surrounding sequence
      // are not handed down, and an operator inside the degree of a root must leave it its
      // bracket.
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
    // With a lower script alone, these five carry it beneath them; other bases get an ordinary
    // subscript.
    if (!/^\\(?:lim|max|min|sup|inf)$/.test(first)) return m("sSub", m("e", base), m("sub", sub));
    return below(base, sub) + (/frac$/.test(tokens[0] ?? "") ? run(APPLIED) : "");
  }

  function delimiter(): string {
    const token = take();
    const character = delimiters.get(token);
    // Compared with undefined, so that an empty character would count as a known delimiter.
    if (character === undefined) throw new LatexError(token);
    return character;
  }

  function environment(written: string): string {
    // A starred name shares the entry of the plain one, but its `\end` must carry the star as
    // well, so the written name is kept.
    const name = written.replace("*", "");
    const [open, close = ""] = environments.get(name)?.split(" ") ?? [];
    if (open === undefined) throw new LatexError(written);
    // The argument about the columns is read and dropped; otherwise it would land in the first
    // cell.
    if (name === "array" || name === "alignedat") words();
    const table = m("m", ...rows().map(cells => m("mr", ...cells.map(cell => m("e", cell)))));
    take(`\\end{${written}}`);
    return open ? delimited(open, close, table) : table;
  }

  // `run` gets the shared style while the argument is read, so it reaches nested letters. Putting
  // the former one back lets styles nest and keeps this one from what follows.
  function styled(wanted: string): string {
    const around = style;
    style = wanted;
    const content = atom();
    style = around;
    return content;
  }

  /** The commands that have arguments or brackets. */
  const constructs: Readonly<Record<string, () => string>> = {
    "{": () => enclosed("}"),
    "\\frac": () => m("f", m("num", atom()), m("den", atom())),
    "\\binom": () =>
      delimited(
        "(",
        ")",
        m("f", m("fPr", value("type", "noBar")), m("num", atom()), m("den", atom())),
      ),
    "\\sqrt": () =>
      m(
        "rad",
        takes("[") ? m("deg", enclosed("]")) : m("radPr", value("degHide", "1")) + m("deg"),
        m("e", atom()),
      ),
    "\\left"() {
      // Order matters: the opening delimiter, the content with its `\right`, and then the closing
      // delimiter in the next line.
      const [open, content] = [delimiter(), enclosed("\\right")];
      return delimited(open, delimiter(), content);
    },
    "\\overline": () => m("bar", m("barPr", value("pos", "top")), m("e", atom())),
    "\\underline": () => m("bar", m("barPr", value("pos", "bot")), m("e", atom())),
    "\\overset"() {
      // LaTeX writes the label first and Office Math the base, so the label is read ahead and
      // kept.
      const label = atom();
      return above(atom(), label);
    },
    "\\underset"() {
      const label = atom();
      return below(atom(), label);
    },
    "\\substack": atom,
    "\\boxed": () => m("borderBox", m("e", atom())),
    "\\pmod": () => delimited("(", ")", run("mod\u2009", "p") + atom()),
    "\\bmod": () => run("\u2009mod\u2009", "p"),
    "\\not"() {
      const token = take();
      // Normalizing merges the stroke with its sign where Unicode has one character for both: `=`
      // becomes ≠.
      return run(`${symbols.get(token) ?? token}\u0338`.normalize());
    },
    "\\textcolor"() {
      words();
      return atom();
    },
  };
  const sameAs: Readonly<Record<string, string>> = {
    "\\dfrac": "\\frac",
    "\\tfrac": "\\frac",
    "\\cfrac": "\\frac",
    "\\dbinom": "\\binom",
    "\\tbinom": "\\binom",
    "\\stackrel": "\\overset",
  };

  // Reads one token with whatever arguments it needs. The tables are tried in order, so an earlier
  // one wins for a command that stands in several.
  function atom(): string {
    const token = take();
    // An end here means that an argument is missing, as in `{x^}`.
    if (isEnd(token, [])) throw new LatexError(token);
    // Matches the tokens that hold their braces: `\text{if }` gives the command `text` and the
    // argument "if " with its blank.
    const [, command, argument = ""] = /^\\(\w+)\*?\s*\{(.*)\}$/s.exec(token) ?? [];
    if (command) return command === "begin" ? environment(argument) : run(argument, "p");
    const construct = lookup(constructs, lookup(sameAs, token) ?? token);
    if (construct) return construct();
    const [symbol, accent, group, arrow, letters] = [
      symbols,
      accents,
      groups,
      labelledArrows,
      letterStyles,
    ].map(table => table.get(token));
    if (symbol) return run(symbol, style);
    if (accent) return m("acc", m("accPr", value("chr", accent)), m("e", atom()));
    if (group)
      return m(
        "groupChr",
        m(
          "groupChrPr",
          value("chr", group),
          value("pos", token.startsWith("\\under") ? "bot" : "top"),
        ),
        m("e", atom()),
      );
    if (arrow) {
      // The optional label in brackets comes first in the source and goes below the arrow; an
      // empty one is left out.
      const under = takes("[") ? enclosed("]") : "";
      const labelled = above(run(arrow), atom());
      return under ? below(labelled, under) : labelled;
    }
    if (letters) return styled(letters);
    const alphabet = alphabets.get(token);
    if (alphabet)
      return run((tokens[0] === "{" ? words() : take()).replace(/[A-Z]/g, alphabet), "p");
    if (functions.has(token.slice(1))) return run(token.slice(1), "p");
    // Comes after the tables, so a named command that none of them knows fails here, while an
    // escaped sign such as `\%` goes on and loses its backslash.
    if (/^\\[a-zA-Z]/.test(token)) throw new LatexError(token);
    return run(
      /^\\[,;: ]$/.test(token) ? "\u2009" : token.replace(/^\\(?=.)/, "").replace("-", "−"),
      style,
    );
  }

  const content = lines();
  // Tokens remain when a stray end, such as an unmatched `}`, stopped the reading. An equation
  // without content fails too, with the empty text.
  if (tokens.length > 0 || !content) throw new LatexError(tokens[0] ?? "");
  return content;
}
