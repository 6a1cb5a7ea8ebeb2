/** The commands that treat a workbook as an archive of files, whatever these hold. */
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { unpackStream } from "../../main/common/archive/zip.ts";
import { type PackedEntry, pack, zipStream } from "../../main/common/archive/zip-stream.ts";
import type { ArchiveEntry, ArgsOf } from "../../main/sheets/sidecar/protocol.ts";
import { readArchive } from "./package/package.ts";

const listing = (archive: ReadonlyMap<string, PackedEntry>): ArchiveEntry[] =>
  Array.from(archive.values(), ({ path, crc, data, size }) => ({
    name: path,
    crc32: crc,
    compressedSize: data.length,
    uncompressedSize: size,
  }));

/**
 * Gives the entries in the order of the names asked for and leaves out names that the archive
 * lacks, without an error. Files are therefore numbered by what was found: of "a", "absent" and
 * "b", the last becomes entry-1.
 */
async function entriesNamed(path: string, names: readonly string[]): Promise<PackedEntry[]> {
  const archive = await readArchive(path);
  return names.flatMap(name => archive.get(name) ?? []);
}

export async function archiveManifest({ path }: ArgsOf<"archive_manifest">) {
  return { entries: listing(await readArchive(path)) };
}

/** The files are numbered: a name from an archive never decides where something is written. */
export async function readEntries({ path, entries, outputDir }: ArgsOf<"read_entries">) {
  const written = [];
  for (const [i, entry] of (await entriesNamed(path, entries)).entries()) {
    const file = join(outputDir, `entry-${i}.bin`);
    await writeFile(file, unpackStream(entry));
    written.push({ name: entry.path, path: file });
  }
  return { entries: written };
}

export async function scanEntries({ path, entries, needle }: ArgsOf<"scan_entries">) {
  const matches = [];
  for (const entry of await entriesNamed(path, entries))
    if (await contains(entry, Buffer.from(needle))) matches.push(entry.path);
  return { matches };
}

/**
 * Searches bytes as they are unpacked, so that a large entry need not be held whole.
 */
async function contains(entry: PackedEntry, needle: Buffer): Promise<boolean> {
  let seen = Buffer.alloc(0);
  for await (const piece of unpackStream(entry)) {
    // The end of what was seen is kept, as many bytes as the needle has, so a match split between
    // pieces is still found. With a needle of 8 bytes and pieces of 3, the buffer grows to 9 bytes
    // and then stays at 11.
    seen = Buffer.concat([seen.subarray(Math.max(0, seen.length - needle.length)), piece]);
    if (seen.includes(needle)) return true;
  }
  // An empty needle is in every entry, also in one that yields no piece at all.
  return needle.length === 0;
}

/** The entries after the save are read back from the file that was written. */
export async function saveArchive(request: ArgsOf<"save_archive">) {
  const { sourcePath, targetPath, replacements, removals, additions } = request;
  const source = await readArchive(sourcePath);
  // Names are checked and contents packed before the target is opened, so a request refused here
  // leaves no file behind.
  for (const { name } of replacements)
    if (!source.has(name)) throw new Error(`Workbook is missing ${name}.`);
  for (const { name } of additions)
    if (source.has(name)) throw new Error(`The workbook already has ${name}.`);
  // A copy, because the source is still listed as it was before the save. Untouched entries go
  // over in their packed form.
  const target = new Map(source);
  for (const name of removals) target.delete(name);
  // Setting a name that the map has keeps its place, and a new name goes to the end. Removals come
  // first, so a name both removed and replaced is written, at the end.
  for (const { name, contentPath } of [...replacements, ...additions])
    target.set(name, await pack([name, await readFile(contentPath)], true));
  try {
    await writeFile(targetPath, zipStream(target.values()), { flag: "wx" });
  } catch (error) {
    // With EEXIST the file was there before and must stay. After another failure, what was written
    // so far is removed.
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") await rm(targetPath, { force: true });
    throw error;
  }
  return { beforeEntries: listing(source), afterEntries: listing(await readArchive(targetPath)) };
}
