/** The edit family that looks most like a font, and its style. */
export interface Likeness {
  readonly family: "arial" | "times" | "courier";
  readonly isBold: boolean;
  readonly isItalic: boolean;
}

const kinds = { fixed: 1, serif: 2, italic: 64 };

/** Tells it from the font's names and its flags, which are -1 where the file has none. */
export function likeness(names: string, flags: number): Likeness {
  const is = (kind: keyof typeof kinds, words: RegExp) =>
    (flags > 0 && (flags & kinds[kind]) !== 0) || words.test(names);
  const isSerif = is("serif", /times|roman|(?<!sans[ -]?)serif|georgia|garamond|\bcmr|nimbusrom/i);
  return {
    family: is("fixed", /courier|mono/i) ? "courier" : isSerif ? "times" : "arial",
    // A flag asks for more ink at small sizes, also of light fonts: only the names tell the weight.
    isBold: /bold|black|heavy|demi(?!light)|medi(?!um)|cmbx/i.test(names),
    isItalic: is("italic", /italic|oblique/i),
  };
}
