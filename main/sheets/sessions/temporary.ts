/** What sessions and saves keep in the temporary folder. */
import { randomUUID } from "node:crypto";
import { copyFile, lstat, mkdir, mkdtemp, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { privateFolderNames, privateTemporaryFolder } from "../../common/private-folder.ts";

const snapshots = "dunmo-sheets-sessions";
const imports = "dunmo-imports";
const staleAfterMs = 24 * 60 * 60 * 1000;

/** By the private folder in which they lie, the names that are ours. */
const ownNames = {
  [snapshots]: /^[\da-f-]{36}\.xlsx$/,
  [imports]: /^[\da-f-]{36}$/,
};
const workFolders = /^tessora-(save|read)-\w{6}$/;

/** Where a private workbook may be written. */
export async function newSnapshotPath(): Promise<string> {
  return join(await privateTemporaryFolder(snapshots), `${randomUUID()}.xlsx`);
}

/** A private copy of a file, which nothing changes. */
export async function makeSessionSnapshot(path: string): Promise<string> {
  const snapshot = await newSnapshotPath();
  await copyFile(path, snapshot);
  return snapshot;
}

/** An empty folder for the workbook that is made of a file in another format. */
export async function makeImportFolder(): Promise<string> {
  const folder = join(await privateTemporaryFolder(imports), randomUUID());
  await mkdir(folder);
  return folder;
}

/** Lends an empty folder, which is gone afterwards. */
export async function withWorkFolder<T>(
  prefix: "tessora-save-" | "tessora-read-",
  work: (folder: string) => Promise<T>,
): Promise<T> {
  const folder = await mkdtemp(join(platform.app.folder("temporary"), prefix));
  try {
    return await work(folder);
  } finally {
    await removeQuietly(folder);
  }
}

/** Never fails. */
export async function removeQuietly(path: string | undefined): Promise<void> {
  if (path) await rm(path, { recursive: true, force: true }).catch(() => {});
}

/** Removes what runs that crashed have left, once it is a day old. Never fails. */
export async function sweepStaleFiles(now: number): Promise<void> {
  const temporary = platform.app.folder("temporary");
  await sweepFolder(temporary, workFolders, now);
  for (const [name, own] of Object.entries(ownNames))
    for (const folder of privateFolderNames(name))
      await sweepFolder(join(temporary, folder), own, now);
}

async function sweepFolder(folder: string, own: RegExp, now: number): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  for (const path of names.filter(name => own.test(name)).map(name => join(folder, name))) {
    const status = await lstat(path).catch(() => undefined);
    // A copy may keep the modification time of its original.
    if (status && now - status.ctimeMs > staleAfterMs) await removeQuietly(path);
  }
}
