import type { Display, Rectangle } from "./index.ts";

/** The display that holds most of a rectangle; the first when none holds any. */
export function bestDisplay(
  displays: readonly Display[],
  { x, y, width, height }: Rectangle,
): Display {
  const shared = ({ bounds }: Display) =>
    Math.max(0, Math.min(x + width, bounds.x + bounds.width) - Math.max(x, bounds.x)) *
    Math.max(0, Math.min(y + height, bounds.y + bounds.height) - Math.max(y, bounds.y));
  return displays.reduce((best, display) => (shared(display) > shared(best) ? display : best));
}
