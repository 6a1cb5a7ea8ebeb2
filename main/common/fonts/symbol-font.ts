/**
 * Fonts that show Greek letters and signs under the codes of Latin letters, in characters that other fonts have too. The
 * one table of them, for pages, pictures and the text for Pirro.
 */

/** A code, and what it and the codes after it show. */
type Ranges = readonly (readonly [first: number, shown: string])[];

const symbol: Ranges = [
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
  [0xa0, "€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊\u2329"],
  // Tall brackets and braces are made of pieces.
  [0xe5, "∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪"],
  [0xf1, "\u232A∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭"],
];

/** The font of equations for what Symbol lacks. Its accents are signs of their own. */
const mtExtra: Ranges = [
  [0x23, "ˋˆ˜˙"],
  [0x3a, "∼≃⊲≪⊳≫≜≙≐∐"],
  [0x49, "⋂℧…⋯⋮⋰⋱∥∵∡∢"],
  [0x55, "⋃△□▭▱↗↙"],
  [0x5d, "↘↖"],
  [0x61, "↦↕⇕○⊙≻"],
  [0x68, "ℏ"],
  [0x6c, "ℓ∓"],
  [0x6f, "∘≺"],
  [0x72, "\u20d7\u20d6\u20e1¯\u20d1\u20d0"],
  [0x80, "⇄"],
  [0x83, "⇌"],
  [0x86, "⇀↼"],
  [0xa1, "ℝℤℂℚℕ"],
  [0xa7, "⟦⟧"],
];

const wingdings: Ranges = [
  [0x21, "✏✂✁👓🔔📖🕯☎✆✉🖃📪📫📬📭📁📂📄🗏🗐🗄⌛🖮🖰🖲🖳🖴🖫🖬✇✍🖎✌👌👍👎☜☞☝☟🖐☺😐☹💣☠🏳🏱✈☼💧❄🕆✞🕈✠✡☪☯ॐ☸"],
  [0x5e, "♈♉♊♋♌♍♎♏♐♑♒♓🙰🙵●❍■□❐❑❒⬧⧫◆❖⬥⌧⍓⌘❀✿❝❞"],
  [0x80, "⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿"],
  [0x9e, "·•▪○○○◉◎○▪□"],
  [0xaa, "✦★✶✴✹✵"],
  [0xb1, "⌖⟡⌑"],
  [0xb5, "✪✰🕐🕑🕒🕓🕔🕕🕖🕗🕘🕙🕚🕛"],
  [0xd5, "⌫⌦"],
  [0xd8, "➢"],
  [0xdc, "➲"],
  [0xdf, "←→↑↓↖↗↙↘⬅➡⬆⬇⬉⬈⬋⬊⇦⇨⇧⇩⬄⇳⬁⬀⬃⬂▭▫✗✓☒☑"],
];

const wingdings2: Ranges = [
  [0x4f, "✗✓☒☑☒"],
  [0x69, "⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿"],
  [0x95, "•●●●◦○○○◉◉▪■■■□□□□"],
];

const wingdings3: Ranges = [
  [0x21, "←→↑↓↖↗↙↘"],
  [0x70, "▲▼△▽◀▶◁▷◣◢◤◥◂▸▴▾"],
];

const webdings: Ranges = [
  [0x33, "◀▶▲▼"],
  [0x61, "✓"],
  [0x63, "□"],
  [0x67, "■"],
  [0x6e, "●"],
  [0x72, "✗"],
];

const tableOf = (ranges: Ranges) =>
  new Map(
    ranges.flatMap(([first, shown]) => [...shown].map((one, i) => [first + i, one] as const)),
  );
const tables = new Map([
  ["symbol", tableOf(symbol)],
  ["mt extra", tableOf(mtExtra)],
  ["wingdings", tableOf(wingdings)],
  ["wingdings 2", tableOf(wingdings2)],
  ["wingdings 3", tableOf(wingdings3)],
  ["webdings", tableOf(webdings)],
]);

/** Those that have digits and brackets where other fonts have them. */
const withLetters = ["symbol", "mt extra"];

/** Symbol and pictograph fonts repeat their 256 codes from here on. */
export const PRIVATE_CODES = 0xf000;

/** Under these codes Wingdings has ticks, boxes, bullets and arrows, and Symbol what nobody types. */
const pictures = /[\uf06f\uf076\uf0a7\uf0a8\uf0d8\uf0e0\uf0e6-\uf0f0\uf0f3-\uf0fe]/;

const keyOf = (family: string) => family.trim().toLowerCase();

export const isSymbolFont = (family = ""): boolean => tables.has(keyOf(family));

/** Whether a text holds private codes, which say nothing without their font. */
export const hasSigns = (text: string): boolean => /[\uf000-\uf0ff]/.test(text);

/** Whether a character is a sign, whatever the font of the text around it. */
export const isPrivateCode = (character: string): boolean =>
  (character.codePointAt(0) ?? 0) >> 8 === PRIVATE_CODES >> 8;

/**
 * What a character shows, in one that any font has; nothing when there is none. Private codes are drawn by a font of
 * signs: the one named for them, or else that of the text. Where a file names neither, the code itself tells it.
 */
export function signOf(character: string, family = "", signFont = family): string | undefined {
  if (!isPrivateCode(character)) {
    const code = character.codePointAt(0) ?? 0;
    // Blanks are those of any font, and what this one lacks is drawn by another.
    const isCode = code > 0x20 && code <= 0xff && code !== 0xa0;
    return isCode && isSymbolFont(family) ? signAt(code, family) : character;
  }
  const font =
    [signFont, family].find(isSymbolFont) ?? (pictures.test(character) ? "wingdings" : "symbol");
  return signAt(character.charCodeAt(0) - PRIVATE_CODES, font);
}

function signAt(code: number, family: string): string | undefined {
  const hasPlain = code <= 0x20 || (code < 0x7f && withLetters.includes(keyOf(family)));
  return tables.get(keyOf(family))?.get(code) ?? (hasPlain ? String.fromCharCode(code) : undefined);
}

/**
 * What a text in one of these fonts shows, in characters that any font understands. A sign without such a character
 * stays as it is, and so does a text in any other font.
 */
export function mapSymbolText(text: string, family = "symbol", signFont = family): string {
  if (!isSymbolFont(family)) return text;
  return Array.from(text, character => signOf(character, family, signFont) ?? character).join("");
}
