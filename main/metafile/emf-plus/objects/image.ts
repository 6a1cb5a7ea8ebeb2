/*
 * Reads an image object as one of three things: pixels ready for a canvas, the bytes of a picture
 * file, or the bytes of a metafile. Rows of pixels are unpacked here, while files are handed on
 * for decoding when the picture is drawn. A picture that cannot be used still gives an object,
 * without content.
 */
import type { Pixels } from "../../canvas/contract.ts";
import type { Fields } from "../../fields.ts";
import { divideByAlpha } from "../../gdi/dib.ts";

export interface ImageObject {
  readonly kind: "plus-image";
  /** Absent for a picture in a form that is not drawn. */
  readonly content?:
    | { readonly pixels: Pixels }
    | { readonly imageData: Uint8Array; readonly isMetafile: boolean };
}

const imageTypes = { bitmap: 1, metafile: 2 };
/**
 * Bounds the memory taken for pixels: 8192 by 8192 at four bytes each is 256 MiB.
 */
const longestSide = 8192;
const pixelFormats = new Map<number, { size: number; alpha?: "straight" | "multiplied" }>([
  [0x00021808, { size: 3 }],
  [0x00022009, { size: 4 }],
  [0x0026200a, { size: 4, alpha: "straight" }],
  [0x000e200b, { size: 4, alpha: "multiplied" }],
]);

export function parseEmfPlusImageObject(data: Fields): ImageObject | undefined {
  if (data.size < 8) return undefined;
  const type = data.u32(4);
  const content =
    (type === imageTypes.bitmap && data.size > 28 && bitmapOf(data)) ||
    (type === imageTypes.metafile && data.size > 16 && metafileOf(data));
  // An object without content still replaces what its id held, so a later draw shows nothing
  // instead of the earlier picture.
  return content ? { kind: "plus-image", content } : { kind: "plus-image" };
}

function metafileOf(data: Fields): ImageObject["content"] {
  const [file, size] = [data.beyond(16), data.u32(12)];
  return size && file.has(0, size)
    ? { imageData: file.bytes(0, size), isMetafile: true }
    : undefined;
}

/** Writers disagree on the number that tells rows of pixels from a picture file: what fits as rows is rows. */
function bitmapOf(data: Fields): ImageObject["content"] {
  const form = data.u32(24);
  // Forms 0 and 1 are both tried as rows. If that fails, 0 gives nothing and 1 is taken for a
  // picture file, as is any higher number.
  const pixels = form < 2 ? pixelsOf(data) : undefined;
  if (pixels) return { pixels };
  return form === 0 ? undefined : { imageData: data.bytes(28, data.size), isMetafile: false };
}

function pixelsOf(image: Fields): Pixels | undefined {
  const [width, height, stride] = [image.i32(8), image.i32(12), image.i32(16)];
  const [format, step] = [pixelFormats.get(image.u32(20)), Math.abs(stride)];
  if (!format || Math.min(width, height) < 1 || Math.max(width, height) > longestSide)
    return undefined;
  // Rows may be padded: 3 pixels of 3 bytes need 9, and a stride of 12 is fine.
  if (step < width * format.size || !image.has(28, step * height)) return undefined;
  const data = new Uint8ClampedArray(width * height * 4);
  for (let y = 0, to = 0; y < height; y++) {
    // A negative stride means the bottom row comes first: with height 2 and stride -12, the top
    // row is read from 40 and the next from 28.
    const row = 28 + step * (stride < 0 ? height - 1 - y : y);
    for (let from = row; from < row + width * format.size; from += format.size) {
      // The file holds blue, green, red; the canvas wants red first.
      data[to++] = image.u8(from + 2);
      data[to++] = image.u8(from + 1);
      data[to++] = image.u8(from);
      data[to++] = format.alpha ? image.u8(from + 3) : 255;
    }
  }
  // Canvas pixel data holds colours that are not multiplied by their alpha.
  if (format.alpha === "multiplied") divideByAlpha(data);
  return { width, height, data };
}
