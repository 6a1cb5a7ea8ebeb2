import { clamp } from "../../common/values.ts";
import type { Point } from "../geometry.ts";
import { defaultMaxCanvasDimension, type MetafileOptions, warn } from "../limits.ts";
import type { CanvasHost, Context, Drawable, Pixels } from "./contract.ts";

/** The canvas for a picture of this size in its own units; nothing where the host has none. */
export function createCanvas(host: CanvasHost, size: Point, options: MetafileOptions) {
  const [width, height] = canvasSize(size, options);
  try {
    return host.createSurface(width, height);
  } catch {
    return undefined;
  }
}

function canvasSize([across, down]: Point, options: MetafileOptions): Point {
  const { dpiScale = 1, maxWidth, maxHeight, maxCanvasDimension } = options;
  const scale = clamp(dpiScale, 1, 4);
  let [width, height] = [Math.round(across * scale), Math.round(down * scale)];
  if (maxWidth && width > maxWidth) {
    [width, height] = [maxWidth, Math.round((height * maxWidth) / width)];
  }
  if (maxHeight && height > maxHeight) {
    [width, height] = [Math.round((width * maxHeight) / height), maxHeight];
  }
  const longest = Math.max(1, Math.floor(maxCanvasDimension ?? defaultMaxCanvasDimension));
  // Both sides shrink alike: letters are sized by the height alone, and would run into each other.
  const shrink = Math.min(longest / Math.max(width, height), 1);
  const clamped = (side: number) => Math.max(Math.round(side * shrink), 1);
  const size: Point = [clamped(width), clamped(height)];
  if (size[0] !== width || size[1] !== height) {
    warn(
      `Canvas size clamped from ${width}×${height} to ${size.join("×")}. Output may lose detail.`,
    );
  }
  return size;
}

/** Pixels as something that can be drawn stretched. */
export function createScratchCanvas(host: CanvasHost, pixels: Pixels): Drawable | undefined {
  const surface = host.createSurface(pixels.width, pixels.height);
  if (surface) putPixels(surface.ctx, pixels);
  return surface?.canvas;
}

export function putPixels(ctx: Context, { width, height, data }: Pixels): void {
  const block = ctx.createImageData(width, height);
  block.data.set(data.subarray(0, block.data.length));
  ctx.putImageData(block, 0, 0);
}
