import { textPattern } from "../../../common/text-pattern.ts";
import type { Deck, Paragraph, SlideElement, SlideModel } from "../../model/index.ts";
import { copyOf } from "../../reader/values.ts";
import { matchesElementRef } from "../element/keys.ts";
import { isShape } from "../element/place.ts";
import { writeEditedRuns } from "../text/merged-xml.ts";
import { formatText } from "../text/write-text.ts";

export interface FindOptions {
  readonly matchCase?: boolean | undefined;
  readonly firstOnly?: boolean | undefined;
  /** Only on this slide, only in this element. */
  readonly slideIndex?: number | undefined;
  readonly elementId?: string | undefined;
}

/** Replaces in a text, and tells whether it found anything. */
type Replacer = (paragraphs: readonly Paragraph[]) => boolean;

/**
 * Replaces a text, taken literally, in shapes, table cells and the shapes directly inside groups. Fields are left
 * alone, and a match never spans two runs. Tells how often it did.
 */
export function findReplaceInDeck(
  deck: Deck,
  find: string,
  replacement: string,
  { matchCase, firstOnly, slideIndex, elementId }: FindOptions = {},
): number {
  const pattern = textPattern(find, matchCase);
  let count = 0;
  const replaceMatch = (match: string) => {
    if (match === "" || (firstOnly && count > 0)) return match;
    count++;
    return replacement;
  };
  const replaceIn: Replacer = paragraphs => {
    const before = count;
    for (const run of paragraphs.flatMap(({ runs }) => runs))
      if (run.field === undefined) run.text = run.text.replace(pattern, replaceMatch);
    return count > before;
  };
  for (const [index, slide] of deck.slides.entries())
    for (const element of (slideIndex ?? index) === index ? slide.elements : [])
      if (elementId === undefined || matchesElementRef(element, elementId))
        replaceInElement(slide, element, replaceIn);
  return count;
}

function replaceInElement(slide: SlideModel, element: SlideElement, replaceIn: Replacer): void {
  const places =
    element.type === "group"
      ? element.children.filter(isShape).map(el => ({ slide, el, group: element }))
      : [{ slide, el: element }];
  for (const place of places)
    formatText(place, paragraphs => {
      const old = copyOf(paragraphs);
      return replaceIn(paragraphs) ? body => writeEditedRuns(body, old, paragraphs) : undefined;
    });
}
