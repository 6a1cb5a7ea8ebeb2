/**
 * Several people may open the same file on one computer. The cache has room for the copy of one: those of the others
 * step aside with all that waits in them, and come back with their users.
 */
import { mkdir, readdir, rename } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { recoveryCopiesOf } from "../../common/documents/index.ts";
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
  if (there) {
    // Unsaved work that a crash has left is its user's too.
    for (const copy of await recoveryCopiesOf(copyPath(entity, there.name)))
      await move(copy, join(place, basename(dirname(copy)) + mark + basename(copy)));
    await move(place, join(folderAside(there.user), localName(entity)));
  }
  await move(join(folderAside(user), localName(entity)), place);
  for (const name of await readdir(place).catch(() => [])) {
    const [folder = "", copy] = name.split(mark);
    if (copy) await move(join(place, name), join(platform.app.folder("userData"), folder, copy));
  }
}

/** Stands in the name of a recovery copy that has stepped aside, behind the folder that it came from. */
const mark = ".unsaved.";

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
