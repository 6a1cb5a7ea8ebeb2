import { subtle } from "node:crypto";
import { stat } from "node:fs/promises";
import { sha256Of, withFileSource } from "../byte-source.ts";

/** A file as it was when it was read or written. */
export interface FileStamp {
  readonly mtimeMs: number;
  readonly size: number;
  /** SHA-256 of the bytes on the disk. Without it every other time counts as a change. */
  readonly hash?: string;
}

/** Tells that another program has changed a file since we last read or wrote it. */
export class FileStamps {
  readonly #stamps = new Map<string, FileStamp>();

  /** Notes that the file holds these bytes now, and gives their hash. A file that cannot be examined gets no stamp. */
  async record(path: string, bytes: Uint8Array): Promise<string> {
    const [status, digest] = await Promise.all([
      stat(path).catch(() => undefined),
      subtle.digest("SHA-256", bytes as Uint8Array<ArrayBuffer>),
    ]);
    const hash = Buffer.from(digest).toString("hex");
    if (status) this.#stamps.set(path, { mtimeMs: status.mtimeMs, size: bytes.length, hash });
    return hash;
  }

  /** Notes only the time and the size: for a file whose hashing would take longer than its saving. */
  async recordStatus(path: string): Promise<void> {
    const status = await stat(path).catch(() => undefined);
    if (status) this.#stamps.set(path, { mtimeMs: status.mtimeMs, size: status.size });
  }

  /** A file that is gone is not changed: a save makes it again. One that cannot be compared is. */
  async isFileChanged(path: string): Promise<boolean> {
    const stamp = this.#stamps.get(path);
    if (!stamp) return false;
    try {
      const { mtimeMs, size } = await stat(path);
      if (mtimeMs === stamp.mtimeMs && size === stamp.size) return false;
      return !stamp.hash || (await withFileSource(path, sha256Of)) !== stamp.hash;
    } catch (error) {
      return (error as NodeJS.ErrnoException).code !== "ENOENT";
    }
  }
}
