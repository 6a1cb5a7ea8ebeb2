import { Inflate } from "fflate";
import { Failure } from "../failures.ts";
import type { OpenArchive } from "./archive.ts";
import { crc32 } from "./crc32.ts";
import { type DirectoryRecord, directoryRecords } from "./zip-directory.ts";

const stored = 0;
const deflated = 8;

/** A piece inflates to at most a thousand times its size before the declared size is checked again. */
const pieceSize = 16 * 1024;

/**
 * Opens a zip archive with nothing of Node. Only the inflating is the library's: its own reader cuts an entry off
 * at the declared size without a word, and checks no sums.
 */
export const openZipInPage: OpenArchive = async bytes =>
  Array.from(directoryRecords(bytes), record => {
    const name = new TextDecoder().decode(record.name).replaceAll("\\", "/");
    return { name, size: record.size, read: async () => unpack(bytes, record, name) };
  }).filter(({ name }) => !name.endsWith("/"));

function unpack(archive: Uint8Array, record: DirectoryRecord, name: string): Uint8Array {
  const { encrypted, method, offset, packedSize, size, crc } = record;
  if (encrypted) throw new Failure("DAMAGED", `"${name}" in the archive is encrypted.`);
  if (method !== stored && method !== deflated)
    throw new Failure(
      "DAMAGED",
      `"${name}" in the archive uses an unknown compression (${method}).`,
    );
  try {
    const header = new DataView(archive.buffer, archive.byteOffset + offset, 30);
    const start = offset + 30 + header.getUint16(26, true) + header.getUint16(28, true);
    const packed = archive.subarray(start, start + packedSize);
    const content = method === stored ? packed : inflate(packed, size);
    if (content.length !== size || crc32(content) !== crc) throw new Error("The sum is wrong.");
    return content;
  } catch (error) {
    throw new Failure("DAMAGED", `"${name}" in the archive is damaged.`, { cause: error });
  }
}

function inflate(packed: Uint8Array, size: number): Uint8Array {
  const content = new Uint8Array(size);
  let length = 0;
  const stream = new Inflate(piece => {
    // Throws for a piece that goes beyond the declared size.
    content.set(piece, length);
    length += piece.length;
  });
  for (let at = 0; at < packed.length; at += pieceSize)
    stream.push(packed.subarray(at, at + pieceSize), at + pieceSize >= packed.length);
  return content.subarray(0, length);
}
