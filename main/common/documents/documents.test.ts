/*
 * Runs the shared document code against real files in the folders of a memory platform, and checks
 * what becomes of a user's work when files change, vanish or are saved around a crash. The tests
 * share `file`, which is made anew with its platform before each of them. Those about a crash
 * begin with `leaveWork`, which writes a recovery copy, then loads the modules afresh as another
 * start would. After that they disturb the file or the copy, let the left work be sorted out, and
 * look at what is offered and what lies among the documents. File times are often set by hand,
 * since many outcomes hang on which of two files is older.
 */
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
import { beforeEach, expect, test, vi } from "vitest";
import { platform, usePlatform } from "../../../platform/current.ts";
import { type MemoryPlatform, memoryPlatform } from "../../../platform/memory/index.ts";
import { readZip, writeZip } from "../archive/zip.ts";
import { writeFileAtomic } from "../atomic-write.ts";
import { type AccountSession, writeSession } from "../session.ts";
import { temporaryPathFor } from "../temporary-files.ts";
import {
  FileGuard,
  hasUnsavedWork,
  RecentPaths,
  RecoveryCopies,
  saveToPlace,
  UnsavedWork,
} from "./index.ts";

let file: string;
beforeEach(() => {
  usePlatform(memoryPlatform());
  file = join(platform.app.folder("documents"), "a.docx");
  for (const folder of [dirname(file), platform.app.folder("userData")])
    mkdirSync(folder, { recursive: true });
  writeFileSync(file, "one");
  // 100 seconds after the epoch: a later write is sure to give another time, and the times 50,
  // 120, 150 and 200 that tests give to copies are measured against this one.
  utimesSync(file, 100, 100);
});

// Only the last case differs in its bytes. "two" is as long as "one", so the size tells nothing
// and the hash has to. Writing "one" again changes the time alone, and the equal hash clears it.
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

/** Unsaved work of the document, as a crash leaves it, and what another start knows of it. */
async function leaveWork() {
  const copies = new RecoveryCopies("docs-autosave", "docx");
  const guard = new FileGuard();
  // The stamp must hold "one" before the copy is made: it goes into the copy's origin, and later
  // changes of the file are judged by it.
  await guard.recordContent(file);
  await new UnsavedWork(copies, file).changed(copy => writeFileAtomic(copy, "mine"), guard);
  // A file's time is too coarse to tell which of two was written first in a moment.
  const aMomentAgo = Date.now() / 1000 - 1;
  // `standingOf` answers "saved" only when the copy's time is below the start of the save. A copy
  // of the same millisecond would count as ahead.
  utimesSync(copies.pathFor(file), aMomentAgo, aMomentAgo);
  // What the modules remember is lost here, as at a new start, while the files stay. The imports
  // at the top still lead to the old modules, so `keepLeftWork` has to be imported again.
  vi.resetModules();
  // The fresh module knows of no platform yet. It gets the same one, so that both starts see the
  // same folders and dialogs.
  (await import("../../../platform/current.ts")).usePlatform(platform);
  return { copies, keepLeftWork: (await import("./index.ts")).keepLeftWork };
}

/**
 * The folder may be missing as long as nothing was kept aside; that counts as no files.
 */
const documents = () => {
  const folder = join(platform.app.folder("documents"), "Dunmo");
  return existsSync(folder) ? readdirSync(folder) : [];
};
// "offered": the copy stays and is proposed for the file. "kept": it became a file among the
// documents. "none": the save holds it already. A file time of 9e9 lies far ahead of the copy, yet
// the hash still matches the stamp, so the work is offered. The same time on the copy puts it
// after the start of the save, so it holds more than was saved. "theirs" has 6 bytes where the
// noted save has 13, so somebody else wrote it.
test.each([
  ["as it was, but older than it seems", () => utimesSync(file, 9e9, 9e9), false, "offered"],
  ["written by somebody else since", () => writeFileSync(file, "theirs"), false, "kept"],
  ["saved, just before the crash", () => writeFileAtomic(file, "mine and more"), false, "none"],
  [
    "saved, then written by somebody else",
    () => writeFileAtomic(file, "mine and more").then(() => writeFileSync(file, "theirs")),
    false,
    "kept",
  ],
  [
    "saved, while more was typed",
    (copy: string) => writeFileAtomic(file, "mine").then(() => utimesSync(copy, 9e9, 9e9)),
    false,
    "offered",
  ],
  ["damaged", () => writeFileSync(file, ""), true, "offered"],
  ["gone", () => rmSync(file), false, "kept"],
  ["gone with its folder", () => rmSync(dirname(file), { recursive: true }), false, "kept"],
])("unsaved work of a file that is %s", async (_what, happen, isDamaged, fate) => {
  const { copies, keepLeftWork } = await leaveWork();
  await happen(copies.pathFor(file));
  (platform as MemoryPlatform).dialogs.presses.push(0);
  await keepLeftWork();
  // Both places are looked at, so work that is kept aside and offered as well, or lost from both,
  // fails the test.
  expect(await copies.toOffer(file, isDamaged)).toBe(
    fate === "offered" ? copies.pathFor(file) : undefined,
  );
  expect(documents()).toHaveLength(fate === "kept" ? 1 : 0);
});

test("unsaved work waits for its own user, and for the stick that its file lies on", async () => {
  const signIn = (user: string) =>
    writeSession({ user, siteUrl: "", accessToken: user } as AccountSession);
  signIn("lan");
  const { copies, keepLeftWork } = await leaveWork();
  // Taken while lan is signed in, so that the checks below look at her copy whoever is signed in
  // then.
  const copy = copies.pathFor(file);
  signIn("minh");
  expect([await hasUnsavedWork(file), await copies.toOffer(file, false)]).toEqual([
    false,
    undefined,
  ]);
  rmSync(file);
  await keepLeftWork();
  expect([existsSync(copy), documents()]).toEqual([true, []]);

  signIn("lan");
  const origin = `${copy}.origin.json`;
  // The folder still exists and lies on the volume of the user's data, "own". With "other" noted,
  // `isGone` finds that the volume is not the one the file was on, and answers false: the file may
  // come back.
  writeFileSync(origin, readFileSync(origin, "utf8").replace('"own"', '"other"'));
  await keepLeftWork();
  expect([existsSync(copy), documents()]).toEqual([true, []]);
});

test("unsaved work that nobody was asked about makes room for what follows as a file of its own", async () => {
  const { copies } = await leaveWork();
  (platform as MemoryPlatform).dialogs.presses.push(0);
  const work = new UnsavedWork(copies, file);
  // The first change finds "mine" of the earlier run and has to move it away before writing. The
  // second finds this run's own "new" and may write over it, so just one file is kept.
  for (const text of ["new", "newer"]) await work.changed(copy => writeFileAtomic(copy, text));
  const folder = join(platform.app.folder("documents"), "Dunmo");
  expect(documents().map(name => readFileSync(join(folder, name), "utf8"))).toEqual(["mine"]);
  expect(readFileSync(copies.pathFor(file), "utf8")).toBe("newer");
});

test("a copy of a version that knew of no origins is offered when it is newer than the file", async () => {
  const copies = new RecoveryCopies("docs-autosave", "docx");
  const copy = copies.pathFor(file);
  mkdirSync(dirname(copy), { recursive: true });
  writeFileSync(copy, "mine");
  // Without an origin there is no stamp, and the times alone decide: the copy was written just
  // now, the file is of second 100. At second 50 the copy is the older one and is kept aside.
  expect(await copies.toOffer(file, false)).toBe(copy);
  utimesSync(copy, 50, 50);
  (platform as MemoryPlatform).dialogs.presses.push(0);
  // The order counts: `toOffer` has finished before the documents are counted.
  expect([await copies.toOffer(file, false), documents().length]).toEqual([undefined, 1]);
});

// The finished copy has time 150. A temporary file of 200 replaces it if it is a whole archive;
// one of 120 does not, though whole.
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
  // `-0` as the end would give an empty file, hence `undefined` for the whole one. A zip archive
  // has its directory at the end, so one missing byte is enough to spoil it.
  writeFileSync(unnamed, (await archiveOf("new")).slice(0, cut ? -cut : undefined));
  utimesSync(unnamed, time, time);
  expect(await copies.toOffer(file, false)).toBe(copy);
  expect(Buffer.from((await readZip(readFileSync(copy))).get("text") ?? []).toString()).toBe(text);
  // The temporary file is gone in every case, whether it was taken or not.
  expect(readdirSync(dirname(copy))).toEqual([basename(copy)]);
});

test("a slow recovery copy does not outlive the save that follows it", async () => {
  const copies = new RecoveryCopies("autosave", "docx");
  const work = new UnsavedWork(copies, file);
  // Not awaited yet: the save has to begin while this write still has 20 ms to wait. A save that
  // removed the copy without regard to it would see the copy appear afterwards.
  const slow = work.changed(copy => wait(20).then(() => writeFileAtomic(copy, "two")));
  await Promise.all([slow, work.saved(file)]);
  expect(existsSync(copies.pathFor(file))).toBe(false);
});

test("a save to a Drive that is not there fails and leaves nothing staged", async () => {
  const place = { loai: "drive", thuMucId: null } as const;
  const saving = saveToPlace(undefined, place, "b.docx", path => writeFileAtomic(path, "two"));
  await expect(saving).rejects.toThrow("Drive chưa sẵn");
  // Reading the folder fails if it does not exist, so this also shows that staging had begun.
  expect(readdirSync(join(platform.app.folder("userData"), "drive-staging"))).toEqual([]);
});

test.each([
  [true, ["c", "b", "a"]],
  [false, ["c", "a"]],
])("a recent file that is gone is not listed; its place is kept: %s", (keepsGone, kept) => {
  const inFolder = (name: string) => join(dirname(file), name);
  const recent = new RecentPaths({ hooks: undefined }, { file: "recent.json", most: 3, keepsGone });
  // Each path goes to the front, which gives b, a, d. With c added that is c, b, a, d. If b keeps
  // its place though it is gone, the limit of 3 pushes d out; otherwise b and d both fall away.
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
  // The stored list is read past `list()`, which leaves out b in both cases and so cannot show
  // whether its place was kept.
  const paths: string[] = JSON.parse(readFileSync(stored, "utf8"));
  expect(paths.map(path => basename(path))).toEqual(kept);
});
