import { constants, copyFile, cp, stat } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { createUnique, resolveDefaultSaveDir, uniquePath } from "../../common/save-locations.ts";
import {
  type CachedCopy,
  companionsOf,
  copyPath,
  noVersion,
  rememberInStep,
} from "./cached-copies.ts";
import { forgetInStep } from "./in-step.ts";
import { tellForSure } from "./notices.ts";
import { isInTab } from "./open-files.ts";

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
  tellForSure("keptTitle", "keptBody", { name, path: companions.length ? dirname(kept) : kept });
}

/**
 * Takes changes to the user's documents, in the copy's turn: Drive no longer has the file, or takes no version of it from
 * her. False while she is still working on it.
 */
export async function rescueChanges(copy: CachedCopy): Promise<boolean> {
  if (isInTab(copy)) return false;
  await giveUpCopy(copy);
  return true;
}

/** Keeps a copy aside that must not become a version. The next opening fetches the site's. */
export async function giveUpCopy(copy: CachedCopy): Promise<void> {
  const path = copyPath(copy.entity, copy.name);
  const file = await stat(path);
  if (file.size) await keepAside(copy);
  await rememberInStep(path, { ...copy, fileModified: noVersion, sha256: null }, file);
  await forgetInStep(path);
}
