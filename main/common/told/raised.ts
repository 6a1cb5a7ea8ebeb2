/** Raised and lowered text in plain characters: 2 with a small 10 above it must not read as 210. */

const forms = {
  superscript: {
    from: "0123456789+-−=()abcdefghijklmnoprstuvwxyz",
    to: "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ᵃᵇᶜᵈᵉᶠᵍʰⁱʲᵏˡᵐⁿᵒᵖʳˢᵗᵘᵛʷˣʸᶻ",
    mark: "^",
  },
  subscript: {
    from: "0123456789+-−=()aehijklmnoprstuvx",
    to: "₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎ₐₑₕᵢⱼₖₗₘₙₒₚᵣₛₜᵤᵥₓ",
    mark: "_",
  },
} as const;

type Height = keyof typeof forms;

/** A text as it reads at that height. What has no such characters stands in braces: "x^{A}". */
export function raisedText(text: string, height: Height | undefined): string {
  if (!height || !text.trim()) return text;
  const { from, to, mark } = forms[height];
  const shown = Array.from(text, character => to[from.indexOf(character)] ?? character);
  const isComplete = [...text].every(character => character === " " || from.includes(character));
  return isComplete ? shown.join("") : `${mark}{${text}}`;
}

/** A piece of a text as a file has it, and how high it stands. */
export interface Piece {
  readonly text: string;
  readonly height?: Height;
}

const { superscript, subscript } = forms;
const small = new RegExp(
  `(?<superscript>[${superscript.to}]+|\\^\\{[^{}]*\\})|(?<subscript>[${subscript.to}]+|_\\{[^{}]*\\})`,
  "g",
);

/** The way back from `raisedText`. */
export function piecesByHeight(text: string): Piece[] {
  const pieces: Piece[] = [];
  const add = (piece: Piece) => piece.text && pieces.push(piece);
  let end = 0;
  for (const { index, 0: found, groups } of text.matchAll(small)) {
    add({ text: text.slice(end, index) });
    const height = groups?.superscript ? "superscript" : "subscript";
    const { from, to } = forms[height];
    const plain = (one: string) => from[to.indexOf(one)] ?? "";
    add({
      text: found.endsWith("}") ? found.slice(2, -1) : Array.from(found, plain).join(""),
      height,
    });
    end = index + found.length;
  }
  add({ text: text.slice(end) });
  return pieces;
}
