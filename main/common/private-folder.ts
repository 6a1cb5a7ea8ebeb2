import { lstat, mkdir, mkdtemp } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../platform/current.ts";

/**
 * A folder of this name in the temporary folder, for this user alone. All users of a computer may share that: where
 * another one has taken the name, the folder is a new one beside it.
 */
export async function privateTemporaryFolder(name: string): Promise<string> {
  const folder = join(platform.app.folder("temporary"), name);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const { uid } = await lstat(folder);
  return process.getuid && uid !== process.getuid() ? mkdtemp(`${folder}-`) : folder;
}
