import { stat } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { isInRoom } from "../../common/documents/index.ts";
import { filesBefore, holdsAllOf, type RoomSaves, savesOf } from "../../common/room-saves.ts";
import { shell } from "../../common/shell/state.ts";
import { isAnybodyIn } from "../cowork/company.ts";
import { gatewayHistory, gatewayRoom } from "../cowork/gateway.ts";
import { hasRoom, isKnownToHaveRoom } from "../cowork/used-rooms.ts";
import { type CachedCopy, copyPath, noVersion, rememberInStep } from "./cached-copies.ts";
import type { DriveClient } from "./client/index.ts";
import { tabOf } from "./open-files.ts";
import { withDrive } from "./session.ts";
import { meetsOthers } from "./steps-ahead.ts";
import { sendCopy } from "./versions.ts";

type Versions = Awaited<ReturnType<DriveClient["versions"]>>;

/** Colleagues who are opening the file have its lock for a moment, and the room may not have heard of a save yet. */
const pauses = [0, 300, 700, 1500, 3000];

/**
 * For a copy whose changes Drive does not take, in its turn: when the newest version was saved in the same room, and
 * one of the two holds all of the other, that one stays on top. False when the user has to decide, or to wait.
 */
export async function settleInRoom(copy: CachedCopy): Promise<boolean> {
  if (!(await hasRoom(copy.entity))) return false;
  for (const pause of pauses) {
    await wait(pause);
    const isSettled = await settle(copy).catch(() => undefined);
    if (isSettled !== undefined) return isSettled;
  }
  return false;
}

/** Undefined when that may be another matter in a moment. */
async function settle(copy: CachedCopy): Promise<boolean | undefined> {
  const { entity, user, name } = copy;
  const path = copyPath(entity, name);
  const file = await stat(path);
  const found = await withDrive(client => client.versions(entity), user);
  const { current, versions } = found;
  if (!current.sha256 || !current.file_modified) return false;
  // Nobody has written since: only a lock was in the way.
  if (current.sha256 === copy.sha256) {
    await sendCopy(copy);
    return true;
  }
  const saves = await savesInRoomOf(entity);
  if (!saves) return undefined;
  if (isTakenBack(found, saves)) return false;
  const own = await withFileSource(path, sha256Of);
  const tab = tabOf(copy);
  const isThere = isShownInRoom(copy);
  // Who has left the room may not see what the others have written since.
  if ((!tab || isThere) && holdsAllOf(saves, current.sha256, own)) {
    const newest = {
      version: versions[0]?.version_no ?? copy.version,
      fileModified: current.file_modified,
      sha256: current.sha256,
    };
    // A file that nobody has open is fetched anew by the next opening.
    const base = tab ? newest : { fileModified: noVersion, sha256: null };
    await rememberInStep(path, { ...copy, ...base }, file);
    return true;
  }
  if (holdsAllOf(saves, own, current.sha256)) {
    await sendCopy(copy, current.file_modified);
    return true;
  }
  const areKnown = [own, current.sha256].every(hash => saves.files.some(one => one.saved === hash));
  // A page that is on its way into the room brings them together there.
  return tab && !areKnown ? undefined : false;
}

/**
 * Whether the page that shows a copy brings its changes and the newest version together in the file's room: it is there,
 * or tries to get there, and so nobody has to write over anything. While the gateway is away that is taken to be so.
 */
export async function meetsInItsTab(copy: CachedCopy): Promise<boolean> {
  const { entity, user } = copy;
  if (!isShownInRoom(copy) || !(await hasRoom(entity))) return false;
  const found = await withDrive(client => client.versions(entity), user);
  const saves = await savesInRoomOf(entity);
  if (!saves) return true;
  return filesBefore(saves).includes(found.current.sha256 ?? "") && !isTakenBack(found, saves);
}

function isShownInRoom(copy: CachedCopy): boolean {
  const tab = tabOf(copy);
  const page = tab && shell.tabs?.pageOf(tab.id);
  return page ? isInRoom(page) : false;
}

/** What the room of a file knows of its saves; nothing when the gateway does not tell. */
async function savesInRoomOf(entity: string): Promise<RoomSaves | undefined> {
  const room = await gatewayRoom(entity);
  const history = room && (await gatewayHistory(room.phong));
  return history ? savesOf(history.snap?.doc, history.snap?.tai ?? 0, history.log) : undefined;
}

/**
 * Whether a copy that nobody has open holds what those in its file's room know nothing of. As a version it would stand in
 * the way of their next save.
 */
export async function isNewsToOthers(copy: CachedCopy): Promise<boolean> {
  const { entity, name } = copy;
  if (tabOf(copy) || !isKnownToHaveRoom(entity) || !(await meetsOthers(copy))) return false;
  const room = await gatewayRoom(entity);
  const history = room && (await gatewayHistory(room.phong));
  if (!history) return false;
  const { snap, log } = history;
  const own = await withFileSource(copyPath(entity, name), sha256Of);
  const { files } = savesOf(snap?.doc, snap?.tai ?? 0, log);
  const version = log.at(-1)?.v ?? snap?.tai ?? 0;
  return !files.some(({ saved }) => saved === own) && isAnybodyIn(room, version);
}

/** Whether somebody has put an earlier version of a copy's file back. */
export async function wasPutBack({ entity, user }: CachedCopy): Promise<boolean> {
  return takenBack(await withDrive(client => client.versions(entity), user)).length > 0;
}

/**
 * The contents over which somebody has put an earlier version back. No save of whoever goes on from one of them may undo
 * that unasked.
 */
function takenBack({ current, versions }: Versions): string[] {
  const contents = versions.map(({ sha256 }) => sha256 ?? "");
  const first = contents.findIndex(sha256 => sha256 !== current.sha256);
  return contents.slice(first, Math.max(first, contents.indexOf(current.sha256 ?? "", first)));
}

/** Whether the room's text has come from one of those contents. */
const isTakenBack = (found: Versions, saves: RoomSaves) =>
  takenBack(found).some(sha256 => filesBefore(saves).includes(sha256));
