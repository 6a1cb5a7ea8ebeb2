/** A three-way merge by whole lines, for a text on which two have worked far from each other: no two lines become one. */
import { commonPlaces } from "./differences.ts";
import { type MergedLetter, mergeLetters, wordsIn } from "./merged-texts.ts";

interface Line {
  readonly at: number;
  /** With the one that ends it. */
  readonly letters: readonly string[];
  readonly text: string;
}

/**
 * As `mergeLetters`, for texts that end with the end of a line. A line that both have changed stands twice, theirs first,
 * unless one version has all of the other; what one has deleted and the other changed stays. `noteTwice` is called for
 * each that stands twice.
 */
export function mergeLines(
  before: readonly string[],
  own: readonly string[],
  theirs: readonly string[],
  noteTwice = () => {},
): MergedLetter[] {
  const [old, mine, others] = [linesOf(before), linesOf(own), linesOf(theirs)];
  const [inMine, inOthers] = [successors(old, mine), successors(old, others)];
  const [kept, keptByOthers] = [new Set(inMine), new Set(inOthers)];
  const merged: MergedLetter[] = [];
  let [next, nextOfOthers] = [0, 0];
  const addNew = () => {
    const added: Line[] = [];
    for (; nextOfOthers < others.length && !keptByOthers.has(nextOfOthers); nextOfOthers++)
      added.push(others[nextOfOthers] as Line);
    const written = new Set(added.map(({ text }) => text));
    for (const line of added) merged.push(...alone(line, "theirs"));
    for (; next < mine.length && !kept.has(next); next++) {
      const line = mine[next] as Line;
      if (!written.has(line.text)) merged.push(...alone(line, "own"));
    }
  };
  addNew();
  for (const [i, line] of old.entries()) {
    const [place, placeOfOthers] = [inMine[i], inOthers[i]];
    const [my, their] = [mine[place ?? -1], others[placeOfOthers ?? -1]];
    if (my && their) merged.push(...versionsOf(line, my, their, noteTwice));
    else if (my && my.text !== line.text) merged.push(...alone(my, "own"));
    else if (their && their.text !== line.text) merged.push(...alone(their, "theirs"));
    if (place !== undefined) next = place + 1;
    if (placeOfOthers !== undefined) nextOfOthers = placeOfOthers + 1;
    addNew();
  }
  return merged;
}

const alone = ({ at, letters }: Line, whose: "own" | "theirs"): MergedLetter[] =>
  letters.map((_, i) => ({ own: undefined, theirs: undefined, [whose]: at + i }));

function versionsOf(old: Line, own: Line, theirs: Line, noteTwice: () => void): MergedLetter[] {
  const from = (before: Line) =>
    mergeLetters(before.letters, own.letters, theirs.letters).map(letter => ({
      own: letter.own === undefined ? undefined : own.at + letter.own,
      theirs: letter.theirs === undefined ? undefined : theirs.at + letter.theirs,
    }));
  if (own.text === old.text || theirs.text === old.text) return from(old);
  if (saysAllOf(own, theirs) && saysAllOf(theirs, old)) return from(theirs);
  if (saysAllOf(theirs, own) && saysAllOf(own, old)) return from(own);
  if (own.text === theirs.text) return from(own);
  noteTwice();
  return [...alone(theirs, "theirs"), ...alone(own, "own")];
}

function linesOf(letters: readonly string[]): Line[] {
  const lines: Line[] = [];
  for (let at = 0; at < letters.length; ) {
    const end = letters.indexOf(letters.at(-1) as string, at) + 1;
    const line = letters.slice(at, end);
    lines.push({ at, letters: line, text: line.join("") });
    at = end;
  }
  return lines;
}

/** Which line each old one has become; nothing for those that are gone. */
function successors(old: readonly Line[], now: readonly Line[]): (number | undefined)[] {
  const places = old.map((): number | undefined => undefined);
  const same = commonPlaces(old.length, now.length, (i, j) => old[i]?.text === now[j]?.text);
  let [from, start] = [0, 0];
  for (const [to, end] of [...same, [old.length, now.length] as const]) {
    const areAsMany = to - from === end - start;
    const changed = areAsMany
      ? Array.from({ length: to - from }, (_, i) => [i, i] as const)
      : commonPlaces(to - from, end - start, (i, j) =>
          areSimilar(old[from + i] as Line, now[start + j] as Line),
        );
    for (const [i, j] of changed) places[from + i] = start + j;
    if (to < old.length) places[to] = end;
    [from, start] = [to + 1, end + 1];
  }
  return places;
}

const commonWords = (one: readonly string[], other: readonly string[]) =>
  commonPlaces(one.length, other.length, (i, j) => one[i] === other[j]).length;

function saysAllOf(longer: Line, shorter: Line): boolean {
  const words = wordsIn(shorter.letters);
  return commonWords(wordsIn(longer.letters), words) === words.length;
}

function areSimilar(one: Line, other: Line): boolean {
  const [words, others] = [wordsIn(one.letters), wordsIn(other.letters)];
  return 2 * commonWords(words, others) >= Math.max(words.length, others.length, 1);
}
