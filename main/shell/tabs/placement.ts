import type { HostRect } from "../../../bridge/records/documents.ts";
import type { Rectangle } from "../../../platform/index.ts";

/**
 * The page's rectangle in the units of its window. Comparing the two widths holds under any zoom and any
 * scaling of the display.
 */
export function inWindowUnits(
  rect: HostRect,
  viewportWidth: number,
  contentWidth: number,
): Rectangle {
  const scale = viewportWidth > 0 ? contentWidth / viewportWidth : 1;
  if (!(Number.isFinite(scale) && scale > 0)) return rect;
  return {
    x: Math.round(rect.x * scale),
    y: Math.round(rect.y * scale),
    width: Math.round(rect.width * scale),
    height: Math.round(rect.height * scale),
  };
}
