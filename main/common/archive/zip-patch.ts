import type { Deflated } from "./packed-text.ts";
import { type DirectoryRecord, directoryRecords } from "./zip-directory.ts";

type Packed = Pick<DirectoryRecord, "name" | "method"> & Deflated;

/** What a file is to hold. */
export type Content = string | Uint8Array<ArrayBuffer> | Deflated;

const deflated = 8;
const namesInUtf8 = 0x800;
/** The first of January 1980, the earliest day of the format. */
const day = 0x21;

/**
 * An archive with some files replaced or added, with nothing of Node. All others keep their place and are copied
 * without being unpacked, so a save costs only what has changed.
 */
export async function patchZip(
  archive: Uint8Array,
  files: ReadonlyMap<string, Content>,
): Promise<Uint8Array<ArrayBuffer>> {
  const entries = new Map<string, Packed>();
  for (const record of directoryRecords(archive)) {
    const header = new DataView(archive.buffer, archive.byteOffset + record.offset, 30);
    const start = record.offset + 30 + header.getUint16(26, true) + header.getUint16(28, true);
    const path = new TextDecoder().decode(record.name).replaceAll("\\", "/");
    entries.set(path, { ...record, data: [archive.subarray(start, start + record.packedSize)] });
  }
  for (const [path, content] of files) {
    const file =
      typeof content === "string" || content instanceof Uint8Array ? await pack(content) : content;
    entries.set(path, { ...file, name: new TextEncoder().encode(path), method: deflated });
  }
  return archiveOf([...entries.values()]);
}

/** A gzip stream is the same deflated data between ten bytes of head and its sum and size. */
async function pack(content: string | Uint8Array<ArrayBuffer>): Promise<Deflated> {
  const stream = new CompressionStream("gzip");
  const writer = stream.writable.getWriter();
  const bytes = typeof content === "string" ? new TextEncoder().encode(content) : content;
  const [packed] = await Promise.all([
    new Response(stream.readable).arrayBuffer(),
    writer.write(bytes),
    writer.close(),
  ]);
  return {
    crc: new DataView(packed).getUint32(packed.byteLength - 8, true),
    size: bytes.length,
    data: [new Uint8Array(packed).subarray(10, -8)],
  };
}

const lengthOf = (pieces: readonly ArrayLike<number>[]) =>
  pieces.reduce((sum, { length }) => sum + length, 0);
const short = (value: number) => [value & 0xff, (value >>> 8) & 0xff];
const word = (value: number) => [...short(value), ...short(value >>> 16)];

function archiveOf(entries: readonly Packed[]): Uint8Array<ArrayBuffer> {
  const pieces: ArrayLike<number>[] = [];
  const directory: number[] = [];
  let offset = 0;
  for (const { name, method, crc, size, data } of entries) {
    const about = [
      ...[20, namesInUtf8, method, 0, day].flatMap(short),
      ...[crc, lengthOf(data), size].flatMap(word),
      ...[name.length, 0].flatMap(short),
    ];
    const header = [...word(0x04034b50), ...about, ...name];
    directory.push(
      ...word(0x02014b50),
      ...short(20),
      ...about,
      ...Array(10).fill(0),
      ...word(offset),
      ...name,
    );
    pieces.push(header, ...data);
    offset += header.length + lengthOf(data);
  }
  const counts = [0, 0, entries.length, entries.length].flatMap(short);
  pieces.push(directory, [
    ...word(0x06054b50),
    ...counts,
    ...word(directory.length),
    ...word(offset),
    0,
    0,
  ]);
  const bytes = new Uint8Array(lengthOf(pieces));
  let at = 0;
  for (const piece of pieces) {
    bytes.set(piece, at);
    at += piece.length;
  }
  return bytes;
}
