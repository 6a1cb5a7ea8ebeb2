/** Saves of Drive files reach the site in the background, at once or as soon as that is possible. */
import { Emitter } from "../../../platform/signal.ts";
import { allCopies, entityAt, hasUnsentChanges, readCopy } from "./cached-copies.ts";
import { DriveError, isConflict, LockedError } from "./client/errors.ts";
import { rescueChanges } from "./keep-aside.ts";
import { asksToOverwrite, type NoticeKey, tell, text } from "./notices.ts";
import { NotReadyError } from "./session.ts";
import { sendChanges } from "./versions.ts";

/** Entities whose copies have changes that the site lacks, and whether the user has been told. */
const waiting = new Map<string, { told: boolean }>();
/** Entities in conflict: the user is looking at the question, or has left it for the next save. */
const inConflict = new Map<string, "asking" | "left">();
let retrying: Promise<void> | undefined;

/** A try to send a copy has ended, well or not. */
export const deliveryTried = new Emitter();

/** Whether the changes of an entity's copy could not be sent, and wait for another try. */
export function isWaiting(entity: string): boolean {
  return waiting.has(entity);
}

/** Sends a saved document as a new version when it came from Drive. Never fails: the user is told, and it is tried again. */
export async function saveBackToDrive(path: string): Promise<void> {
  const entity = entityAt(path);
  if (!entity) return;
  if (inConflict.get(entity) === "left") inConflict.delete(entity);
  const question = await deliver(entity);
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
  for (const entity of waiting.keys()) {
    if (inConflict.has(entity)) continue;
    const question = await deliver(entity);
    // The other files do not wait for the user.
    void question?.();
  }
}

/** Finds what an earlier run could not send any more, and sends it. */
export async function sendLeftOver(): Promise<void> {
  for await (const copy of allCopies()) {
    const isUnsent = await hasUnsentChanges(copy).catch(() => true);
    if (isUnsent) waiting.set(copy.entity, { told: false });
  }
  await sendWaiting();
}

/** Tries to send a copy's changes. When somebody else has written meanwhile, gives the question to ask the user. */
async function deliver(
  entity: string,
  overwrite = false,
): Promise<(() => Promise<void>) | undefined> {
  try {
    const sent = await sendChanges(entity, { overwrite });
    const { told } = waiting.get(entity) ?? {};
    waiting.delete(entity);
    if (sent && told) tell("sentTitle", "sentBody", { name: (await readCopy(entity))?.name });
  } catch (error) {
    const told = waiting.get(entity)?.told === true;
    waiting.set(entity, { told: true });
    if (isConflict(error)) return () => settleConflict(entity, error);
    const isGone = error instanceof DriveError && error.status === 404;
    if (isGone && (await rescueChanges(entity).catch(() => false))) {
      waiting.delete(entity);
      return undefined;
    }
    const copy = await readCopy(entity);
    if (copy && !told) tell("unsentTitle", ...reasonFor(copy.name, error));
  } finally {
    deliveryTried.emit();
  }
  return undefined;
}

async function settleConflict(entity: string, error: DriveError): Promise<void> {
  const copy = await readCopy(entity);
  if (!copy || inConflict.has(entity)) return;
  inConflict.set(entity, "asking");
  const overwrite = await asksToOverwrite(copy.name, copy.version, error).catch(() => false);
  if (!overwrite) {
    inConflict.set(entity, "left");
    return;
  }
  inConflict.delete(entity);
  const question = await deliver(entity, true);
  await question?.();
}

function reasonFor(name: string, error: unknown): [NoticeKey, Record<string, unknown>] {
  if (error instanceof NotReadyError && ["demo", "chua-dang-nhap"].includes(error.reason)) {
    return ["unsentSignedOut", { name }];
  }
  if (error instanceof LockedError) {
    const { locked_by, locked_by_name } = error.info;
    return ["unsentLocked", { name, who: locked_by_name || locked_by || text("somebody") }];
  }
  const refused =
    error instanceof DriveError &&
    !(error instanceof NotReadyError) &&
    (error.status === 507 || (error.status > 401 && error.status < 500));
  return refused ? ["unsentRefused", { name, reason: error.message }] : ["unsentLater", { name }];
}
