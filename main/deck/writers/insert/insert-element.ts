import type { SlideModel } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { appendRawElements, nextShapeId } from "../element/append.ts";

/** A new element, and its slide as it was read again. */
export interface InsertedElement {
  readonly slide: SlideModel;
  readonly elementId: string;
}

/** Puts the XML that `make` gives for a slide and a free number in front of all else. Null when there is no such slide. */
export function insertElement(
  opened: OpenedDeck,
  slideIndex: number,
  make: (slide: SlideModel, id: number) => string,
): InsertedElement | null {
  const slide = opened.deck.slides[slideIndex];
  const added = slide && appendRawElements(opened, slideIndex, [make(slide, nextShapeId(slide))]);
  const elementId = added?.elementIds.at(-1);
  return added && elementId ? { slide: added.slide, elementId } : null;
}
