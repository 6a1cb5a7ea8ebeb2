/** What the bytes of a picture tell without being decoded. */

import { pictureTypes, sniffImageExtension } from "../../common/picture-types.ts";
import { lookup } from "../../common/values.ts";

const IMAGE_MIME_BY_EXT = {
  ...pictureTypes("png", "jpg", "jpeg", "gif", "bmp", "webp", "svg", "tif", "tiff"),
  emf: "image/x-emf",
  wmf: "image/x-wmf",
};

export const asBuffer = (bytes: Uint8Array) =>
  Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);

export const extensionOf = (path: string) => path.slice(path.lastIndexOf(".") + 1).toLowerCase();

/** The bytes decide; the name only where they say nothing. */
export function mimeForImage(path: string, bytes: Uint8Array): string {
  return lookup(IMAGE_MIME_BY_EXT, sniffImageExtension(bytes) ?? extensionOf(path)) ?? "image/png";
}

const orientationTag = 274;
const [exifMarker, startOfScan, endOfImage] = [0xe1, 0xda, 0xd9];

/** A JPEG that a browser does not turn, as a slide shows it: the same bytes, or a copy with another tag. */
export function normalizeJpegOrientation(bytes: Uint8Array): Uint8Array {
  const file = asBuffer(bytes);
  const exif = exifSpan(file);
  const order = exif && file.toString("latin1", exif.start, exif.start + 2);
  if (!exif || exif.end - exif.start < 8 || (order !== "II" && order !== "MM")) return bytes;
  const little = order === "II";
  const view = new DataView(file.buffer, file.byteOffset, exif.end);
  const directory = exif.start + view.getUint32(exif.start + 4, little);
  if (directory + 2 > exif.end) return bytes;
  const end = Math.min(directory + 2 + 12 * view.getUint16(directory, little), exif.end);
  for (let entry = directory + 2; entry + 12 <= end; entry += 12) {
    if (view.getUint16(entry, little) !== orientationTag) continue;
    if (view.getUint16(entry + 8, little) <= 1) break;
    const copy = new Uint8Array(bytes);
    new DataView(copy.buffer).setUint16(entry + 8, 1, little);
    return copy;
  }
  return bytes;
}

/** Where the first Exif segment has its TIFF data. */
function exifSpan(file: Buffer): { start: number; end: number } | undefined {
  if (file[0] !== 0xff || file[1] !== 0xd8) return undefined;
  for (let at = 2; at + 4 <= file.length && file[at] === 0xff; ) {
    const marker = file[at + 1];
    const end = at + 2 + file.readUInt16BE(at + 2);
    if (marker === startOfScan || marker === endOfImage || end < at + 4 || end > file.length) break;
    if (marker === exifMarker && file.toString("latin1", at + 4, at + 10) === "Exif\0\0")
      return { start: at + 10, end };
    at = end;
  }
  return undefined;
}
