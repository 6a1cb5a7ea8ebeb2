/*
 * Puts both zip readers through the same checks on one archive. The damaged variants are copies
 * with a single number of the directory overwritten, so opening them still works and only reading
 * the entry fails.
 */
import { describe, expect, test } from "vitest";
import { openZip, writeZip } from "./zip.ts";
import { openZipInPage } from "./zip-in-page.ts";

/**
 * Nearly 200,000 digits, so that inflating takes the page's reader more than one piece of 16 KB.
 */
const long = Buffer.from(Array.from({ length: 50_000 }, (_, i) => (i * i) % 9973).join());
const files = [
  ["thư/dài.txt", long],
  ["stored", Buffer.from("abc")],
  ["empty", Buffer.alloc(0)],
] as const;
const archive = Buffer.from(await writeZip(files, path => path !== "stored"));

/** The archive with one number of its first entry's record changed. */
function forged(offset: number, value: number): Buffer {
  const copy = Buffer.from(archive);
  // Offsets count from the record's signature, as directoryRecords reads them: 16 is the sum, 24
  // the unpacked size.
  copy.writeUInt32LE(value, copy.indexOf("PK\x01\x02", 0, "latin1") + offset);
  return copy;
}

/** One entry whose sizes, like the place of the directory, stand in the fields for archives beyond 4 GB. */
const longForm = Buffer.from(
  "UEsDBC0AAAAIAEFbml3CQSQ1//////////8BABQAYQEAEAADAAAAAAAAAAUAAAAAAAAAS0xKBgBQSwECLQMtAAAACA" +
    "BBW5pdwkEkNf//////////AQAUAAAAAAAAAAAAgAEAAAAAYQEAEAADAAAAAAAAAAUAAAAAAAAAUEsGBiwAAAAAAAAA" +
    "LQAtAAAAAAAAAAAAAQAAAAAAAAABAAAAAAAAAEMAAAAAAAAAOAAAAAAAAABQSwYHAAAAAHsAAAAAAAAAAQAAAFBLBQ" +
    "YAAAAA////////////////AAA=",
  "base64",
);

describe.each([
  ["in Node", openZip],
  ["in a page", openZipInPage],
])("an archive opened %s", (_, open) => {
  test("lists its files with their sizes and gives their bytes", async () => {
    // The extra byte moves the end record off the last 22 bytes, so it has to be searched for
    // backwards.
    const entries = await open(Buffer.concat([archive, Buffer.from("\n")]));
    const read = await Promise.all(
      entries.map(async ({ name, size, read }) => [
        name,
        size,
        Buffer.from(await read()).toString(),
      ]),
    );
    expect(read).toEqual(files.map(([name, data]) => [name, data.length, data.toString()]));
  });

  test("may keep its sizes in the long form", async () => {
    const [entry] = await open(longForm);
    expect(Buffer.from((await entry?.read()) ?? []).toString()).toBe("abc");
  });

  test.each([
    ["yields more than it declares", forged(24, 10)],
    ["has a wrong sum", forged(16, 1)],
  ])("fails only when an entry is read that %s", async (_, bytes) => {
    // Only the first entry's record was changed, so the second must still give its three bytes.
    const [damaged, sound] = await open(bytes);
    await expect(damaged?.read()).rejects.toThrow('"thư/dài.txt" in the archive is damaged.');
    expect(await sound?.read()).toHaveLength(3);
  });

  test("is refused when it is none", async () => {
    // The first 500 bytes stop short of the directory, so no end record is found.
    await expect(open(archive.subarray(0, 500))).rejects.toThrow("This is not a zip archive");
  });
});
