/** Outlines, and the lines drawn along them. */
import type { PictureClip, Rect, RenderStroke } from "../render/scene/index.ts";
import { linearPaint } from "./fill.ts";
import { type Attributes, rectAttributes, type Size, tag } from "./markup.ts";
import type { Pen } from "./pen.ts";

/** Draws one figure with the given paint. */
export type Figure = (paint: Attributes) => string;

export const pathFigure =
  (d: string): Figure =>
  paint =>
    tag("path", { d, ...paint });

/** The box itself where no outline is given. */
export function outlineFigure(
  { pathData, polygonPoints, cornerRadiusPx }: PictureClip,
  { w, h }: Size,
): Figure {
  if (pathData) return pathFigure(pathData);
  if (polygonPoints) return paint => tag("polygon", { points: polygonPoints, ...paint });
  // A rectangle without width or height would not show its line.
  if (!w || !h) return paint => tag("line", { x2: w, y2: h, ...paint });
  return paint => tag("rect", { ...rectAttributes({ w, h }), rx: cornerRadiusPx, ...paint });
}

/** The box with room around it. */
export function widened({ x = 0, y = 0, w, h }: Size & Partial<Rect>, by: number): Rect {
  return { x: x - by, y: y - by, w: w + 2 * by, h: h + 2 * by };
}

function strokePaint({ gradient, color }: RenderStroke, size: Size, pen: Pen): string {
  return gradient ? linearPaint(gradient, size, pen) : color;
}

/** From the outside in, in line widths: where a line of several strands is cut away and where it shows again. */
const STRANDS = { dbl: [1 / 3], thickThin: [1 / 4], thinThick: [1 / 4], tri: [2 / 3, 1 / 3] };

/** The line along a figure that lies within `area`. */
export function drawStroke(
  figure: Figure,
  stroke: RenderStroke | undefined,
  area: Rect,
  pen: Pen,
): string {
  if (!stroke) return "";
  const { widthPx, dash, cap = "butt", join = "round", compound } = stroke;
  const along = (paint: string, share = 1) => ({
    fill: "none",
    stroke: paint,
    "stroke-width": widthPx * share,
    "stroke-linejoin": join,
    "stroke-linecap": cap === "butt" ? undefined : cap,
  });
  const strands =
    compound &&
    [1.1, ...STRANDS[compound]].map((share, i) => figure(along(i % 2 ? "#000" : "#FFF", share)));
  const region = { maskUnits: "userSpaceOnUse", ...rectAttributes(widened(area, 4 * widthPx)) };
  // Caps lengthen every dash by the line's width.
  const dashes =
    cap === "butt" ? dash : dash?.map((length, i) => length + (i % 2 ? widthPx : -widthPx));
  return figure({
    ...along(strokePaint(stroke, area, pen)),
    "stroke-dasharray": dashes,
    mask: strands && pen.define("mask", region, strands.join("")),
  });
}
