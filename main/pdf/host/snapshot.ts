import { randomUUID } from "node:crypto";
import { chmod, constants, copyFile, mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { withFileSource } from "../../common/byte-source.ts";
import type { FileGuard } from "../../common/documents/index.ts";
import { Failure } from "../../common/failures.ts";

let clearing: Promise<void> = Promise.resolve();
/** Not among the temporary files: on the disk of the user's documents a copy may take no time and no room. */
const copiesFolder = () => join(platform.app.folder("userData"), "pdf-snapshots");

/** Removes what a run that crashed has left. */
export function forgetSnapshots(): void {
  clearing = rm(copiesFolder(), { recursive: true, force: true }).catch(() => {});
}

/** A file as its page has read it: the same bytes, whatever becomes of the file once its private copy is whole. */
export class Snapshot {
  /** Where the page's file lies. */
  path: string;
  readonly size: number;
  /** The page has saved the file since, and goes on with what it had read. */
  isPast = false;
  readonly #guard: FileGuard;
  readonly #copy = join(copiesFolder(), `${randomUUID()}.pdf`);
  readonly #uses = new Set<Promise<unknown>>();
  #copying: Promise<void> | undefined;
  #isWhole = false;

  /** The guard has just been told of the file. */
  constructor(path: string, size: number, guard: FileGuard) {
    this.path = path;
    this.size = size;
    this.#guard = guard;
  }

  /** Makes the copy. One that has failed is tried again, which nobody's change of the file may precede. */
  copy(): Promise<void> {
    this.#copying ??= this.#makeCopy().catch(async error => {
      this.#copying = undefined;
      await rm(this.#copy, { force: true });
      throw error;
    });
    return this.#copying;
  }

  async #makeCopy(): Promise<void> {
    await clearing;
    await mkdir(copiesFolder(), { recursive: true, mode: 0o700 });
    await copyFile(this.path, this.#copy, constants.COPYFILE_FICLONE);
    // The copy of a protected file could not be removed everywhere.
    await chmod(this.#copy, 0o600);
    await this.#requireUnchanged();
    this.#isWhole = true;
  }

  /** A piece of the file, which need not wait for the copy. */
  async read(offset: number, length: number): Promise<Uint8Array> {
    const isWhole = this.#isWhole;
    const bytes = new Uint8Array(Math.max(0, Math.min(length, this.size - offset)));
    await withFileSource(isWhole ? this.#copy : this.path, source => source.read(bytes, offset));
    if (!isWhole) await this.#requireUnchanged();
    return bytes;
  }

  /** Lends the whole copy. */
  async lend<T>(use: (copy: string) => Promise<T>): Promise<T> {
    const using = this.copy().then(() => use(this.#copy));
    this.#uses.add(using);
    return using.finally(() => this.#uses.delete(using));
  }

  /** Removes the copy when nobody uses it any more. Never fails. */
  async remove(): Promise<void> {
    await Promise.allSettled([this.#copying, ...this.#uses]);
    await rm(this.#copy, { force: true }).catch(() => {});
  }

  async #requireUnchanged(): Promise<void> {
    if (await this.#guard.isChanged(this.path))
      throw new Failure("CHANGED_WHILE_READ", "pdf: the file changed while it was read");
  }
}
