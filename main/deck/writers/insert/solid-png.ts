import { crc32, deflateSync } from "node:zlib";

const signature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
/** Eight bits for each of red, green and blue; not interlaced. */
const trueColor = Buffer.from([8, 2, 0, 0, 0]);

function bigEndian(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

function pngChunk(type: string, ...pieces: Buffer[]): Buffer {
  const chunk = Buffer.concat([Buffer.from(type, "latin1"), ...pieces]);
  return Buffer.concat([bigEndian(chunk.length - type.length), chunk, bigEndian(crc32(chunk))]);
}

/** A picture of one colour. */
export function solidColorPng(width: number, height: number, rgb: readonly number[]): Uint8Array {
  const row = Buffer.concat([Buffer.alloc(1), Buffer.alloc(width * 3, Buffer.from(rgb))]);
  return Buffer.concat([
    signature,
    pngChunk("IHDR", bigEndian(width), bigEndian(height), trueColor),
    pngChunk("IDAT", deflateSync(Buffer.alloc(height * row.length, row))),
    pngChunk("IEND"),
  ]);
}
