/** The formats of pictures: their media types, and how their files begin. */
import { hexDigits } from "./hex-color.ts";

const mediaTypes = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  gif: "image/gif",
  bmp: "image/bmp",
  webp: "image/webp",
  svg: "image/svg+xml",
  tif: "image/tiff",
  tiff: "image/tiff",
} as const;

type Extension = keyof typeof mediaTypes;

/** The media types of the formats that a caller takes, by extension. */
export function pictureTypes<Taken extends Extension>(
  ...extensions: Taken[]
): Readonly<Record<string, (typeof mediaTypes)[Taken]>> {
  return Object.fromEntries(extensions.map(extension => [extension, mediaTypes[extension]]));
}

/** How the first bytes read in hexadecimal. */
const signatures = [
  [/^89504e47/, "png"],
  [/^ffd8ff/, "jpg"],
  [/^47494638/, "gif"],
  [/^424d/, "bmp"],
  [/^52494646.{8}57454250/, "webp"],
  [/^(49492a00|4d4d002a)/, "tiff"],
  [/^01000000.{72}20454d46/, "emf"],
  [/^d7cdc69a/, "wmf"],
] as const;

/** The extension of the format that some bytes begin like; an SVG has no such beginning. */
export function sniffImageExtension(bytes: Uint8Array): (typeof signatures)[number][1] | undefined {
  const head = hexDigits([...bytes.subarray(0, 44)]);
  return signatures.find(([signature]) => signature.test(head))?.[1];
}
