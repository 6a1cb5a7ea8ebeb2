/*
 * Turns a chart that is already laid out into SVG text, measured in pixels from the top left
 * corner of the chart's own box. Small helpers each write one element from one record, and
 * `drawChart` strings the results together. SVG paints in document order, so the order of that
 * list decides what covers what. Panel fills and clip paths go through the pen, which defines them
 * and gives back what the attribute refers to.
 */
import { smoothCurve } from "../render/geometry/smooth-curve.ts";
import {
  CHART_FONT_FAMILY,
  type ChartLabel,
  type ChartLine,
  type ChartPath,
  type ChartPlotRect,
  type ChartPolyline,
  type ChartRect,
  type ChartRenderNode,
  type ChartWedge,
} from "../render/scene/index.ts";
import { fillPaint } from "./fill.ts";
import { routeData } from "./line.ts";
import { num, rectAttributes, rotate, tag, transforms, translate } from "./markup.ts";
import type { Pen } from "./pen.ts";
import { fontStack, plainText } from "./text.ts";

/** In font sizes: from the top of a label to its baseline. */
const LABEL_ASCENT = 0.82;

export function drawChart(node: ChartRenderNode, pen: Pen): string {
  const {
    box: { w, h },
    bgFill,
    border,
    plotRect,
    polylines,
  } = node;
  const frame = {
    x: 0,
    y: 0,
    w,
    h,
    fill: bgFill,
    borderColor: border?.color,
    borderWidthPx: border?.widthPx,
  };
  // Areas lie behind columns, lines in front of them.
  const isArea = ({ fill, color }: ChartPolyline) => fill === color;
  // An absent `plotRect` needs no filter, since `join` writes undefined as nothing. A polyline
  // without a fill never equals its own colour, so it counts as a line and comes after the bars.
  return [
    drawPanel(frame, pen),
    plotRect && drawPanel(plotRect, pen),
    ...node.gridLines.map(drawLine),
    ...(node.paths ?? []).map(drawFace),
    ...polylines.filter(isArea).map(line => drawPolyline(line, pen)),
    ...node.bars.map(drawRect),
    ...(node.wedges ?? []).map(drawWedge),
    ...node.axisLines.map(drawLine),
    ...polylines.filter(line => !isArea(line)).map(line => drawPolyline(line, pen)),
    ...node.markers.map(({ x, y, r, color }) => tag("circle", { cx: x, cy: y, r, fill: color })),
    ...node.swatches.map(drawRect),
    tag(
      "g",
      { "font-family": fontStack(CHART_FONT_FAMILY, "Carlito") },
      node.labels.map(drawLabel).join(""),
    ),
  ].join("");
}

function drawPanel(
  { x, y, w, h, fill, borderColor, borderWidthPx }: ChartPlotRect,
  pen: Pen,
): string {
  // The rectangle stays at the origin and is moved by its transform, because `fillPaint` measures
  // gradients for a box at the origin. Without a fill it is "transparent" rather than "none", so
  // that its inside still takes the pointer.
  return tag("rect", {
    ...rectAttributes({ w, h }),
    transform: transforms(translate(x, y)),
    fill: fill ? fillPaint(fill, { w, h }, pen) : "transparent",
    stroke: borderColor,
    "stroke-width": borderWidthPx,
  });
}

const drawRect = (rect: ChartRect) => tag("rect", { ...rectAttributes(rect), fill: rect.color });

/**
 * Whatever is left of the record is passed on as attributes, so a new field in it must be taken
 * out here unless it belongs in the markup.
 */
function drawLine({ color, widthPx, dash, ...ends }: ChartLine): string {
  return tag("line", { ...ends, stroke: color, "stroke-width": widthPx, "stroke-dasharray": dash });
}

function drawFace({ d, fill, stroke, dy = 0 }: ChartPath): string {
  return tag("path", {
    d,
    fill,
    stroke,
    "stroke-linejoin": stroke && "round",
    transform: transforms(translate(0, dy)),
  });
}

function drawPolyline(
  { points, color, widthPx, closed, fill = "none", smooth, dash, clip }: ChartPolyline,
  pen: Pen,
): string {
  // The closing "Z" is a straight edge back to the first point, also when the rest is a curve.
  const d = routeData(points, smooth && smoothCurve(points)) + (closed ? "Z" : "");
  return tag("path", {
    d,
    fill,
    stroke: color,
    "stroke-width": widthPx,
    "stroke-linejoin": "round",
    "stroke-dasharray": dash,
    "clip-path": clip && pen.define("clipPath", {}, tag("rect", rectAttributes(clip))),
  });
}

/**
 * The outline runs forward along the outer rim and back along the inner one. With `startDeg` 0,
 * `sweepDeg` 90, `outerR` 50 and the centre at 100, 100, it starts at 150, 100 and ends the outer
 * rim at 100, 150. An `innerR` of 0 shrinks the way back to the centre, which gives a slice of a
 * pie.
 */
function drawWedge({ cx, cy, outerR, innerR, startDeg, sweepDeg, color }: ChartWedge): string {
  const at = (r: number, share: number) => {
    const angle = ((startDeg + sweepDeg * share) * Math.PI) / 180;
    return `${num(cx + r * Math.cos(angle))} ${num(cy + r * Math.sin(angle))}`;
  };
  // In two halves: one arc cannot be a whole circle.
  const rim = (r: number, from: number) =>
    at(r, from) +
    [0.5, 1 - from].map(share => `A${num(r)} ${num(r)} 0 0 ${1 - from} ${at(r, share)}`).join("");
  // A full turn closes the outer rim and starts the inner one as a path of its own. The two run in
  // opposite directions, so the middle stays a hole.
  const d = `M${rim(outerR, 0)}${sweepDeg < 359.999 ? "L" : "ZM"}${rim(innerR, 1)}Z`;
  return tag("path", { d, fill: color, stroke: "#FFFFFF", "stroke-linejoin": "round" });
}

function drawLabel({
  text,
  x,
  y,
  fontSizePx,
  color,
  bold,
  italic,
  rotationDeg = 0,
}: ChartLabel): string {
  // SVG places text by its baseline: a label with `y` 10 and a font size of 20 is written at 26.4.
  // It still turns about its given point, not about the baseline.
  return plainText(text, {
    x,
    y: y + LABEL_ASCENT * fontSizePx,
    "font-size": fontSizePx,
    "font-weight": bold && "bold",
    "font-style": italic && "italic",
    fill: color,
    transform: transforms(rotate(rotationDeg, x, y)),
  });
}
