/** Saves of Drive files reach the site in the background, at once or as soon as that is possible. */
import { setTimeout as wait } from "node:timers/promises";
import { shell } from "../../common/shell/state.ts";
import {
  allCopies,
  type CachedCopy,
  copiesChanged,
  entityAt,
  hasUnsentChanges,
  isAnothers,
  noVersion,
  readCopy,
  writeCopy,
} from "./cached-copies.ts";
import { DriveError, isConflict, LockedError } from "./client/errors.ts";
import { bringOwnCopy, copiesAsideOf, hasCopiesAside } from "./copies-aside.ts";
import { giveUpCopy, rescueChanges } from "./keep-aside.ts";
import { holdsOwnSave, noteSave } from "./last-save.ts";
import { asksToOverwrite, holderOf, type NoticeKey, tell } from "./notices.ts";
import { tabOf } from "./open-files.ts";
import { isNewsToOthers, meetsInItsTab, settleInRoom, wasPutBack } from "./saved-in-room.ts";
import { ensureDriveSession, NotReadyError, signedInDrive, withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";
import { meetsOthers } from "./steps-ahead.ts";
import { beforeTheEnd, inCopyTurn, sendCopy } from "./versions.ts";
import { writtenOver } from "./written-over.ts";

/** Within this time a tab that has something to save has begun to send it. */
const tabSaveMs = 10_000;

type Question = () => Promise<void>;

/** Entities whose copies have changes that the site lacks, and whether the user has been told. */
const waiting = new Map<string, { told: boolean }>();
/** Entities in conflict, about which the user is being asked. */
const inConflict = new Set<string>();
/** For the next save of a document: the time of the version that its user has agreed to write over. */
const agreed = new Map<string, string | null>();
let retrying: Promise<void> | undefined;

/** Whether the changes of an entity's copy could not be sent, and wait for another try. */
export function isWaiting(entity: string): boolean {
  return waiting.has(entity);
}

/** Sends a saved document as a new version when it came from Drive. Never fails: the user is told, and it is tried again. */
export async function saveBackToDrive(path: string, isCopy = noteSave(path)): Promise<void> {
  const entity = entityAt(path);
  if (!entity) return;
  // The version takes its turn now, ahead of the tab that may close next.
  const question = await inCopyTurn(entity, async () => {
    if (!(await isCopy)) return undefined;
    await leaveConflict(entity, false);
    const over = agreed.get(entity);
    agreed.delete(entity);
    return deliver(entity, over);
  });
  await question?.();
}

/** Tries again what could not be sent. */
export function sendWaiting(): Promise<void> {
  retrying ??= retry().finally(() => {
    retrying = undefined;
  });
  return retrying;
}

async function retry(): Promise<void> {
  await bringBack().catch(() => {});
  for (const entity of waiting.keys()) {
    const copy = await readCopy(entity);
    if (inConflict.has(entity) || copy?.isLeft || (copy && isAnothers(copy))) continue;
    const question = await inCopyTurn(entity, () => deliver(entity));
    // The other files do not wait for the user.
    void question?.();
  }
}

/** Copies that have stepped aside for another user of this computer wait again when their own user is there. */
async function bringBack(): Promise<void> {
  if (!(await hasCopiesAside())) return;
  const session = await ensureDriveSession();
  if (!session.san) return;
  for (const entity of await copiesAsideOf(session.user)) {
    await inCopyTurn(entity, () => bringOwnCopy(entity, session.user));
    const copy = await readCopy(entity);
    if (copy?.user === session.user && (await hasUnsentChanges(copy)) && !waiting.has(entity))
      waiting.set(entity, { told: false });
  }
}

/** Finds what an earlier run could not send any more, and sends it. */
export async function sendLeftOver(): Promise<void> {
  for await (const copy of allCopies()) {
    if (!(await hasUnsentChanges(copy).catch(() => true))) continue;
    await inCopyTurn(copy.entity, () => takeLeftOver(copy.entity)).catch(() => {});
  }
  await sendWaiting();
}

/** In the copy's turn: what looks left over may be a save or a download of this run, which has just ended. */
async function takeLeftOver(entity: string): Promise<void> {
  const copy = await readCopy(entity);
  if (!copy || !(await hasUnsentChanges(copy).catch(() => true))) return;
  if (await holdsOwnSave(copy).catch(() => true)) waiting.set(entity, { told: false });
  else if (!isAnothers(copy)) await giveUpCopy(copy);
}

/**
 * Tries to send a copy's changes, in its turn. When somebody else has written meanwhile, gives the question to ask
 * the user.
 */
async function deliver(entity: string, over?: string | null): Promise<Question | undefined> {
  const copy = await readCopy(entity);
  try {
    const comment = over !== undefined && copy ? writtenOver(copy) : undefined;
    const isUnsent = copy && (await hasUnsentChanges(copy));
    const { told } = waiting.get(entity) ?? {};
    if (isUnsent && (await isNewsToOthers(copy).catch(() => false))) {
      waiting.set(entity, { told: true });
      if (!told) tell("apartTitle", "apartBody", { name: copy.name });
      return undefined;
    }
    const sent = isUnsent && (await sendCopy(copy, over, comment));
    waiting.delete(entity);
    if (sent && told) tell("sentTitle", "sentBody", { name: sent.name });
  } catch (error) {
    const told = waiting.get(entity)?.told === true;
    const isInTheWay = isConflict(error) || error instanceof LockedError;
    if (isInTheWay && copy && (await settleInRoom(copy))) {
      waiting.delete(entity);
      if (told) tell("sentTitle", "sentBody", { name: copy.name });
      return undefined;
    }
    if (isConflict(error) && copy && (await meetsInItsTab(copy).catch(() => false))) {
      waiting.set(entity, { told });
      return undefined;
    }
    waiting.set(entity, { told: true });
    if (isConflict(error) && copy && (await waitsForRoom(copy).catch(() => false))) {
      await leaveConflict(entity, true);
      tell("apartTitle", "apartBody", { name: copy.name });
      return undefined;
    }
    if (isConflict(error)) return () => settleConflict(entity, error);
    const isGone = error instanceof DriveError && error.status === 404;
    const isShutOut = copy !== undefined && (await mayNoLongerWrite(copy, error));
    if ((isGone || isShutOut) && copy && (await rescueChanges(copy).catch(() => false))) {
      waiting.delete(entity);
      return undefined;
    }
    if (isShutOut && !told) tell("unsentTitle", "unsentShutOut", { name: copy.name });
    else if (copy && !told) tell("unsentTitle", ...reasonFor(copy.name, error));
  } finally {
    copiesChanged.emit();
  }
  return undefined;
}

/** Whether a copy comes together with the others' work as soon as its user opens it. */
const waitsForRoom = async (copy: CachedCopy): Promise<boolean> =>
  !tabOf(copy) && (await meetsOthers(copy)) && !(await wasPutBack(copy));

/** Whether Drive refuses a version because its user may only read the file now, or not even that. */
async function mayNoLongerWrite({ entity, user }: CachedCopy, refusal: unknown): Promise<boolean> {
  if (!(refusal instanceof DriveError) || refusal.status !== 403) return false;
  const drive = signedInDrive();
  if (drive?.session.user !== user) return false;
  const found = await drive.client.openEntity(entity, driveClientId()).catch(error => error);
  return found instanceof DriveError ? found.status === 403 : found.access?.write === false;
}

async function settleConflict(entity: string, error: DriveError): Promise<void> {
  const copy = await readCopy(entity);
  if (!copy || isAnothers(copy) || inConflict.has(entity)) return;
  inConflict.add(entity);
  const seen = await timeOfConflict(copy, error);
  const overwrite = await asksToOverwrite(copy.name, copy.version, error).catch(() => false);
  if (!overwrite) await inCopyTurn(entity, () => leaveConflict(entity, true));
  inConflict.delete(entity);
  if (!overwrite) return;
  const question = await beforeTheEnd(writeOver(copy, seen));
  await question?.();
}

/** Notes in the copy's turn whether the user leaves a conflict as it is. It holds across starts. */
async function leaveConflict(entity: string, isLeft: boolean): Promise<void> {
  const copy = await readCopy(entity);
  if (copy && Boolean(copy.isLeft) !== isLeft) await writeCopy({ ...copy, isLeft });
}

async function writeOver(copy: CachedCopy, seen: string | null): Promise<Question | undefined> {
  const { entity } = copy;
  const tab = tabOf(copy);
  if (tab && !tab.dead) {
    // It may show more than was saved when this was refused.
    agreed.set(entity, seen);
    shell.tabs?.save(tab.id);
    const end = performance.now() + tabSaveMs;
    while (agreed.has(entity) && tabOf(copy) && performance.now() < end) await wait(100);
    // Some kinds write nothing when the file has all that they show.
    if (!agreed.delete(entity)) return undefined;
  }
  return inCopyTurn(entity, () => deliver(entity, seen));
}

/** The time of the version that the user is asked about: the answer holds for no later one. */
async function timeOfConflict(
  { entity, user }: CachedCopy,
  { payload }: DriveError,
): Promise<string | null> {
  if (typeof payload.server_modified === "string") return payload.server_modified;
  const found = await withDrive(client => client.versions(entity), user).catch(() => undefined);
  return found ? (found.current.file_modified ?? null) : noVersion;
}

function reasonFor(name: string, error: unknown): [NoticeKey, Record<string, unknown>] {
  if (error instanceof NotReadyError && ["demo", "chua-dang-nhap"].includes(error.reason)) {
    return ["unsentSignedOut", { name }];
  }
  if (error instanceof LockedError) {
    return ["unsentLocked", { name, who: holderOf(error) }];
  }
  const refused =
    error instanceof DriveError &&
    !(error instanceof NotReadyError) &&
    (error.status === 507 || (error.status > 401 && error.status < 500));
  return refused ? ["unsentRefused", { name, reason: error.message }] : ["unsentLater", { name }];
}
