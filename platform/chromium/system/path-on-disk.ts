import { realpathSync } from "node:fs";
import { basename, dirname, join } from "node:path";

/**
 * A path with the capitals that the disk has. Windows takes any, and whoever compares paths would take one file for
 * two. Links and mounted shares stay as they were named.
 */
export function pathOnDisk(
  path: string,
  system = process.platform,
  real: (path: string) => string = realpathSync.native,
): string {
  if (system !== "win32") return path;
  try {
    const found = real(path);
    return found.toLowerCase() === path.toLowerCase() ? found : path;
  } catch {
    const folder = dirname(path);
    return folder === path ? path : join(pathOnDisk(folder, system, real), basename(path));
  }
}
