import { chmod, constants, copyFile } from "node:fs/promises";
import type { FileGuard } from "../../common/documents/index.ts";
import { Failure } from "../../common/failures.ts";
import { PrivateCopy, pieceOf } from "./private-copy.ts";

/** A file as its page has read it: the same bytes, whatever becomes of the file once its private copy is whole. */
export class Snapshot {
  /** Where the page's file lies. */
  path: string;
  readonly size: number;
  /** The page has saved the file since, and goes on with what it had read. */
  isPast = false;
  readonly copy = new PrivateCopy(copy => this.#write(copy));
  readonly #guard: FileGuard;
  #isWhole = false;

  /** The guard has just been told of the file. */
  constructor(path: string, size: number, guard: FileGuard) {
    this.path = path;
    this.size = size;
    this.#guard = guard;
  }

  /** When it has failed, nobody's change of the file may precede the next try. */
  async #write(copy: string): Promise<void> {
    await copyFile(this.path, copy, constants.COPYFILE_FICLONE);
    // The copy of a protected file could not be removed everywhere.
    await chmod(copy, 0o600);
    await this.#requireUnchanged();
    this.#isWhole = true;
  }

  /** A piece of the file, which need not wait for the copy. */
  async read(offset: number, length: number): Promise<Uint8Array> {
    if (this.#isWhole) return this.copy.read(offset, length);
    const bytes = await pieceOf(this.path, offset, length);
    await this.#requireUnchanged();
    return bytes;
  }

  async #requireUnchanged(): Promise<void> {
    if (await this.#guard.isChanged(this.path))
      throw new Failure("CHANGED_WHILE_READ", "pdf: the file changed while it was read");
  }
}
