import { isSymbolFont, signOf } from "../fonts/symbol-font.ts";
import { vietnameseText } from "../fonts/vietnamese-fonts.ts";
import { mark } from "./marks.ts";

/** For one that no other font has. */
export const SIGN = mark("sign");
/** The codes under which fonts of signs keep them. A text says in vain which font showed it, if that is another. */
const PRIVATE = /[\uf000-\uf0ff]/;
const CODE = /[\u0021-\u00ff\uf000-\uf0ff]/;

/** A text in any font as it reads: ⇒ for the "Þ" of Symbol, ✓ for the "ü" of Wingdings, ọ for the "ä" of ".VnTime". */
export function readableSigns(text: string, family = ""): string {
  const [font, codes] = isSymbolFont(family) ? [family, CODE] : ["symbol", PRIVATE];
  if (!codes.test(text)) return vietnameseText(text, family);
  return Array.from(text, character =>
    codes.test(character) ? (signOf(character, font) ?? SIGN) : character,
  ).join("");
}
