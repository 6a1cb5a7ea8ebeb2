/**
 * Fonts from before Unicode, in which many old papers of schools are written: they show the letters of Vietnamese under
 * the codes of other ones, so that "häc" is học in one of them, and "hoïc" in another.
 */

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
/** What only stands for other letters: Vietnamese has none of these. */
const ofOldFonts = /[\u00a1-\u00bfÄ-ÇËÎÏÑÖ-ØÛÜÞßä-çëîïðñö-øûüþÿ]/;

/**
 * Whether texts in one of these fonts are written with the letters of today all the same, as most words say that tell:
 * a computer without the font lets its user type on like that.
 */
export function isWrittenToday(texts: Iterable<string>): boolean {
  let more = 0;
  for (const text of texts)
    for (const word of text.split(/\s+/))
      more += ofToday.test(word) ? 1 : ofOldFonts.test(word) ? -1 : 0;
  return more > 0;
}

/**
 * What a text in that font shows, each letter in the place of its code. A text in any other font stays as it is, and so
 * does a word with letters of today.
 */
export function shownLetters(text: string, family: string): string {
  if (!isVni(family) && !isVn(family)) return text;
  return text.replace(/\S+/g, word => (ofToday.test(word) ? word : shownWord(word, family)));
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

const inWord = new RegExp(`[a-z]${ofOldFonts.source}|${ofOldFonts.source}[a-z]`, "i");

/**
 * For a short text that nothing around it explains: what it shows, and a font that shows it so. Nothing for one that may
 * just as well have been typed with the letters of today.
 */
export function readableText(
  text: string,
  family = "",
): { text: string; font: string } | undefined {
  const like = fontForWords(family);
  if (!like || !inWord.test(text) || ofToday.test(text)) return undefined;
  return { text: vietnameseText(text, family), font: like.font };
}
