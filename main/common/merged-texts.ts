/** A three-way merge of a text that two have changed at once: what either has written stands in the result. */
import { commonPlaces } from "./differences.ts";

/** A letter of the result, by its places in the two texts. Only one that both have kept has both. */
export interface MergedLetter {
  readonly own: number | undefined;
  readonly theirs: number | undefined;
}

const WORD = /[\p{L}\p{M}\p{N}]/u;
const LINE_END = /[\r\n]/;

/**
 * Each text is a list of letters. New ones stay behind the letter after which they were written, the own ones first: so
 * a word that grows while the other writes in the same place is never torn.
 */
export function mergeLetters(
  before: readonly string[],
  own: readonly string[],
  theirs: readonly string[],
): MergedLetter[] {
  const [inOwn, inTheirs] = [placesIn(own, before), placesIn(theirs, before)];
  const [keptByOwn, keptByTheirs] = [new Set(inOwn), new Set(inTheirs)];
  const merged: MergedLetter[] = [];
  let [nextOwn, nextTheirs] = [0, 0];
  /** Who has written in the line so far. */
  let [wroteOwn, wroteTheirs] = [false, false];
  const addNew = () => {
    for (; nextOwn < own.length && !keptByOwn.has(nextOwn); wroteOwn = true)
      merged.push({ own: nextOwn++, theirs: undefined });
    for (; nextTheirs < theirs.length && !keptByTheirs.has(nextTheirs); wroteTheirs = true)
      merged.push({ own: undefined, theirs: nextTheirs++ });
  };
  addNew();
  for (const [i, letter] of before.entries()) {
    const [ownPlace, theirPlace] = [inOwn[i], inTheirs[i]];
    const [isInOwn, isInTheirs] = [ownPlace !== undefined, theirPlace !== undefined];
    const endsLine = LINE_END.test(letter);
    // A line that one deletes and the other writes in stays a line of its own.
    const isNeeded = endsLine && ((isInOwn && wroteOwn) || (isInTheirs && wroteTheirs));
    if ((isInOwn && isInTheirs) || isNeeded) merged.push({ own: ownPlace, theirs: theirPlace });
    if (endsLine) [wroteOwn, wroteTheirs] = [false, false];
    if (ownPlace !== undefined) nextOwn = ownPlace + 1;
    if (theirPlace !== undefined) nextTheirs = theirPlace + 1;
    addNew();
  }
  return merged;
}

/** For plain texts. */
export function mergeTexts(
  before: string,
  own: string,
  theirs: string,
  merge = mergeLetters,
): string {
  const [ownLetters, theirLetters] = [[...own], [...theirs]];
  return merge([...before], ownLetters, theirLetters)
    .map(({ own: place, theirs = 0 }) =>
      place === undefined ? theirLetters[theirs] : ownLetters[place],
    )
    .join("");
}

/** A stretch of a text, and the stretch of another version of it that stands in its place. */
export interface Difference {
  readonly from: number;
  readonly to: number;
  readonly otherFrom: number;
  readonly otherTo: number;
}

/** What makes a text the other one, from its end: so what is left to do keeps its place. */
export function differencesTo(other: readonly string[], text: readonly string[]): Difference[] {
  const places = placesIn(other, text);
  const differences: Difference[] = [];
  let [to, otherTo] = [text.length, other.length];
  for (let i = to - 1; i >= -1; i--) {
    const place = i < 0 ? -1 : places[i];
    if (place === undefined) continue;
    const [from, otherFrom] = [i + 1, place + 1];
    if (from < to || otherFrom < otherTo) differences.push({ from, to, otherFrom, otherTo });
    [to, otherTo] = [i, place];
  }
  return differences;
}

/** Where each letter of a text stands in another version of it; nothing for those that are gone. */
function placesIn(other: readonly string[], text: readonly string[]): (number | undefined)[] {
  const gap = onlyGap(other, text);
  if (gap !== undefined) return text.map((_, i) => (i < gap ? i : i + other.length - text.length));
  const places = new Array<number | undefined>(text.length).fill(undefined);
  const [words, others] = [wordsOf(text), wordsOf(other)];
  const common = commonPlaces(
    words.length,
    others.length,
    (i, j) => words[i]?.word === others[j]?.word,
  );
  let [from, otherFrom] = [0, 0];
  for (const [i, j] of [...common, [words.length, others.length] as const]) {
    const [start, otherStart] = [words[i]?.at ?? text.length, others[j]?.at ?? other.length];
    let [to, otherTo] = [start, otherStart];
    // A word that has changed keeps its first and its last letters.
    while (from < to && otherFrom < otherTo && text[from] === other[otherFrom])
      places[from++] = otherFrom++;
    while (from < to && otherFrom < otherTo && text[to - 1] === other[otherTo - 1])
      places[--to] = --otherTo;
    [from, otherFrom] = [start, otherStart];
    for (let left = words[i]?.length ?? 0; left > 0; left--) places[from++] = otherFrom++;
  }
  return places;
}

/** Where letters were added, if that is all that has changed. Where several places would do, it is none within a word. */
function onlyGap(other: readonly string[], text: readonly string[]): number | undefined {
  const added = other.length - text.length;
  if (added < 0) return undefined;
  let last = 0;
  while (last < text.length && text[last] === other[last]) last++;
  let first = text.length;
  while (first > 0 && text[first - 1] === other[first - 1 + added]) first--;
  if (first > last) return undefined;
  const isInWord = (gap: number) => WORD.test(text[gap - 1] ?? "") && WORD.test(text[gap] ?? "");
  for (let gap = last; gap >= first; gap--) if (!isInWord(gap)) return gap;
  return last;
}

interface Word {
  readonly word: string;
  readonly at: number;
  readonly length: number;
}

/** The words and signs, without the blanks between them. */
export const wordsIn = (text: readonly string[]): string[] =>
  wordsOf(text).flatMap(({ word }) => word.trim() || []);

/** Every other letter is a word of its own. */
function wordsOf(text: readonly string[]): Word[] {
  const words: Word[] = [];
  for (let at = 0; at < text.length; ) {
    let end = at + 1;
    if (WORD.test(text[at] ?? "")) while (end < text.length && WORD.test(text[end] ?? "")) end++;
    words.push({ word: text.slice(at, end).join(""), at, length: end - at });
    at = end;
  }
  return words;
}
