import { stat } from "node:fs/promises";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { isInRoom } from "../../common/documents/index.ts";
import { holdsAllOf, savesOf } from "../../common/room-saves.ts";
import { shell } from "../../common/shell/state.ts";
import { gatewayHistory, gatewayRoom } from "../cowork/gateway.ts";
import { type CachedCopy, copyPath, noVersion, rememberInStep } from "./cached-copies.ts";
import type { DriveClient } from "./client/index.ts";
import { tabOf } from "./open-files.ts";
import { withDrive } from "./session.ts";
import { sendCopy } from "./versions.ts";

/**
 * For a copy whose changes Drive does not take, in its turn: when the newest version was saved in the same room, and
 * one of the two holds all of the other, that one stays on top. False when the user has to decide.
 */
export async function settleInRoom(copy: CachedCopy): Promise<boolean> {
  const { entity, user, name } = copy;
  const path = copyPath(entity, name);
  const file = await stat(path);
  const found = await withDrive(client => client.versions(entity), user);
  if (isPutBack(found)) return false;
  const { current, versions } = found;
  const room = await gatewayRoom(entity);
  const history = room && (await gatewayHistory(room.phong));
  if (!history || !current.sha256) return false;
  const saves = savesOf(history.snap?.doc, history.snap?.tai ?? 0, history.log);
  const own = await withFileSource(path, sha256Of);
  const tab = tabOf(copy);
  const page = tab && shell.tabs?.pageOf(tab.id);
  // Who has left the room may not see what the others have written since.
  const seesAll = !tab || (page && isInRoom(page));
  if (seesAll && holdsAllOf(saves, current.sha256, own)) {
    const newest = {
      version: versions[0]?.version_no ?? copy.version,
      fileModified: current.file_modified ?? null,
      sha256: current.sha256,
    };
    // A file that nobody has open is fetched anew by the next opening.
    const base = tab ? newest : { fileModified: noVersion, sha256: null };
    await rememberInStep(path, { ...copy, ...base }, file);
    return true;
  }
  if (!current.file_modified || !holdsAllOf(saves, own, current.sha256)) return false;
  await sendCopy(copy, current.file_modified);
  return true;
}

/** Whether somebody has put an earlier version back over others, which no save may undo unasked. */
function isPutBack({ current, versions }: Awaited<ReturnType<DriveClient["versions"]>>): boolean {
  const contents = versions.map(({ sha256 }) => sha256);
  const other = contents.findIndex(sha256 => sha256 !== current.sha256);
  return other !== -1 && contents.includes(current.sha256, other);
}
