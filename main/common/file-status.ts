import { lstat, type Stats } from "node:fs";

export type FileStatus = Pick<Stats, "size" | "mtimeMs" | "ctimeMs" | "ino">;

/**
 * What lies at a path itself, links not followed; undefined when nothing does. Thousands of files are asked for at
 * a save: the call with a callback takes a fifth of the time of the one with a promise.
 */
export function statusOf(path: string): Promise<Stats | undefined> {
  return new Promise((resolve, reject) =>
    lstat(path, (error, status) => {
      if (error && error.code !== "ENOENT") reject(error);
      else resolve(error ? undefined : status);
    }),
  );
}

/** Whether a file is still the one that had this status, so that it need not be read again. */
export function isUnchanged(before: FileStatus | undefined, now: FileStatus): boolean {
  return (
    before !== undefined &&
    before.mtimeMs === now.mtimeMs &&
    before.size === now.size &&
    before.ctimeMs === now.ctimeMs &&
    before.ino === now.ino
  );
}
