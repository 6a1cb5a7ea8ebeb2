/**
 * Several people may open the same file on one computer. The cache has room for the copy of one: those of the others
 * step aside with all that waits in them, and come back with their users.
 */
import { mkdir, readdir, rename } from "node:fs/promises";
import { dirname, join } from "node:path";
import { driveCacheFolder } from "../../common/save-locations.ts";
import { copyPath, localName, readCopy, writeCopy } from "./cached-copies.ts";
import { isInTab } from "./open-files.ts";

const folderAside = (user = "") => join(`${driveCacheFolder()}-aside`, user && localName(user));

/** Puts a user's own copy of a file in its place, if there is one; in the turn of the file. */
export async function bringOwnCopy(entity: string, user: string): Promise<void> {
  const there = await readCopy(entity);
  // One whose record is in memory alone would come back without it.
  if (there && (there.user === user || isInTab(there) || !(await writeCopy(there)))) return;
  const place = dirname(copyPath(entity, entity));
  if (there) await move(place, join(folderAside(there.user), localName(entity)));
  await move(join(folderAside(user), localName(entity)), place);
}

/** The files whose copies wait for this user to come back. */
export function copiesAsideOf(user: string): Promise<string[]> {
  return readdir(folderAside(user)).catch(() => []);
}

export async function hasCopiesAside(): Promise<boolean> {
  return (await readdir(folderAside()).catch(() => [])).length > 0;
}

async function move(folder: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true });
  await rename(folder, to).catch(error => {
    if (error.code !== "ENOENT") throw error;
  });
}
