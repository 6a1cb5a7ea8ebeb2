import { randomBytes } from "node:crypto";
import { copyFileSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import {
  chmod,
  copyFile,
  type FileHandle,
  mkdir,
  open,
  readlink,
  rename,
  stat,
  unlink,
} from "node:fs/promises";
import { basename, dirname, isAbsolute, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/** What a file can be written from: at once, or piece by piece while it arrives. */
export type FileContent = string | Uint8Array | AsyncIterable<Uint8Array>;

export interface AtomicWriteOptions {
  /**
   * What follows when the system keeps refusing the rename (another program holds the file): "direct" writes
   * over the target itself, "fail" leaves it as it was and throws.
   */
  readonly whenRefused?: "direct" | "fail";
  /** Milliseconds to wait before each further try of a refused rename. */
  readonly retryAfter?: readonly number[];
  /** Readable by the user alone, and with its folder on the disk when the promise resolves. */
  readonly durable?: boolean;
  /** False for what can be had again: a power cut may then leave a damaged file. */
  readonly flush?: boolean;
}

/** How a system that lets no file be replaced while another program reads it says so. */
const refusals = new Set<unknown>(["EPERM", "EACCES", "EBUSY"]);
const isRefusal = (error: unknown) => refusals.has((error as NodeJS.ErrnoException).code);
const queues = new Map<string, Promise<unknown>>();

/** Runs work on a file after all earlier work on the same path. */
export function inTurn<T>(path: string, work: () => Promise<T>): Promise<T> {
  const turn = (queues.get(path) ?? Promise.resolve()).then(work, work);
  const settled = turn
    .catch(() => {})
    .then(() => {
      if (queues.get(path) === settled) queues.delete(path);
    });
  queues.set(path, settled);
  return turn;
}

/**
 * Writes a whole file so that a reader, a crash, a power cut or a full disk meets the old content or the new one.
 * Writes to one path happen one after the other. Missing folders are made; a link is followed; the file keeps
 * its rights.
 */
export function writeFileAtomic(
  path: string,
  data: FileContent,
  options: AtomicWriteOptions = {},
): Promise<void> {
  return inTurn(path, async () => {
    const target = await behindLinks(path);
    await mkdir(dirname(target), { recursive: true });
    const temporary = join(
      dirname(target),
      `.${basename(target)}.${randomBytes(6).toString("hex")}.tmp`,
    );
    try {
      await writeTemporary(temporary, data, options);
      const mode = await stat(target).then(
        found => found.mode,
        () => undefined,
      );
      if (mode !== undefined && !options.durable) await chmod(temporary, mode);
    } catch (error) {
      await unlink(temporary).catch(() => {});
      throw error;
    }
    await moveInto(temporary, target, options);
    if (options.durable) await flushFolder(dirname(target));
  });
}

/** Like `writeFileAtomic`, but done when it returns: for small records that are read and changed in one go. */
export function writeFileAtomicSync(path: string, data: string | Uint8Array, mode = 0o666): void {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = `${path}.tmp`;
  writeFileSync(temporary, data, { mode });
  try {
    renameSync(temporary, path);
  } catch (error) {
    if (!isRefusal(error)) throw error;
    copyFileSync(temporary, path);
    rmSync(temporary);
  }
}

/** Puts a whole file into another one's place, as `writeFileAtomic` does. For callers that have the path's turn. */
export async function moveInto(
  temporary: string,
  target: string,
  { whenRefused = "direct", retryAfter = [50, 100, 200, 400] }: AtomicWriteOptions = {},
): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await rename(temporary, target);
    } catch (error) {
      const refused = isRefusal(error);
      const delay = retryAfter[attempt];
      if (refused && delay !== undefined) {
        await wait(delay);
        continue;
      }
      if (!refused || whenRefused === "fail") {
        await unlink(temporary).catch(() => {});
        throw error;
      }
      break;
    }
  }
  try {
    await copyFile(temporary, target);
  } catch (error) {
    // The target may be half written now: the temporary file is the only whole copy.
    throw new Error(`${(error as Error).message}. The new content was kept in ${temporary}`, {
      cause: error,
    });
  }
  await unlink(temporary).catch(() => {});
}

async function writeTemporary(
  path: string,
  data: FileContent,
  { durable, flush = true }: AtomicWriteOptions,
) {
  const file = await open(path, "wx", durable ? 0o600 : 0o666);
  try {
    if (typeof data === "string" || data instanceof Uint8Array) await file.writeFile(data);
    else await writePieces(file, data);
    // Some systems put the new name on the disk before the content.
    if (durable || flush) await file.sync();
  } finally {
    await file.close();
  }
}

/** Writes many small pieces in few large steps, each while the next pieces arrive. */
async function writePieces(file: FileHandle, pieces: AsyncIterable<Uint8Array>): Promise<void> {
  const step = 4 * 1024 ** 2;
  let writing: Promise<void> = Promise.resolve();
  let waiting: Uint8Array[] = [];
  let size = 0;
  for await (const piece of pieces) {
    waiting.push(piece);
    size += piece.length;
    if (size < step) continue;
    await writing;
    writing = writeAll(file, waiting, size);
    // Awaited before the next step; until then a failure is nobody's fault.
    writing.catch(() => {});
    waiting = [];
    size = 0;
  }
  await writing;
  await writeAll(file, waiting, size);
}

async function writeAll(file: FileHandle, pieces: Uint8Array[], size: number): Promise<void> {
  const { bytesWritten } = await file.writev(pieces);
  if (bytesWritten < size) await file.writeFile(Buffer.concat(pieces).subarray(bytesWritten));
}

async function flushFolder(path: string): Promise<void> {
  // Windows does not open folders.
  const folder = await open(path, "r").catch(() => undefined);
  if (!folder) return;
  await folder.sync().catch(() => {});
  await folder.close();
}

async function behindLinks(path: string, depth = 0): Promise<string> {
  const link = await readlink(path).catch(() => undefined);
  if (link === undefined || depth === 8) return path;
  return behindLinks(isAbsolute(link) ? link : join(dirname(path), link), depth + 1);
}
