import { textPattern } from "../../../common/text-pattern.ts";
import type { Deck, Paragraph, TextRun } from "../../model/index.ts";
import { copyOf } from "../../reader/values.ts";
import { matchesElementRef } from "../element/keys.ts";
import { type ElementPlace, editInside } from "../element/place.ts";
import { writeEditedRuns } from "../text/merged-xml.ts";
import { formatText } from "../text/write-text.ts";

export interface FindOptions {
  readonly matchCase?: boolean | undefined;
  readonly firstOnly?: boolean | undefined;
  /** Only on this slide, only in this element. */
  readonly slideIndex?: number | undefined;
  readonly elementId?: string | undefined;
}

/**
 * Replaces a text, taken literally, in shapes and table cells, those in groups too. Fields are left alone. Tells how
 * often it did, and on which elements of slides.
 */
export function findReplaceInDeck(
  deck: Deck,
  find: string,
  replacement: string,
  { matchCase, firstOnly, slideIndex, elementId }: FindOptions = {},
): { count: number; places: ElementPlace[] } {
  const pattern = textPattern(find, matchCase);
  let count = 0;
  const places: ElementPlace[] = [];
  const replaceIn = (paragraphs: readonly Paragraph[]) => {
    const before = count;
    for (const runs of paragraphs.flatMap(betweenFields)) {
      const found = [...textOf(runs).matchAll(pattern)].slice(0, firstOnly ? 1 - count : undefined);
      // From the last one on: the places of those before it stay what they are.
      for (const { index, 0: match } of found.reverse())
        replaceRange(runs, index, index + match.length, replacement);
      count += found.length;
    }
    return count > before;
  };
  const replaceInText = (place: ElementPlace) =>
    formatText(place, paragraphs => {
      const old = copyOf(paragraphs);
      return replaceIn(paragraphs) ? body => writeEditedRuns(body, old, paragraphs) : undefined;
    });
  for (const [index, slide] of deck.slides.entries())
    for (const el of (slideIndex ?? index) === index ? slide.elements : [])
      if (elementId === undefined || matchesElementRef(el, elementId)) {
        const before = count;
        editInside({ slide, el }, replaceInText);
        if (count > before) places.push({ slide, el });
      }
  return { count, places };
}

const textOf = (runs: readonly TextRun[]) => runs.map(({ text }) => text).join("");

/** The runs of a paragraph, cut at its fields. */
function betweenFields({ runs }: Paragraph): TextRun[][] {
  const pieces: TextRun[][] = [[]];
  for (const run of runs)
    if (run.field === undefined) pieces.at(-1)?.push(run);
    else pieces.push([]);
  return pieces;
}

/**
 * Replaces a range of the joined text of some runs: programs begin a new run inside a word, where the language of the
 * keyboard has changed. The new words take the look of the run in which the old ones begin.
 */
function replaceRange(runs: readonly TextRun[], start: number, end: number, words: string): void {
  let [from, to, added] = [start, end, words];
  for (const run of runs) {
    const { text } = run;
    if (from < text.length && to > 0) {
      run.text = text.slice(0, Math.max(from, 0)) + added + text.slice(to);
      added = "";
    }
    from -= text.length;
    to -= text.length;
  }
}
