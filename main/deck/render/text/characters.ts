/** What line breaking needs to know of characters. */

// biome-ignore format: a table
const cjkRanges = [
  [0x1100, 0x115f], [0x2e80, 0x303e], [0x3041, 0x33ff], [0x3400, 0x4dbf], [0x4e00, 0x9fff],
  [0xa000, 0xa4cf], [0xa960, 0xa97f], [0xac00, 0xd7a3], [0xf900, 0xfaff], [0xfe30, 0xfe4f],
  [0xff00, 0xff60], [0xffe0, 0xffe6], [0x1b000, 0x1b2ff], [0x20000, 0x3fffd],
] as const;

/** Chinese, Japanese and Korean characters: one em wide, and a line may break between any two. */
export function isCjkCodePoint(code: number): boolean {
  return code >= 0x1100 && cjkRanges.some(([first, last]) => code >= first && code <= last);
}

export const isCjk = (character: string): boolean => isCjkCodePoint(character.codePointAt(0) ?? 0);

/** Latin letters, Vietnamese ones among them, and punctuation: none of them joins its neighbour. */
const unjoined = /^[\n -\u02FF\u1E00-\u1EFF\u2010-\u2027]*$/;
let graphemes: Intl.Segmenter | undefined;
let words: Intl.Segmenter | undefined;

/** The text cut into what a reader takes for single characters. */
export function splitGraphemes(text: string): string[] {
  if (unjoined.test(text)) return text.split("");
  graphemes ??= new Intl.Segmenter(undefined, { granularity: "grapheme" });
  return Array.from(graphemes.segment(text), ({ segment }) => segment);
}

/** Thai, Lao, Myanmar and Khmer, which are written without spaces. */
const WORD_SEGMENTED_CHARS = /[\u0E00-\u0EFF]|[\u1000-\u109F]|[\u1780-\u17FF]/;

/** The words of a text without spaces. */
export function splitWords(text: string): string[] {
  if (!WORD_SEGMENTED_CHARS.test(text)) return [text];
  words ??= new Intl.Segmenter(undefined, { granularity: "word" });
  return Array.from(words.segment(text), ({ segment }) => segment);
}

/** How many characters letter spacing spreads: a letter counts with its marks. */
export const characterCount = (text: string): number => [...text.normalize("NFC")].length;

const NO_LINE_START_CHARS = new Set(
  "、。々,.!?:;)]}%，．！？：；）］｝％〉》」』】〕〟｡｣､･ｰﾞﾟ・ーぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ゛゜ゝゞヽヾ",
);
const NO_LINE_END_CHARS = new Set("([{$（［｛＄〈《「『【〔〝｢£¥￡￥");

export const cannotStartLine = ({ text }: { text: string }): boolean =>
  NO_LINE_START_CHARS.has(text);
export const cannotEndLine = ({ text }: { text: string }): boolean => NO_LINE_END_CHARS.has(text);

export const hasVisibleText = ({
  runs,
}: {
  readonly runs: readonly { readonly text: string }[];
}): boolean => runs.some(({ text }) => /\S/.test(text));
