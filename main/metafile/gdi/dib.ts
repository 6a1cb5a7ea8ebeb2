/** Device-independent bitmaps, the pictures inside EMF and WMF. */

import { hexColor } from "../../common/hex-color.ts";
import type { Pixels } from "../canvas/contract.ts";
import type { Fields } from "../fields.ts";
import { decodeRleDib } from "./rle.ts";

export type Rgb = readonly [red: number, green: number, blue: number];

const compressions = { none: 0, rle8: 1, rle4: 2, bitFields: 3 };
const headerSize = 40;
const mostPixels = 8192 * 8192;
const black: Rgb = [0, 0, 0];

/** Where the pixels of a bitmap begin when they follow its header and its colours at once. */
export function bitsOffsetOf(header: Fields): number {
  const hasMasks = header.u32(16) === compressions.bitFields && header.u32(0) === headerSize;
  return header.u32(0) + (paletteSizeOf(header) * 4 || (hasMasks ? 12 : 0));
}

function paletteSizeOf(header: Fields): number {
  const bitCount = header.u16(14);
  return bitCount > 8 ? 0 : Math.min(header.u32(32) || Number.POSITIVE_INFINITY, 2 ** bitCount);
}

/** The colours, written blue first, that begin every `step` bytes behind the header. */
function coloursOf(header: Fields, count: number, step: number): Rgb[] {
  const start = header.u32(0);
  const length = Math.min(count, Math.floor((header.size - start) / step));
  return Array.from({ length }, (_, index) => bgrAt(header, start + index * step));
}

function bgrAt(data: Fields, at: number): Rgb {
  return [data.u8(at + 2), data.u8(at + 1), data.u8(at)];
}

/** The one colour that stands for a pattern. */
export function averageDibColor(header: Fields): string {
  const size = header.has(0, 36) ? paletteSizeOf(header) : undefined;
  const colours = size === undefined ? [] : coloursOf(header, size || 1024, size ? 4 : 3);
  if (!colours.length) return "#c0c0c0";
  const mean = (channel: 0 | 1 | 2) =>
    Math.round(colours.reduce((sum, colour) => sum + colour[channel], 0) / colours.length);
  return hexColor([mean(0), mean(1), mean(2)]);
}

/**
 * The pixels of a bitmap; nothing for an unknown form, or for a size that its bits cannot fill. Without `keepAlpha`
 * an alpha of 0 is opaque: most programs leave that byte empty.
 */
export function decodeDib(header: Fields, bits: Fields, keepAlpha = false): Pixels | undefined {
  if (!header.has(0, headerSize) || header.u32(0) < headerSize) return undefined;
  const [width, height] = [header.i32(4), Math.abs(header.i32(8))];
  const [bitCount, compression] = [header.u16(14), header.u32(16)];
  const isRle = compression === compressions.rle8 || compression === compressions.rle4;
  const stride = Math.floor((bitCount * width + 31) / 32) * 4;
  const fillable = 2 ** 16 + (isRle ? bits.size * 1024 : (2 * bits.size * width) / stride);
  if (width <= 0 || height === 0 || !(width * height <= Math.min(mostPixels, fillable)))
    return undefined;
  if (compression > compressions.bitFields || ![1, 4, 8, 16, 24, 32].includes(bitCount))
    return undefined;

  const data = new Uint8ClampedArray(width * height * 4);
  const isTopDown = header.i32(8) < 0;
  const setPixel = (x: number, row: number, [red, green, blue]: Rgb, alpha = 255) => {
    const at = ((isTopDown ? row : height - 1 - row) * width + x) * 4;
    data[at] = red;
    data[at + 1] = green;
    data[at + 2] = blue;
    data[at + 3] = alpha;
  };
  const palette = coloursOf(header, paletteSizeOf(header), 4);
  if (isRle) {
    const isRle4 = compression === compressions.rle4;
    decodeRleDib(bits.bytes(0, bits.size), { width, height, isRle4, palette }, setPixel);
    return { width, height, data };
  }
  const colourAt = colourReader(header, bitCount, palette);
  for (let row = 0; row < height && bits.has(row * stride, stride); row++) {
    const line = bits.from(row * stride, stride);
    for (let x = 0; x < width; x++) {
      const alpha = bitCount === 32 ? line.u8(x * 4 + 3) : 255;
      setPixel(x, row, colourAt(line, x), keepAlpha ? alpha : alpha || 255);
    }
  }
  return { width, height, data };
}

type ColourReader = (line: Fields, x: number) => Rgb;

function colourReader(header: Fields, bitCount: number, palette: readonly Rgb[]): ColourReader {
  if (bitCount > 16) return (line, x) => bgrAt(line, (x * bitCount) / 8);
  if (bitCount < 16) {
    return (line, x) => {
      const bit = x * bitCount;
      const index = (line.u8(bit >> 3) >> (8 - bitCount - (bit & 7))) & (2 ** bitCount - 1);
      return palette[index] ?? black;
    };
  }
  // The masks stand in the same place whether they belong to a long header or follow a short one.
  const hasMasks = header.u32(16) === compressions.bitFields && header.has(headerSize, 12);
  const mask = (index: number) =>
    hasMasks ? header.u32(headerSize + 4 * index) : 0x7c00 >> (5 * index);
  const [red, green, blue] = [mask(0), mask(1), mask(2)];
  const channel = (value: number, bits: number) => Math.round(((value & bits) * 255) / (bits || 1));
  return (line, x) => {
    const value = line.u16(x * 2);
    return [channel(value, red), channel(value, green), channel(value, blue)];
  };
}

/** Turns colours that were multiplied by their alpha, which is every fourth byte, into straight ones. */
export function divideByAlpha(pixels: Uint8ClampedArray): void {
  for (let at = 0; at < pixels.length; at++) {
    const alpha = pixels[at | 3];
    if (alpha && at % 4 !== 3) pixels[at] = ((pixels[at] ?? 0) * 255) / alpha;
  }
}
