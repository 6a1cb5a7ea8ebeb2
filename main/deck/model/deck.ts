import type { SlideElement } from "./element.ts";
import type { Fill } from "./paint.ts";

/**
 * A slide, layout or master. `bodyPrefix`, then every element's XML with the gap after it, then `bodySuffix` are
 * the part's text, byte for byte as long as nothing was edited.
 */
export interface SlideModel {
  /** Part path, without a leading slash like every part path here. */
  path: string;
  /** The part's text as read or last written. */
  originalXml: string;
  bodyPrefix: string;
  bodySuffix: string;
  /** In document order, from back to front. */
  elements: SlideElement[];
  layoutPath?: string;
  masterPath?: string;
  /** The background that shows, wherever it comes from. */
  background?: Fill;
  bgOwn?: true;
  /** The slide hides the shapes of its layout and master. */
  masterSpHidden?: true;
  /** What layout and master draw behind the slide; never written back. */
  decorations?: SlideElement[];
  /** The slide must be written although no element is dirty. Set by edits, never by reading. */
  structureDirty?: true;
}

/** EMU. */
export interface SlideSize {
  cx: number;
  cy: number;
}

/** The slides of a presentation, in the order in which they are shown. */
export interface Deck {
  slides: SlideModel[];
  size: SlideSize;
}
