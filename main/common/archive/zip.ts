import { setImmediate as nextTurn } from "node:timers/promises";
import { promisify } from "node:util";
import { crc32, createInflateRaw, inflateRaw, inflateRawSync } from "node:zlib";
import { Failure } from "../failures.ts";
import { errorMessage } from "../loose-values.ts";
import type { ArchiveEntry, OpenArchive } from "./archive.ts";
import { type PackedEntry, type ZipFile, zipStream } from "./zip-stream.ts";

/** What an archive may cost before any of it is inflated; sizes in bytes. */
export interface ZipLimits {
  readonly entries: number;
  readonly entrySize: number;
  readonly totalSize: number;
}

/** An archive beyond a limit; `limit` names which one, so that a caller can say it in its own words. */
export class ZipLimitError extends Failure {
  readonly limit: keyof ZipLimits;
  constructor(limit: keyof ZipLimits, message: string) {
    super("TOO_HEAVY", message);
    this.limit = limit;
  }
}

const defaultLimits: ZipLimits = { entries: 65_535, entrySize: 2 ** 30, totalSize: 2 ** 31 };

/** DEFLATE cannot shrink data further than about 1 : 1032; an entry that claims more is forged. */
const greatestRatio = 1_100;

/** Below this size a trip to another thread costs more than the inflating. */
const smallEntry = 64 * 1024;

/** The most that a stream hands on at a time. */
const pieceSize = 512 * 1024;

/** How many entries are unpacked before others get their turn. */
const atOnce = 100;

const stored = 0;
const deflated = 8;
const inflateElsewhere = promisify(inflateRaw) as unknown as (
  data: Uint8Array,
  options: { maxOutputLength: number },
) => Promise<Buffer>;

/**
 * The files of a zip archive by path, in the order of its directory; folders are left out. Fails on bytes that
 * are no archive, on damaged, encrypted or unsafely named entries, and beyond the limits. Entries stored without
 * compression are views of `bytes`.
 */
export async function readZip(
  bytes: Uint8Array,
  limits: Partial<ZipLimits> = {},
): Promise<Map<string, Uint8Array>> {
  const packed = await readDirectory(bytes, { ...defaultLimits, ...limits });
  const files = new Map<string, Uint8Array>();
  for (let i = 0; i < packed.length; i += atOnce) {
    const some = packed.slice(i, i + atOnce);
    const contents = await Promise.all(some.map(unpack));
    for (const [k, { path }] of some.entries()) files.set(path, contents[k] as Uint8Array);
    await nextTurn();
  }
  return files;
}

/** Whether some bytes begin like an archive. */
export function isZipBytes(bytes: Uint8Array): boolean {
  return Buffer.from("PK\x03\x04").equals(bytes.subarray(0, 4));
}

/** Opens an archive whose entries are unpacked only when they are read. The caller sets the limits. */
export const openZip: OpenArchive = async bytes => {
  const entries: ArchiveEntry[] = [];
  try {
    for await (const { path, size, pack } of listEntries(bytes))
      entries.push({ name: path, size, read: async () => unpack(await pack()) });
  } catch (cause) {
    const message = `This is not a zip archive, or it is damaged (${errorMessage(cause)})`;
    throw new Failure("DAMAGED", message, { cause });
  }
  return entries;
};

/** The files of an archive in their stored form, as views of `bytes`: to be streamed, or handed to `zipStream`. */
export function packedEntries(bytes: Uint8Array): Promise<PackedEntry[]> {
  return readDirectory(bytes, { ...defaultLimits, entrySize: 2 ** 32 - 2, totalSize: 2 ** 34 });
}

/** The content of an entry, piece by piece. Damage is told at the latest when the last piece has been taken. */
export async function* unpackStream(entry: PackedEntry): AsyncGenerator<Buffer> {
  const { path, method, data, size, crc } = entry;
  if (method !== deflated || size < smallEntry) {
    const content = await unpack(entry);
    for (let at = 0; at < size; at += pieceSize)
      yield Buffer.from(content.buffer, content.byteOffset + at, Math.min(pieceSize, size - at));
    return;
  }
  const seen = { size: 0, crc: 0 };
  try {
    for await (const piece of createInflateRaw({ chunkSize: pieceSize }).end(data)) {
      seen.size += piece.length;
      if (seen.size > size) break;
      seen.crc = crc32(piece, seen.crc);
      yield piece;
    }
  } catch (cause) {
    throw new Failure("DAMAGED", `"${path}" in the archive is damaged.`, { cause });
  }
  if (seen.size !== size || seen.crc !== crc)
    throw new Failure("DAMAGED", `"${path}" in the archive is damaged.`);
}

async function readDirectory(bytes: Uint8Array, limits: ZipLimits): Promise<PackedEntry[]> {
  const packed: PackedEntry[] = [];
  let total = 0;
  for await (const { path, size, packedSize, pack } of listEntries(bytes)) {
    total += size;
    if (packed.length >= limits.entries)
      throw new ZipLimitError("entries", `The archive holds more than ${limits.entries} files.`);
    if (size > limits.entrySize || size > packedSize * greatestRatio + smallEntry)
      throw new ZipLimitError("entrySize", `"${path}" in the archive is too large.`);
    if (total > limits.totalSize)
      throw new ZipLimitError("totalSize", "The archive is too large when unpacked.");
    packed.push(await pack());
  }
  return packed;
}

/** The files that an archive's directory names; `pack` finds the bytes of one. */
async function* listEntries(bytes: Uint8Array) {
  const { fromBufferPromise } = await import("yauzl");
  const archive = upToEndRecord(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength));
  const zip = await fromBufferPromise(archive, { lazyEntries: true });
  for await (const entry of zip.eachEntry()) {
    const { fileName: path, uncompressedSize: size, compressedSize: packedSize } = entry;
    if (path.endsWith("/")) continue;
    const pack = async (): Promise<PackedEntry> => {
      if (entry.isEncrypted())
        throw new Failure("DAMAGED", `"${path}" in the archive is encrypted.`);
      const { fileDataStart } = await zip.readLocalFileHeaderPromise(entry, { minimal: true });
      const data = archive.subarray(fileDataStart, fileDataStart + packedSize);
      return { path, method: entry.compressionMethod, data, size, crc: entry.crc32 };
    };
    yield { path, size, packedSize, pack };
  }
}

/** The archive without what mail programs and servers append to it, often a line feed. */
function upToEndRecord(archive: Buffer): Buffer {
  const recordSize = 22;
  const tail = Math.max(0, archive.length - 2 ** 17);
  const found = archive.subarray(tail).lastIndexOf("PK\x05\x06", -recordSize, "latin1");
  if (found < 0 || archive.length < recordSize) return archive;
  const commentLength = archive.readUInt16LE(tail + found + recordSize - 2);
  return archive.subarray(0, tail + found + recordSize + commentLength);
}

async function unpack({ path, method, data, size, crc }: PackedEntry): Promise<Uint8Array> {
  const content = method === deflated ? await inflate(path, data, size) : data;
  if (method !== deflated && method !== stored)
    throw new Failure(
      "DAMAGED",
      `"${path}" in the archive uses an unknown compression (${method}).`,
    );
  if (content.length !== size || crc32(content) !== crc)
    throw new Failure("DAMAGED", `"${path}" in the archive is damaged.`);
  return content;
}

async function inflate(path: string, data: Uint8Array, size: number): Promise<Uint8Array> {
  // One byte more than declared: an entry that goes on is told apart from one that ends there.
  const options = { maxOutputLength: size + 1 };
  try {
    return size < smallEntry
      ? inflateRawSync(data, options)
      : await inflateElsewhere(data, options);
  } catch (error) {
    throw new Failure("DAMAGED", `"${path}" in the archive is damaged.`, { cause: error });
  }
}

/** The archive of `zipStream` as bytes. */
export async function writeZip(
  files: Iterable<ZipFile>,
  compress?: (path: string) => boolean,
): Promise<Uint8Array> {
  return Buffer.concat(await Array.fromAsync(zipStream(files, compress)));
}
