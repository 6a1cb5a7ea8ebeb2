/** Which letters of a line were there before somebody has changed it. */
import { commonPlaces } from "../../../../main/common/differences.ts";

/** A word, or any other letter. */
export const WORDS = /[\p{L}\p{M}\p{N}]+|./gsu;
/** Stands for an equation, which says as much as a word. */
export const EQUATION = "\uFFFC";
const IN_WORD = /^[\p{L}\p{M}\p{N}\uFFFC]/u;
/** With their accents. */
const LETTERS = /.\p{M}*/gsu;

export interface Origins {
  /**
   * For each later letter the place of the earlier one that it is, or of the first one in the word whose place its own has
   * taken; -1 for the letters of new words.
   */
  readonly places: readonly number[];
  /** Whether it is another line now: less than half of the words are left, and neither text has all words of the other. */
  readonly isAnother: boolean;
}

export function originsOf(earlier: string, later: string): Origins {
  const places = Array<number>(later.length).fill(-1);
  const keep = ([piece, same]: Pair) => {
    for (let i = 0; i < same.text.length; i++) places[same.at + i] = piece.at + i;
  };
  const [before, after] = [piecesOf(earlier, WORDS), piecesOf(later, WORDS)];
  const [words, others] = [before.filter(isWord), after.filter(isWord)];
  const left = pairsIn(words, others);
  left.forEach(keep);
  for (const [gone, come] of gapsBetween(left, before, after)) {
    // Blanks and signs are in every line: they are the same only beside the same neighbour, or at the same end.
    const isSame = (end: number) => come.length > 0 && gone.at(end)?.text === come.at(end)?.text;
    while (isSame(0)) keep([gone.shift(), come.shift()] as Pair);
    while (isSame(-1)) keep([gone.pop(), come.pop()] as Pair);
    const [lost, found] = [gone.filter(isWord), come.filter(isWord)];
    if (lost.length === found.length && (lost.length === 1 || areOneByOne(gone, come)))
      lost.forEach((word, i) => {
        const next = found[i] as Piece;
        places.fill(word.at, next.at, next.at + next.text.length);
        pairsIn(lettersOf([word]), lettersOf([next])).forEach(keep);
      });
    // A blank has parted or joined words.
    else if (textOf(lost) === textOf(found))
      pairsIn(lettersOf(lost), lettersOf(found)).forEach(keep);
  }
  return { places, isAnother: 2 * left.length < words.length && left.length < others.length };
}

interface Piece {
  readonly text: string;
  readonly at: number;
}
type Pair = readonly [before: Piece, after: Piece];
type Gap = [before: Piece[], after: Piece[]];

const piecesOf = (text: string, pattern: RegExp, start = 0): Piece[] =>
  Array.from(text.matchAll(pattern), ({ 0: text, index }) => ({ text, at: start + index }));

const lettersOf = (words: readonly Piece[]) =>
  words.flatMap(({ text, at }) => piecesOf(text, LETTERS, at));

const textOf = (words: readonly Piece[]) => words.map(({ text }) => text).join("");

const isWord = ({ text }: Piece) => IN_WORD.test(text);

/** Whether words have come in the place of others between the same signs, as in another day's date. */
const areOneByOne = (gone: readonly Piece[], come: readonly Piece[]) =>
  gone.length === come.length &&
  gone.every((piece, i) =>
    isWord(piece) ? isWord(come[i] as Piece) : piece.text.trim() && piece.text === come[i]?.text,
  );

/** The pieces that are in both lists, also in capitals. */
function pairsIn(before: readonly Piece[], after: readonly Piece[]): Pair[] {
  const [old, next] = [before, after].map(pieces => pieces.map(({ text }) => capitals(text)));
  return commonPlaces(before.length, after.length, (i, j) => old?.[i] === next?.[j]).map(
    ([i, j]) => [before[i], after[j]] as unknown as Pair,
  );
}

/** Of words in which no letter becomes two by that: letters are paired by their places. */
const capitals = (text: string) => {
  const upper = text.toUpperCase();
  return upper.length === text.length ? upper : text;
};

/** What stands before, between and behind pairs. */
function gapsBetween(pairs: readonly Pair[], before: readonly Piece[], after: readonly Piece[]) {
  let [i, j] = [0, 0];
  return [...pairs, []].map(([piece, same]): Gap => {
    const ends = [
      piece ? before.indexOf(piece, i) : before.length,
      same ? after.indexOf(same, j) : after.length,
    ] as const;
    const gap: Gap = [before.slice(i, ends[0]), after.slice(j, ends[1])];
    [i, j] = [ends[0] + 1, ends[1] + 1];
    return gap;
  });
}
