/** Saves of Drive files reach the site in the background, at once or as soon as that is possible. */
import {
  allCopies,
  type CachedCopy,
  entityAt,
  hasUnsentChanges,
  readCopy,
} from "./cached-copies.ts";
import { ConflictError, DriveError, LockedError } from "./client/errors.ts";
import { asksToOverwrite, type NoticeKey, tell } from "./notices.ts";
import { NotReadyError } from "./session.ts";
import { sendChanges } from "./versions.ts";

/** Entities whose copies have changes that the site lacks, and whether the user has been told. */
const waiting = new Map<string, { told: boolean }>();
/** Entities in conflict: the user is looking at the question, or has left it for the next save. */
const inConflict = new Map<string, "asking" | "left">();

/** Sends a saved document as a new version when it came from Drive. Never fails: the user is told, and it is tried again. */
export async function saveBackToDrive(path: string): Promise<void> {
  const entity = entityAt(path);
  if (!entity) return;
  if (inConflict.get(entity) === "left") inConflict.delete(entity);
  await deliver(entity);
}

/** Tries again what could not be sent. */
export async function sendWaiting(): Promise<void> {
  for (const entity of waiting.keys()) if (!inConflict.has(entity)) await deliver(entity);
}

/** Finds what an earlier run could not send any more, and sends it. */
export async function sendLeftOver(): Promise<void> {
  for (const copy of await allCopies()) {
    const isUnsent = await hasUnsentChanges(copy).catch(() => true);
    if (isUnsent) waiting.set(copy.entity, { told: false });
  }
  await sendWaiting();
}

async function deliver(entity: string, overwrite = false): Promise<void> {
  try {
    await sendChanges(entity, { overwrite });
  } catch (error) {
    const told = waiting.get(entity)?.told === true;
    waiting.set(entity, { told: true });
    const copy = await readCopy(entity);
    if (copy && error instanceof ConflictError) await settleConflict(copy, error);
    else if (copy && !told) tell("unsentTitle", ...reasonFor(copy.name, error));
    return;
  }
  const { told } = waiting.get(entity) ?? {};
  waiting.delete(entity);
  if (told) tell("sentTitle", "sentBody", { name: (await readCopy(entity))?.name });
}

async function settleConflict(
  { entity, version }: CachedCopy,
  error: ConflictError,
): Promise<void> {
  if (inConflict.has(entity)) return;
  inConflict.set(entity, "asking");
  const overwrite = await asksToOverwrite(error, version).catch(() => false);
  if (overwrite) {
    inConflict.delete(entity);
    await deliver(entity, true);
  } else {
    inConflict.set(entity, "left");
  }
}

function reasonFor(name: string, error: unknown): [NoticeKey, Record<string, unknown>] {
  if (error instanceof NotReadyError && ["demo", "chua-dang-nhap"].includes(error.reason)) {
    return ["unsentSignedOut", { name }];
  }
  if (error instanceof LockedError) {
    const { locked_by, locked_by_name } = error.info;
    return ["unsentLocked", { name, who: locked_by_name ?? locked_by }];
  }
  const refused =
    error instanceof DriveError &&
    !(error instanceof NotReadyError) &&
    (error.status === 507 || (error.status > 401 && error.status < 500));
  return refused ? ["unsentRefused", { name, reason: error.message }] : ["unsentLater", { name }];
}
