/** What draws the words of a field: the font in which its form has them set, or one like it. */
import {
  dictAt,
  nameOf,
  numbersAt,
  PDFDict,
  type PDFDocument,
  type PDFFont,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRef,
  StandardFonts,
} from "../../common/pdf/index.ts";
import { type Likeness, likeness } from "../fonts/likeness.ts";

export type WritingFont = Pick<PDFFont, "ref" | "encodeText" | "widthOfTextAtSize">;

export interface Writing {
  readonly text: string;
  /** The font of the file in which it is to stand. */
  readonly set?: PDFObject | undefined;
}

/** A font for each text; undefined where none here has its letters. Texts that are to look alike share one if they can. */
export async function fontsFor(
  document: PDFDocument,
  writings: readonly Writing[],
): Promise<(WritingFont | undefined)[]> {
  const fonts = writings.map(writing => ownFont(document, writing));
  const looks = writings.map(({ set }) => lookOf(document.context.lookup(set)));
  const others = [...writings.keys()].filter(index => !fonts[index]);
  for (const alike of Map.groupBy(others, index => JSON.stringify(looks[index])).values()) {
    const look = looks[alike[0] ?? 0] as Likeness;
    const textAt = (index: number) => writings[index]?.text ?? "";
    const fontFor = (text: string) => fontLike(document, text, look).catch(() => undefined);
    const shared = await fontFor(alike.map(textAt).join(""));
    for (const index of alike) fonts[index] = shared ?? (await fontFor(textAt(index)));
  }
  return fonts;
}

/** What every simple font and the standard ones can write. */
const plainLetters = /^[ -~\r\n]*$/;
const encodings = [nameOf("WinAnsiEncoding"), nameOf("MacRomanEncoding")];
/** The quotes, which programs name again for the same letters. */
const requoted = new Set([0x27, 0x60]);

/** Only a font that lies in the file whole is certain to have letters that nobody has typed yet. */
function ownFont({ context }: PDFDocument, { text, set }: Writing): WritingFont | undefined {
  const font = context.lookup(set);
  if (!(set instanceof PDFRef && font instanceof PDFDict && plainLetters.test(text)))
    return undefined;
  const descriptor = dictAt(font, "FontDescriptor");
  const isWhole =
    ["FontFile", "FontFile2", "FontFile3"].some(key => descriptor?.has(nameOf(key))) &&
    !/^[A-Z]{6}\+/.test(nameIn(font));
  const encoding = font.lookup(nameOf("Encoding"));
  const base = encoding instanceof PDFDict ? encoding.lookup(nameOf("BaseEncoding")) : encoding;
  const renamed =
    encoding instanceof PDFDict
      ? numbersAt(encoding, "Differences").filter(code => code < 127 && !requoted.has(code))
      : [];
  const [widths, first] = [numbersAt(font, "Widths"), font.lookup(nameOf("FirstChar"))];
  const widthOf = (letter: string) =>
    widths[letter.charCodeAt(0) - (first instanceof PDFNumber ? first.asNumber() : 0)] ?? 0;
  const letters = text.replace(/[\r\n]/g, "");
  if (!isWhole || !encodings.some(one => one === base) || renamed.length) return undefined;
  if (!Array.from(letters).every(letter => widthOf(letter) > 0)) return undefined;
  return {
    ref: set,
    encodeText: line => PDFHexString.of(Buffer.from(line, "latin1").toString("hex")),
    widthOfTextAtSize: (line, size) =>
      (size / 1000) * Array.from(line).reduce((width, letter) => width + widthOf(letter), 0),
  };
}

function nameIn(font: PDFDict): string {
  const name = font.lookup(nameOf("BaseFont"));
  return name instanceof PDFName ? name.decodeText() : "";
}

function lookOf(font: PDFObject | undefined): Likeness {
  if (!(font instanceof PDFDict)) return likeness("", -1);
  const flags = dictAt(font, "FontDescriptor")?.lookup(nameOf("Flags"));
  return likeness(nameIn(font), flags instanceof PDFNumber ? flags.asNumber() : -1);
}

const { Helvetica, TimesRoman, Courier } = StandardFonts;
/** Plain, bold, slanted, and both. */
const standardFonts = {
  arial: [
    Helvetica,
    StandardFonts.HelveticaBold,
    StandardFonts.HelveticaOblique,
    StandardFonts.HelveticaBoldOblique,
  ],
  times: [
    TimesRoman,
    StandardFonts.TimesRomanBold,
    StandardFonts.TimesRomanItalic,
    StandardFonts.TimesRomanBoldItalic,
  ],
  courier: [
    Courier,
    StandardFonts.CourierBold,
    StandardFonts.CourierOblique,
    StandardFonts.CourierBoldOblique,
  ],
} as const;

/** The standard fonts have no Vietnamese, nor most other scripts. */
async function fontLike(
  document: PDFDocument,
  text: string,
  { family, isBold, isItalic }: Likeness,
): Promise<PDFFont> {
  const standard = standardFonts[family][Number(isBold) + 2 * Number(isItalic)] ?? Helvetica;
  if (plainLetters.test(text)) return document.embedStandardFont(standard);
  const { embedFontFor } = await import("../fonts/embed.ts");
  const wish = { newFont: family, newBold: isBold, newItalic: isItalic };
  return embedFontFor(document, `${text} `, wish);
}
