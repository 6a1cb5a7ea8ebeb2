/** Saves of Drive files reach the site in the background, at once or as soon as that is possible. */
import { allCopies, type CachedCopy, copyAt, hasUnsentChanges } from "./cached-copies.ts";
import { ConflictError, DriveError, LockedError } from "./client/errors.ts";
import { asksToOverwrite, type NoticeKey, tell } from "./notices.ts";
import { NotReadyError } from "./session.ts";
import { sendChanges } from "./versions.ts";

/** Copies whose changes the site does not have, and whether the user has been told. */
const waiting = new Map<string, { copy: CachedCopy; told: boolean }>();
/** Copies in conflict: the user is looking at the question, or has left it for the next save. */
const inConflict = new Map<string, "asking" | "left">();

/** Sends a saved document as a new version when it came from Drive. Never fails: the user is told, and it is tried again. */
export async function saveBackToDrive(path: string): Promise<void> {
  const copy = await copyAt(path);
  if (!copy) return;
  if (inConflict.get(copy.entity) === "left") inConflict.delete(copy.entity);
  await deliver(copy);
}

/** Tries again what could not be sent. */
export async function sendWaiting(): Promise<void> {
  for (const [entity, { copy }] of waiting) if (!inConflict.has(entity)) await deliver(copy);
}

/** Finds what an earlier run could not send any more, and sends it. */
export async function sendLeftOver(): Promise<void> {
  for (const copy of await allCopies()) {
    if (await hasUnsentChanges(copy)) waiting.set(copy.entity, { copy, told: false });
  }
  await sendWaiting();
}

async function deliver(copy: CachedCopy, overwrite = false): Promise<void> {
  const { entity, name } = copy;
  try {
    await sendChanges(entity, { overwrite });
  } catch (error) {
    const told = waiting.get(entity)?.told === true;
    waiting.set(entity, { copy, told: true });
    if (error instanceof ConflictError) return settleConflict(copy, error);
    if (!told) tell("unsentTitle", ...reasonFor(name, error));
    return;
  }
  if (waiting.get(entity)?.told) tell("sentTitle", "sentBody", { name });
  waiting.delete(entity);
}

async function settleConflict(copy: CachedCopy, error: ConflictError): Promise<void> {
  if (inConflict.has(copy.entity)) return;
  inConflict.set(copy.entity, "asking");
  const overwrite = await asksToOverwrite(error, copy.version).catch(() => false);
  if (!overwrite) return void inConflict.set(copy.entity, "left");
  inConflict.delete(copy.entity);
  await deliver(copy, true);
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
