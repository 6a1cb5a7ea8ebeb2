/** Which paths and names the 3D module accepts, and how it reads and writes them. */

import { lstatSync, realpathSync } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { basename, dirname, extname, isAbsolute, join, normalize } from "node:path";
import type { AtomicWriteOptions } from "../../common/atomic-write.ts";
import { attempt } from "../../common/attempt.ts";
import { Failure } from "../../common/failures.ts";
import { isInsideFolder } from "../../common/inside-folder.ts";
import { safeFileName } from "../../common/save-locations.ts";
import { sum } from "../../common/values.ts";

export const projectExtension = ".tv3d";
const readers = 4;
const pieceSize = 4 * 1024 ** 2;

/** For the user alone, on the disk for certain, and never over the file itself. */
export const privateWrite: AtomicWriteOptions = {
  durable: true,
  whenRefused: "fail",
  retryAfter: [25, 50, 75, 100],
};

function isCanonical(path: unknown, extension: string): path is string {
  if (typeof path !== "string" || path.includes("\0")) return false;
  return isAbsolute(path) && normalize(path) === path && extname(path).toLowerCase() === extension;
}

/** The real path of a regular file with this extension. */
export function resolveProjectFile(
  path: unknown,
  extension = projectExtension,
): string | undefined {
  const real = isCanonical(path, extension) ? attempt(() => realpathSync(path)) : undefined;
  return real && attempt(() => lstatSync(real).isFile()) ? real : undefined;
}

/** A path in a real folder where nothing lies, or a regular file: never a link. */
export function resolveWritableTarget(path: string, extension: string): string | undefined {
  if (!isCanonical(path, extension)) return undefined;
  return attempt(() => {
    const target = join(realpathSync(dirname(path)), basename(path));
    return (lstatSync(target, { throwIfNoEntry: false })?.isFile() ?? true) ? target : undefined;
  });
}

/** Whether a real path lies below a folder. */
export function isInside(folder: string, path: string): boolean {
  return attempt(() => isInsideFolder(realpathSync(folder), path)) ?? false;
}

/** A name without extension that any system takes. */
export function checkProjectName(name: unknown, fallback: string): string | undefined {
  if (name === undefined) return fallback;
  const isFit = typeof name === "string" && /^(?!\.$|.*\.\.)[^\\/:*?<>|"\p{Cc}]{1,80}$/u.test(name);
  return isFit && name.trim() === name ? name : undefined;
}

export function checkSaveFileName(name: unknown): string | undefined {
  const bare = safeFileName(name, "tv3d");
  return bare?.trim() === bare && bare && /^\P{Cc}{1,240}$/u.test(bare) ? bare : undefined;
}

/** A whole file; fails for one that is too large, and for one that changes meanwhile. */
export async function readFileBounded(path: string, limit: number): Promise<Buffer> {
  await using file = await open(path);
  return await readOpenFile(file, limit);
}

export async function readOpenFile(file: FileHandle, limit: number): Promise<Buffer> {
  const before = await file.stat();
  const { size } = before;
  if (!before.isFile() || size > limit) throw new Failure("TOO_HEAVY", "File too large");
  const bytes = Buffer.allocUnsafeSlow(size);
  // Several at once: most of the time goes into memory that is touched for the first time.
  const share = Math.ceil(size / readers);
  const lengths = await Promise.all(
    Array.from({ length: readers }, (_, index) =>
      readInto(file, bytes, index * share, Math.min((index + 1) * share, size)),
    ),
  );
  if (sum(lengths) !== size || (await file.stat()).size !== size)
    throw new Failure("CHANGED_WHILE_READ", "File changed while reading");
  return bytes;
}

/** How many bytes there were between two places. */
async function readInto(file: FileHandle, bytes: Buffer, from: number, to: number) {
  let at = from;
  while (at < to) {
    const { bytesRead } = await file.read(bytes, at, Math.min(to - at, pieceSize), at);
    if (!bytesRead) break;
    at += bytesRead;
  }
  return Math.max(0, at - from);
}
