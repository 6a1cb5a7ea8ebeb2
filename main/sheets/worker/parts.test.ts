/*
 * Writes a text as a part file and reads it back through the archive reader, with plain functions
 * in the sidecar's place.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { writeEntryContentFiles } from "./part-files.ts";
import { createArchiveSourceReader } from "./source.ts";

test("a part comes back as it was written, up to the size that can be patched", async () => {
  // The face lies across the end of the first slice.
  const text = `${"ệ".repeat(1024 ** 2 - 1)}😀!`;
  const folder = mkdtempSync(join(tmpdir(), "parts-"));
  const [file] = await writeEntryContentFiles(folder, "add", new Map([["a", text]]));
  // The limit is 500 × 1024² = 524,288,000 bytes, so `b` is one byte above it. The listed size
  // decides, not the file's.
  const entries = Object.entries({ a: 524_288_000, b: 524_288_001 }).map(
    ([name, uncompressedSize]) => ({ name, uncompressedSize, crc32: 0, compressedSize: 0 }),
  );
  const reader = createArchiveSourceReader(
    entries,
    async () => file?.contentPath,
    async () => false,
  );
  // Compared outside `expect`, so a failure does not print a million characters.
  expect((await reader.readText("a")) === text).toBe(true);
  await expect(reader.readText("b")).rejects.toThrow("b is 524288001 bytes uncompressed");
  await expect(reader.readText("c")).rejects.toThrow("Workbook is missing c.");
});
