/*
 * Writes archives and reads them back in two ways, whole from memory and piece by piece through a
 * byte source, and expects the same order, content and refusals from both. Refusals come from
 * tightened limits or altered bytes. The last test gives packed entries with false declarations
 * straight to the stream.
 */
import { expect, test } from "vitest";
import { bytesSource } from "../byte-source.ts";
import {
  openZipSource,
  packedEntries,
  readZip,
  unpackStream,
  writeZip,
  ZipLimitError,
  type ZipLimits,
} from "./zip.ts";

const text = (value: string) => new TextEncoder().encode(value);
/** As `readZip`, for an archive that is read piece by piece. */
async function readPieces(bytes: Uint8Array, limits?: Partial<ZipLimits>) {
  const entries = await openZipSource(bytesSource(bytes), limits);
  return new Map(
    await Promise.all(entries.map(async ({ name, read }) => [name, await read()] as const)),
  );
}
/**
 * Not in alphabetical order, so a reader that sorts would be noticed. The text takes 200,000
 * bytes, two for each "é", which is above the 64 KiB from which inflating moves to another thread.
 */
const files = new Map([
  ["z/last.xml", text("<z/>")],
  ["a.png", new Uint8Array([0, 255, 7])],
  ["thư mục/ảnh.txt", text("é".repeat(100_000))],
  ["empty", new Uint8Array()],
]);

test("files come back with their bytes and in their order, compressed or stored", async () => {
  const bytes = await writeZip(files, path => !path.endsWith(".png"));
  for (const read of [await readZip(bytes), await readPieces(bytes)]) {
    expect([...read.keys()]).toEqual([...files.keys()]);
    for (const [path, data] of files)
      expect(Buffer.from(read.get(path) ?? []).equals(data)).toBe(true);
  }
});

test("what follows an archive's end is ignored", async () => {
  const bytes = Buffer.concat([await writeZip(files), text("\n")]);
  for (const read of [readZip, readPieces])
    expect([...(await read(bytes)).keys()]).toEqual([...files.keys()]);
});

/** The archive with the bytes after the first occurrence of a pattern replaced. */
function patched(bytes: Uint8Array, find: Uint8Array, change: (at: Buffer) => void): Uint8Array {
  const copy = Buffer.from(bytes);
  // The view shares its memory with the copy, so what is written through it changes the copy.
  change(copy.subarray(copy.indexOf(find)));
  return copy;
}
const directoryEntry = Buffer.from([0x50, 0x4b, 1, 2]);

// A size of 2 for four bytes of content stops the inflating at 3. 2 ** 29 is below the default
// limit for one entry, so its ratio to the packed size is what refuses it. 0x801 adds the bit for
// encryption to the flag for UTF-8 names.
test.each([
  ["no archive", text("not a zip"), {}, /./],
  ["cut short", (zip: Uint8Array) => zip.subarray(0, zip.length / 2), {}, /./],
  ["too many files", null, { entries: 3 }, /more than 3 files/],
  ["a large file", null, { entrySize: 1000 }, /too large/],
  ["a large sum", null, { totalSize: 100_000 }, /too large/],
  [
    "a changed byte",
    (zip: Uint8Array) => patched(zip, Buffer.from([0, 255, 7]), at => at.writeUInt8(1)),
    {},
    /"a.png" in the archive is damaged/,
  ],
  [
    "a size that lies",
    (zip: Uint8Array) => patched(zip, directoryEntry, at => at.writeUInt32LE(2, 24)),
    {},
    /"z\/last.xml" in the archive is damaged/,
  ],
  [
    "a size no compression reaches",
    (zip: Uint8Array) => patched(zip, directoryEntry, at => at.writeUInt32LE(2 ** 29, 24)),
    {},
    /too large/,
  ],
  [
    "encryption",
    (zip: Uint8Array) => patched(zip, directoryEntry, at => at.writeUInt16LE(0x801, 8)),
    {},
    /encrypted/,
  ],
])("refuses %s", async (_, change, limits, message) => {
  const bytes = await writeZip(files, path => !path.endsWith(".png"));
  const given = typeof change === "function" ? change(bytes) : (change ?? bytes);
  for (const read of [readZip, readPieces])
    await expect(read(given, limits)).rejects.toThrow(message);
});

test("a limit says which one it is", async () => {
  const bytes = await writeZip([["a", text("a")]]);
  const refusal = await readZip(bytes, { entries: 0 }).catch((error: unknown) => error);
  expect(refusal).toBeInstanceOf(ZipLimitError);
  expect((refusal as ZipLimitError).limit).toBe("entries");
});

test("a large file streams back whole, and not when it is other than declared", async () => {
  // About 4.8 MB: deflated in three stretches, and large enough to be inflated as a stream.
  const content = Buffer.from(Array.from({ length: 700_000 }, (_, i) => i).join());
  const [entry] = await packedEntries(await writeZip([["large", content]]));
  if (!entry) throw new Error("The entry is missing.");
  const streamed = (change: object) => Array.fromAsync(unpackStream({ ...entry, ...change }));
  expect(Buffer.concat(await streamed({})).equals(content)).toBe(true);
  // The checksum fails after the last piece, the size as soon as the first piece exceeds it, the
  // cut data within the inflating. 100,000 stays above 64 KiB, or the entry would not be streamed.
  for (const change of [{ crc: 1 }, { size: 100_000 }, { data: entry.data.subarray(0, 9_000) }])
    await expect(streamed(change)).rejects.toThrow("damaged");
});
