import type { Fill, SlideElement } from "../../model/index.ts";
import { type FillValue, setShapeFill } from "../paint/fill.ts";
import { setSrcRectXml } from "../paint/picture.ts";
import { patchTextRuns } from "../text/patch-runs.ts";
import { editBranches } from "./branches.ts";
import { ensureCreationId } from "./keys.ts";
import { setTransformXml } from "./transform.ts";

const DIRTY_FLAGS = ["dirty", "dirtyTransform", "dirtyFill", "dirtySrcRect"] as const;

/** Whether an element's model holds an edit that its XML does not. */
export function isElementDirty(el: SlideElement): boolean {
  // Spelled out: a snapshot asks this of every element of the deck.
  return (el.dirty ?? el.dirtyTransform ?? el.dirtyFill ?? el.dirtySrcRect) !== undefined;
}

/** Makes a text the element's XML: nothing waits to be written after this. */
export function storeElementXml(element: SlideElement, xml: string): void {
  element.anchor.originalXml = xml;
  if (isElementDirty(element)) for (const flag of DIRTY_FLAGS) delete element[flag];
}

/**
 * An element's stored XML with one patch for each dirty flag, so that all the model does not know stays as it is. The
 * flags stay set; a dirty element gets a creation id.
 */
export function serializeElement(element: SlideElement): string {
  if (!isElementDirty(element)) return element.anchor.originalXml;
  ensureCreationId(element);
  const xml = element.anchor.originalXml;
  return editBranches(xml, branch => patchFlagged(element, branch)) ?? xml;
}

function patchFlagged(element: SlideElement, stored: string): string {
  let xml = element.dirtyTransform ? setTransformXml(element.transform, stored) : stored;
  if (element.type === "text" || element.type === "shape") {
    if (element.text && element.dirty) xml = patchTextRuns(element.text, xml);
    const fill = element.dirtyFill && fillValueOf(element.fill);
    if (fill) xml = setShapeFill(xml, fill);
  }
  if (element.type === "picture" && element.dirtySrcRect)
    xml = setSrcRectXml(xml, element.srcRect ?? null);
  return xml;
}

function fillValueOf(fill: Fill | undefined): FillValue | undefined {
  if (fill?.type === "solid") return fill.color;
  if (fill?.type === "none") return "none";
  return fill?.type === "gradient" ? fill : undefined;
}
