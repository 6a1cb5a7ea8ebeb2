import { constants, copyFile, cp } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { createUnique, resolveDefaultSaveDir, uniquePath } from "../../common/save-locations.ts";
import {
  type CachedCopy,
  companionsOf,
  copyPath,
  readCopy,
  rememberInStep,
} from "./cached-copies.ts";
import { tell } from "./notices.ts";
import { isInTab } from "./open-files.ts";
import { inCopyTurn } from "./versions.ts";

/** Puts a copy that Drive does not take among the user's documents, with the pictures it refers to. */
export async function keepAside(copy: CachedCopy): Promise<void> {
  const { entity, name } = copy;
  const path = copyPath(entity, name);
  const companions = await companionsOf(copy);
  let folder = await resolveDefaultSaveDir();
  if (companions.length) folder = await uniquePath(folder, basename(name, extname(name)));
  for (const companion of companions) {
    await cp(companion, join(folder, basename(companion)), { recursive: true });
  }
  const kept = await createUnique(folder, name, target =>
    copyFile(path, target, constants.COPYFILE_EXCL),
  );
  tell("keptTitle", "keptBody", { name, path: companions.length ? dirname(kept) : kept });
}

/**
 * Takes changes of a file that Drive no longer has to the user's documents. False while the user is still
 * working on it.
 */
export function rescueChanges(entity: string): Promise<boolean> {
  return inCopyTurn(entity, async () => {
    const copy = await readCopy(entity);
    if (!copy || isInTab(entity)) return false;
    await keepAside(copy);
    await rememberInStep(copyPath(entity, copy.name), copy);
    return true;
  });
}
