import { crc32, deflateSync } from "node:zlib";

const signature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
const colorTypes = { 3: 2, 4: 6 };

function bigEndian(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

function pngChunk(type: string, ...pieces: Buffer[]): Buffer {
  const chunk = Buffer.concat([Buffer.from(type, "latin1"), ...pieces]);
  return Buffer.concat([bigEndian(chunk.length - type.length), chunk, bigEndian(crc32(chunk))]);
}

/** A PNG of pixels given row by row: a byte each for red, green, blue and, with four channels, opacity. */
export function encodePng(
  width: number,
  height: number,
  pixels: Uint8Array | Uint8ClampedArray,
  channels: 3 | 4,
  packingLevel = 6,
): Buffer {
  const length = width * channels;
  // Each row begins with the number of its filter: none.
  const rows = Buffer.alloc((length + 1) * height);
  for (let y = 0; y < height; y++)
    rows.set(pixels.subarray(y * length, (y + 1) * length), y * (length + 1) + 1);
  const format = Buffer.from([8, colorTypes[channels], 0, 0, 0]);
  return Buffer.concat([
    signature,
    pngChunk("IHDR", bigEndian(width), bigEndian(height), format),
    pngChunk("IDAT", deflateSync(rows, { level: packingLevel })),
    pngChunk("IEND"),
  ]);
}
