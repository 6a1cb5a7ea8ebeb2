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

/** "VNI-Times" and its like write most letters as two: the second shows as marks over or under the first. */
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
        ([mark, marks]) => [base + mark, (letter + marks).normalize()] as const,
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

/** What a text in that font shows; a text in any other font stays as it is. */
export function vietnameseText(text: string, family: string): string {
  if (/^vni[- ]/i.test(family)) return text.replace(vniPairs, written => vni.get(written) ?? "");
  if (!/^\.vn/i.test(family)) return text;
  const shown = Array.from(text, letter => vn.get(letter) ?? letter).join("");
  // The capitals with marks have fonts of their own.
  return /h$/i.test(family) ? shown.toUpperCase() : shown;
}

const writer = (letters: Letters) => {
  const written = new Map([...letters].map(([code, letter]) => [letter, code]));
  return (text: string) =>
    Array.from(text.normalize(), letter => written.get(letter) ?? letter).join("");
};

/** A text as it is written for fonts of either kind. */
export const oldWritings: readonly ((text: string) => string)[] = [writer(vn), writer(vni)];
