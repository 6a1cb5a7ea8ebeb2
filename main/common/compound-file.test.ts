/*
 * Writes one container in memory with the cfb library and reads it back, intact and then from a
 * damaged copy.
 */
import CFB from "cfb";
import { expect, test } from "vitest";
import { openCompoundFile } from "./compound-file.ts";

/**
 * At 512 bytes a sector this takes 391, more than one table sector of 128 numbers can chain.
 */
const long = Buffer.alloc(200_000, "dài");
const whole = CFB.utils.cfb_new();
CFB.utils.cfb_add(whole, "Short", Buffer.from("ngắn"));
CFB.utils.cfb_add(whole, "Long", long);
CFB.utils.cfb_add(whole, "Folder/Short", Buffer.from("another"));
const bytes = Buffer.from(CFB.write(whole, { type: "buffer" }) as Uint8Array);

test("streams are found by their names, in any case; one in a folder is another", () => {
  const streamOf = openCompoundFile(bytes);
  expect(["SHORT", "Gone"].map(name => streamOf(name).toString())).toEqual(["ngắn", ""]);
  expect(streamOf("Long").equals(long)).toBe(true);
});

test("entries and sectors that lead back to themselves come to an end", () => {
  const damaged = Buffer.from(bytes);
  const entry = damaged.indexOf(Buffer.from("Long\0", "utf16le"));
  const number = (entry - damaged.indexOf(Buffer.from("Root Entry\0", "utf16le"))) / 128;
  // The entry becomes its own neighbour; `seen` ends that walk.
  damaged.writeUInt32LE(number, entry + 68);
  const first = damaged.readUInt32LE(entry + 116);
  const table = 512 * (damaged.readUInt32LE(76) + 1);
  // The first sector now follows itself, so its bytes repeat until the chain is cut: only the
  // length can still match.
  damaged.writeUInt32LE(first, table + 4 * first);
  expect(openCompoundFile(damaged)("Long")).toHaveLength(long.length);
});
