import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type ByteSource, sha256Of, withSnapshot } from "../../common/byte-source.ts";
import { inTurn } from "../../common/turns.ts";
import {
  type CachedCopy,
  copyAt,
  copyPath,
  hasUnsentChanges,
  noVersion,
  rememberInStep,
  writeCopy,
} from "./cached-copies.ts";
import { isConflict } from "./client/errors.ts";
import type { DriveSaveReply } from "./client/records.ts";
import { keepSent } from "./in-step.ts";
import { withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";
import { writtenOver } from "./written-over.ts";

const underWay = new Set<Promise<unknown>>();

/** Has the application end after this, unless it takes long. */
export function beforeTheEnd<T>(work: Promise<T>): Promise<T> {
  const settled = work.catch(() => {}).finally(() => underWay.delete(settled));
  underWay.add(settled);
  return work;
}

/** Runs work on an entity's copy when all earlier work on it is done. */
export function inCopyTurn<T>(entity: string, work: () => Promise<T>): Promise<T> {
  return beforeTheEnd(inTurn(`drive entity ${entity}`, work));
}

/** Whether something is on its way between a copy and Drive. */
export function isCopyBusy(): boolean {
  return underWay.size > 0;
}

/** Resolves when nothing that has begun by now is still on its way. */
export async function copiesSettled(): Promise<void> {
  await Promise.all(underWay);
}

/**
 * Makes a local file the newest version of a Drive file. Without a time the version goes on top of whatever is
 * there.
 */
export async function saveOpenCopy(
  path: string,
  entity: string,
  expectedModified: string | null,
): Promise<void> {
  await inCopyTurn(entity, () =>
    withSnapshot(path, async source => {
      const copy = await copyAt(path);
      const own = copy?.entity === entity ? copy : undefined;
      const saved = await saveAsVersion(
        source,
        path,
        { entity, user: own?.user },
        expectedModified,
        expectedModified === null && own ? writtenOver(own) : undefined,
      );
      if (!own) return;
      const { version_no: version, file_modified: fileModified, sha256 } = saved;
      await rememberInStep(path, { ...own, version, fileModified, sha256 }, source);
      await keepSent(path, entity, source);
    }),
  );
}

/** Uploads a content as the newest version of a Drive file; 409 when the file is not the one last seen. */
async function saveAsVersion(
  source: ByteSource,
  path: string,
  { entity, user }: { entity: string; user: string | undefined },
  expectedModified: string | null,
  comment?: string,
): Promise<DriveSaveReply> {
  const uploadUuid = randomUUID();
  const owner = await withDrive(async (client, user) => {
    await client.uploadStaged(uploadUuid, source, basename(path));
    return user;
  }, user);
  const version = { entity, uploadUuid, expectedModified, clientId: driveClientId() };
  return withDrive(client => client.save({ ...version, ...(comment && { comment }) }), owner);
}

/**
 * For callers that have the copy's turn. Gives the copy's new record; fails with the reason when Drive does not take
 * it. `over`: the time of the version that it goes on top of, null for whichever is there.
 */
export async function sendCopy(
  copy: CachedCopy,
  over?: string | null,
  comment?: string,
): Promise<CachedCopy> {
  const path = copyPath(copy.entity, copy.name);
  return withSnapshot(path, async source => {
    const expected = over === undefined ? await baseOf(copy) : over;
    const sha256 = await sha256Of(source);
    // An answer that gets lost leaves a version on the site which looks like somebody else's.
    const sending = { ...copy, unconfirmed: [...new Set([...copy.unconfirmed, sha256])] };
    await writeCopy(sending);
    const saved = await saveAsVersion(source, path, copy, expected, comment).catch(async error => {
      const own = isConflict(error) ? await ownNewest(sending) : undefined;
      if (!own) throw error;
      if (own.sha256 !== sha256) return saveAsVersion(source, path, copy, own.fileModified);
      return { version_no: own.version, file_modified: own.fileModified };
    });
    const { version_no: version, file_modified: fileModified } = saved;
    const sent = await rememberInStep(path, { ...copy, version, fileModified, sha256 }, source);
    await keepSent(path, copy.entity, source);
    return sent;
  });
}

/** The versions of a copy's file, unless Drive takes longer to tell. */
const versionsWithin = (limitMs: number, { entity, user }: CachedCopy) =>
  Promise.race([
    withDrive(client => client.versions(entity), user).catch(() => undefined),
    wait(limitMs, undefined, { ref: false }),
  ]);

/** How long somebody who joins a room waits for that list. */
const joiningLimitMs = 5000;
/** And somebody who closes a file. */
const closingLimitMs = 2000;

/** The contents of a file on Drive, the newest first, when a copy is that one; nothing when that cannot be told. */
async function contentsBehind(path: string): Promise<unknown[] | undefined> {
  const copy = await copyAt(path);
  if (!copy || (await hasUnsentChanges(copy))) return undefined;
  const { sha256 } = copy;
  const found = await versionsWithin(joiningLimitMs, copy);
  if (!sha256 || found?.current.sha256 !== sha256) return undefined;
  return [sha256, ...found.versions.map(version => version.sha256)];
}

export const isNewest = async (path: string): Promise<boolean> =>
  (await contentsBehind(path)) !== undefined;

/**
 * Whether a copy is the newest version on Drive and took the place of one of these contents, named by SHA-256: an
 * earlier version was put back, say. False when that cannot be told.
 */
export async function hasReplaced(path: string, contents: readonly string[]): Promise<boolean> {
  const [own, ...others] = (await contentsBehind(path)) ?? [];
  const isAmong = (content: unknown) => contents.some(one => one === content);
  return own !== undefined && !isAmong(own) && others.some(isAmong);
}

/** Whether one of these contents is the newest version of a copy's file, whoever has saved it. */
export async function isOnDrive(path: string, contents: readonly string[]): Promise<boolean> {
  const copy = await copyAt(path);
  if (!copy || !contents.length) return false;
  const found = await versionsWithin(closingLimitMs, copy);
  return contents.some(one => one === found?.current.sha256);
}

/** The time of the version that the copy was made from, as the site expects it back. */
async function baseOf({ entity, user, fileModified, sha256 }: CachedCopy): Promise<string | null> {
  if (fileModified) return fileModified;
  const { current } = await withDrive(client => client.versions(entity), user);
  if (!current.file_modified || current.sha256 === sha256) return current.file_modified ?? null;
  // Somebody has written since. This lets the site say who.
  return noVersion;
}

/** The newest version on the site, when its content came from this copy. */
async function ownNewest({ entity, user, sha256, unconfirmed }: CachedCopy) {
  const { current, versions } = await withDrive(client => client.versions(entity), user);
  if (!current.sha256 || !current.file_modified) return undefined;
  if (current.sha256 !== sha256 && !unconfirmed.includes(current.sha256)) return undefined;
  return {
    sha256: current.sha256,
    fileModified: current.file_modified,
    version: versions[0]?.version_no ?? 0,
  };
}
