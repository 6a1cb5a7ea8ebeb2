import { encodePng } from "../../../common/png.ts";

/** A picture of one colour. */
export function solidColorPng(width: number, height: number, rgb: readonly number[]): Uint8Array {
  return encodePng(width, height, Buffer.alloc(width * height * 3, Buffer.from(rgb)), 3);
}
