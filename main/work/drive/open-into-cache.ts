import { randomUUID } from "node:crypto";
import { rename, stat, unlink } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { moveInto, writeFileAtomic } from "../../common/atomic-write.ts";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { hasUnsavedWork } from "../../common/documents/index.ts";
import { sameAccount } from "../../common/session.ts";
import { inTurn } from "../../common/turns.ts";
import { hasRoom, isKnownToHaveRoom } from "../cowork/used-rooms.ts";
import {
  type CachedCopy,
  copyAt,
  copyPath,
  hasUnsentChanges,
  isBehind,
  noteReply,
  readCopy,
  rememberInStep,
  toldOf,
} from "./cached-copies.ts";
import { LeftError, LockedError } from "./client/errors.ts";
import type { DriveOpenReply } from "./client/records.ts";
import { bringOwnCopy } from "./copies-aside.ts";
import { keepInStep } from "./in-step.ts";
import { keepAside } from "./keep-aside.ts";
import { forgetLastSave, holdsOwnSave } from "./last-save.ts";
import {
  isForReading,
  isInTab,
  openPathOfEntity,
  registerOpenFile,
  tellOfReplaced,
  unlockForRoom,
} from "./open-files.ts";
import { settleInRoom } from "./saved-in-room.ts";
import { isRefused, signedInDrive, withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";
import { meetsOthers } from "./steps-ahead.ts";
import { inCopyTurn, sendCopy } from "./versions.ts";
import { tellOfWrittenOver } from "./written-over.ts";

type Intent = "read" | "write";

/**
 * Fetches a Drive file into its local copy. To write it takes the edit lock, unless the file has a room, or the user may
 * only read it. Changes in an earlier copy that Drive does not have are sent first, or kept under another name.
 */
export function openIntoCache(
  entity: string,
  wanted: Intent,
): Promise<{ path: string; fileModified: string | null }> {
  const isHers = sameAccount();
  return inCopyTurn(entity, async () => {
    const isShared = wanted === "write" ? hasRoom(entity) : undefined;
    const needed = isKnownToHaveRoom(entity) ? "read" : wanted;
    const { info, user, intent } = await openedAsFarAsMayBe(entity, needed, isShared);
    try {
      const copy = await refreshCopy(info, user);
      await noteReply(info);
      const { name, fileModified } = copy;
      const path = copyPath(entity, name);
      const isToRead = await isOthersNow(copy, info, user);
      // Whoever is there now has not opened it.
      if (!isHers()) throw new LeftError();
      registerOpenFile(path, entity, user, { isLocked: intent === "write", isToRead });
      void isShared?.then(isIt => isIt && unlockForRoom(entity));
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

const isLockedElsewhere = ({ lock }: DriveOpenReply, user: string) =>
  !!lock && (lock.user !== user || lock.client_id !== driveClientId());

/** Whether a copy can only be read, since a colleague is at work on its file. Whoever has changed it already goes on. */
async function isOthersNow(copy: CachedCopy, info: DriveOpenReply, user: string): Promise<boolean> {
  const { entity, name } = copy;
  const isOpen = isInTab(copy);
  if (isOpen && !(await isForReading(copyPath(entity, name)))) return false;
  if (!isLockedElsewhere(info, user)) return isOpen && isBehind(copy, info);
  return !(await hasRoom(entity)) && !(await hasUnsentChanges(copy));
}

/** Whoever may not write still reads, and whoever comes into a room needs no lock. */
async function openedAsFarAsMayBe(
  entity: string,
  wanted: Intent,
  isShared: Promise<boolean> | undefined,
) {
  const openTo = (intent: Intent) =>
    withDrive(async (client, user) => ({
      info: await client.openEntity(entity, driveClientId(), intent),
      user,
      intent,
    }));
  try {
    return await openTo(wanted);
  } catch (error) {
    const mayRead = error instanceof LockedError ? await isShared : isRefused(error);
    if (wanted === "read" || !mayRead) throw error;
    return openTo("read").catch(() => Promise.reject(error));
  }
}

/** How long the opening of a copy waits for a newer version. */
const refreshLimitMs = 5000;

/**
 * Brings a copy up to date before a tab shows it, unless it has changes of its own or Drive takes too long. Gives the
 * path to open: another one when the file was renamed on Drive, and the same for a file that is no copy.
 */
export async function newestCopyOf(path: string): Promise<string> {
  const known = await copyAt(path).catch(() => undefined);
  if (!known || isInTab(known)) return path;
  const { entity } = known;
  toldOf.delete(entity);
  const refreshed = inCopyTurn(entity, async () => {
    const copy = await copyAt(path);
    if (!copy) return path;
    const { user = copy.user } = signedInDrive()?.session ?? {};
    const isOwn = copy.user === user;
    if (isOwn && (await hasUnsentChanges(copy)) && !(await settleInRoom(copy))) return path;
    const info = await withDrive(client => client.openEntity(entity, driveClientId()), user);
    const isNewest = isOwn && !isBehind(copy, info);
    const { name } = isNewest ? copy : await refreshCopy(info, user);
    await noteReply(info);
    return copyPath(entity, name);
  });
  return Promise.race([refreshed.catch(() => path), wait(refreshLimitMs, path, { ref: false })]);
}

/**
 * In the copy's turn: has it hold what Drive has told of, and gives it. Unsaved work keeps the version that it was made in.
 */
export async function refreshCopy(info: DriveOpenReply, user: string): Promise<CachedCopy> {
  const { entity, file_name, file_modified, sha256, version_count, download_token } = info;
  const path = copyPath(entity, file_name || entity);
  await bringOwnCopy(entity, user).catch(() => {});
  const earlier = (await readCopy(entity)) ?? unknownCopy(info, path);
  const earlierPath = copyPath(entity, earlier.name);
  const state = await stateOf(earlierPath);
  // What the tab shows must stay what its next save is based on.
  if (isInTab(earlier)) return earlier;
  // Unsaved work goes on from the version that it was made in. Its next save asks about the newer one, and a room has both.
  if (await hasUnsavedWork(earlierPath)) {
    if (isBehind(earlier, info) && !(await hasRoom(entity))) tellOfReplaced(earlier);
    return earlier;
  }
  if (await hasUnsentChanges(earlier)) {
    const isOwn = await holdsOwnSave(earlier);
    const sent = isOwn && (await sendCopy(earlier).catch(() => undefined));
    if (sent && earlierPath === path) return sent;
    // Drive has another version now.
    if (sent || (isOwn && (await settleInRoom(earlier)))) {
      const newest = await withDrive(client => client.openEntity(entity, driveClientId()), user);
      return refreshCopy(newest, user);
    }
    const isOnlyLocked = isLockedElsewhere(info, user) && !isBehind(earlier, info);
    if (isOwn && (isOnlyLocked || (await meetsOthers(earlier)))) return earlier;
    await keepAside(earlier);
  }

  if (earlier.user === user && isBehind(earlier, info))
    void tellOfWrittenOver(earlier).catch(() => {});
  const fetched = join(dirname(path), `.${randomUUID()}.tmp`);
  const content = await withDrive(client => client.download(entity, download_token), user);
  await writeFileAtomic(fetched, content, { ownsPieces: true });
  return inTurn(earlierPath, async () => {
    // After a second click the first one's document may be open by now, or even be saved and closed again.
    if (isInTab(earlier) || (await stateOf(earlierPath)) !== state) {
      await unlink(fetched);
      return earlier;
    }
    await forgetLastSave(path);
    if (earlierPath !== path) await rename(earlierPath, path).catch(() => {});
    // Written anew the copy would be younger than the unsaved work that a crash has left of it.
    if (await haveSameContent(fetched, path)) await unlink(fetched);
    else {
      await moveInto(fetched, path);
      await keepInStep(path);
    }
    return rememberInStep(path, {
      entity,
      user,
      version: version_count,
      fileModified: file_modified ?? null,
      sha256: sha256 ?? null,
    });
  });
}

async function haveSameContent(...paths: string[]): Promise<boolean> {
  const hashes = await Promise.all(
    paths.map(path => withFileSource(path, sha256Of).catch(() => undefined)),
  );
  return hashes[0] !== undefined && hashes[0] === hashes[1];
}

/** Another text for every content that a file has had. */
function stateOf(path: string): Promise<string> {
  return stat(path).then(
    ({ ino, size, mtimeMs }) => `${ino} ${size} ${mtimeMs}`,
    () => "",
  );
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
