import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic } from "../../common/atomic-write.ts";

export const MAIN_BRANCH = "chinh";

/** The beginning of the names of a room's or a branch's files. Whatever the names hold, it lies in the folder. */
export function roomFileStem(folder: string, room: string, branch = MAIN_BRANCH): string {
  return join(folder, escaped(room) + (branch === MAIN_BRANCH ? "" : `.n-${escaped(branch)}`));
}

function escaped(name: string): string {
  return name.replace(
    /[^a-z0-9-]/g,
    unit => `%${unit.charCodeAt(0).toString(16).padStart(2, "0")}`,
  );
}

/** "" for a file that is not there. One that cannot be read is not empty: that fails. */
export function readRoomFile(path: string): Promise<string> {
  return readFile(path, "utf8").catch(error =>
    error.code === "ENOENT" ? "" : Promise.reject(error),
  );
}

export function writeRoomFileAtomic(path: string, text: string): Promise<void> {
  return writeFileAtomic(path, text, {
    whenRefused: "fail",
    retryAfter: Array.from({ length: 8 }, () => 50),
  });
}
