/** What fonts of signs show, and those from before Unicode. A PDF often tells only the code of a sign in its font. */
import { signOf } from "../../common/fonts/symbol-font.ts";
import { fontForWords, shownLetter } from "../../common/fonts/vietnamese-fonts.ts";
import { engine, readText } from "../engine/pdfium.ts";

/** The names under which files embed them. */
const families: readonly (readonly [name: RegExp, family: string])[] = [
  [/^(standard)?symbol/i, "symbol"],
  [/^wingdings-?2/i, "wingdings 2"],
  [/^wingdings-?3/i, "wingdings 3"],
  [/^wingdings/i, "wingdings"],
  [/^webdings/i, "webdings"],
  [/^mt-?extra/i, "mt extra"],
];
/** Letters that these fonts do not have are codes too; a × among them is one. */
const code = /[\uf000-\uf0ff]|\p{Script=Latin}/u;
const privateCode = /[\uf000-\uf0ff]/;
/** The ticks, boxes and arrows of Wingdings, where Symbol has what nobody types. */
const pictures = /[\uf06f\uf0a8\uf0e0\uf0e6-\uf0f0\uf0f3-\uf0fe]/;

type ReadLetter = (letter: string) => string;

/** Tells how the letters of a text object read, while its page is open. */
export function letterReaders(): (textObject: number) => ReadLetter {
  const byFont = new Map<number, ReadLetter>();
  return textObject => {
    const font = textObject ? engine.FPDFTextObj_GetFont(textObject) : 0;
    const known = byFont.get(font) ?? readerFor(font);
    byFont.set(font, known);
    return known;
  };
}

function readerFor(font: number): ReadLetter {
  const name = font
    ? readText("utf8", (buffer, length) => engine.FPDFFont_GetBaseFontName(font, buffer, length))
    : "";
  const fontName = name.replace(/^[A-Z]{6}\+/, "");
  const family = families.find(([pattern]) => pattern.test(fontName))?.[1];
  const written = fontName.replace(/[-,](?:bold|italic|regular).*/i, "");
  if (fontForWords(written)) return letter => shownLetter(letter, written);
  if (family) return letter => (code.test(letter) && signOf(letter, family)) || letter;
  return letter => {
    if (!privateCode.test(letter)) return letter;
    // A program without these fonts draws both with one of its own, and keeps only the codes.
    return signOf(letter, pictures.test(letter) ? "wingdings" : "symbol") ?? letter;
  };
}
