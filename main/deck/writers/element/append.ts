import { type Attributes, xmlElement } from "../../../common/xml/patch.ts";
import {
  type Box,
  type ElementBase,
  newElementId,
  type SlideElement,
  type SlideModel,
} from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { currentSlideText, materializeSlide } from "../file/slide-xml.ts";
import { nextNumber } from "../package/parts.ts";
import { ensureTableStyles } from "../table/styles-part.ts";
import { creationIdExtList } from "./keys.ts";
import { uprightTransform } from "./transform.ts";

const shapeIdPattern = /(?:(?::cNvPr|:stCxn|:endCxn)\s(?:[^>]*?\s)?id|\sspid)=["'](\d+)["']/g;

/** A number for a new element: none that the slide has or had, and none that an animation or a connector still names. */
export function nextShapeId(slide: SlideModel): number {
  return nextNumber([slide.originalXml, currentSlideText(slide)], shapeIdPattern, 1);
}

/** The p:cNvPr of a new element, with its creation id. */
export function newNonVisualXml(id: number, name: string, more: Attributes = {}): string {
  return xmlElement("p:cNvPr", { id, name, ...more }, creationIdExtList());
}

/** What the model of every new element begins with. */
export function newElementBase(slide: SlideModel, id: string, xml: string, box: Box): ElementBase {
  return {
    id,
    anchor: { spIndex: slide.elements.length, originalXml: xml, range: [0, 0] },
    transform: uprightTransform(box),
  };
}

/** Puts an element in front of all others. */
export function appendElement<Element extends SlideElement>(
  slide: SlideModel,
  element: Element,
): Element {
  slide.elements.push(element);
  slide.structureDirty = true;
  return element;
}

/** Puts elements that are given as XML in front of all others and reads the slide again, which gives them their models. */
export function appendRawElements(
  opened: OpenedDeck,
  slideIndex: number,
  fragments: readonly string[],
): { slide: SlideModel; elementIds: string[] } | null {
  const before = opened.deck.slides[slideIndex];
  if (!before || fragments.length === 0) return null;
  if (fragments.some(xml => xml.includes("<a:tbl>"))) ensureTableStyles(opened.archive);
  const count = before.elements.length;
  for (const xml of fragments) {
    const base = newElementBase(before, newElementId("pt"), xml, { x: 0, y: 0, cx: 0, cy: 0 });
    appendElement(before, { ...base, type: "passthrough", kind: "unknown" });
  }
  const slide = materializeSlide(opened, slideIndex);
  return slide && { slide, elementIds: slide.elements.slice(count).map(({ id }) => id) };
}
