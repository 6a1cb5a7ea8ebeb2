/** Shadows, glows, reflections and soft edges. */
import type {
  DropShadow,
  NodeEffects,
  Rect,
  RenderBox,
  RenderGlow,
  RenderReflection,
  RenderShadow,
} from "../render/scene/index.ts";
import { alignment } from "./image.ts";
import {
  type Attributes,
  grouped,
  num,
  rectAttributes,
  rotate,
  tag,
  transforms,
  translate,
} from "./markup.ts";
import { widened } from "./outline.ts";
import type { Pen } from "./pen.ts";

/**
 * Without `from` the step takes the result before it, or the figure in its own colours when it
 * comes first, as in a reflection. A radius of 8 gives a deviation of 4.
 */
const blur = (radius: number, from?: string) =>
  tag("feGaussianBlur", { in: from, stdDeviation: radius / 2 });

/** Paints the result so far in one colour. */
function dyed(color: string): string {
  // The offset moves nothing and only gives the result so far a name. The flood then becomes the
  // current result and is kept where "form" is opaque.
  return (
    tag("feOffset", { result: "form" }) +
    tag("feFlood", { "flood-color": color }) +
    tag("feComposite", { in2: "form", operator: "in" })
  );
}

/**
 * What falls outside `area` is cut off, so it must already include the room for blur and offset.
 * The steps work in sRGB because the default, linear RGB, would blend the colours differently.
 */
export function defineFilter(area: Rect, steps: string, pen: Pen): string {
  const region = {
    filterUnits: "userSpaceOnUse",
    ...rectAttributes(area),
    "color-interpolation-filters": "sRGB",
  };
  return pen.define("filter", region, steps);
}

/** The steps of a filter that give a figure's shadow alone. */
export function shadowSteps({ color, blurPx, offsetX: dx, offsetY: dy }: DropShadow): string {
  return blur(blurPx, "SourceAlpha") + tag("feOffset", { dx, dy }) + dyed(color);
}

export function glowSteps({ color, blurPx }: RenderGlow): string {
  // Half of the glow's reach comes from growing the shape and half from the blur. With `blurPx` 12
  // the shape grows by 6 and is blurred with a deviation of 3, so it has nearly faded out 12
  // pixels from the edge.
  const spread = tag("feMorphology", { in: "SourceAlpha", operator: "dilate", radius: blurPx / 2 });
  return spread + blur(blurPx / 2) + dyed(color);
}

/** A figure, which lies within `area` of its box, with all that shows behind, inside and below it. */
export function withEffects(
  figure: string,
  node: NodeEffects & { box: RenderBox },
  area: Rect,
  pen: Pen,
): string {
  const { box, shadow, glow, reflection, softEdgePx, stroke } = node;
  // The outline can reach beyond `area`, so the margin grows with it: a stroke of 2 pixels gives
  // 14.
  const room = widened(area, 5 * (stroke?.widthPx ?? 0) + 4);
  // Twice `blurPx` is four deviations of the blur, enough for it to fade out before the region
  // ends.
  const filtered = (steps: string, blurPx = 0) =>
    defineFilter(widened(room, 2 * blurPx), steps, pen);
  let body = figure;
  if (shadow?.inner)
    body = grouped(
      { filter: filtered(innerShadowSteps(shadow), shadow.blurPx + shadow.distPx) },
      body,
    );
  // This wraps the inner shadow, so the shadow fades at the edge together with the figure. It
  // needs no extra room, as nothing is painted outside the figure.
  if (softEdgePx) body = grouped({ filter: filtered(softEdgeSteps(softEdgePx)) }, body);
  const cast = shadow?.inner ? undefined : shadow;
  if (!body || !(cast || glow || reflection)) return body;

  const id = pen.newId();
  const copy = (attributes: Attributes) => tag("use", { href: `#${id}`, ...attributes });
  // The copies show the body with its inner effects, and later ones cover earlier ones. The
  // shadow's filter gets no offset because `castTransform` already moves the copy; with both it
  // would move twice.
  const behind = [
    reflection &&
      drawReflection(
        copy({ filter: filtered(blur(reflection.blurPx), reflection.blurPx) }),
        reflection,
        box,
        room,
        pen,
      ),
    cast &&
      copy({
        transform: castTransform(cast, box),
        filter: filtered(shadowSteps({ ...cast, offsetX: 0, offsetY: 0 }), cast.blurPx),
      }),
    glow && copy({ filter: filtered(glowSteps(glow), glow.blurPx) }),
  ];
  return tag("g", DECORATIVE, behind.join("")) + tag("g", { id }, body);
}

/** Neither read aloud nor picked. */
export const DECORATIVE = { "aria-hidden": "true", "pointer-events": "none" };

/** The light comes from one side of the slide, however the box is turned. */
function castTransform(shadow: RenderShadow, { w, h, rotationDeg }: RenderBox): string | undefined {
  const { scaleX = 1, scaleY = 1, skewXDeg = 0, skewYDeg = 0, algn = "b" } = shadow;
  // Undoes the turn of the box for the offset alone. In a box turned by 90 degrees, an offset of
  // 10 to the right becomes 10 upward in the box, which the turn brings back to the right.
  const moved = [
    rotate(-rotationDeg),
    translate(shadow.offsetX, shadow.offsetY),
    rotate(rotationDeg),
  ];
  if (scaleX === 1 && scaleY === 1 && !skewXDeg && !skewYDeg) return transforms(...moved);
  // Scaling and skewing leave this point of the box in place. The default "b" gives 0.5 and 1, the
  // middle of the bottom edge: 100, 100 in a box of 200 by 100.
  const [across, down] = alignment(algn);
  const bent = `skewX(${num(skewXDeg)}) skewY(${num(skewYDeg)}) scale(${num(scaleX)} ${num(scaleY)})`;
  return transforms(
    ...moved,
    translate(across * w, down * h),
    bent,
    translate(-across * w, -down * h),
  );
}

function innerShadowSteps(shadow: RenderShadow): string {
  // Turns opacity round, so that the surroundings are solid and the figure is a hole. Their blur
  // then bleeds into the figure, and the last step, "atop", keeps only what lies on it.
  const outside = tag(
    "feComponentTransfer",
    { in: "SourceAlpha" },
    tag("feFuncA", { type: "table", tableValues: [1, 0] }),
  );
  // The shadow gathers on the side that it points to.
  const moved = tag("feOffset", { dx: -shadow.offsetX, dy: -shadow.offsetY });
  return (
    outside +
    blur(shadow.blurPx) +
    moved +
    dyed(shadow.color) +
    tag("feComposite", { in2: "SourceGraphic", operator: "atop" })
  );
}

function softEdgeSteps(radius: number): string {
  // On a straight edge the blurred opacity is about 0.5, which this table maps to 0; 0.75 becomes
  // 0.5 and 1 stays 1. The fade therefore lies wholly inside the figure.
  const fading = tag(
    "feComponentTransfer",
    { result: "fade" },
    tag("feFuncA", { type: "table", tableValues: [0, 0, 1] }),
  );
  return (
    blur(1.5 * radius, "SourceAlpha") +
    fading +
    tag("feComposite", { in: "SourceGraphic", in2: "fade", operator: "in" })
  );
}

/** Markup mirrored below the box that it fills, fading downward. */
export function drawReflection(
  markup: string,
  reflection: Omit<RenderReflection, "blurPx">,
  box: Pick<Rect, "h">,
  area: Rect,
  pen: Pen,
): string {
  const { startAlpha, endPos, distPx } = reflection;
  const stop = (offset: number, opacity: number) =>
    tag("stop", { offset, "stop-color": "#FFF", "stop-opacity": opacity });
  // The mask is measured before the group is mirrored, so it fades upward from the bottom edge.
  // With a height of 100, `endPos` 0.4 and `distPx` 5 it runs from 100 to 60, which the mirror
  // places at 105 to 145.
  const upward = {
    gradientUnits: "userSpaceOnUse",
    x1: 0,
    x2: 0,
    y1: box.h,
    y2: box.h * (1 - endPos),
  };
  const fill = pen.define("linearGradient", upward, stop(0, startAlpha) + stop(1, 0));
  const region = rectAttributes(area);
  const mask = pen.define(
    "mask",
    { maskUnits: "userSpaceOnUse", ...region },
    tag("rect", { ...region, fill }),
  );
  return tag("g", { transform: `matrix(1 0 0 -1 0 ${num(2 * box.h + distPx)})`, mask }, markup);
}
