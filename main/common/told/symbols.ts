import { isSymbolFont, signOf } from "../fonts/symbol-font.ts";
import { mark } from "./marks.ts";

const SIGN = mark("sign");
/** The codes under which fonts of signs keep them. A text says in vain which font showed it, if that is another. */
const hasPrivate = /[\uf000-\uf0ff]/;

/** A text in any font as it reads: ⇒ for the "Þ" of Symbol, ✓ for the "ü" of Wingdings. */
export function readableSigns(text: string, family = ""): string {
  const isSymbols = isSymbolFont(family);
  if (!isSymbols && !hasPrivate.test(text)) return text;
  return Array.from(text, character => {
    if (!isSymbols && !hasPrivate.test(character)) return character;
    return (
      signOf(character, isSymbols ? family : "symbol") ?? (character.trim() ? SIGN : character)
    );
  }).join("");
}
