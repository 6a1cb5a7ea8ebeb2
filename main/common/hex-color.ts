import { clamp } from "./values.ts";

/** Two digits in lower case for each channel, which is rounded and kept within a byte. */
export function hexDigits(channels: readonly number[]): string {
  let digits = "";
  for (const channel of channels) {
    const byte = clamp(Math.round(channel) || 0, 0, 255);
    digits += byte.toString(16).padStart(2, "0");
  }
  return digits;
}

/** "#rrggbb" of red, green and blue from 0 to 255. */
export function hexColor(channels: readonly number[]): string {
  return `#${hexDigits(channels)}`;
}

/** Apart by so much, the channels of a colour show one. Many pages write their text in greys with a tint. */
const TINT = 40;

/** Whether "#rrggbb" is a colour, and no black, grey or white. */
export function isTinted(hex: string): boolean {
  const channels = [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16));
  return Math.max(...channels) - Math.min(...channels) >= TINT;
}
