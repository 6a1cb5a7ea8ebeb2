/** Which letters of a line were there before somebody has changed it. */
import { commonPlaces } from "../../../../main/common/differences.ts";

interface Piece {
  readonly text: string;
  readonly at: number;
}

const WORDS = /[\p{L}\p{M}\p{N}]+|./gsu;
export const IN_WORD = /^[\p{L}\p{M}\p{N}]/u;
/** With their accents. */
const LETTERS = /.\p{M}*/gsu;

const piecesOf = (text: string, pattern: RegExp, start = 0): Piece[] =>
  Array.from(text.matchAll(pattern), ({ 0: text, index }) => ({ text, at: start + index }));

const inBoth = (before: readonly Piece[], after: readonly Piece[]) =>
  commonPlaces(before.length, after.length, (i, j) => before[i]?.text === after[j]?.text);

/**
 * For each later letter the place of the earlier one that it is, or of the first one in the word whose place its own has
 * taken; -1 for the letters of new words.
 */
export function originsOf(earlier: string, later: string): number[] {
  const origins = Array<number>(later.length).fill(-1);
  const [before, after] = [piecesOf(earlier, WORDS), piecesOf(later, WORDS)];
  let [i, j] = [0, 0];
  for (const [nextI, nextJ] of [...inBoth(before, after), [before.length, after.length] as const]) {
    for (; i < nextI && j < nextJ; i++, j++) replace(before[i] as Piece, after[j] as Piece);
    keep(before[nextI], after[nextJ]);
    [i, j] = [nextI + 1, nextJ + 1];
  }
  return origins;

  function keep(piece?: Piece, same?: Piece): void {
    if (piece && same)
      for (let i = 0; i < same.text.length; i++) origins[same.at + i] = piece.at + i;
  }
  function replace(word: Piece, next: Piece): void {
    if (!IN_WORD.test(word.text) || !IN_WORD.test(next.text)) return;
    origins.fill(word.at, next.at, next.at + next.text.length);
    const [letters, others] = [
      piecesOf(word.text, LETTERS, word.at),
      piecesOf(next.text, LETTERS, next.at),
    ];
    for (const [i, j] of inBoth(letters, others)) keep(letters[i], others[j]);
  }
}
