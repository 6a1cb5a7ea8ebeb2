import type { SlideElement, SlideModel, SlideSize } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { copyOf } from "../../reader/values.ts";
import { isElementDirty } from "../element/serialize.ts";

/**
 * A deck at one moment. It never changes and may be restored any number of times, so nobody needs a copy of one.
 * Snapshots share all that was not edited between them: only the first one of a deck copies every element.
 */
export interface DeckSnapshot {
  readonly slides: readonly SlideSnapshot[];
  readonly entries: ReadonlyMap<string, Uint8Array>;
  readonly size: Readonly<SlideSize>;
}

export type SlideSnapshot = Readonly<SlideModel>;

/** From a live element to its latest copy, and from a copy to the live element that was last equal to it. */
const twins = new WeakMap<SlideElement, SlideElement>();

/** An edit either sets a dirty flag or stores new XML: nobody has to announce it. */
function isUnchanged(one: SlideElement, other: SlideElement): boolean {
  return (
    one.anchor.originalXml === other.anchor.originalXml &&
    one.anchor.gapAfter === other.anchor.gapAfter &&
    !isElementDirty(one) &&
    !isElementDirty(other)
  );
}

function twinOf(element: SlideElement): SlideElement {
  const known = twins.get(element);
  if (known && isUnchanged(element, known)) return known;
  const copy = copyOf(element);
  twins.set(element, copy).set(copy, element);
  return copy;
}

/** From a live slide to its snapshot, and back. Background and decorations are only ever replaced whole. */
function twinSlide(slide: SlideSnapshot): SlideModel {
  return { ...slide, elements: slide.elements.map(twinOf) };
}

/** Keeps the state of one slide, layout or master, and gives the function that puts it back into the same record. */
export function keepSlide(slide: SlideModel): () => void {
  const kept = twinSlide(slide);
  return () => {
    for (const key of Object.keys(slide)) delete slide[key as keyof SlideModel];
    Object.assign(slide, twinSlide(kept));
  };
}

export function takeDeckSnapshot({ deck, archive }: OpenedDeck): DeckSnapshot {
  return {
    slides: deck.slides.map(twinSlide),
    entries: new Map(archive.entries),
    size: { ...deck.size },
  };
}

/** Puts a snapshot back. The slides are new records; the archive and its map of parts stay the same objects. */
export function restoreDeckSnapshot(opened: OpenedDeck, snapshot: DeckSnapshot): void {
  adopt(opened, { ...snapshot, slides: snapshot.slides.map(twinSlide) });
}

/** Keeps a deck's parts, size and list of slides, but not what is on the slides; the result puts them back. */
export function keepPackage(opened: OpenedDeck): () => void {
  const { deck, archive } = opened;
  const kept = {
    slides: [...deck.slides],
    entries: new Map(archive.entries),
    size: { ...deck.size },
  };
  return () => adopt(opened, kept);
}

function adopt({ deck, archive }: OpenedDeck, { slides, entries, size }: DeckSnapshot): void {
  deck.slides = [...slides];
  deck.size = { ...size };
  archive.entries.clear();
  for (const [path, bytes] of entries) archive.entries.set(path, bytes);
}
