import type { ShapeElement, SlideElement, SlideModel, SlideSize } from "../../model/index.ts";
import { elementShapeId } from "../element/keys.ts";
import { isShape } from "../element/place.ts";
import { detachElement, forgetShapes } from "../element/remove.ts";
import { opaque } from "../paint/fill.ts";
import { setBackgroundXml } from "../slide/background.ts";

/** How far an element may stay from an edge and still reach it: two pixels, in EMU. */
const tolerance = 19_050;

function coversSlide(
  { transform: { offset, rot } }: SlideElement,
  size: SlideSize,
  greatestArea: number,
): boolean {
  const { x, y, cx, cy } = offset;
  const reaches =
    x <= tolerance &&
    y <= tolerance &&
    x + cx >= size.cx - tolerance &&
    y + cy >= size.cy - tolerance;
  return rot === 0 && reaches && cx * cy <= size.cx * size.cy * greatestArea;
}

function isInvisibleStroke(stroke: ShapeElement["stroke"]): boolean {
  if (!stroke || stroke.width === 0 || stroke.fill.type === "none") return true;
  return stroke.fill.type === "solid" && /^(none|#?[\da-f]{6}00)$/i.test(stroke.fill.color);
}

export function hasVisibleText({ text }: ShapeElement): boolean {
  return text?.paragraphs.some(({ runs }) => runs.some(run => run.text.trim() !== "")) ?? false;
}

function isBareRectangle(element: SlideElement): element is ShapeElement {
  if (!isShape(element)) return false;
  const { placeholder, presetGeometry = "rect", customGeometry, stroke } = element;
  return (
    !placeholder &&
    presetGeometry === "rect" &&
    !customGeometry &&
    isInvisibleStroke(stroke) &&
    !hasVisibleText(element)
  );
}

/** Whether an element is a picture or a filled rectangle that lies under the whole slide like a background. */
export function isFullSlideElement(element: SlideElement, size: SlideSize): boolean {
  if (!coversSlide(element, size, 1.5)) return false;
  if (element.type === "picture") return !element.media && isInvisibleStroke(element.stroke);
  return (
    isBareRectangle(element) && ["solid", "gradient", "image"].includes(element.fill?.type ?? "")
  );
}

/** The colour of a rectangle that a background of that colour would show just the same. */
function plainBackgroundColor(element: SlideElement, size: SlideSize): string | undefined {
  if (!isBareRectangle(element) || !coversSlide(element, size, 1.05)) return undefined;
  const { fill, shadow, glow, transform } = element;
  if (fill?.type !== "solid" || shadow || glow || transform.flipH || transform.flipV)
    return undefined;
  return /^#?[\da-f]{6}(ff)?$/i.test(fill.color) ? opaque(fill.color) : undefined;
}

function isAnimatedElement(slide: SlideModel, element: SlideElement): boolean {
  const id = elementShapeId(element);
  return id === null || slide.bodySuffix.includes(`spid="${id}"`);
}

/** Turns the plain rectangles with which a slide begins, each covering it, into its background. False when it has none. */
export function absorbBackgroundRects(slide: SlideModel, size: SlideSize): boolean {
  let absorbed = false;
  for (const element of [...slide.elements]) {
    const color = plainBackgroundColor(element, size);
    if (color === undefined || isAnimatedElement(slide, element)) break;
    detachElement(slide, element);
    forgetShapes(slide, element.anchor.originalXml);
    slide.bodyPrefix = setBackgroundXml(slide.bodyPrefix, color);
    slide.background = { type: "solid", color };
    slide.bgOwn = true;
    absorbed = true;
  }
  return absorbed;
}
