/*
 * Tests RoomLog on real files in a fresh folder for each test. What was stored is judged by
 * opening the history anew, so it is the disk that counts and not what the first log holds in
 * memory.
 */
import { appendFileSync, mkdirSync, mkdtempSync, renameSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { RoomLog } from "./room-log.ts";

let folder: string;
let file: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tavri-room-log-"));
  file = join(folder, "p.log.jsonl");
});
afterEach(() => rmSync(folder, { recursive: true }));

const open = () => RoomLog.mo(folder, "p");
const commit = (v: number) => ({ v, cid: "c", steps: [v] });
const stored = async () => (await open()).layNguon().log.map(({ v }) => v);

test("a commit that could not be written goes before the next one", async () => {
  const log = await open();
  await log.append(commit(1));
  renameSync(file, `${file}.away`);
  // A folder in the file's place makes appending and reading fail, and not with the ENOENT that
  // counts as empty.
  mkdirSync(file);
  await expect(log.append(commit(2))).rejects.toThrow();
  await expect(open()).rejects.toThrow();
  rmSync(file, { recursive: true });
  renameSync(`${file}.away`, file);
  // Commit 2 is still held as unwritten, so this write takes it along, ahead of 3.
  await log.append(commit(3));
  expect(await stored()).toEqual([1, 2, 3]);
});

test("a torn last line does not swallow the next", async () => {
  appendFileSync(file, '{"v":1,"st');
  await (await open()).append(commit(1));
  expect(await stored()).toEqual([1]);
});

test("a snapshot cuts the log and loses nothing that arrives meanwhile", async () => {
  const log = await open();
  // Not awaited: append holds its commit at once, so the version is already 2 when the snapshot at
  // 1 is checked.
  const writes = [log.append(commit(1)), log.append(commit(2)), log.snapshot("doc", 1)];
  for (let v = 3; v <= 30; v++) await log.append(commit(v));
  await Promise.all(writes);
  expect(await stored()).toEqual(Array.from({ length: 29 }, (_, i) => i + 2));
  await expect(log.snapshot("doc", 31)).rejects.toThrow("snapshot tại 31 vượt version 30");
});
