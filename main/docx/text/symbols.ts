import { isSymbolFont, PRIVATE_CODES, signOf } from "../../common/fonts/symbol-font.ts";

/** The character of a `w:sym`, or of the `w16se:symEx` in which an emoji is kept, by its font and its hexadecimal code. */
export function symbolText(name: string, font = "", hex = ""): string {
  const code = Number.parseInt(hex, 16);
  if (!(code >= 0)) return "";
  if (name === "w:sym") {
    const character = String.fromCharCode(PRIVATE_CODES + (code & 0xff));
    return (isSymbolFont(font) && signOf(character, font)) || character;
  }
  return code >= 32 && code <= 0x10ffff ? String.fromCodePoint(code).toWellFormed() : "";
}
