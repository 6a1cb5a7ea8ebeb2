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

/** A text as it reads at that height. What has no such characters stands in braces: "x^{A}". */
export function raisedText(text: string, height: keyof typeof forms | undefined): string {
  if (!height || !text.trim()) return text;
  const { from, to, mark } = forms[height];
  const shown = Array.from(text, character => to[from.indexOf(character)] ?? character);
  const isComplete = [...text].every(character => character === " " || from.includes(character));
  return isComplete ? shown.join("") : `${mark}{${text}}`;
}

const small = new RegExp(`[${forms.superscript.to}${forms.subscript.to}]`, "g");

/** The text as a file has it, whose heights are a matter of its looks. */
export const withoutHeights = (text: string): string =>
  text
    .replace(small, one =>
      Object.values(forms)
        .map(({ from, to }) => from[to.indexOf(one)] ?? "")
        .join(""),
    )
    .replace(/[\^_]\{([^{}]*)\}/g, "$1");
