import { setImmediate as nextTurn } from "node:timers/promises";
import { promisify } from "node:util";
import { crc32, createInflateRaw, inflateRaw, inflateRawSync } from "node:zlib";
import type { ZipFile as OpenedZip, RandomAccessReader as Reader } from "yauzl";
import { type ByteSource, inBlocks } from "../byte-source.ts";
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

/** `crc` is the checksum of the content, as the archive's directory declares it. */
export interface SourceEntry extends ArchiveEntry {
  readonly crc: number;
}

/**
 * The files of an archive that is not in memory, in the order of its directory: only what is read of them is fetched.
 * Beyond the limits it fails as `readZip` does.
 */
export async function openZipSource(
  source: ByteSource,
  limits: Partial<ZipLimits> = {},
): Promise<SourceEntry[]> {
  const entries: SourceEntry[] = [];
  const listed = withinLimits(listSource(inBlocks(source)), { ...defaultLimits, ...limits });
  for await (const { path, size, crc, pack } of listed)
    entries.push({ name: path, size, crc, read: async () => unpack(await pack()) });
  return entries;
}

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
  for await (const { pack } of withinLimits(listEntries(bytes), limits)) packed.push(await pack());
  return packed;
}

/** `pack` finds the bytes of an entry. */
interface Listed {
  readonly path: string;
  readonly size: number;
  readonly packedSize: number;
  readonly crc: number;
  pack(): Promise<PackedEntry>;
}

async function* withinLimits(listed: AsyncIterable<Listed>, limits: ZipLimits) {
  let [count, total] = [0, 0];
  for await (const entry of listed) {
    const { path, size, packedSize } = entry;
    total += size;
    if (++count > limits.entries)
      throw new ZipLimitError("entries", `The archive holds more than ${limits.entries} files.`);
    if (size > limits.entrySize || size > packedSize * greatestRatio + smallEntry)
      throw new ZipLimitError("entrySize", `"${path}" in the archive is too large.`);
    if (total > limits.totalSize)
      throw new ZipLimitError("totalSize", "The archive is too large when unpacked.");
    yield entry;
  }
}

async function* listEntries(bytes: Uint8Array): AsyncGenerator<Listed> {
  const { fromBufferPromise } = await import("yauzl");
  const whole = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const archive = whole.subarray(0, endOfArchive(whole, whole.length));
  const zip = await fromBufferPromise(archive, { lazyEntries: true });
  yield* entriesOf(zip, async (start, end) => archive.subarray(start, end));
}

async function* listSource(source: ByteSource): AsyncGenerator<Listed> {
  const { fromRandomAccessReaderPromise, RandomAccessReader } = await import("yauzl");
  class SourceReader extends RandomAccessReader {
    override read(...[buffer, offset, length, position, done]: Parameters<Reader["read"]>) {
      source.read(buffer.subarray(offset, offset + length), position).then(() => done(null), done);
    }
  }
  const take = async (start: number, end: number) => {
    const piece = Buffer.allocUnsafeSlow(end - start);
    await source.read(piece, start);
    return piece;
  };
  const tail = await take(Math.max(0, source.size - longestTail), source.size);
  const zip = await fromRandomAccessReaderPromise(
    new SourceReader(),
    endOfArchive(tail, source.size),
    { lazyEntries: true },
  );
  let left = source.size;
  for await (const entry of entriesOf(zip, take)) {
    left -= entry.packedSize;
    // Each would be fetched: together they could take for ever.
    if (left < 0) throw new Failure("DAMAGED", "The files in the archive overlap.");
    yield entry;
  }
}

/** The files that an archive's directory names. */
async function* entriesOf(
  zip: OpenedZip,
  take: (start: number, end: number) => Promise<Buffer>,
): AsyncGenerator<Listed> {
  for await (const entry of zip.eachEntry()) {
    const {
      fileName: path,
      uncompressedSize: size,
      compressedSize: packedSize,
      crc32: crc,
    } = entry;
    if (path.endsWith("/")) continue;
    const pack = async (): Promise<PackedEntry> => {
      if (entry.isEncrypted())
        throw new Failure("DAMAGED", `"${path}" in the archive is encrypted.`);
      const { fileDataStart } = await zip.readLocalFileHeaderPromise(entry, { minimal: true });
      const data = await take(fileDataStart, fileDataStart + packedSize);
      return { path, method: entry.compressionMethod, data, size, crc };
    };
    yield { path, size, packedSize, crc, pack };
  }
}

const longestTail = 2 ** 17;

/** Where an archive ends, given its tail and its size: mail programs and servers append to it, often a line feed. */
function endOfArchive(tail: Buffer, size: number): number {
  const recordSize = 22;
  const start = Math.max(0, tail.length - longestTail);
  const found = tail.subarray(start).lastIndexOf("PK\x05\x06", -recordSize, "latin1");
  if (found < 0 || tail.length < recordSize) return size;
  const commentLength = tail.readUInt16LE(start + found + recordSize - 2);
  const end = start + found + recordSize + commentLength;
  return Math.min(size - tail.length + end, size);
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
