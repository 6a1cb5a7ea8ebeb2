/*
 * Turns a fill into the value of a paint attribute: a plain colour, "none", or a reference to
 * something defined through the pen. Gradients are laid out in the pixels of the shape that uses
 * them, so the size given must be that of the drawn box. `fillPaint` assumes that the box starts
 * at the origin; `linearPaint` also takes a box that starts elsewhere.
 */
import type { GradientRenderFill, RenderFill, RenderGradient } from "../render/scene/index.ts";
import { imagePaint } from "./image.ts";
import { num, type Size, tag } from "./markup.ts";
import { patternPaint } from "./patterns.ts";
import type { Pen } from "./pen.ts";

/** What paints a box at the origin with this fill. */
export function fillPaint(fill: RenderFill | undefined, size: Size, pen: Pen): string {
  switch (fill?.kind) {
    case "solid":
      return fill.color;
    case "gradient":
      return fill.radial ? radialPaint(fill, size, pen) : linearPaint(fill, size, pen);
    case "image":
      return imagePaint(fill, size, pen);
    case "pattern":
      return patternPaint(fill, pen);
    default:
      return "none";
  }
}

function stopsOf({ stops }: RenderGradient): string {
  // SVG raises an offset that is lower than the one before it, so unsorted stops would lose their
  // places. Stops at the same position keep their order, and with it a hard edge.
  const rising = stops.toSorted((a, b) => a.pos - b.pos);
  return rising.map(({ pos, color }) => tag("stop", { offset: pos, "stop-color": color })).join("");
}

/** Its ends lie in opposite corners of the box. */
export function linearPaint(
  gradient: RenderGradient,
  { x = 0, y = 0, w, h }: Size & { x?: number; y?: number },
  pen: Pen,
): string {
  const angle = (gradient.angleDeg * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // Half the extent of the box along the gradient's direction: in a box of 200 by 100 it is 100 at
  // 0 degrees and 50 at 90. The minimum of 1 keeps the ends apart when the box has no size.
  const half = Math.max(Math.abs(w * cos) + Math.abs(h * sin), 1) / 2;
  const [cx, cy] = [x + w / 2, y + h / 2];
  const ends = {
    x1: cx - half * cos,
    y1: cy - half * sin,
    x2: cx + half * cos,
    y2: cy + half * sin,
  };
  return pen.define(
    "linearGradient",
    { gradientUnits: "userSpaceOnUse", ...ends },
    stopsOf(gradient),
  );
}

/** A circle that reaches the farthest corner; gradients that follow the box or the outline become its ellipse. */
function radialPaint(fill: GradientRenderFill, { w, h }: Size, pen: Pen): string {
  const { x, y } = fill.center ?? { x: 0.5, y: 0.5 };
  const [dx, dy] = [Math.max(x, 1 - x) * w, Math.max(y, 1 - y) * h];
  const [rx, ry] =
    fill.path === "circle" ? [Math.hypot(dx, dy), Math.hypot(dx, dy)] : [1.15 * dx, 1.15 * dy];
  // A radial gradient has a single radius, so a unit circle is stretched to both radii and moved
  // to the centre.
  const gradientTransform = `matrix(${[rx, 0, 0, ry, x * w, y * h].map(num).join(" ")})`;
  return pen.define(
    "radialGradient",
    { gradientUnits: "userSpaceOnUse", cx: 0, cy: 0, r: 1, gradientTransform },
    stopsOf(fill),
  );
}
