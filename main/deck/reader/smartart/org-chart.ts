/*
 * Draws the roots and all below them as a tree. Distances from the layout definition feed the
 * hierarchy layout, whose lines and boxes become shapes; without a layout there are none. The
 * lines come first in the result, so that they lie beneath the boxes.
 */
import { type Family, fillOf, ownText } from "./family.ts";
import { readHierarchyFactors } from "./hierarchy-factors.ts";
import { layoutHierarchy } from "./hierarchy-layout.ts";
import type { PreviewShape } from "./preview-shape.ts";
import { fitTextSize } from "./text-size.ts";

/** A tree of equal boxes joined by lines, all texts in one size. */
export const orgChart: Family = diagram => {
  const { roots, width, height, palette } = diagram;
  const factors = readHierarchyFactors(diagram.layout);
  const layout = layoutHierarchy(roots, factors, width, height);
  if (!layout) return [];
  const thickness = Math.max(width * 0.0012, 9525);
  // The fullest box decides the size; boxes without text are passed over, and a chart without text
  // keeps fontMax.
  const sizePt = layout.boxes.reduce(
    (size, { node, cx, cy }) =>
      node.texts.length === 0
        ? size
        : Math.min(size, fitTextSize(cy, cx, node.texts, factors.fontMax)),
    factors.fontMax,
  );
  return [
    ...layout.lines.map(
      ({ x, y, cx, cy }): PreviewShape => ({
        x: x - thickness / 2,
        y: y - thickness / 2,
        cx: cx + thickness,
        cy: cy + thickness,
        fill: palette[0],
      }),
    ),
    ...layout.boxes.map(
      ({ node, ...box }): PreviewShape => ({
        ...box,
        fill: fillOf(diagram, node, 0),
        text: ownText(node, sizePt),
      }),
    ),
  ];
};
