/**
 * The copies of what the user has had open lately hold what is newest on Drive, for when she opens them without a network.
 * Only what is in step with Drive is ever replaced.
 */
import { hasUnsavedWork } from "../../common/documents/index.ts";
import { hasRoom } from "../cowork/used-rooms.ts";
import { withinLimit } from "./before-quit.ts";
import {
  copyAt,
  entityAt,
  hasUnsentChanges,
  isAnothers,
  isBehind,
  noteReply,
  toldOf,
} from "./cached-copies.ts";
import { DriveError } from "./client/errors.ts";
import { isInTab, openPaths, releaseAllDriveLocks, tellOfReplaced } from "./open-files.ts";
import { refreshCopy } from "./open-into-cache.ts";
import { NotReadyError, withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";
import { inCopyTurn } from "./versions.ts";

const mostFiles = 20;

let openedLately: () => readonly string[] = () => [];
/** Drive could not be asked last time, or has not been yet: each file may be old. */
let isDue = true;
let renewing: Promise<void> | undefined;

/** From now on, with a way to learn the paths of what was opened last, the newest first. */
export function keepCopiesNew(lately: typeof openedLately): void {
  openedLately = lately;
  isDue = true;
  void renewCopies();
}

/** To be called whenever the line may be back. Never fails. */
export function renewCopies(): Promise<void> {
  renewing ??= renewLately().finally(() => {
    renewing = undefined;
  });
  return renewing;
}

async function renewLately(): Promise<void> {
  const wasAway = isDue;
  for (const path of openedLately().filter(entityAt).slice(0, mostFiles)) {
    isDue = !(await renewCopy(path));
    // One answer is enough to know that the line has been there all along.
    if (isDue || !wasAway) return;
  }
}

/** Brings a copy up to date unless somebody works on it. False when Drive does not answer. */
export async function renewCopy(path: string): Promise<boolean> {
  const entity = entityAt(path);
  if (!entity) return true;
  return inCopyTurn(entity, () => renew(path)).then(
    () => true,
    error => !(error instanceof NotReadyError || isAway(error)),
  );
}

const isAway = (error: unknown) =>
  error instanceof DriveError && (error.status === 0 || error.status >= 500);

async function renew(path: string): Promise<void> {
  const copy = await copyAt(path);
  if (!copy || isAnothers(copy)) return;
  const { entity, user, name } = copy;
  const info = await withDrive(client => client.openEntity(entity, driveClientId()), user);
  const isOld = isBehind(copy, info) && !(await hasUnsentChanges(copy));
  if (isInTab(copy)) {
    if (isOld && !toldOf.has(entity) && !(await hasRoom(entity))) tellOfReplaced(copy);
    return noteReply(info);
  }
  // Under its old name the lists of recent files still find it.
  if (isOld && !(await hasUnsavedWork(path))) await refreshCopy({ ...info, file_name: name }, user);
  // It may be opened long after this.
  if (!isInTab(copy)) toldOf.delete(entity);
}

/** Gives all edit locks back before the application ends, and fetches what colleagues have written in those files. */
export async function leaveOpenFiles(): Promise<void> {
  const paths = openPaths();
  await releaseAllDriveLocks();
  await withinLimit(Promise.all(paths.map(renewCopy)));
}
