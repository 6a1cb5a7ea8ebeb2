import { lstat, mkdir, mkdtemp } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../platform/current.ts";

/**
 * A folder of this name in the temporary folder, for this user alone. All users of a computer may share that: where
 * another one has taken the name, the folder has this user's number behind it, at each start the same.
 */
export async function privateTemporaryFolder(name: string): Promise<string> {
  const temporary = platform.app.folder("temporary");
  for (const path of privateFolderNames(name).map(own => join(temporary, own))) {
    await mkdir(path, { recursive: true, mode: 0o700 }).catch(() => {});
    if (await isOwnFolder(path)) return path;
  }
  return mkdtemp(join(temporary, `${name}-`));
}

/** The names that a private folder can have, for who sweeps what earlier runs have left there. */
export function privateFolderNames(name: string): string[] {
  return process.getuid ? [name, `${name}-${process.getuid()}`] : [name];
}

async function isOwnFolder(path: string): Promise<boolean> {
  const status = await lstat(path).catch(() => undefined);
  return !!status?.isDirectory() && (!process.getuid || status.uid === process.getuid());
}
