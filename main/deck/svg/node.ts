/*
 * Turns one scene node into an SVG group. Position and turn go on that group, while the content
 * comes from the drawer for the node's type. Every node gets its own pen, which gathers gradients,
 * masks and the like while the content is drawn and then writes them ahead of it. Groups lead back
 * into `drawNode` for their children and hand down whether the mirrorings above them cancel out.
 */
import type { PlaceholderChipNode, RenderBox, RenderNode } from "../render/scene/index.ts";
import { drawChart } from "./chart.ts";
import { grouped, mirror, rectAttributes, rotate, tag, transforms, translate } from "./markup.ts";
import { type DrawOptions, Pen } from "./pen.ts";
import { drawPicture } from "./picture.ts";
import { drawShape } from "./shape.ts";
import { drawTable } from "./table.ts";
import { plainText } from "./text.ts";

/** Two flips are only a half turn. */
export const mirrors = ({ flipH, flipV }: RenderBox): boolean => flipH !== flipV;

/** A node in the space of its parent. `mirrored`: its groups mirror it. */
export function drawNode(node: RenderNode, options: DrawOptions, mirrored = false): string {
  const { x, y, w, h, rotationDeg } = node.box;
  const pen = new Pen(options, node.id, mirrored);
  // Must run before `pen.definitions()` is read below, since drawing the content is what fills the
  // pen.
  const content = drawContent(node, pen);
  const attributes = {
    "data-id": node.sourceId,
    "data-key": node.durableId,
    "data-decoration": node.decoration && "",
    "pointer-events": node.decoration && "none",
    transform: transforms(translate(x, y), rotate(rotationDeg, w / 2, h / 2)),
  };
  return tag("g", attributes, pen.definitions() + content);
}

function drawContent(node: RenderNode, pen: Pen): string {
  const { box } = node;
  switch (node.type) {
    case "text":
    case "shape":
      return drawShape(node, pen);
    case "picture":
      return drawPicture(node, pen);
    case "table":
      return drawTable(node, pen);
    case "chart":
      return drawChart(node, pen);
    case "placeholder-chip":
      return drawChip(node);
    case "group": {
      // A mirrored group in a mirrored group stands the right way round again, so the two flags
      // are compared, not or-ed.
      const children = node.children.map(child =>
        drawNode(child, pen.options, pen.mirrored !== mirrors(box)),
      );
      return grouped(
        { transform: transforms(mirror(box, box.flipH, box.flipV)) },
        children.join(""),
      );
    }
  }
}

function drawChip({ box: { w, h }, label }: PlaceholderChipNode): string {
  // A label of 20 letters in a box of 100 by 50 gets min(14, 25, 8) = 8. An empty label divides by
  // zero, and the Infinity leaves the choice to the other two limits.
  const size = Math.min(14, h / 2, (1.6 * w) / label.length);
  const frame = {
    ...rectAttributes({ w, h }),
    rx: 4,
    fill: "#F3F4F6",
    stroke: "#9CA3AF",
    "stroke-dasharray": [4, 3],
  };
  const place = { x: w / 2, y: h / 2 + 0.35 * size, "text-anchor": "middle" };
  return (
    tag("rect", frame) +
    plainText(label, { ...place, "font-family": "sans-serif", "font-size": size, fill: "#4B5563" })
  );
}
