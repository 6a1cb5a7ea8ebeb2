import type { DocTabInfo } from "../../../bridge/records/documents.ts";
import { shell } from "../../common/shell/state.ts";
import { hasRoom, isKnownToHaveRoom } from "../cowork/used-rooms.ts";
import { withinLimit } from "./before-quit.ts";
import {
  type CachedCopy,
  copiesChanged,
  copyAt,
  hasUnsentChanges,
  isBehind,
  isPathOf,
  noteReply,
} from "./cached-copies.ts";
import { LockedError } from "./client/errors.ts";
import { holderOf, tell } from "./notices.ts";
import { ensureDriveSession, isRefused, signedInDrive, withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";
import { copiesSettled, inCopyTurn } from "./versions.ts";

interface OpenDriveFile {
  readonly entity: string;
  readonly user: string;
  /** This computer keeps its edit lock alive: not for whoever only reads, nor for a file with a room. */
  readonly isLocked: boolean;
  /** Somebody else had the lock: what is changed here goes to another file. */
  readonly isToRead: boolean;
  /** Its tab has closed while nobody was signed in: the lock is given back when somebody is. */
  readonly closed: boolean;
}

const openDriveFiles = new Map<string, OpenDriveFile>();

/** The Drive file that this open copy belongs to. */
export function driveEntityOfPath(path: string): string | null {
  return openDriveFiles.get(path)?.entity ?? null;
}

export const openPaths = () => [...openDriveFiles.keys()];

export function openPathOfEntity(entity: string): string | undefined {
  return [...openDriveFiles].find(([, file]) => file.entity === entity)?.[0];
}

/** From now on the lock of this copy's file is kept, unless it was opened without one. */
export function registerOpenFile(
  path: string,
  entity: string,
  user: string,
  { isLocked = true, isToRead = false } = {},
): void {
  keep(path, { entity, user, isLocked, isToRead, closed: false });
}

function keep(path: string, file: OpenDriveFile): void {
  const { isToRead = false } = openDriveFiles.get(path) ?? {};
  openDriveFiles.set(path, file);
  if (file.isToRead !== isToRead) copiesChanged.emit();
}

/** Whether an open copy only shows its file: its user may not change that, or somebody else was at work on it. */
export async function isForReading(path: string): Promise<boolean> {
  return openDriveFiles.get(path)?.isToRead || (await copyAt(path))?.isReadOnly === true;
}

/** In a room everybody writes: the lock of its file would only keep the others' saves from Drive. */
export function unlockForRoom(entity: string): void {
  for (const [path, file] of openDriveFiles) {
    if (file.entity !== entity) continue;
    keep(path, { ...file, isLocked: false, isToRead: false });
    void clientOf(file)
      ?.release(entity, driveClientId())
      .catch(() => {});
  }
}

/** The tab in which the user is working on a copy. */
export function tabOf(copy: CachedCopy): DocTabInfo | undefined {
  return shell.tabs?.list().find(tab => tab.filePath && isPathOf(copy, tab.filePath));
}

export function isInTab(copy: CachedCopy): boolean {
  return tabOf(copy) !== undefined;
}

/**
 * Takes the documents that tabs show. A copy that was opened without the Drive pane, from the recent files or
 * after a restart, gets its edit lock back; the user is told when somebody else has it, or has written since.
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
    await inCopyTurn(entity, () => takeLock(path, copy));
  }
}

/** Open copies whose newest version on Drive is another one, with the version that is open. */
const replaced = new Map<string, number>();

/** Whether Drive has another version than the one that is open. */
export const isReplaced = ({ entity, version }: CachedCopy) => replaced.get(entity) === version;

/** Tells that the open document does not follow what is newest on Drive now. */
export function tellOfReplaced({ entity, version, name }: CachedCopy): void {
  replaced.set(entity, version);
  tell("behindTitle", "behindBody", { name });
  copiesChanged.emit();
}

async function takeLock(path: string, { entity, user, name }: CachedCopy): Promise<void> {
  if (isKnownToHaveRoom(entity)) return unlockForRoom(entity);
  const isShared = hasRoom(entity);
  try {
    const info = await withDrive(
      client => client.openEntity(entity, driveClientId(), "write"),
      user,
    );
    await noteReply(info);
    // There an older copy catches up with the others.
    if (await isShared) return unlockForRoom(entity);
    const copy = await copyAt(path);
    // Changes of the user's own meet the newer version in the question about a conflict.
    if (copy && isBehind(copy, info) && !(await hasUnsentChanges(copy))) {
      tellOfReplaced(copy);
    }
  } catch (error) {
    if (isRefused(error)) {
      const reading = withDrive(client => client.openEntity(entity, driveClientId()), user);
      await reading.then(noteReply).catch(() => {});
    }
    if (!(error instanceof LockedError)) return;
    if (await isShared) unlockForRoom(entity);
    else tell("lockedTitle", "lockedBody", { name, who: holderOf(error) });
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
    if (file.closed) void releaseDriveLock(path);
    else if (file.isLocked)
      clientOf(file)
        ?.heartbeat(file.entity, driveClientId())
        .catch(() => {});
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
