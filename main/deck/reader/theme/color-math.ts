import { hexColor, hexDigits } from "../../../common/hex-color.ts";
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { Color } from "../../model/index.ts";
import { clamp, thousandthsOf } from "../values.ts";

export type Triple = readonly [number, number, number];

/** Red, green and blue from 0 to 255; digits that cannot be read count as 0. */
export function hexToRgb(color: Color): Triple {
  const first = color.startsWith("#") ? 1 : 0;
  const channel = (at: number) => Number.parseInt(color.slice(at, at + 2), 16) || 0;
  return [channel(first), channel(first + 2), channel(first + 4)];
}

/** A colour from channels of any precision; halves are rounded up. */
export function rgbToHex(rgb: Triple): Color {
  return hexColor(rgb).toUpperCase();
}

/** Hue, saturation and lightness, each from 0 to 1. */
export function rgbToHsl([red, green, blue]: Triple): Triple {
  const r = red / 255;
  const g = green / 255;
  const b = blue / 255;
  const max = Math.max(r, g, b);
  const min = Math.min(r, g, b);
  const l = (max + min) / 2;
  if (max === min) return [0, 0, l];
  const d = max - min;
  const s = l > 0.5 ? d / (2 - max - min) : d / (max + min);
  if (max === r) return [((g - b) / d + (g < b ? 6 : 0)) / 6, s, l];
  if (max === g) return [((b - r) / d + 2) / 6, s, l];
  return [((r - g) / d + 4) / 6, s, l];
}

/** Red, green and blue from 0 to 255, not rounded. */
export function hslToRgb([h, s, l]: Triple): Triple {
  if (s === 0) return [l * 255, l * 255, l * 255];
  const q = l < 0.5 ? l * (1 + s) : l + s - l * s;
  const p = 2 * l - q;
  const channel = (hue: number) => {
    const t = hue < 0 ? hue + 1 : hue > 1 ? hue - 1 : hue;
    if (t < 1 / 6) return (p + (q - p) * 6 * t) * 255;
    if (t < 1 / 2) return q * 255;
    if (t < 2 / 3) return (p + (q - p) * (2 / 3 - t) * 6) * 255;
    return p * 255;
  };
  return [channel(h + 1 / 3), channel(h), channel(h - 1 / 3)];
}

/** The colour made lighter or darker by a factor; never quite white. */
export function scaleLightness(color: Color, factor: number): Color {
  const [h, s, l] = rgbToHsl(hexToRgb(color));
  return rgbToHex(hslToRgb([h, s, clamp(l * factor, 0, 0.97)]));
}

/** `share` of one colour and the rest of another. */
export function mixColors(color: Color, share: number, other: Color): Color {
  const rest = hexToRgb(other);
  const [r, g, b] = hexToRgb(color);
  const mix = (channel: number, i: 0 | 1 | 2) => channel * share + rest[i] * (1 - share);
  return rgbToHex([mix(r, 0), mix(g, 1), mix(b, 2)]);
}

export function mixWithWhite(color: Color, share: number): Color {
  return mixColors(color, share, "#FFFFFF");
}

export function mixWithBlack(color: Color, share: number): Color {
  return mixColors(color, share, "#000000");
}

/**
 * A colour with the transforms written inside its element. They apply in one fixed order, whatever the order
 * written, and nothing is rounded on the way.
 */
export function applyColorTransforms(base: Color, element: XmlElement | undefined): Color {
  let rgb = hexToRgb(base);
  if (!element || element.children.length === 0) return rgbToHex(rgb);
  const given = (transform: string, unit = 100_000) => {
    const value = firstChild(element, transform)?.attributes.val;
    return value === undefined ? undefined : (thousandthsOf(value) ?? 0) / unit;
  };
  const hueOff = given("a:hueOff", 60_000) ?? 0;
  const satOff = given("a:satOff") ?? 0;
  const satMod = given("a:satMod");
  const lumMod = given("a:lumMod");
  const lumOff = given("a:lumOff");
  const shade = given("a:shade");
  const tint = given("a:tint");
  const alpha = given("a:alpha");
  if (hueOff !== 0 || satOff !== 0) {
    const [h, s, l] = rgbToHsl(rgb);
    rgb = hslToRgb([(((h + hueOff / 360) % 1) + 1) % 1, clamp(s + satOff, 0, 1), l]);
  }
  if (satMod !== undefined) {
    const [h, s, l] = rgbToHsl(rgb);
    rgb = hslToRgb([h, clamp(s * satMod, 0, 1), l]);
  }
  if (lumMod !== undefined || lumOff !== undefined) {
    const [h, s, l] = rgbToHsl(rgb);
    rgb = hslToRgb([h, s, clamp(l * (lumMod ?? 1) + (lumOff ?? 0), 0, 1)]);
  }
  if (shade !== undefined) rgb = inLinearLight(rgb, light => light * shade);
  if (tint !== undefined) rgb = inLinearLight(rgb, light => light * tint + (1 - tint));
  const color = rgbToHex(rgb);
  if (alpha === undefined || alpha >= 1) return color;
  return color + hexDigits([alpha * 255]).toUpperCase();
}

function inLinearLight([r, g, b]: Triple, change: (light: number) => number): Triple {
  const channel = (value: number) => 255 * change((Math.max(value, 0) / 255) ** 2.2) ** (1 / 2.2);
  return [channel(r), channel(g), channel(b)];
}
