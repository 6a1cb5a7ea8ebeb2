import type { ElementTransform, SlideElement, SlideModel } from "../../model/index.ts";
import { rerouteGluedConnectors } from "./connectors.ts";
import { type ElementPlace, patchElement } from "./place.ts";
import { setTransformXml } from "./transform.ts";

export type StackingMove = "front" | "back" | "forward" | "backward";

/** Moves, sizes, turns and flips an element; connectors that are glued to it follow. */
export function setElementTransform(
  place: ElementPlace,
  change: Partial<ElementTransform>,
): boolean {
  const { slide, el, group } = place;
  const transform = { ...el.transform, ...change };
  if (group && !patchElement(place, xml => setTransformXml(transform, xml))) return false;
  const from = el.transform;
  el.transform = transform;
  if (group) return true;
  el.dirtyTransform = true;
  rerouteGluedConnectors(slide, { element: el, from, to: transform });
  return true;
}

/** Moves an element in the stack; false when it cannot go further. */
export function reorderSlideElement(
  slide: SlideModel,
  element: SlideElement,
  move: StackingMove,
): boolean {
  const { elements } = slide;
  const from = elements.indexOf(element);
  const to = { front: elements.length - 1, back: 0, forward: from + 1, backward: from - 1 }[move];
  if (to === from || !elements[to]) return false;
  elements.splice(from, 1);
  elements.splice(to, 0, element);
  slide.structureDirty = true;
  return true;
}
