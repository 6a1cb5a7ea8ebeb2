/** The Symbol font shows Greek letters and signs of mathematics under the codes of Latin ones. */

/** A code of the Symbol font, and what it and the codes after it show. */
const symbolRanges = [
  [0x22, "∀"],
  [0x24, "∃"],
  [0x27, "∋"],
  [0x2a, "∗"],
  [0x2d, "−"],
  [0x40, "≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ"],
  [0x5c, "∴"],
  [0x5e, "⊥"],
  [0x60, "‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ"],
  [0x7e, "∼"],
  [0xa1, "ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…"],
  [0xbf, "↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊\u2329"],
  [0xe5, "∑"],
  [0xf1, "\u232A∫"],
] as const;

const SYMBOL_TO_UNICODE = new Map(
  symbolRanges.flatMap(([first, shown]) => [...shown].map((one, i) => [first + i, one] as const)),
);

/** Symbol and pictograph fonts repeat their 256 codes from here on. */
export const PRIVATE_CODES = 0xf000;

export const isSymbolFont = (family: string): boolean => family.toLowerCase() === "symbol";

/** What a text in the Symbol font shows, in characters that any font understands. */
export function mapSymbolText(text: string): string {
  return Array.from(text, character => {
    const read = character.codePointAt(0) ?? 0;
    const code = read >> 8 === PRIVATE_CODES >> 8 ? read - PRIVATE_CODES : read;
    const plain = code >= 32 && code <= 127 ? String.fromCharCode(code) : character;
    return SYMBOL_TO_UNICODE.get(code) ?? plain;
  }).join("");
}
