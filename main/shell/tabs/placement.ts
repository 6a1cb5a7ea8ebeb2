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
  // Both are whole numbers: under a zoom one width may be rounded up and the other down.
  const differ = viewportWidth > 0 && Math.abs(contentWidth - viewportWidth) > 1;
  const scale = differ ? contentWidth / viewportWidth : 1;
  if (!(Number.isFinite(scale) && scale > 0)) return rect;
  return {
    x: Math.round(rect.x * scale),
    y: Math.round(rect.y * scale),
    width: Math.round(rect.width * scale),
    height: Math.round(rect.height * scale),
  };
}
