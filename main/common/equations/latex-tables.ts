/**
 * Gives the LaTeX spelling of characters found in Office Math, for the writer in `latex.ts`.
 * Symbols, big operators, accents and group characters map to bare command names, and the writer
 * puts the backslash in front. Delimiters map to finished text, with the backslash already in it
 * where one is needed. Matrix environments are found by both delimiters joined with a blank, so a
 * lone left brace is looked up as "{ " and gives `cases`.
 */
type Table = Readonly<Record<string, string>>;

// biome-ignore format: a table
export const symbolCommands: Table = {
  "α": "alpha", "β": "beta", "γ": "gamma", "δ": "delta", "ε": "epsilon", "ζ": "zeta",
  "η": "eta", "θ": "theta", "ϑ": "vartheta", "ι": "iota", "κ": "kappa", "λ": "lambda",
  "μ": "mu", "ν": "nu", "ξ": "xi", "π": "pi", "ρ": "rho", "σ": "sigma",
  "τ": "tau", "υ": "upsilon", "φ": "phi", "ϕ": "varphi", "χ": "chi", "ψ": "psi",
  "ω": "omega", "Γ": "Gamma", "Δ": "Delta", "Θ": "Theta", "Λ": "Lambda", "Ξ": "Xi",
  "Π": "Pi", "Σ": "Sigma", "Υ": "Upsilon", "Φ": "Phi", "Ψ": "Psi", "Ω": "Omega",
  "∞": "infty", "±": "pm", "∓": "mp", "×": "times", "÷": "div", "⋅": "cdot",
  "*": "ast", "≤": "le", "≥": "ge", "≠": "ne", "≈": "approx", "≡": "equiv",
  "∼": "sim", "∝": "propto", "→": "to", "←": "leftarrow", "↔": "leftrightarrow", "⇒": "Rightarrow",
  "⇐": "Leftarrow", "⇔": "Leftrightarrow", "∂": "partial", "∇": "nabla", "∈": "in", "∉": "notin",
  "⊂": "subset", "⊃": "supset", "⊆": "subseteq", "⊇": "supseteq", "∪": "cup", "∩": "cap",
  "∀": "forall", "∃": "exists", "∧": "wedge", "∨": "vee", "¬": "neg", "∠": "angle",
  "⊥": "perp", "∥": "parallel", "…": "ldots", "⋯": "cdots", "⋮": "vdots", "⋱": "ddots",
  "′": "prime", "∘": "circ", "°": "degree", "∙": "bullet", "⋆": "star", "∅": "emptyset",
  "ℏ": "hbar", "ℓ": "ell", "ℜ": "Re", "ℑ": "Im", "ℵ": "aleph", "∴": "therefore",
  "∵": "because",
};

// biome-ignore format: a table
export const naryCommands: Table = {
  "∑": "sum", "∏": "prod", "∐": "coprod", "⋃": "bigcup", "⋂": "bigcap",
  "∫": "int", "∬": "iint", "∭": "iiint", "∮": "oint",
};

// biome-ignore format: a table
export const accentCommands: Table = {
  "\u0302": "hat", "\u0304": "bar", "\u20D7": "vec", "\u0307": "dot",
  "\u0308": "ddot", "\u0303": "tilde", "\u030C": "check", "\u0306": "breve",
};

/**
 * A group character without an entry makes `ommlToLatex` give up the whole equation, as happens
 * for the arc of `\overparen`.
 */
export const groupCommands: Table = { "⏟": "underbrace", "⏞": "overbrace" };

// biome-ignore format: a table
export const delimiterForms: Table = {
  "": ".", "(": "(", ")": ")", "[": "[", "]": "]", "|": "|", "{": "\\{", "}": "\\}", "‖": "\\|",
  "⟨": "\\langle", "⟩": "\\rangle", "⌊": "\\lfloor", "⌋": "\\rfloor", "⌈": "\\lceil", "⌉": "\\rceil",
};

/** By the opening and the closing delimiter, a blank between them. */
// biome-ignore format: a table
export const matrixEnvironments: Table = {
  "( )": "pmatrix", "[ ]": "bmatrix", "{ }": "Bmatrix", "| |": "vmatrix", "‖ ‖": "Vmatrix", "{ ": "cases",
};

/**
 * Compared with the whole trimmed name, so `sinh` is not taken for `sin` and the order is free. In
 * `latex.ts` a name that is absent, such as `lcm`, becomes `\operatorname{lcm}` in an `m:func` but
 * `\text{lcm}` in a plain run.
 */
export const functionNames: readonly string[] =
  "sin cos tan cot sec csc sinh cosh tanh coth arcsin arccos arctan ln log exp max min sup inf arg det gcd deg dim ker mod lim".split(
    " ",
  );
