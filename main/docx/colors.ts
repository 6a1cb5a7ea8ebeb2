import { hexDigits } from "../common/hex-color.ts";
import { clamp, isHexColor } from "./xml/values.ts";

/** Red, green and blue from 0 to 255. On the way to a colour they may be fractions, or lie outside. */
export type Rgb = readonly number[];

export function hexToRgb(hex: string | undefined): Rgb | undefined {
  return isHexColor(hex)
    ? [0, 2, 4].map(at => Number.parseInt(hex.slice(at, at + 2), 16))
    : undefined;
}

export function rgbToHex(rgb: Rgb): string {
  return hexDigits(rgb).toUpperCase();
}

/** That share of a colour, the rest black. */
export function shade(rgb: Rgb, share: number): Rgb {
  return rgb.map(channel => channel * share);
}

/** That share of a colour, the rest white. */
export function tint(rgb: Rgb, share: number): Rgb {
  return blend(rgb, [255, 255, 255], share);
}

export function blend(front: Rgb, back: Rgb, share: number): Rgb {
  return front.map((channel, i) => channel * share + (back[i] as number) * (1 - share));
}

export function average(colors: readonly Rgb[]): Rgb | undefined {
  if (colors.length === 0) return undefined;
  return [0, 1, 2].map(
    i => colors.reduce((sum, rgb) => sum + (rgb[i] as number), 0) / colors.length,
  );
}

/** A colour with its saturation or its lightness changed; both run from 0 to 1. */
export function changeHsl(
  rgb: Rgb,
  change: { saturation?: (was: number) => number; lightness?: (was: number) => number },
): Rgb {
  const channels = rgb.map(channel => clamp(channel, 0, 255) / 255);
  const least = Math.min(...channels);
  const range = Math.max(...channels) - least;
  const rangeAt = (lightness: number) => 1 - Math.abs(2 * lightness - 1);
  const wasLight = least + range / 2;
  const wasSaturated = range && range / rangeAt(wasLight);
  const lightness = clamp(change.lightness?.(wasLight) ?? wasLight, 0, 1);
  const chroma =
    rangeAt(lightness) * clamp(change.saturation?.(wasSaturated) ?? wasSaturated, 0, 1);
  // The hue is where each channel lies between the least and the greatest: that stays.
  return channels.map(
    channel => 255 * (lightness + chroma * ((range && (channel - least) / range) - 0.5)),
  );
}
