/**
 * Fonts from before Unicode, in which many old papers of schools are written: they show the letters of Vietnamese under
 * the codes of other ones, so that "häc" is học in one of them, and "hoïc" in another.
 */

import { isVietnamese } from "./vietnamese-syllables.ts";

type Letters = ReadonlyMap<string, string>;

/** From each of these codes on, what ".VnTime" and its like show. */
const shownByVn: readonly (readonly [first: number, shown: string])[] = [
  [0xa1, "ĂÂÊÔƠƯĐăâêôơưđ"],
  [0xb5, "àảãáạ"],
  [0xbb, "ằẳẵắ"],
  [0xc6, "ặầẩẫấậè"],
  [0xce, "ẻẽéẹềểễếệìỉ"],
  [0xdc, "ĩíịò"],
  [0xe1, "ỏõóọồổỗốộờởỡớợù"],
  [0xf1, "ủũúụừửữứựỳỷỹýỵ"],
];
const vn: Letters = new Map(
  shownByVn.flatMap(([first, shown]) =>
    [...shown].map((letter, i) => [String.fromCharCode(first + i), letter] as const),
  ),
);

/**
 * "VNI-Times" and its like write most letters as two: the second shows as marks over or under the first. Each pair stays
 * two characters here, the letter with its own mark and the accent, so that a place in a text is the same in both.
 */
const vniMarks: Readonly<Record<string, string>> = {
  ù: "\u0301",
  ø: "\u0300",
  û: "\u0309",
  õ: "\u0303",
  ï: "\u0323",
  â: "\u0302",
  á: "\u0302\u0301",
  à: "\u0302\u0300",
  å: "\u0302\u0309",
  ã: "\u0302\u0303",
  ä: "\u0302\u0323",
  ê: "\u0306",
  é: "\u0306\u0301",
  è: "\u0306\u0300",
  ú: "\u0306\u0309",
  ü: "\u0306\u0303",
  ë: "\u0306\u0323",
};
const vniLetters = { ô: "ơ", ö: "ư", ñ: "đ", æ: "ỉ", ó: "ĩ", ò: "ị", î: "ỵ" };
const vniLower = [
  ...Object.entries(vniLetters),
  ...Object.entries({ a: "a", e: "e", o: "o", u: "u", y: "y", ô: "ơ", ö: "ư" }).flatMap(
    ([base, letter]) =>
      Object.entries(vniMarks).map(
        ([mark, marks]) =>
          [base + mark, (letter + marks.slice(0, -1)).normalize() + marks.slice(-1)] as const,
      ),
  ),
];
const vni: Letters = new Map(
  vniLower.flatMap(([written, shown]) => [
    [written, shown],
    [written.toUpperCase(), shown.toUpperCase()],
  ]),
);
const vniPairs = new RegExp([...vni.keys()].sort((a, b) => b.length - a.length).join("|"), "g");

const isVni = (family: string) => /^vni[- ]/i.test(family);
const isVn = (family: string) => /^\.vn/i.test(family);
/** The capitals with marks have fonts of their own. */
const isOfCapitals = (family: string) => isVn(family) && /h$/i.test(family);

/** Letters that none of these fonts has. Who typed them has written with those of today. */
const ofToday = /[ăđơư\u1ea0-\u1ef9]/i;
/** With the signs that stand for letters in these fonts. */
const words = /[\p{L}\u00a1-\u00ae\u00b5-\u00b9\u00bb-\u00be×÷]+/gu;
/** One whose letters are the same in every font, or a lone sign as in 2 × 3, tells nothing. */
const tells = (word: string) => /[^a-z]/i.test(word) && /\p{L}/u.test(word);

/**
 * Whether texts in one of these fonts are written with the letters of today all the same: a computer without the font
 * lets its user type on like that. To be asked once of all that a document has in the font, since some words can be read
 * either way: "Hoàng" may be Hồng.
 */
export function isWrittenToday(texts: Iterable<string>): boolean {
  let evidence = 0;
  for (const text of texts)
    for (const word of text.normalize().match(words)?.filter(tells) ?? [])
      evidence += ofToday.test(word) ? 2 : isVietnamese(word) ? 1 : -2;
  return evidence > 0;
}

/**
 * The fonts from before Unicode in which a document, or a paste, has texts: true where these are really written for the
 * font, and false where it is one only by name.
 */
export type OldFonts = ReadonlyMap<string, boolean>;

/** Judges all texts together, each beside its font. */
export function oldFontsOf(texts: Iterable<readonly [family: string, text: string]>): OldFonts {
  const byFont = new Map<string, string[]>();
  for (const [family, text] of texts)
    if (fontForWords(family)) byFont.getOrInsertComputed(family, () => []).push(text);
  return new Map([...byFont].map(([family, own]) => [family, !isWrittenToday(own)]));
}

/**
 * The font by which a text is to be read and drawn: one of today where the document's texts in it are written with the
 * letters of today, unless this one can only be an older one.
 */
export const fontOfLetters = <Family extends string | undefined>(
  family: Family,
  fonts: OldFonts,
  text = "",
): Family | string =>
  (fonts.get(family ?? "") === false &&
    !isSurelyCoded(text, family ?? "") &&
    fontForWords(family ?? "")?.font) ||
  family;

/** A text that says nothing in the letters of today, and something in those of its font. */
function isSurelyCoded(text: string, family: string): boolean {
  const told = text.match(words)?.filter(tells) ?? [];
  return (
    told.some(word => !isVietnamese(word) && !/[×÷]/.test(word)) &&
    told.every(word => !ofToday.test(word) && isVietnamese(shownWord(word, family).normalize()))
  );
}

/**
 * What a text in that font shows, each letter in the place of its code. A text in any other font stays as it is, and so
 * do words with letters of today.
 */
export function shownLetters(text: string, family: string): string {
  if (!isVni(family) && !isVn(family)) return text;
  return text.replace(phrases, phrase => {
    const isOfToday = judgeOfWords(phrase, family);
    return phrase.replace(/\S+/g, word => (isOfToday(word) ? word : shownWord(word, family)));
  });
}

/**
 * Where words with letters of today stand in a text of such a font, which would draw other letters for some of them.
 * Somebody has typed them on a computer without the font.
 */
export function wordsOfToday(text: string, family: string): { from: number; to: number }[] {
  if (!/[^\0-\x7f]/.test(text) || (!isVni(family) && !isVn(family))) return [];
  return Array.from(text.matchAll(phrases)).flatMap(({ 0: phrase, index: start }) => {
    const isOfToday = judgeOfWords(phrase, family);
    return Array.from(phrase.matchAll(/\S*[^\0-\x7f\s]\S*/g))
      .filter(([word]) => isOfToday(word))
      .map(({ 0: word, index }) => ({ from: start + index, to: start + index + word.length }));
  });
}

/**
 * What was filled in often stands behind a colon, and before a gap. Words that can be read either way go with those beside
 * them.
 */
const phrases = /(?:[^:;,.()\s]|\s(?!\s))+/g;

function judgeOfWords(text: string, family: string): (word: string) => boolean {
  const areAll = isSurelyOfToday(text);
  return word => areAll || isWordOfToday(word, family);
}

/**
 * Many a word tells it by its letters, and some only by what they would show: Bình would be Bỡnh. A lone letter is too
 * little for that.
 */
function isWordOfToday(word: string, family: string): boolean {
  if (ofToday.test(word)) return true;
  const told = word.match(words)?.filter(tells) ?? [];
  return (
    told.some(({ length }) => length > 1) &&
    told.every(isVietnamese) &&
    !told.every(one => isVietnamese(shownWord(one, family)))
  );
}

function shownWord(word: string, family: string): string {
  if (isVni(family)) return word.replace(vniPairs, written => vni.get(written) ?? "");
  const shown = Array.from(word, letter => vn.get(letter) ?? letter).join("");
  return isOfCapitals(family) ? shown.toUpperCase() : shown;
}

/** What one letter of a text shows, for readers that meet them one by one: marks are to be joined to the letter before. */
export function shownLetter(letter: string, family: string): string {
  const isMark = isVni(family) && Object.hasOwn(vniMarks, letter.toLowerCase());
  return isMark ? (vniMarks[letter.toLowerCase()] ?? "") : shownLetters(letter, family);
}

/** The same as words that any program reads. */
export const vietnameseText = (text: string, family: string): string =>
  isVni(family) ? shownLetters(text, family).normalize() : shownLetters(text, family);

/** For such a font one that looks like it and has the letters of today. */
export function fontForWords(family: string): { font: string; caps: boolean } | undefined {
  if (!isVni(family) && !isVn(family)) return undefined;
  const font = /courier/i.test(family)
    ? "Courier New"
    : /arial|helve|av(?:ant|o)/i.test(family)
      ? "Arial"
      : "Times New Roman";
  return { font, caps: isOfCapitals(family) };
}

/** A text that can only have been typed with the letters of today. */
const isSurelyOfToday = (text: string) =>
  ofToday.test(text) &&
  (text.match(words) ?? []).every(word => !tells(word) || ofToday.test(word) || isVietnamese(word));

/**
 * The font by which a text is to be read and drawn that stands for itself, as that of a cell does: somebody may have
 * filled it in among older ones.
 */
export const fontOfText = <Family extends string | undefined>(
  text: string,
  family: Family,
): Family | string => {
  const { font } = fontForWords(family ?? "") ?? {};
  return font && isSurelyOfToday(text) ? font : family;
};

/** Such a text in letters of today, where its font is one from before Unicode. */
export const shownText = (text: string, family = ""): string =>
  vietnameseText(text, fontOfText(text, family));
