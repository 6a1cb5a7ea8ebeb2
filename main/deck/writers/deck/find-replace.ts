import type { Deck, Paragraph, SlideElement, SlideModel } from "../../model/index.ts";
import { matchesElementRef } from "../element/keys.ts";
import { isShape, patchElement } from "../element/place.ts";
import { formatTableText } from "../table/cells.ts";
import { patchBodyRuns, patchTextRuns } from "../text/patch-runs.ts";

export interface FindOptions {
  readonly matchCase?: boolean | undefined;
  readonly firstOnly?: boolean | undefined;
  /** Only on this slide, only in this element. */
  readonly slideIndex?: number | undefined;
  readonly elementId?: string | undefined;
}

/** Replaces in a text, and tells whether it found anything. */
type Replacer = (paragraphs: readonly Paragraph[] | undefined) => boolean;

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
  const pattern = new RegExp(RegExp.escape(find), matchCase ? "g" : "gi");
  let count = 0;
  const replaceMatch = (match: string) => {
    if (match === "" || (firstOnly && count > 0)) return match;
    count++;
    return replacement;
  };
  const replaceIn: Replacer = paragraphs => {
    const before = count;
    for (const run of paragraphs?.flatMap(({ runs }) => runs) ?? [])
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
  if (isShape(element) && replaceIn(element.text?.paragraphs)) element.dirty = true;
  if (element.type === "table")
    formatTableText({ slide, el: element }, paragraphs =>
      replaceIn(paragraphs) ? body => patchBodyRuns(body, paragraphs) : undefined,
    );
  if (element.type !== "group") return;
  for (const el of element.children.filter(isShape)) {
    const { text } = el;
    if (text && replaceIn(text.paragraphs))
      patchElement({ slide, el, group: element }, xml => patchTextRuns(text, xml));
  }
}
