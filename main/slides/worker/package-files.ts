/** A deck's package in its file, as the worker and the host read it: each for itself, and only what it needs. */
import { openZipSource, type SourceEntry } from "../../common/archive/zip.ts";
import type { ByteSource } from "../../common/byte-source.ts";

const mebibyte = 1024 ** 2;
/** What a file may grow by when it is unpacked: pictures and films hardly do. */
const mostGrowth = 512 * mebibyte;
const mostMarkup = 128 * mebibyte;
const mostUnnamed = 64 * 1024;

export async function packageFiles(source: ByteSource): Promise<ReadonlyMap<string, SourceEntry>> {
  const entries = await openZipSource(source, { totalSize: source.size + mostGrowth });
  return new Map(entries.map(entry => [entry.name, entry]));
}

/** Two readings that give the same have seen the same content. */
export function contentsOf(files: ReadonlyMap<string, SourceEntry>): string {
  return Array.from(files.values(), ({ name, size, crc }) => `${size} ${crc} ${name}`).join("\n");
}

/**
 * The parts of a package, for reading its slides. A part may be markup under any name: only those that look like none
 * are shortened, and their paths are given too.
 */
export async function readMarkup(files: ReadonlyMap<string, SourceEntry>) {
  const parts = new Map<string, Uint8Array>();
  const shortened = new Set<string>();
  let size = 0;
  for (const [path, file] of files) {
    const isNamed = /\.(xml|rels|vml|svg)$/i.test(path);
    const isMedia = !isNamed && file.size > mostUnnamed;
    size += isMedia ? 0 : file.size;
    if (size > mostMarkup) throw new Error("pptx: the deck holds too much to be read");
    const bytes = isMedia ? new Uint8Array() : await file.read();
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no XML in UTF-8 holds them
    const isBinary = /[\0-\x08]/.test(Buffer.from(bytes.subarray(0, 64)).toString("latin1"));
    const isShortened = isMedia || (isBinary && !isNamed);
    if (isShortened) shortened.add(path);
    parts.set(path, isShortened ? new Uint8Array() : bytes);
  }
  return { parts, shortened };
}
