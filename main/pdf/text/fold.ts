/** Comparing texts that two readers have spelled, spaced or joined differently. */
import { foldRadicals } from "./radicals.ts";

/** A text as the code points by which it is matched. A ligature gives several, white space none. */
export class FoldedText {
  readonly units: string[] = [];
  /** Where each unit's character begins in the text; one more entry holds the text's length. */
  readonly idx: number[] = [];
  /** Where each unit's character ends. */
  readonly end: number[] = [];

  get length(): number {
    return this.units.length;
  }

  startOf(unit: number): number {
    return this.idx[unit] ?? 0;
  }

  /** 0 before the first unit. */
  endOf(unit: number): number {
    return this.end[unit] ?? 0;
  }

  /** Whether a cut before this unit would go through a character. */
  splitsAt(unit: number): boolean {
    return unit > 0 && unit < this.length && this.startOf(unit) < this.endOf(unit - 1);
  }
}

export const isBlank = (text: string) => text.trim() === "";

/** With `collapse`, each run of white space gives one unit " ". */
export function foldMap(text: string, collapse = false): FoldedText {
  const folded = new FoldedText();
  let offset = 0;
  let isInSpace = false;
  for (const character of text) {
    const isSpace = isBlank(character);
    const spaceUnit = collapse && !isInSpace ? " " : "";
    for (const unit of isSpace ? spaceUnit : norm(character)) {
      folded.units.push(unit);
      folded.idx.push(offset);
      folded.end.push(offset + character.length);
    }
    isInSpace = isSpace;
    offset += character.length;
  }
  folded.idx.push(offset);
  return folded;
}

/** What is left of a text when spelling and spacing do not count. */
export function norm(text: string): string {
  return foldRadicals(text).normalize("NFKC").replace(/\s/g, "");
}

/** Where the needle first occurs, at `from` or later; -1 when it does not, or is empty. */
export function findUnits(
  haystack: readonly string[],
  needle: readonly string[],
  from = 0,
): number {
  for (let at = from; needle.length && at + needle.length <= haystack.length; at++) {
    if (needle.every((unit, i) => unit === haystack[at + i])) return at;
  }
  return -1;
}

/** How many units two lists share at their beginnings and, of the rest, at their ends. */
export function commonEnds(a: readonly string[], b: readonly string[]) {
  const most = Math.min(a.length, b.length);
  let head = 0;
  let tail = 0;
  while (head < most && a[head] === b[head]) head++;
  while (tail < most - head && a.at(-1 - tail) === b.at(-1 - tail)) tail++;
  return { head, tail };
}

/** Fewer equal units between two changes are chance. */
const shortestIsland = 4;

export interface Origin {
  readonly unit: number;
  readonly isNew: boolean;
}

/**
 * For each unit of a changed text the one that it was. What is new goes with the first thing that it replaces, and what
 * is only put in with the thing before it.
 */
export function originsOf(before: readonly string[], after: readonly string[]): Origin[] {
  const { head, tail } = commonEnds(before, after);
  const [was, is] = [before, after].map(units => units.slice(head, units.length - tail)) as [
    string[],
    string[],
  ];
  const island = longestIsland(was, is);
  const moved = (origins: readonly Origin[], by: number) =>
    origins.map(({ unit, isNew }) => ({ unit: unit + by, isNew }));
  const same = (start: number, length: number): Origin[] =>
    Array.from({ length }, (_, i) => ({ unit: start + i, isNew: false }));
  const putIn = { unit: Math.max(0, head - 1), isNew: true };
  const replaced = was.length ? { unit: head, isNew: true } : putIn;
  const changed = island
    ? [
        ...(island.was
          ? moved(originsOf(was.slice(0, island.was), is.slice(0, island.is)), head)
          : is.slice(0, island.is).map(() => putIn)),
        ...moved(originsOf(was.slice(island.was), is.slice(island.is)), head + island.was),
      ]
    : is.map(() => replaced);
  return [...same(0, head), ...changed, ...same(before.length - tail, tail)];
}

/** Where the longest stretch that two lists share begins in each. */
function longestIsland(was: readonly string[], is: readonly string[]) {
  let best = { length: shortestIsland - 1, was: 0, is: 0 };
  let row: number[] = [];
  for (const [i, unit] of was.entries()) {
    row = is.map((other, j) => (other === unit ? (row[j - 1] ?? 0) + 1 : 0));
    for (const [j, length] of row.entries())
      if (length > best.length) best = { length, was: i + 1 - length, is: j + 1 - length };
  }
  return best.length >= shortestIsland ? best : undefined;
}

export function countNonSpaces(units: readonly string[]): number {
  return units.filter(unit => unit !== " ").length;
}
