import { isSymbolFont, mapSymbolText } from "../../../../main/common/fonts/symbol-font.ts";
import {
  fontForWords,
  fontOfLetters,
  type OldFonts,
  oldFontsOf,
  vietnameseText,
} from "../../../../main/common/fonts/vietnamese-fonts.ts";

/**
 * Writes texts in a font of signs, or of Vietnamese before Unicode, in letters that any font has, and names one that has
 * them. Whoever knows the whole document says which of these fonts it is really written for.
 */
export function writeLetters(root: Element, known?: OldFonts): void {
  const texts = [...textsIn(root, "")];
  const fonts = known ?? oldFontsOf(texts.map(([{ data }, font]) => [font, data]));
  for (const [text, font] of texts)
    text.data = vietnameseText(
      mapSymbolText(text.data, font),
      fontOfLetters(font, fonts, text.data),
    );
  for (const element of [root, ...root.querySelectorAll("[style], [face]")]) {
    const font = element instanceof HTMLElement ? codedFontOf(element) : "";
    if (!font) continue;
    (element as HTMLElement).style.fontFamily = fontForWords(font)?.font ?? "";
    element.removeAttribute("face");
  }
}

function* textsIn(element: Element, around: string): Generator<[text: Text, font: string]> {
  const families = element instanceof HTMLElement ? familiesOf(element) : [];
  const font = families.length > 0 ? codedFontOf(element as HTMLElement) : around;
  for (const child of element.childNodes) {
    if (child instanceof Text && font) yield [child, font];
    if (child instanceof Element) yield* textsIn(child, font);
  }
}

/** Pages name others before it, which draw some of its letters. */
const codedFontOf = (element: HTMLElement) =>
  familiesOf(element).find(family => isSymbolFont(family) || fontForWords(family)) ?? "";

const familiesOf = (element: HTMLElement): string[] =>
  (element.style.fontFamily || (element.getAttribute("face") ?? ""))
    .split(",")
    .map(family => family.replace(/["']/g, "").trim())
    .filter(Boolean);
