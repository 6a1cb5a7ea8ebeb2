import { randomUUID } from "node:crypto";
import { mkdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { withFileSource } from "../../common/byte-source.ts";

let clearing: Promise<void> = Promise.resolve();
/** Not among the temporary files: on the disk of the user's documents a copy may take no time and no room. */
const copiesFolder = () => join(platform.app.folder("userData"), "pdf-snapshots");

/** Removes what a run that crashed has left. */
export function forgetPrivateCopies(): void {
  clearing = rm(copiesFolder(), { recursive: true, force: true }).catch(() => {});
}

/** A file that no other program knows. */
export class PrivateCopy {
  readonly path = join(copiesFolder(), `${randomUUID()}.pdf`);
  readonly #write: (path: string) => Promise<unknown>;
  readonly #uses = new Set<Promise<unknown>>();
  #making: Promise<void> | undefined;

  constructor(write: (path: string) => Promise<unknown>) {
    this.#write = write;
  }

  /** Resolves when the copy is whole. One that has failed is tried again. */
  made(): Promise<void> {
    this.#making ??= this.#make().catch(async error => {
      this.#making = undefined;
      await rm(this.path, { force: true });
      throw error;
    });
    return this.#making;
  }

  async #make(): Promise<void> {
    await clearing;
    await mkdir(copiesFolder(), { recursive: true, mode: 0o700 });
    await this.#write(this.path);
  }

  /** Lends the whole copy. */
  async lend<T>(use: (path: string) => Promise<T>): Promise<T> {
    const using = this.made().then(() => use(this.path));
    this.#uses.add(using);
    return using.finally(() => this.#uses.delete(using));
  }

  size(): Promise<number> {
    return this.lend(async path => (await stat(path)).size);
  }

  read(offset: number, length: number): Promise<Uint8Array> {
    return this.lend(path => pieceOf(path, offset, length));
  }

  /** Removes the copy when nobody uses it any more. Never fails. */
  async remove(): Promise<void> {
    await Promise.allSettled([this.#making, ...this.#uses]);
    await rm(this.path, { force: true }).catch(() => {});
  }
}

/** What a file has of a piece. */
export function pieceOf(path: string, offset: number, length: number): Promise<Uint8Array> {
  return withFileSource(path, async ({ size, read }) => {
    const bytes = new Uint8Array(Math.max(0, Math.min(length, size - offset)));
    await read(bytes, offset);
    return bytes;
  });
}
