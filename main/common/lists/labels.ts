/** What stands before the items of lists: signs, and numbers in the ways in which people count and write them. */
import { romanNumeral } from "../roman-numeral.ts";

const letter = (number: number) =>
  String.fromCharCode(65 + ((number - 1) % 26)).repeat(Math.ceil(number / 26));

const countings = {
  digits: String,
  upperLetter: letter,
  lowerLetter: (number: number) => letter(number).toLowerCase(),
  upperRoman: romanNumeral,
  lowerRoman: (number: number) => romanNumeral(number).toLowerCase(),
} as const;

export type Numerals = keyof typeof countings;

export const isNumerals = (name: string): name is Numerals => Object.hasOwn(countings, name);

/** The sign of a list within others, where nothing says which. */
export const usualBullet = (level: number): string => "•◦▪".charAt(level % 3);

/** `sign` is what stands around the number, which is its "%". */
export const labelOf = (number: number, numerals: Numerals = "digits", sign = "%."): string =>
  sign.replace("%", () => countings[numerals](number));

/** At most one word before the number, and one sign behind it: "a)", "(1)", "Câu 1.", but not "1.1". */
const LABEL = /^(\(|\p{L}+\s+)?(\p{L}+|\d+)([.):/]?)$/u;
/** No list that is read from its labels goes on for longer. */
const MOST = 1000;

/** The number in an item's label, and what stands around it; nothing where that is no simple count. */
export function readLabel(
  label: string,
  numerals: Numerals,
): { readonly number: number; readonly sign: string } | undefined {
  const [, before = "", numeral, after = ""] = LABEL.exec(label) ?? [];
  for (let number = 1; numeral && number <= MOST; number++)
    if (countings[numerals](number) === numeral) return { number, sign: `${before}%${after}` };
  return undefined;
}
