/*
 * Tells whether an element can stand for the slide's background. It rules out, in turn, other
 * element types, visible outlines, poor coverage and, last, content or geometry that a plain
 * backdrop would not have.
 */
import type { SlideElement, SlideSize } from "../../model/index.ts";
import { colorAlpha } from "../colors.ts";
import { hasVisibleText } from "../text/bullets.ts";

const TOLERANCE_EMU = 19_050;
/** In slides. */
const LARGEST_AREA = 1.5;

/** A picture or a plain filled rectangle that covers the slide, and so serves as its background. */
export function isFullSlideElement(element: SlideElement, size: SlideSize): boolean {
  if (element.type !== "picture" && element.type !== "shape" && element.type !== "text")
    return false;
  const line = element.stroke?.fill;
  // A solid line that is fully transparent does not count as an outline.
  const outlined =
    line && line.type !== "none" && !(line.type === "solid" && colorAlpha(line.color) === 0);
  if (outlined || !coversSlide(element, size)) return false;
  if (element.type === "picture") return !element.media;
  const { placeholder, fill, presetGeometry = "rect", customGeometry, text } = element;
  const filled = fill?.type === "solid" || fill?.type === "gradient" || fill?.type === "image";
  return (
    filled &&
    !placeholder &&
    presetGeometry === "rect" &&
    !customGeometry &&
    !text?.paragraphs.some(hasVisibleText)
  );
}

function coversSlide({ transform: { offset, rot } }: SlideElement, size: SlideSize): boolean {
  const { x, y, cx, cy } = offset;
  // The widest gap left at one of the four sides. An overhang is negative and so is no gap, but
  // the area limit below turns down an element far larger than the slide.
  const uncovered = Math.max(x, y, size.cx - x - cx, size.cy - y - cy);
  return !rot && uncovered <= TOLERANCE_EMU && cx * cy <= LARGEST_AREA * size.cx * size.cy;
}
