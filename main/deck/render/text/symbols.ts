/** Fonts that show other characters than their codes name, and capitals. */

import { PRIVATE_CODES } from "../../../common/fonts/symbol-font.ts";

export { mapSymbolText } from "../../../common/fonts/symbol-font.ts";

/** Its signs are in other fonts too; those of pictograph fonts are drawn in their own. */
export const isSymbolFont = (family: string): boolean => family.toLowerCase() === "symbol";

/** The character under which a pictograph font keeps a bullet; nothing for any other font. */
export function pictographBulletChar(
  family: string | undefined,
  character: string,
): string | undefined {
  if (!/^(wingdings|webdings)/i.test(family ?? "")) return undefined;
  const code = character.codePointAt(0) ?? 0;
  return code >= 0x20 && code <= 0xff ? String.fromCharCode(PRIVATE_CODES + code) : character;
}

/** Small capitals are drawn as full ones. The text keeps its number of characters. */
export function applyCaps(text: string, cap: string | undefined): string {
  if (cap !== "all" && cap !== "small") return text;
  return Array.from(text, character => {
    const upper = character.toUpperCase();
    return [...upper].length === 1 ? upper : character;
  }).join("");
}
