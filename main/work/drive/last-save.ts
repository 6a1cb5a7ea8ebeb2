/**
 * What the application's last save wrote into a copy. A copy that holds anything else was damaged, by a power cut
 * for one, or changed by another program, and must not become the newest version unasked.
 */
import { readFile, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { inTurn } from "../../common/turns.ts";
import { type CachedCopy, copyAt, copyPath, lastSaveName } from "./cached-copies.ts";

const markOf = (path: string) => join(dirname(path), lastSaveName);

/** Notes a save at once, while an earlier version may still be on its way. False for a file that is no copy. */
export function noteSave(path: string): Promise<boolean> {
  return inTurn(`last save of ${path}`, async () => {
    if (!(await copyAt(path))) return false;
    await withFileSource(path, sha256Of)
      .then(sha256 => writeFileAtomic(markOf(path), sha256))
      // On a full disk the version can still be sent in this run.
      .catch(() => {});
    return true;
  });
}

/** Before the site's content takes the copy's place. */
export function forgetLastSave(path: string): Promise<void> {
  return rm(markOf(path), { force: true });
}

/** Whether the copy holds what one of the application's saves wrote. */
export async function holdsOwnSave({ entity, name, unconfirmed }: CachedCopy): Promise<boolean> {
  const path = copyPath(entity, name);
  const saved = await readFile(markOf(path), "utf8").catch(() => "");
  return [saved, ...unconfirmed].includes(await withFileSource(path, sha256Of));
}
