import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { beforeEach, expect, test } from "vitest";
import { platform, usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import { readZip, writeZip } from "../archive/zip.ts";
import { writeFileAtomic } from "../atomic-write.ts";
import { temporaryPathFor } from "../temporary-files.ts";
import { FileGuard, RecentPaths, RecoveryCopies, saveToPlace, UnsavedWork } from "./index.ts";

let file: string;
beforeEach(() => {
  usePlatform(memoryPlatform());
  file = join(platform.app.folder("documents"), "a.docx");
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, "one");
  utimesSync(file, 100, 100);
});

test.each([
  ["left alone", () => {}, false],
  ["written again as it was", () => writeFileSync(file, "one"), false],
  ["removed", () => rmSync(file), false],
  ["changed, to the same size", () => writeFileSync(file, "two"), true],
])("a file that was %s", async (_what, change, isChanged) => {
  const guard = new FileGuard();
  await guard.record(file, Buffer.from("one"));
  change();
  expect(await guard.isChanged(file)).toBe(isChanged);
});

test.each([
  ["newer", 200, false, true],
  ["as old as the document", 100, false, false],
  ["older than a damaged document", 50, true, true],
])("a recovery copy that is %s", async (_what, time, isDamaged, isOffered) => {
  const copies = new RecoveryCopies("autosave", "docx");
  await new UnsavedWork(copies, file).changed(copy => writeFileAtomic(copy, "two"));
  const copy = copies.pathFor(file);
  utimesSync(copy, time, time);
  expect(await copies.toOffer(file, isDamaged)).toBe(isOffered ? copy : undefined);
  expect(existsSync(copy)).toBe(isOffered);
});

test.each([
  ["whole", 200, 0, "new"],
  ["cut off", 200, 1, "old"],
  ["older than the last", 120, 0, "old"],
])("a recovery copy that was being stored as its run ended: %s", async (_what, time, cut, text) => {
  const copies = new RecoveryCopies("autosave", "docx");
  const copy = copies.pathFor(file);
  const unnamed = temporaryPathFor(copy);
  const archiveOf = (content: string) => writeZip([["text", Buffer.from(content)]]);
  mkdirSync(dirname(copy), { recursive: true });
  writeFileSync(copy, await archiveOf("old"));
  utimesSync(copy, 150, 150);
  writeFileSync(unnamed, (await archiveOf("new")).slice(0, cut ? -cut : undefined));
  utimesSync(unnamed, time, time);
  expect(await copies.toOffer(file, false)).toBe(copy);
  expect(Buffer.from((await readZip(readFileSync(copy))).get("text") ?? []).toString()).toBe(text);
  expect(readdirSync(dirname(copy))).toEqual([basename(copy)]);
});

test("a slow recovery copy does not outlive the save that follows it", async () => {
  const copies = new RecoveryCopies("autosave", "docx");
  const work = new UnsavedWork(copies, file);
  const slow = work.changed(copy => wait(20).then(() => writeFileAtomic(copy, "two")));
  await Promise.all([slow, work.saved(file)]);
  expect(existsSync(copies.pathFor(file))).toBe(false);
});

test("a save to a Drive that is not there fails and leaves nothing staged", async () => {
  const place = { loai: "drive", thuMucId: null } as const;
  const saving = saveToPlace(undefined, place, "b.docx", path => writeFileAtomic(path, "two"));
  await expect(saving).rejects.toThrow("Drive chưa sẵn");
  expect(readdirSync(join(platform.app.folder("userData"), "drive-staging"))).toEqual([]);
});

test.each([
  [true, ["c", "b", "a"]],
  [false, ["c", "a"]],
])("a recent file that is gone is not listed; its place is kept: %s", (keepsGone, kept) => {
  const inFolder = (name: string) => join(dirname(file), name);
  const recent = new RecentPaths({ hooks: undefined }, { file: "recent.json", most: 3, keepsGone });
  for (const name of ["d", "a", "b"]) {
    writeFileSync(inFolder(name), "");
    recent.add(inFolder(name));
  }
  rmSync(inFolder("d"));
  rmSync(inFolder("b"));
  writeFileSync(inFolder("c"), "");
  recent.add(inFolder("c"));
  expect(recent.list().map(path => basename(path))).toEqual(["c", "a"]);
  const stored = join(platform.app.folder("userData"), "recent.json");
  const paths: string[] = JSON.parse(readFileSync(stored, "utf8"));
  expect(paths.map(path => basename(path))).toEqual(kept);
});
