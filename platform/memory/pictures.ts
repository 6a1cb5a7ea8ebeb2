/*
 * Stands in for image decoding: it reads only width and height from a file's head and answers with
 * a black picture of that size. Thumbnails take the same path, then shrink the shape to fit. No
 * pixels exist until `png` is called, which builds the file by hand.
 */
import { readFile } from "node:fs/promises";
import { crc32, deflateSync } from "node:zlib";
import type { Images, Picture } from "../index.ts";

/** Pictures have the size that their heads tell, and are black. */
export const memoryImages: Images = {
  async decode(source) {
    try {
      const size = sizeOf(
        typeof source === "string" ? await readFile(source) : Buffer.from(source),
      );
      return size && blackPicture(...size);
    } catch {
      // A file that cannot be read and a head cut short both throw, and end here as no picture.
      return undefined;
    }
  },
  async thumbnail(path, width, height) {
    const picture = await memoryImages.decode(path);
    return picture && within(picture, width, height).png();
  },
};

/** A black picture of the same shape that is no larger than the given size. */
export function within(shape: { width: number; height: number }, width: number, height: number) {
  // The 1 keeps small pictures from growing. For 400 by 300 within 100 by 100 the scale is 0.25,
  // giving 100 by 75.
  const scale = Math.min(1, width / shape.width, height / shape.height);
  return blackPicture(shape.width * scale, shape.height * scale);
}

export function blackPicture(exactWidth: number, exactHeight: number): Picture {
  // A very flat shape could round to 0, so each side stays at least 1.
  const width = Math.max(1, Math.round(exactWidth));
  const height = Math.max(1, Math.round(exactHeight));
  return {
    width,
    height,
    png: async () => blackPng(width, height),
    resize: async to => blackPicture(to, (height * to) / width),
  };
}

function sizeOf(bytes: Buffer): [number, number] | undefined {
  const has = (mark: string, at = 0) => bytes.toString("latin1", at, at + mark.length) === mark;
  if (has("\x89PNG")) return [bytes.readUInt32BE(16), bytes.readUInt32BE(20)];
  if (has("GIF8")) return [bytes.readUInt16LE(6), bytes.readUInt16LE(8)];
  // A BMP stores a negative height when its rows run from the top down.
  if (has("BM")) return [bytes.readInt32LE(18), Math.abs(bytes.readInt32LE(22))];
  if (has("WEBPVP8X", 8)) return [bytes.readUIntLE(24, 3) + 1, bytes.readUIntLE(27, 3) + 1];
  if (has("WEBPVP8 ", 8)) return [bytes.readUInt16LE(26) & 0x3fff, bytes.readUInt16LE(28) & 0x3fff];
  if (has("WEBPVP8L", 8)) {
    // Width and height lie in 14 bits each, lowest first, both stored less one.
    const bits = bytes.readUInt32LE(21);
    return [(bits & 0x3fff) + 1, ((bits >> 14) & 0x3fff) + 1];
  }
  if (!has("\xff\xd8")) return undefined;
  const frames = [0xc0, 0xc1, 0xc2];
  let at = 2;
  // A segment's length counts its own two bytes but not the two of its marker, hence the 2 added.
  // Running off the end throws, which `decode` catches.
  while (!frames.includes(bytes.readUInt8(at + 1))) at += 2 + bytes.readUInt16BE(at + 2);
  // A JPEG frame gives the height before the width.
  return [bytes.readUInt16BE(at + 7), bytes.readUInt16BE(at + 5)];
}

function blackPng(width: number, height: number): Uint8Array {
  const number = (value: number) => Buffer.from(value.toString(16).padStart(8, "0"), "hex");
  const chunk = (name: string, ...data: Uint8Array[]) => {
    const named = Buffer.concat([Buffer.from(name), ...data]);
    // The length counts the data alone, while the checksum covers the name too.
    return [number(named.length - name.length), named, number(crc32(named))];
  };
  const eightBitsOfGrey = Uint8Array.of(8, 0, 0, 0, 0);
  // Each row begins with a filter byte, so 3 by 2 pixels take 8 zero bytes before compression.
  return new Uint8Array(
    Buffer.concat([
      Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
      ...chunk("IHDR", number(width), number(height), eightBitsOfGrey),
      ...chunk("IDAT", deflateSync(Buffer.alloc((width + 1) * height))),
      ...chunk("IEND"),
    ]),
  );
}
