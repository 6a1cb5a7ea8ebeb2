import { isPrivateCode, isSymbolFont, signOf } from "../fonts/symbol-font.ts";
import { vietnameseText } from "../fonts/vietnamese-fonts.ts";
import { mark } from "./marks.ts";

/** For one that no other font has. */
export const SIGN = mark("sign");
/** Stretches of signs, and of words. */
const STRETCHES = /[\uf000-\uf0ff]+|[^\uf000-\uf0ff]+/g;

/**
 * A text in any font as it reads: ⇒ for the "Þ" of Symbol, ✓ for the "ü" of Wingdings, ọ for the "ä" of ".VnTime".
 * `signFont` draws the signs among its words, where a file names one.
 */
export const readableSigns = (text: string, family = "", signFont = family): string =>
  text.replace(STRETCHES, part =>
    isPrivateCode(part) || isSymbolFont(family)
      ? Array.from(part, one => signOf(one, family, signFont) ?? SIGN).join("")
      : vietnameseText(part, family),
  );
