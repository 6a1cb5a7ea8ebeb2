import { lookup } from "../xml/values.ts";

/** What the codes of the symbol fonts show. The last two count as symbol fonts, and none of their codes is known. */
// biome-ignore format: a table
const fonts: Readonly<Record<string, Readonly<Record<number, string>>>> = {
  symbol: {
    34: "∀", 36: "∃", 65: "Α", 66: "Β", 67: "Χ", 68: "Δ", 69: "Ε", 70: "Φ", 71: "Γ",
    72: "Η", 73: "Ι", 75: "Κ", 76: "Λ", 77: "Μ", 78: "Ν", 79: "Ο", 80: "Π", 81: "Θ",
    82: "Ρ", 83: "Σ", 84: "Τ", 85: "Υ", 87: "Ω", 88: "Ξ", 89: "Ψ", 90: "Ζ", 97: "α",
    98: "β", 99: "χ", 100: "δ", 101: "ε", 102: "φ", 103: "γ", 104: "η", 105: "ι", 107: "κ",
    108: "λ", 109: "μ", 110: "ν", 111: "ο", 112: "π", 113: "θ", 114: "ρ", 115: "σ", 116: "τ",
    117: "υ", 119: "ω", 120: "ξ", 121: "ψ", 122: "ζ", 163: "≤", 165: "∞", 171: "↔", 172: "←",
    173: "↑", 174: "→", 175: "↓", 176: "°", 177: "±", 179: "≥", 180: "×", 182: "∂", 183: "•",
    184: "÷", 185: "≠", 186: "≡", 187: "≈", 188: "…", 196: "⊗", 197: "⊕", 198: "∅", 199: "∩",
    200: "∪", 201: "⊃", 204: "⊂", 206: "∈", 209: "∇", 213: "∏", 214: "√", 215: "⋅", 216: "¬",
    217: "∧", 218: "∨", 229: "∑", 242: "∫",
  },
  wingdings: {
    33: "✏", 34: "✂", 40: "☎", 42: "✉", 69: "☜", 70: "☞", 71: "☝", 72: "☟", 74: "☺",
    75: "😐", 76: "☹", 108: "●", 109: "❍", 110: "■", 111: "❑", 112: "❒", 117: "◆", 118: "❖",
    120: "⌧", 167: "▪", 168: "□", 171: "★", 216: "➢", 251: "✗", 252: "✓", 253: "☒", 254: "☑",
  },
  "wingdings 2": {
    149: "•", 150: "●", 151: "●", 152: "●", 153: "◦", 154: "○", 155: "○", 156: "○", 157: "◉",
    158: "◉", 159: "▪", 160: "■", 161: "■", 162: "■", 163: "□", 164: "□", 165: "□", 166: "□",
  },
  "wingdings 3": {},
  webdings: {},
};

const tableOf = (font: string | undefined) => lookup(fonts, font?.trim().toLowerCase());

export function isSymbolFont(font: string | undefined): boolean {
  return tableOf(font) !== undefined;
}

/** The character that a symbol font shows for a code, written plainly or in the private-use range. */
function mapSymbolChar(font: string | undefined, code: number): string | undefined {
  return tableOf(font)?.[code >= 0xf000 && code <= 0xf0ff ? code - 0xf000 : code];
}

/** What a symbol font shows for a text; nothing unless every character is known. */
export function mapSymbolText(font: string | undefined, text: string): string | undefined {
  if (!isSymbolFont(font)) return undefined;
  const mapped = Array.from(text, character => {
    const code = character.codePointAt(0) as number;
    return code <= 32 || code === 0xa0 ? character : mapSymbolChar(font, code);
  });
  return mapped.includes(undefined) ? undefined : mapped.join("");
}

/** The character of a `w:sym`, or of the `w16se:symEx` in which an emoji is kept, by its font and its hexadecimal code. */
export function symbolText(name: string, font: string | undefined, hex = ""): string {
  const code = Number.parseInt(hex, 16);
  if (!(code >= 0)) return "";
  if (name === "w:sym")
    return mapSymbolChar(font, code) ?? String.fromCharCode(0xf000 + (code & 0xff));
  return code >= 32 && code <= 0x10ffff ? String.fromCodePoint(code).toWellFormed() : "";
}
