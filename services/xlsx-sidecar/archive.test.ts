/*
 * Runs the archive commands through the sidecar on small archives made for each test. The save is
 * checked both by the entries that it reports and by reading the written file back. Failed saves
 * are checked for their message and for what they leave on disk.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { readZip, writeZip } from "../../main/common/archive/zip.ts";
import { fileOf, newFolder, packageOf, sidecar } from "./testing.ts";

const content = async (name: string, text: string) => ({ name, contentPath: await fileOf(text) });

/**
 * A valid request that touches each of its three entries differently; the target does not exist
 * yet. Tests spoil one field at a time.
 */
async function saveRequest() {
  const files = ["kept", "replaced", "removed"].map(
    name => [name, Buffer.from(name.repeat(99))] as const,
  );
  return {
    // Stored without compression, so that packing it anew would show.
    sourcePath: await fileOf(await writeZip(files, () => false)),
    targetPath: join(newFolder(), "saved.xlsx"),
    replacements: [await content("replaced", "mới")],
    removals: ["removed"],
    additions: [await content("thêm/added", "")],
  };
}

test("a save replaces, removes and adds, and copies the rest as it is stored", async () => {
  const request = await saveRequest();
  const { beforeEntries, afterEntries } = await sidecar.saveArchive(request);
  expect(beforeEntries).toEqual((await sidecar.archiveManifest(request.sourcePath)).entries);
  // Equal in compressed size as well: "kept" 99 times is 396 bytes stored, and compressing it
  // would make it smaller.
  expect(afterEntries[0]).toEqual(beforeEntries[0]);
  const saved = await readZip(await readFile(request.targetPath));
  // The order counts too: a replaced entry keeps its place and an added one comes last.
  expect(Array.from(saved, ([name, bytes]) => [name, Buffer.from(bytes).toString()])).toEqual([
    ["kept", "kept".repeat(99)],
    ["replaced", "mới"],
    ["thêm/added", ""],
  ]);
});

test("a save that cannot be as asked writes nothing, and never over a file", async () => {
  const request = await saveRequest();
  for (const [message, change] of [
    ["missing other", { replacements: [await content("other", "")] }],
    ["already has kept", { additions: [await content("kept", "")] }],
    ["no path", { additions: [await content("../out", "")] }],
    ["EEXIST", { targetPath: request.sourcePath }],
  ] as const)
    await expect(sidecar.saveArchive({ ...request, ...change } as never)).rejects.toThrow(message);
  // The target was never made, and the source outlived the attempt to save over it.
  expect([request.targetPath, request.sourcePath].map(existsSync)).toEqual([false, true]);
});

test("entries are extracted into the folder, and searched across the pieces of a stream", async () => {
  // The needle starts three bytes before 512 KiB, so a piece that ends there cuts through the
  // bytes of its second letter.
  const long = `${"x".repeat(512 * 1024 - 3)}Lớp 6A${"x".repeat(99)}`;
  const [path, outputDir] = [await packageOf({ "a/long": long, short: "Lớp 6B" }), newFolder()];
  const entries = ["a/long", "absent", "short"];
  expect(await sidecar.scanEntries({ path, entries, needle: "Lớp 6A" })).toEqual({
    matches: ["a/long"],
  });
  const extracted = (await sidecar.readEntries({ path, entries, outputDir })).entries;
  expect(extracted.map(entry => dirname(entry.path))).toEqual([outputDir, outputDir]);
  expect((await readFile(extracted[0]?.path ?? "", "utf8")) === long).toBe(true);
});
