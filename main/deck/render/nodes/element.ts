/*
 * Turns one model element into a scene node, choosing the renderer by the element's type.
 * renderElementNode computes the pixel box, builds the node, then attaches a durable key. Groups
 * call back into it for each child with a child space, so nesting simply recurses. Passthrough
 * elements reuse the group and picture renderers for their previews and otherwise fall back to a
 * labelled chip.
 */
import { defined } from "../../../common/values.ts";
import type {
  Box,
  GroupElement,
  PassthroughElement,
  ShapeElement,
  SlideElement,
} from "../../model/index.ts";
import { childElementKey, elementKey } from "../../writers/element/keys.ts";
import { cosDeg, largest, sinDeg } from "../numbers.ts";
import type { GroupNode, PlaceholderChipNode, RenderBox, RenderNode } from "../scene/index.ts";
import { boxFromTransform, type ChildSpace, rectToPx, rotToDeg } from "../units.ts";
import { renderChart } from "./chart.ts";
import { nodeBase, type SceneContext } from "./context.ts";
import { renderPicture } from "./picture.ts";
import { renderShape } from "./shape.ts";
import { renderTable } from "./table.ts";

const PLACEHOLDER_CHIP_LABELS: Readonly<Record<string, string>> = {
  chart: "Chart",
  table: "Table",
  smartart: "SmartArt",
  ole: "Embedded object",
  connector: "Connector",
  media: "Media",
  unknown: "Unsupported element",
};

/** A preview may reach this far beyond its frame before it is scaled to fit. */
const TOLERATED_OVERFLOW = 1.2;

/** The node of an element of the slide, or of a group; nothing when the element does not show. */
export function renderElementNode(
  element: SlideElement,
  context: SceneContext,
  parent?: { group: GroupElement; space: ChildSpace },
): RenderNode | undefined {
  const node = renderElement(
    element,
    boxFromTransform(element.transform, context.vp, parent?.space),
    context,
  );
  const key = parent ? childElementKey(parent.group, element) : elementKey(element);
  if (node && key) node.durableId = key;
  return node;
}

function renderElement(
  element: SlideElement,
  box: RenderBox,
  context: SceneContext,
): RenderNode | undefined {
  switch (element.type) {
    case "text":
    case "shape":
      return renderShape(element, box, context);
    case "picture":
      return renderPicture(element, box, context);
    case "group":
      return renderGroup(element, box, context);
    case "table":
      return renderTable(element, box, context);
    case "chart":
      // The chart renderer may yield nothing, as for a chart whose series hold no values; the chip
      // then keeps its place.
      return renderChart(element, box, context) ?? placeholderChip(element, box, "chart");
    case "passthrough":
      return renderPreview(element, box, context);
  }
}

function placeholderChip(element: SlideElement, box: RenderBox, kind: string): PlaceholderChipNode {
  return {
    ...nodeBase(element, box),
    type: "placeholder-chip",
    kind,
    label: PLACEHOLDER_CHIP_LABELS[kind] ?? kind,
  };
}

function renderGroup(group: GroupElement, box: RenderBox, context: SceneContext): GroupNode {
  const own = group.transform.offset;
  const { x, y, cx, cy } = group.childOffset ?? own;
  // A child extent of zero is replaced by the group's own, for each axis alone, so no division by
  // it follows.
  const inner = rectToPx({ x, y, cx: cx || own.cx, cy: cy || own.cy }, context.vp);
  const [scaleX, scaleY] = [inner.w ? box.w / inner.w : 1, inner.h ? box.h / inner.h : 1];
  // Puts the origin of the child space at the group's corner, so child boxes are relative to the
  // group. With a box 100 px wide and a child space 50 px wide that starts at 10, scaleX is 2 and
  // x is -20: a child at 20 lands at 20 * 2 - 20 = 20.
  const space = { x: -inner.x * scaleX, y: -inner.y * scaleY, scaleX, scaleY };
  const unlessOne = (scale: number) => (Math.abs(scale - 1) > 1e-6 ? scale : undefined);
  return defined({
    ...nodeBase(group, box),
    type: "group",
    children: group.children.flatMap(
      child => renderElementNode(child, context, { group, space }) ?? [],
    ),
    childScaleX: unlessOne(scaleX),
    childScaleY: unlessOne(scaleY),
  });
}

function renderPreview(
  element: PassthroughElement,
  box: RenderBox,
  context: SceneContext,
): RenderNode | undefined {
  const { id, anchor, transform, previewShapes: children, previewPicture } = element;
  if (children?.length) {
    const childOffset = previewSpace(children, transform.offset);
    // This group carries the element's id and anchor, because renderGroup hands it on as the
    // parent from which the child keys are derived.
    const shown = { type: "group", id, anchor, transform, children, childOffset } as const;
    return { ...renderGroup(shown, box, context), isDiagram: true };
  }
  if (previewPicture)
    return { ...renderPicture({ ...previewPicture, id }, box, context), bgColor: "#FFFFFF" };
  return element.noChip ? undefined : placeholderChip(element, box, element.kind);
}

function previewSpace(shapes: readonly ShapeElement[], frame: Box): Box {
  const ends = shapes.map(({ transform: { offset, rot } }) => {
    const { x, y, cx, cy } = offset;
    const [cos, sin] = [Math.abs(cosDeg(rotToDeg(rot))), Math.abs(sinDeg(rotToDeg(rot)))];
    // Right and bottom ends of the rotated bounding box: the centre plus half the turned extent. A
    // 100 by 50 shape at 0, 0 turned by 90 degrees ends at 75 on both axes.
    return { cx: x + (cx + cx * cos + cy * sin) / 2, cy: y + (cy + cx * sin + cy * cos) / 2 };
  });
  const extent = (side: "cx" | "cy") => {
    const reach = largest(ends.map(end => end[side]));
    // In a frame 100 wide, a reach of 110 stays under 120 and overflows unscaled, while 250
    // becomes the child extent and is shrunk to 100.
    return reach > frame[side] * TOLERATED_OVERFLOW ? reach : frame[side];
  };
  return { x: 0, y: 0, cx: extent("cx"), cy: extent("cy") };
}
