import { setImmediate as nextTurn } from "node:timers/promises";
import { promisify } from "node:util";
import { constants, crc32, deflateRaw } from "node:zlib";

export type ZipFile = readonly [path: string, data: Uint8Array];

/** A file as an archive stores it. */
export interface PackedEntry {
  readonly path: string;
  /** 0: as it is; 8: deflated. */
  readonly method: number;
  readonly data: Uint8Array;
  /** Size and checksum of the content when it is unpacked. */
  readonly size: number;
  readonly crc: number;
}

const deflateElsewhere = promisify(deflateRaw);

/** How many files are packed ahead of the one that is being written. */
const ahead = 8;

/** How many bytes are summed before others get their turn. */
const atOnce = 16 * 1024 ** 2;

/** How many bytes one thread deflates at a time. */
const stretch = 2 * 1024 ** 2;

/** What the fields of a plain archive can count. */
const most = { files: 0xffff, bytes: 0xffff_fffe };

/**
 * A zip archive of the given files, in the given order, piece by piece. `compress` says which paths are deflated; the
 * others, such as pictures that are compressed already, are handed on as they are. Sizes and checksums stand in front
 * of the data, where programs that read from a stream need them. A file that is packed already is copied.
 */
export async function* zipStream(
  files: Iterable<ZipFile | PackedEntry>,
  compress: (path: string) => boolean = () => true,
): AsyncIterable<Uint8Array> {
  const all = [...files];
  if (all.length > most.files)
    throw new Error(`An archive cannot hold more than ${most.files} files.`);
  const start = (file: ZipFile | PackedEntry) => {
    const packing = "crc" in file ? Promise.resolve(file) : pack(file, compress(file[0]));
    // Awaited in its turn; until then a failure is nobody's fault.
    packing.catch(() => {});
    return packing;
  };
  const queue = all.slice(0, ahead).map(start);
  const directory: Buffer[] = [];
  const now = new Date();
  let offset = 0;
  for (let next = ahead; queue.length > 0; next++) {
    const file = await (queue.shift() as Promise<PackedEntry>);
    queue.push(...all.slice(next, next + 1).map(start));
    const name = Buffer.from(file.path);
    const fields = sharedFields(file, name, now);
    const header = Buffer.concat([long(0x0403_4b50), fields, name]);
    directory.push(long(0x0201_4b50), short(20), fields, Buffer.alloc(10), long(offset), name);
    offset += header.length + file.data.length;
    if (offset > most.bytes) throw new Error("An archive cannot be larger than 4 GB.");
    yield header;
    yield file.data;
  }
  const listing = Buffer.concat(directory);
  const count = short(all.length);
  yield Buffer.concat([
    listing,
    long(0x0605_4b50),
    long(0),
    count,
    count,
    long(listing.length),
    long(offset),
    short(0),
  ]);
}

/** A file in the form in which an archive stores it. */
export async function pack([path, data]: ZipFile, deflated: boolean): Promise<PackedEntry> {
  if (/^([a-z]:|\/)|(^|\/)\.\.(\/|$)|\\|^$/i.test(path))
    throw new Error(`"${path}" is no path for an archive.`);
  const [packed, crc] = await Promise.all([deflated ? deflate(data) : data, checksum(data)]);
  return { path, method: deflated ? 8 : 0, data: packed, size: data.length, crc };
}

/** Stretches that are deflated apart make one stream as long as only the last is finished. */
async function deflate(data: Uint8Array): Promise<Uint8Array> {
  if (data.length <= stretch) return deflateElsewhere(data);
  const packed: Buffer[] = [];
  let next = 0;
  const work = async () => {
    for (let i = next++; i * stretch < data.length; i = next++) {
      const end = (i + 1) * stretch;
      const finishFlush = end < data.length ? constants.Z_SYNC_FLUSH : constants.Z_FINISH;
      packed[i] = await deflateElsewhere(data.subarray(i * stretch, end), { finishFlush });
    }
  };
  // Node has four threads for this and for all work on files.
  await Promise.all([work(), work(), work()]);
  return Buffer.concat(packed);
}

async function checksum(data: Uint8Array): Promise<number> {
  let crc = 0;
  for (let at = 0; at < data.length; at += atOnce) {
    if (at > 0) await nextTurn();
    crc = crc32(data.subarray(at, at + atOnce), crc);
  }
  return crc;
}

/** What a file's own header and its line in the directory say alike. */
function sharedFields({ method, data, size, crc }: PackedEntry, name: Buffer, now: Date): Buffer {
  const [version, utf8Names] = [20, 0x800];
  const time = (now.getHours() << 11) | (now.getMinutes() << 5) | (now.getSeconds() >> 1);
  const day =
    (Math.max(now.getFullYear() - 1980, 0) << 9) | ((now.getMonth() + 1) << 5) | now.getDate();
  return Buffer.concat([
    ...[version, utf8Names, method, time, day].map(short),
    ...[crc, data.length, size].map(long),
    ...[name.length, 0].map(short),
  ]);
}

function short(value: number): Buffer {
  return Buffer.from([value, value >>> 8]);
}

function long(value: number): Buffer {
  return Buffer.from([value, value >>> 8, value >>> 16, value >>> 24]);
}
