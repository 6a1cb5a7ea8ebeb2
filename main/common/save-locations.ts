import { constants } from "node:fs";
import { access, lstat, mkdir, readFile } from "node:fs/promises";
import { basename, extname, isAbsolute, join } from "node:path";
import { platform } from "../../platform/current.ts";
import type { SaveTarget } from "./drive-bridge.ts";
import { isInsideFolder } from "./inside-folder.ts";

/** The folder for new files, made when missing: the one chosen in "app-settings.json", else "Dunmo" in the documents. */
export async function resolveDefaultSaveDir(): Promise<string> {
  const chosen = await chosenSaveDir();
  if (chosen && (await isUsable(chosen))) return chosen;
  const folder = join(platform.app.folder("documents"), "Dunmo");
  await mkdir(folder, { recursive: true });
  return folder;
}

/** Where the copies of Drive files lie. The user never looks there. */
export function driveCacheFolder(): string {
  return join(platform.app.folder("userData"), "drive-cache");
}

/** Whether a file lies among the copies of Drive files. */
export function isInDriveCache(path: string): boolean {
  return isInsideFolder(driveCacheFolder(), path);
}

async function chosenSaveDir(): Promise<string | undefined> {
  try {
    const path = join(platform.app.folder("userData"), "app-settings.json");
    const chosen = JSON.parse(await readFile(path, "utf8"))?.defaultSaveDir;
    return typeof chosen === "string" && isAbsolute(chosen) ? chosen : undefined;
  } catch {
    return undefined;
  }
}

async function isUsable(folder: string): Promise<boolean> {
  try {
    await mkdir(folder, { recursive: true });
    await access(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** Whether a page has sent a place that a document can be saved to. */
export function isSaveTarget(value: unknown): value is SaveTarget {
  const target = value as Record<string, unknown> | null | undefined;
  if (target?.loai === "may") {
    return ["documents", "desktop", "downloads"].includes(target.may as string);
  }
  return (
    target?.loai === "drive" && (target.thuMucId === null || typeof target.thuMucId === "string")
  );
}

/** A name sent by a page, when it is a bare file name with this extension; else null. */
export function safeFileName(name: unknown, extension: string): string | null {
  if (typeof name !== "string" || basename(name) !== name) return null;
  if (/[/\\]|\.\./.test(name)) return null;
  return name.toLowerCase().endsWith(`.${extension.toLowerCase()}`) ? name : null;
}

/** The free paths that a save is about to write. */
const promised = new Set<string>();

/**
 * The first path in the folder under which nothing lies: "a.docx", "a-2.docx", "a-3.docx" and so on. Nobody else is
 * given it until `saving` is disposed of.
 */
export async function uniquePath(
  folder: string,
  name: string,
  saving?: DisposableStack,
): Promise<string> {
  const extension = extname(name);
  const stem = name.slice(0, name.length - extension.length);
  for (let n = 1; ; n++) {
    const path = join(folder, n === 1 ? name : `${stem}-${n}${extension}`);
    if ((await exists(path)) || promised.has(path)) continue;
    if (saving) promised.add(saving.adopt(path, () => void promised.delete(path)));
    return path;
  }
}

/**
 * Lets `create` make a new file under the first free name and gives its path. `create` must refuse a file that
 * exists ("wx", COPYFILE_EXCL): when somebody else takes the name in between, the next one is tried.
 */
export async function createUnique(
  folder: string,
  name: string,
  create: (path: string) => Promise<void>,
): Promise<string> {
  for (;;) {
    const path = await uniquePath(folder, name);
    try {
      await create(path);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

/** Also true for a link that leads nowhere: writing to it would make a file in another place. */
async function exists(path: string): Promise<boolean> {
  try {
    await lstat(path);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return false;
    throw error;
  }
}
