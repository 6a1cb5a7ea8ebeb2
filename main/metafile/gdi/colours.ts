import { hexColor } from "../../common/hex-color.ts";
import { clamp } from "../../common/values.ts";
import type { Fields } from "../fields.ts";

export const transparent = "rgba(0,0,0,0)";

/** The colour of the red, green and blue bytes at an offset. */
export function colorRefToHex(data: Fields, at: number): string {
  return hexColor([data.u8(at), data.u8(at + 1), data.u8(at + 2)]);
}

/** Of a colour written "#rrggbb". */
export function invertColor(colour: string): string {
  return `#${(Number.parseInt(colour.slice(1), 16) ^ 0xffffff).toString(16).padStart(6, "0")}`;
}

/** The colour at a share of the way between two that are written alpha, red, green, blue from the top byte. */
export function mixArgb(from: number, to: number, share: number): string {
  const t = clamp(share, 0, 1);
  const channel = (shift: number) => {
    const [one, other] = [(from >>> shift) & 0xff, (to >>> shift) & 0xff];
    return Math.round(one + (other - one) * t);
  };
  return `rgba(${channel(16)},${channel(8)},${channel(0)},${(channel(24) / 255).toFixed(3)})`;
}

export function argbToRgba(argb: number): string {
  return mixArgb(argb, argb, 0);
}
