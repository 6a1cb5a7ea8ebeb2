import {
  constants,
  copyFileSync,
  createReadStream,
  mkdirSync,
  renameSync,
  rmSync,
  type Stats,
  writeFileSync,
} from "node:fs";
import {
  access,
  type FileHandle,
  mkdir,
  open,
  readlink,
  realpath,
  rename,
  stat,
  unlink,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, resolve } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { Failure } from "./failures.ts";
import { kindOfFile } from "./file-types.ts";
import { passInternetMark } from "./internet-mark.ts";
import { removeLeftovers, temporaryPathFor } from "./temporary-files.ts";
import { inTurn } from "./turns.ts";

/** What a file can be written from: at once, or piece by piece, also while they arrive. */
export type FileContent = string | Uint8Array | readonly Uint8Array[] | AsyncIterable<Uint8Array>;

export interface AtomicWriteOptions {
  /**
   * What follows when the system keeps refusing the rename (another program holds the file, or its folder takes
   * no new ones): "direct" writes over the target itself, "fail" leaves it as it was and throws.
   */
  readonly whenRefused?: "direct" | "fail";
  /** Milliseconds to wait before each further try of a refused rename. */
  readonly retryAfter?: readonly number[];
  /** Readable by the user alone, and with its folder on the disk when the promise resolves. */
  readonly durable?: boolean;
  /** False for what can be had again: a power cut may then leave a damaged file. */
  readonly flush?: boolean;
  /**
   * True when nobody else uses the pieces that are written, nor the memory they lie in: it is then free again at
   * once. Left to the garbage collector, half a gigabyte costs several times the work.
   */
  readonly ownsPieces?: boolean;
}

/** How a system that lets no file be replaced while another program reads it says so. */
const refusals = new Set<unknown>(["EPERM", "EACCES", "EBUSY"]);
const isRefusal = (error: unknown) => refusals.has((error as NodeJS.ErrnoException).code);

type Witness = (path: string, temporary: string, begunMs: number) => Promise<void>;
let witness: Witness = async () => {};

/** Tells of each whole file just before it takes its place: after a crash the next start knows our own by that. */
export function witnessWrites(tell: Witness): void {
  witness = tell;
}

/**
 * Writes a whole file so that a reader, a crash, a power cut or a full disk meets the old content or the new one.
 * Writes to one path happen one after the other. Missing folders are made; a link is followed; the file keeps
 * its rights, its owners and, if it came from the internet, the mark that says so; one that is protected against
 * writing is refused.
 */
export function writeFileAtomic(
  path: string,
  data: FileContent,
  options: AtomicWriteOptions = {},
): Promise<void> {
  return inTurn(path, async () => {
    const begunMs = Date.now();
    const target = await behindLinks(path);
    await mkdir(dirname(target), { recursive: true });
    const old = await writableStatusOf(target);
    const temporary = await openTemporary(target, old, options);
    try {
      await fill(temporary.file, data, options);
    } catch (error) {
      await unlink(temporary.path).catch(() => {});
      throw error;
    }
    if (old && kindOfFile(target)) await passInternetMark(target, temporary.path);
    await witness(path, temporary.path, begunMs).catch(() => {});
    if (temporary.isBeside) await moveInto(temporary.path, target, options);
    else await overwrite(target, temporary.path);
    if (options.durable) await flushFolder(dirname(target));
    await removeLeftovers(target);
  });
}

/** Like `writeFileAtomic`, but done when it returns: for small records that are read and changed in one go. */
export function writeFileAtomicSync(path: string, data: string | Uint8Array, mode = 0o666): void {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = `${path}.tmp`;
  writeFileSync(temporary, data, { mode, flush: true });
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
        throw withRealCode(error as NodeJS.ErrnoException);
      }
      break;
    }
  }
  await overwrite(target, temporary);
}

/**
 * Windows lets no open file be replaced, and says so in the words for missing rights, of which there are enough: the
 * new file lies in the same folder.
 */
export function withRealCode<E extends NodeJS.ErrnoException>(
  error: E,
  system: NodeJS.Platform = process.platform,
): E {
  return system === "win32" && isRefusal(error) ? Object.assign(error, { code: "EBUSY" }) : error;
}

/** Writes over the target itself. The temporary file goes when the target is whole: untouched, or written. */
async function overwrite(target: string, temporary: string): Promise<void> {
  const file = await open(target, "w").catch(async error => {
    await unlink(temporary).catch(() => {});
    throw error;
  });
  // Windows takes the mark from a file that is emptied.
  await passInternetMark(temporary, target);
  try {
    await fill(file, createReadStream(temporary));
  } catch (error) {
    const message = `${(error as Error).message}. The new content was kept in ${temporary}`;
    throw new Failure("HALF_WRITTEN", message, { cause: error, about: temporary });
  }
  await unlink(temporary).catch(() => {});
}

/** The file that is to be replaced, if there is one. A rename would not ask whether it may be written. */
async function writableStatusOf(path: string): Promise<Stats | undefined> {
  const status = await stat(path).catch(() => undefined);
  if (!status) return undefined;
  await access(path, constants.W_OK);
  // The system lets an administrator write anything.
  if (status.mode & 0o222) return status;
  throw Object.assign(new Error(`EACCES: permission denied, open '${path}'`), { code: "EACCES" });
}

/** A new file beside the target, with the rights of the old one; a private one elsewhere when that is refused. */
async function openTemporary(
  target: string,
  old: Stats | undefined,
  { durable, whenRefused }: AtomicWriteOptions,
): Promise<{ file: FileHandle; path: string; isBeside: boolean }> {
  const path = temporaryPathFor(target);
  try {
    const file = await open(path, "wx", durable || old ? 0o600 : 0o666);
    if (old && !durable) await giveRights(file, old);
    return { file, path, isBeside: true };
  } catch (error) {
    if (!old || !isRefusal(error) || whenRefused === "fail") throw error;
    const elsewhere = temporaryPathFor(target, tmpdir());
    return { file: await open(elsewhere, "wx", 0o600), path: elsewhere, isBeside: false };
  }
}

/** As far as the system allows: only an administrator gives files away, and some disks know no rights at all. */
async function giveRights(file: FileHandle, { uid, gid, mode }: Stats): Promise<void> {
  await file
    .chown(uid, gid)
    .catch(() => file.chown(-1, gid))
    .catch(() => {});
  await file.chmod(mode).catch(() => {});
}

/** Writes an open file whole, puts it on the disk and closes it. */
export async function fill(
  file: FileHandle,
  data: FileContent,
  { durable, flush = true, ownsPieces = false }: AtomicWriteOptions = {},
): Promise<void> {
  try {
    if (typeof data === "string") await file.writeFile(data);
    // In one step: `writeFile` comes back to the main loop after every half MiB, and waits there for its turn.
    else if (data instanceof Uint8Array) await writeAll(file, [data], data.length);
    else await writePieces(file, data, ownsPieces);
    // Some systems put the new name on the disk before the content.
    if (durable || flush) await file.sync();
  } finally {
    await file.close();
  }
}

/** Writes many small pieces in fewer steps, each while the next pieces arrive. */
async function writePieces(
  file: FileHandle,
  pieces: readonly Uint8Array[] | AsyncIterable<Uint8Array>,
  ownsPieces: boolean,
): Promise<void> {
  const step = 1024 ** 2;
  let writing: Promise<void> = Promise.resolve();
  let waiting: Uint8Array[] = [];
  let size = 0;
  const write = async (pieces: Uint8Array[], size: number) => {
    await writeAll(file, pieces, size);
    if (ownsPieces) for (const { buffer } of pieces) (buffer as ArrayBuffer).transfer(0);
  };
  for await (const piece of pieces) {
    waiting.push(piece);
    size += piece.length;
    if (size < step) continue;
    await writing;
    writing = write(waiting, size);
    // Awaited before the next step; until then a failure is nobody's fault.
    writing.catch(() => {});
    waiting = [];
    size = 0;
  }
  await writing;
  await write(waiting, size);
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
  // ".." in a link leads out of the folder where it really lies, by whatever way one has come there.
  return behindLinks(resolve(await realpath(dirname(path)), link), depth + 1);
}
