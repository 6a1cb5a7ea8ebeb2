/** Which letters of a line were there before somebody has changed it. */
import { commonPlaces } from "../../../../main/common/differences.ts";
import { withoutAccents } from "../../../../main/common/without-accents.ts";

/** A word, or any other letter. */
export const WORDS = /[\p{L}\p{M}\p{N}]+|./gsu;
/** Stands for an equation, which says as much as a word. */
export const EQUATION = "\uFFFC";
export const IN_WORD = /^[\p{L}\p{M}\p{N}\uFFFC]/u;
/** With their accents. */
const LETTERS = /.\p{M}*/gsu;

/**
 * For each later letter the place of the earlier one that it is, also in capitals or with other accents, or of the first one
 * in the word that was corrected to its own; -1 for new letters.
 */
export function originsOf(earlier: string, later: string): readonly number[] {
  const places = Array<number>(later.length).fill(-1);
  const pair = ([piece, { at, text }]: Pair) => places.fill(piece.at, at, at + text.length);
  const keep = (words: readonly Piece[], others: readonly Piece[]) =>
    pairsIn(lettersOf(words), lettersOf(others)).map(pair);
  const [before, after] = [piecesOf(earlier, WORDS), piecesOf(later, WORDS)];
  for (const [word, same] of [...pairsIn(before.filter(isWord), after.filter(isWord)), []]) {
    const gone = before.splice(0, word ? before.indexOf(word) + 1 : before.length);
    const come = after.splice(0, same ? after.indexOf(same) + 1 : after.length);
    // Blanks and signs are in every line: they are the same only beside the same neighbour, or at the same end.
    const isSame = (end: number) => come.length > 0 && gone.at(end)?.key === come.at(end)?.key;
    while (isSame(0)) keep(gone.splice(0, 1), come.splice(0, 1));
    while (isSame(-1)) keep(gone.splice(-1), come.splice(-1));
    const [lost, found] = [gone.filter(isWord), come.filter(isWord)];
    // A word, or a day with its signs.
    const isCorrected =
      lost.length === found.length && (lost.length === 1 || !/\s/.test(textOf(gone)));
    if (isCorrected) for (const [i, word] of lost.entries()) pair([word, found[i] as Piece]);
    // Else a blank may have parted or joined words.
    if (isCorrected || textOf(lost) === textOf(found)) keep(lost, found);
  }
  return places;
}

interface Piece {
  readonly text: string;
  readonly at: number;
  /** The same for all that differ only in capitals and accents. */
  readonly key: string;
}
type Pair = readonly [before: Piece, after: Piece];

const piecesOf = (text: string, pattern: RegExp, start = 0): Piece[] =>
  Array.from(text.matchAll(pattern), ({ 0: text, index }) => ({
    text,
    at: start + index,
    key: withoutAccents(text),
  }));

const lettersOf = (words: readonly Piece[]) =>
  words.flatMap(({ text, at }) => piecesOf(text, LETTERS, at));

const textOf = (words: readonly Piece[]) => words.map(({ key }) => key).join("");

const isWord = ({ text }: Piece) => IN_WORD.test(text);

/** The pieces that are in both lists. */
const pairsIn = (before: readonly Piece[], after: readonly Piece[]): Pair[] =>
  commonPlaces(before.length, after.length, (i, j) => before[i]?.key === after[j]?.key).map(
    ([i, j]) => [before[i], after[j]] as unknown as Pair,
  );
