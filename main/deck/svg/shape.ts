/*
 * Draws shapes and text boxes. The figure is a line, the faces of a solid, or flat layers of fills
 * and strokes; it is then flipped, given its effects, and the text is laid over it. The text stays
 * outside both flip and effects, since it follows its own rule for mirroring. One area, measured
 * from the outline, tells strokes and effects how far the figure may reach.
 */
import type { Rect, RenderExtrusion, ShapeNode } from "../render/scene/index.ts";
import { withEffects } from "./effects.ts";
import { fillPaint } from "./fill.ts";
import { drawLine } from "./line.ts";
import { grouped, mirror, tag, transforms } from "./markup.ts";
import { drawStroke, type Figure, outlineFigure, pathFigure } from "./outline.ts";
import type { Pen } from "./pen.ts";
import { drawText } from "./text.ts";

export function drawShape(node: ShapeNode, pen: Pen): string {
  const { box, text, line, extrusion } = node;
  const area = areaOf(node);
  let figure: string;
  // A line takes precedence over an extrusion, and the node's fill plays no part in it.
  if (line) figure = drawLine(line, node.stroke, area, pen);
  else
    figure = extrusion
      ? drawFaces(extrusion, node, pen)
      : layersOf(node)
          .map(layer => drawFlat(layer, area, pen))
          .join("");
  const flipped = grouped({ transform: transforms(mirror(box, box.flipH, box.flipV)) }, figure);
  const body = withEffects(flipped, node, area, pen);
  if (!text) return body;
  // Text is never mirrored; a shape flipped upside down turns it by half.
  const upright = transforms(mirror(box, box.flipV !== pen.mirrored, box.flipV));
  // Holds for text boxes and placeholders only; other shapes without a fill get no target over
  // their whole box.
  const unfilled =
    node.fill.kind === "none" && (node.type === "text" || node.txBox || node.placeholder);
  // Lies beneath everything else, so that the empty parts of the box answer to the pointer too.
  const target = unfilled ? tag("rect", { width: box.w, height: box.h, fill: "transparent" }) : "";
  return target + body + grouped({ transform: upright }, drawText(text, pen));
}

/** What the outline covers, flipped or not: callouts, connectors and solids reach beyond their box. */
function areaOf(node: ShapeNode): Rect {
  const { w, h } = node.box;
  const paths = [
    node.pathData,
    node.fillPathData,
    node.strokePathData,
    ...(node.extrusion?.faces.map(face => face.path) ?? []),
  ];
  // The first source present wins: line points, polygon points, then the numbers in all paths.
  // They must alternate between x and y, so path commands that take anything but coordinate pairs,
  // such as H, V or A, would put the count out of step.
  const numbers =
    node.line?.points ??
    node.polygonPoints ??
    paths
      .join(" ")
      .match(/-?[\d.]+/g)
      ?.map(Number) ??
    [];
  // The larger overhang counts for both sides, which is why a flip cannot leave the area. With w =
  // 100, points at x = -20 and x = 130 give across = 30, so the area runs from -30 to 130.
  let [across, down] = [0, 0];
  for (const [i, at] of numbers.entries()) {
    if (i % 2) down = Math.max(down, -at, at - h);
    else across = Math.max(across, -at, at - w);
  }
  return { x: -across, y: -down, w: w + 2 * across, h: h + 2 * down };
}

/** A ribbon's band lies over its tails: each is drawn for itself. */
function layersOf(node: ShapeNode): ShapeNode[] {
  // The lookahead splits before each M and keeps it, so every piece is a path of its own. Each is
  // filled and stroked before the next, which lets a later piece cover the lines of an earlier
  // one.
  if (!node.pathData || !node.presetGeometry?.startsWith("ribbon")) return [node];
  return node.pathData.split(/(?=M)/).map(pathData => ({ ...node, pathData }));
}

function drawFlat(node: ShapeNode, area: Rect, pen: Pen): string {
  const { box, fill, fillOverlay, fillPathData, strokePathData } = node;
  const whole = wholeOutline(node);
  // The whole outline goes into both lists, while the separate paths are only filled or only
  // stroked.
  const filled = [whole, fillPathData && pathFigure(fillPathData)].filter(figure => !!figure);
  const stroked = [whole, strokePathData && pathFigure(strokePathData)].filter(figure => !!figure);
  // The parts of a preset overlap and wind as they must; a drawn outline has holes wherever it overlaps.
  const rule = node.presetGeometry ? undefined : "evenodd";
  // Fills are measured by the box and not by the wider area, so a part that sticks out does not
  // shift a gradient.
  const paints = [fill, fillOverlay]
    .map(layer => fillPaint(layer, { w: box.w, h: box.h }, pen))
    .filter(paint => paint !== "none");
  const fills = paints.flatMap(paint =>
    filled.map(figure => figure({ fill: paint, "fill-rule": rule })),
  );
  // All fills come before all strokes; otherwise the overlay would cover the inner half of the
  // line.
  return [...fills, ...stroked.map(figure => drawStroke(figure, node.stroke, area, pen))].join("");
}

/** What is both filled and stroked. */
function wholeOutline(node: ShapeNode): Figure | undefined {
  // With separate paths and no common one there is no whole outline; falling through would add the
  // bare box.
  if (!node.pathData && (node.fillPathData || node.strokePathData)) return undefined;
  const [cx, cy] = [node.box.w / 2, node.box.h / 2];
  const round =
    !node.pathData && (node.presetGeometry === "ellipse" || node.presetGeometry === "circle");
  return round
    ? paint => tag("ellipse", { cx, cy, rx: cx, ry: cy, ...paint })
    : outlineFigure(node, node.box);
}

function drawFaces(
  { faces }: RenderExtrusion,
  { fill, box: { w, h } }: ShapeNode,
  pen: Pen,
): string {
  // Faces are painted in the order given, later ones on top. Only front faces take the shape's own
  // fill.
  return faces
    .map(({ path, color, front, stroke, strokeWidthPx = 0.5 }) =>
      tag("path", {
        d: path,
        fill: front ? fillPaint(fill, { w, h }, pen) : color,
        "fill-rule": "evenodd",
        // A hair of their own colour closes the seams between faces.
        stroke: stroke ?? (front ? undefined : color),
        "stroke-width": strokeWidthPx,
        "stroke-linejoin": "round",
      }),
    )
    .join("");
}
