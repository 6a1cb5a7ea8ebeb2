import { EMU_PER_PX } from "../../common/units.ts";
import type { Box, ElementTransform, SlideSize } from "../model/index.ts";
import type { Rect, RenderBox, Viewport } from "./scene/index.ts";

/** How the boxes of children are placed in their parent. */
export interface ChildSpace {
  x: number;
  y: number;
  scaleX?: number;
  scaleY?: number;
}

export const emuToPx = (emu: number, scale = 1): number => (emu / EMU_PER_PX) * scale;
export const ptToPx = (points: number, scale = 1): number => ((points * 96) / 72) * scale;
export const rotToDeg = (rot: number): number => rot / 60_000;

/** The viewport in which a slide is exactly `fitWidthPx` wide. */
export function fitViewport({ cx, cy }: SlideSize, fitWidthPx: number): Viewport {
  const scale = fitWidthPx / emuToPx(cx);
  return { widthPx: fitWidthPx, heightPx: emuToPx(cy, scale), scale };
}

export function rectToPx({ x, y, cx, cy }: Box, { scale }: Viewport): Rect {
  return {
    x: emuToPx(x, scale),
    y: emuToPx(y, scale),
    w: emuToPx(cx, scale),
    h: emuToPx(cy, scale),
  };
}

/** An element's box in the pixels of its parent. */
export function boxFromTransform(
  { offset, rot, flipH, flipV }: ElementTransform,
  vp: Viewport,
  space: ChildSpace = { x: 0, y: 0 },
): RenderBox {
  const { scaleX = 1, scaleY = 1 } = space;
  const px = rectToPx(offset, vp);
  const [x, y] = [px.x * scaleX + space.x, px.y * scaleY + space.y];
  const [w, h] = [px.w * scaleX, px.h * scaleY];
  const rotationDeg = rotToDeg(rot);
  return { x, y, w, h, rotationDeg, flipH, flipV, centerX: x + w / 2, centerY: y + h / 2 };
}
