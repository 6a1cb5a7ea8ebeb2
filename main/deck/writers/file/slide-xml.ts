import type { SlideElement, SlideModel } from "../../model/index.ts";
import { loadSlide, type OpenedDeck, type PptxArchive } from "../../reader/index.ts";
import { isElementDirty, serializeElement, storeElementXml } from "../element/serialize.ts";
import { writePart } from "../package/parts.ts";

/** Whether a slide's model holds anything that its part does not. */
export function isSlideDirty(slide: SlideModel): boolean {
  return slide.structureDirty === true || slide.elements.some(isElementDirty);
}

function joinSlide(slide: SlideModel, xmlOf: (element: SlideElement) => string): string {
  const elements = slide.elements.flatMap(element => [xmlOf(element), element.anchor.gapAfter]);
  return [slide.bodyPrefix, ...elements, slide.bodySuffix].join("");
}

/** The text of a slide, layout or master with all its edits; what was not edited is as it was read. */
export function serializeSlide(slide: SlideModel): string {
  return joinSlide(slide, serializeElement);
}

/** A slide's text without the edits that still wait behind dirty flags. */
export function currentSlideText(slide: SlideModel): string {
  return joinSlide(slide, element => element.anchor.originalXml);
}

/** Writes a slide, layout or master into its part and leaves its model clean, with the ids it has. */
export function commitSlide(archive: PptxArchive, slide: SlideModel): void {
  for (const element of slide.elements) storeElementXml(element, serializeElement(element));
  slide.originalXml = currentSlideText(slide);
  delete slide.structureDirty;
  writePart(archive, slide.path, slide.originalXml);
}

/** `commitSlide` for every slide that has edits. */
export function commitDeck({ deck, archive }: OpenedDeck): void {
  for (const slide of deck.slides) if (isSlideDirty(slide)) commitSlide(archive, slide);
}

/** Writes a slide into its part and reads it again: its elements get new ids. Null when there is no such slide. */
export function materializeSlide({ deck, archive }: OpenedDeck, index: number): SlideModel | null {
  const slide = deck.slides[index];
  if (!slide) return null;
  commitSlide(archive, slide);
  const read = loadSlide(archive, slide.path);
  if (read) deck.slides[index] = read;
  return read;
}
