import type { Fields } from "../fields.ts";
import { between, type Point, type Rectangle, readPoint } from "../geometry.ts";

/** What the canvas of a picture shows, in the picture's device units, and how large that is. */
export interface Extent {
  readonly bounds: Rectangle;
  readonly size: Point;
}

/** Hundredths of a millimetre. */
const unitsPerInch = 2540;

/** Left, top, right and bottom. */
export function readBox(data: Fields, at: number): Rectangle {
  return between(readPoint(data, at, "i32"), readPoint(data, at + 8, "i32"));
}

/**
 * The extent of an EMF file; nothing when it is none, or empty. The header has two: the bounds of what was drawn, and
 * the frame of the picture. Where they disagree the frame holds, or the picture would lose its margins.
 */
export function parseEmfHeader(file: Fields): Extent | undefined {
  if (file.size < 88 || file.u32(0) !== 1) return undefined;
  const [drawn, frame] = [readBox(file, 8), readBox(file, 24)];
  const bounds: Rectangle = hasArea(drawn) ? drawn : [0, 0, frame[2], frame[3]];
  if (!hasArea(bounds)) return undefined;
  const framed = drawn[2] > 0 ? getEmfFrameDeviceRect(file, frame) : undefined;
  if (!framed || emfBoundsMatchFrame(bounds, framed))
    return { bounds, size: [bounds[2], bounds[3]] };
  const pixels = (length: number) => Math.max(1, Math.round((length / unitsPerInch) * 96));
  return { bounds: framed, size: [pixels(frame[2]), pixels(frame[3])] };
}

function hasArea([, , width, height]: Rectangle): boolean {
  return width > 0 && height > 0;
}

/** The frame in the pixels of the device that the picture was made for. */
function getEmfFrameDeviceRect(file: Fields, frame: Rectangle): Rectangle | undefined {
  const [pixels, millimetres] = [readPoint(file, 72, "i32"), readPoint(file, 80, "i32")];
  if (!hasArea(frame) || Math.min(...pixels, ...millimetres) <= 0) return undefined;
  const [x, y] = [pixels[0] / (millimetres[0] * 100), pixels[1] / (millimetres[1] * 100)];
  return [frame[0] * x, frame[1] * y, frame[2] * x, frame[3] * y];
}

function emfBoundsMatchFrame(bounds: Rectangle, frame: Rectangle): boolean {
  const matches = (start: 0 | 1, length: 2 | 3) => {
    const off = bounds[start] - frame[start];
    const farOff = off + bounds[length] - frame[length];
    return Math.max(Math.abs(off), Math.abs(farOff)) <= 0.05 * frame[length];
  };
  return matches(0, 2) && matches(1, 3);
}
