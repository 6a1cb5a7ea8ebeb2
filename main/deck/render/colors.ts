import { hexColor, hexDigits } from "../../common/hex-color.ts";

export type Rgb = readonly [red: number, green: number, blue: number];

/** The channels of "#RRGGBB" or "rgb(…)", with or without alpha; grey for anything else. */
export function parseRgb(color: string): Rgb {
  const hex = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})(?:[\da-f]{2})?$/i.exec(color);
  const found = hex ?? /rgba?\((\d+)[,\s]+(\d+)[,\s]+(\d+)/.exec(color);
  const channel = (i: number) => (found ? Number.parseInt(found[i] ?? "", hex ? 16 : 10) : 128);
  return [channel(1), channel(2), channel(3)];
}

/** From 0 to 1. */
export function colorAlpha(color: string): number {
  return color.length === 9 ? Number.parseInt(color.slice(7), 16) / 255 : 1;
}

/** The colour made fainter by a factor below 1. */
export function scaleColorAlpha(color: string, factor: number): string {
  if (factor >= 1) return color;
  return color.slice(0, 7) + hexDigits([colorAlpha(color) * factor * 255]).toUpperCase();
}

/** An opaque colour made darker or lighter; any other stays. */
export function scaleChannels(color: string, factor: number): string {
  return /^#[\da-f]{6}$/i.test(color) ? hexColor(parseRgb(color).map(c => c * factor)) : color;
}

export function rgbaOf(color: string, alpha: number): string {
  return /^#[\da-f]{6}/i.test(color) ? `rgba(${parseRgb(color).join(", ")}, ${alpha})` : color;
}
