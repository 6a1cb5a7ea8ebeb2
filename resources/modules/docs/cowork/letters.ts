/** Which letters of a line were there before somebody has changed it. */
import { commonPlaces } from "../../../../main/common/differences.ts";

/** A word, or any other letter. */
export const WORDS = /[\p{L}\p{M}\p{N}]+|./gsu;
export const IN_WORD = /^[\p{L}\p{M}\p{N}]/u;
/** With their accents. */
const LETTERS = /.\p{M}*/gsu;

/**
 * For each later letter the place of the earlier one that it is, or of the first one in the word whose place its own has
 * taken; -1 for the letters of new words.
 */
export function letterOrigins(earlier: string, later: string): number[] {
  const origins = Array<number>(later.length).fill(-1);
  const keep = ([piece, same]: Pair) => {
    for (let i = 0; i < same.text.length; i++) origins[same.at + i] = piece.at + i;
  };
  const { alike, replaced } = pairsIn(piecesOf(earlier, WORDS), piecesOf(later, WORDS));
  alike.forEach(keep);
  for (const [word, next] of replaced) {
    if (!IN_WORD.test(word.text) || !IN_WORD.test(next.text)) continue;
    origins.fill(word.at, next.at, next.at + next.text.length);
    const letters = [word, next].map(({ text, at }) => piecesOf(text, LETTERS, at));
    pairsIn(...(letters as [Piece[], Piece[]])).alike.forEach(keep);
  }
  return origins;
}

interface Piece {
  readonly text: string;
  readonly at: number;
}
type Pair = readonly [before: Piece, after: Piece];

const piecesOf = (text: string, pattern: RegExp, start = 0): Piece[] =>
  Array.from(text.matchAll(pattern), ({ 0: text, index }) => ({ text, at: start + index }));

/** The pieces that are in both lists, and those that stand in the place of others between them. */
function pairsIn(before: readonly Piece[], after: readonly Piece[]) {
  const [alike, replaced]: [Pair[], Pair[]] = [[], []];
  const ends: [number, number] = [before.length, after.length];
  const isSame = (i: number, j: number) => before[i]?.text === after[j]?.text;
  let [i, j] = [0, 0];
  for (const [nextI, nextJ] of [...commonPlaces(...ends, isSame), ends]) {
    while (i < nextI && j < nextJ) replaced.push([before[i++], after[j++]] as unknown as Pair);
    if (nextI < before.length) alike.push([before[nextI], after[nextJ]] as unknown as Pair);
    [i, j] = [nextI + 1, nextJ + 1];
  }
  return { alike, replaced };
}
