import type { SlideElement, SlideModel } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { currentSlideText } from "../file/slide-xml.ts";
import { sweepAfterSlideRewrite } from "../package/sweep.ts";
import { pruneTiming } from "../slide/timing-targets.ts";
import { releaseConnectors } from "./connectors.ts";
import { shapeIdsIn } from "./keys.ts";
import { serializeElement } from "./serialize.ts";

/** Takes an element out of its slide's list. What stood behind it and is not in the model, such as ink, stays. */
export function detachElement(slide: SlideModel, element: SlideElement): void {
  const index = slide.elements.indexOf(element);
  const before = slide.elements[index - 1]?.anchor;
  const { gapAfter } = element.anchor;
  if (gapAfter && before) before.gapAfter = (before.gapAfter ?? "") + gapAfter;
  else if (gapAfter) slide.bodyPrefix += gapAfter;
  slide.elements.splice(index, 1);
  slide.structureDirty = true;
}

/** Removes what points at the shapes of some XML that has left a slide: their animations, and the glue of connectors. */
export function forgetShapes(slide: SlideModel, removedXml: string): void {
  const gone = shapeIdsIn(removedXml).difference(shapeIdsIn(currentSlideText(slide)));
  slide.bodySuffix = pruneTiming(slide.bodySuffix, gone);
  releaseConnectors(slide, gone);
}

/** Removes what only some XML that has left a slide needed: what points at it, its relationships and parts. */
export function sweepAfterRemoval(opened: OpenedDeck, slide: SlideModel, removedXml: string): void {
  const { bodySuffix } = slide;
  forgetShapes(slide, removedXml);
  sweepAfterSlideRewrite(opened, slide, removedXml + bodySuffix);
}

/** Removes an element with all that only it needed; false when the slide has none with that id. */
export function removeSlideElement(
  opened: OpenedDeck,
  slide: SlideModel,
  elementId: string,
): boolean {
  const element = slide.elements.find(({ id }) => id === elementId);
  if (!element) return false;
  detachElement(slide, element);
  sweepAfterRemoval(opened, slide, serializeElement(element));
  return true;
}
