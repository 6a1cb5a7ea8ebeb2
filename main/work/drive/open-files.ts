import { randomUUID } from "node:crypto";
import { constants, copyFile, cp, rename, unlink } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { inTurn, moveInto, writeFileAtomic } from "../../common/atomic-write.ts";
import { createUnique, resolveDefaultSaveDir, uniquePath } from "../../common/save-locations.ts";
import { shell } from "../../shell/state.ts";
import { withinLimit } from "./before-quit.ts";
import {
  type CachedCopy,
  companionsOf,
  copyAt,
  copyPath,
  entityAt,
  hasUnsentChanges,
  localName,
  readCopy,
  rememberInStep,
} from "./cached-copies.ts";
import type { DriveOpenReply } from "./client/records.ts";
import { tell } from "./notices.ts";
import { ensureDriveSession, signedInDrive, withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";
import { copiesSettled, inCopyTurn, sendCopy } from "./versions.ts";

/** A local copy whose edit lock this computer keeps alive. */
interface OpenDriveFile {
  readonly entity: string;
  readonly user: string;
  /** Its tab has closed while nobody was signed in: the lock is given back when somebody is. */
  readonly closed: boolean;
}

const openDriveFiles = new Map<string, OpenDriveFile>();

/** The Drive file that this open copy belongs to. */
export function driveEntityOfPath(path: string): string | null {
  return openDriveFiles.get(path)?.entity ?? null;
}

export function openPathOfEntity(entity: string): string | undefined {
  return [...openDriveFiles].find(([, file]) => file.entity === entity)?.[0];
}

/** From now on the lock of this copy's file is kept. */
export function registerOpenFile(path: string, entity: string, user: string): void {
  openDriveFiles.set(path, { entity, user, closed: false });
}

/**
 * Fetches a Drive file into its local copy, with the edit lock unless it is only read. Changes in an earlier
 * copy that Drive does not have are sent first, or kept under another name.
 */
export function openIntoCache(
  entity: string,
  intent: "read" | "write",
): Promise<{ path: string; fileModified: string | null }> {
  return inCopyTurn(entity, async () => {
    const { info, user } = await withDrive(async (client, user) => ({
      info: await client.openEntity(entity, driveClientId(), intent),
      user,
    }));
    try {
      const { name, fileModified } = await refreshCopy(info, user);
      const path = copyPath(entity, name);
      registerOpenFile(path, entity, user);
      return { path, fileModified };
    } catch (error) {
      // Nobody works on the file: colleagues need not wait until its lock lapses.
      if (intent === "write" && !openPathOfEntity(entity)) {
        void withDrive(client => client.release(entity, driveClientId()), user).catch(() => {});
      }
      throw error;
    }
  });
}

async function refreshCopy(info: DriveOpenReply, user: string): Promise<CachedCopy> {
  const { entity, file_name, file_modified, sha256, version_count, download_token } = info;
  const path = copyPath(entity, file_name || entity);
  const earlier = (await readCopy(entity)) ?? unknownCopy(info, path);
  const earlierPath = copyPath(entity, earlier.name);
  // The user is working on it: what the tab shows must stay what its next save is based on.
  const isOpen = () =>
    shell.tabs?.list().some(tab => tab.filePath && entityAt(tab.filePath) === localName(entity));
  if (isOpen()) return earlier;
  if (await hasUnsentChanges(earlier)) {
    const sent = await sendCopy(earlier).catch(() => undefined);
    if (sent && earlierPath === path) return sent;
    if (!sent) await keepAside(earlier);
  }

  const fetched = join(dirname(path), `.${randomUUID()}.tmp`);
  const content = await withDrive(client => client.download(entity, download_token), user);
  await writeFileAtomic(fetched, content);
  return inTurn(earlierPath, async () => {
    // A second click may have come this far after the first one's document was opened, and even saved.
    if (isOpen()) {
      await unlink(fetched);
      return earlier;
    }
    if (earlierPath !== path) await rename(earlierPath, path).catch(() => {});
    await moveInto(fetched, path);
    return rememberInStep(path, {
      entity,
      user,
      version: version_count,
      fileModified: file_modified ?? null,
      sha256: sha256 ?? null,
    });
  });
}

/** Stands in for a lost record: only what the site holds already may be replaced without a trace. */
function unknownCopy({ entity, sha256 }: DriveOpenReply, path: string): CachedCopy {
  return {
    entity,
    name: basename(path),
    user: "",
    version: 0,
    fileModified: null,
    sha256: sha256 ?? null,
    size: -1,
    mtimeMs: 0,
    unconfirmed: [],
  };
}

/** Puts a copy that Drive does not take among the user's documents, with the pictures it refers to. */
async function keepAside(copy: CachedCopy): Promise<void> {
  const { entity, name } = copy;
  const path = copyPath(entity, name);
  const companions = await companionsOf(copy);
  let folder = await resolveDefaultSaveDir();
  if (companions.length) folder = await uniquePath(folder, basename(name, extname(name)));
  for (const companion of companions) {
    await cp(companion, join(folder, basename(companion)), { recursive: true });
  }
  const kept = await createUnique(folder, name, target =>
    copyFile(path, target, constants.COPYFILE_EXCL),
  );
  tell("keptTitle", "keptBody", { name, path: companions.length ? dirname(kept) : kept });
}

/**
 * Takes the documents that tabs show. A copy that was opened without the Drive pane, from the recent files or
 * after a restart, gets its edit lock back.
 */
export async function keepOpenFiles(paths: readonly string[]): Promise<void> {
  for (const path of paths) {
    const isKept = () => openDriveFiles.get(path)?.closed === false;
    if (isKept()) continue;
    const copy = await copyAt(path);
    if (!copy || isKept()) continue;
    const { entity, user } = copy;
    registerOpenFile(path, entity, user);
    const session = await ensureDriveSession();
    if (!session.san || session.user !== user) continue;
    await withDrive(client => client.openEntity(entity, driveClientId(), "write")).catch(() => {});
  }
}

/** The signed-in client, when it is of the user who opened the file. */
function clientOf(file: OpenDriveFile) {
  const drive = signedInDrive();
  return drive?.session.user === file.user ? drive.client : undefined;
}

/** Renews the edit lock of every open file. Waits for nothing. */
export function renewLocks(): void {
  for (const [path, file] of openDriveFiles) {
    const done = file.closed
      ? releaseDriveLock(path)
      : clientOf(file)?.heartbeat(file.entity, driveClientId());
    done?.catch(() => {});
  }
}

/** Gives the edit lock back when a document's tab has closed, after the version that is on its way. */
export async function releaseDriveLock(path: string): Promise<void> {
  const file = openDriveFiles.get(path);
  if (!file) return;
  if (!signedInDrive()) {
    openDriveFiles.set(path, { ...file, closed: true });
    return;
  }
  openDriveFiles.delete(path);
  await release(path, file);
}

/** Gives all edit locks back before the application ends, after the versions that are on their way. */
export async function releaseAllDriveLocks(): Promise<void> {
  const files = [...openDriveFiles];
  openDriveFiles.clear();
  await withinLimit(Promise.all([copiesSettled(), ...files.map(file => release(...file))]));
}

async function release(path: string, file: OpenDriveFile): Promise<void> {
  await inCopyTurn(file.entity, async () => {
    // Opened again while it waited: the lock is in use.
    if (openDriveFiles.has(path)) return;
    await clientOf(file)?.release(file.entity, driveClientId());
  }).catch(() => {});
}
