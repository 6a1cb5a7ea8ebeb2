import { subtle } from "node:crypto";
import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import { type FileSource, sha256Of, withFileSource } from "../byte-source.ts";
import { Failure } from "../failures.ts";
import { shell } from "../shell/state.ts";

/** A file as its user knows it. One that differs from all that stands here has been changed. */
export interface Stamp {
  readonly mtimeMs?: number | undefined;
  readonly size?: number | undefined;
  /** SHA-256 of the bytes on the disk. */
  readonly hash?: string | undefined;
}

/** Whether a file differs from what its user knows. One that is gone does not; one that another program locks fails. */
export async function isChangedSince(stamp: Stamp, path: string): Promise<boolean> {
  try {
    const { mtimeMs, size } = await stat(path);
    if (mtimeMs === stamp.mtimeMs && size === stamp.size) return false;
    return !stamp.hash || (await withFileSource(path, sha256Of)) !== stamp.hash;
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "EBUSY") throw error;
    return code !== "ENOENT";
  }
}

/**
 * Stands between open documents and their own files: a save there never destroys what the user has not seen, and
 * never goes to another place than the one that the tab names. A save to a new path needs no leave.
 */
export class FileGuard {
  readonly #stamps = new Map<string, Stamp>();

  /** Notes that the user knows the file with these bytes, just read or written, and gives their hash. */
  async record(path: string, bytes: Uint8Array): Promise<string> {
    const [{ mtimeMs }, digest] = await Promise.all([
      statusOf(path),
      subtle.digest("SHA-256", bytes as Uint8Array<ArrayBuffer>),
    ]);
    const hash = Buffer.from(digest).toString("hex");
    this.#stamps.set(path, { ...(mtimeMs && { mtimeMs, size: bytes.length }), hash });
    return hash;
  }

  /** The same for whoever has only the hash of what was read. */
  recordHash(path: string, hash: string): void {
    this.#stamps.set(path, { hash });
  }

  /** The same for what the file holds now. One that cannot be read may hold anything: it counts as changed. */
  async recordContent(path: string): Promise<void> {
    const reading = withFileSource(path, source => this.recordSource(path, source));
    await reading.catch(() => this.#stamps.set(path, {}));
  }

  /** The same for whoever is reading the file piece by piece. */
  async recordSource(path: string, source: FileSource): Promise<void> {
    const { mtimeMs, size } = source;
    this.#stamps.set(path, { mtimeMs, size, hash: await sha256Of(source) });
  }

  /** Notes only the time and the size: for a file whose hashing would take longer than its saving. */
  async recordStatus(path: string): Promise<void> {
    this.#stamps.set(path, await statusOf(path));
  }

  /**
   * Whether a document may be written to its own path now. A file that is gone is made again; `whenChanged` decides
   * about one that another program has changed. Fails when the folder is gone: it may lie under another name, or on a
   * stick that was taken out, and when the file is open only to be read.
   */
  async mayWrite(path: string, whenChanged: () => boolean | Promise<boolean>): Promise<boolean> {
    await requireFolder(dirname(path));
    if (await shell.isForReading?.(path))
      throw new Failure("ONLY_TO_READ", `This file is open to be read: ${path}`);
    return !(await this.isChanged(path)) || whenChanged();
  }

  /** A file that is gone is not changed. One that cannot be compared is, but fails while another program locks it. */
  async isChanged(path: string): Promise<boolean> {
    const stamp = this.#stamps.get(path);
    return stamp !== undefined && isChangedSince(stamp, path);
  }

  /** The file as its user knows it. */
  stampOf(path: string): Stamp | undefined {
    return this.#stamps.get(path);
  }
}

/** Nothing for a file that cannot be examined. */
async function statusOf(path: string): Promise<Pick<Stamp, "mtimeMs" | "size">> {
  const status = await stat(path).catch(() => undefined);
  return status ? { mtimeMs: status.mtimeMs, size: status.size } : {};
}

async function requireFolder(folder: string): Promise<void> {
  await stat(folder).catch(cause => {
    if (cause.code === "EACCES") throw cause;
    throw new Failure("FOLDER_GONE", `The document's folder is gone: ${folder}`, { cause });
  });
}
