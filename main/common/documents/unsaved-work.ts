import { witnessWrites } from "../atomic-write.ts";
import { keepAside } from "./copies-kept.ts";
import { moveCopy, noteOrigin, noteSave, originOf, removeCopy } from "./copy-origins.ts";
import type { FileGuard } from "./file-guard.ts";
import {
  inTurnOfCopy,
  keepWorkOfGoneFiles,
  markOfUser,
  type RecoveryCopies,
} from "./recovery-copies.ts";

/** Whose work the copies and drafts hold that this run has written or restored, by their paths. */
const owners = new Map<string, UnsavedWork>();

witnessWrites(async (path, temporary, begunMs) => {
  for (const [copy, { file }] of owners)
    if (file === path) await noteSave(copy, temporary, begunMs);
});

function passOverMissing(error: NodeJS.ErrnoException): void {
  if (error.code !== "ENOENT") throw error;
}

/** Whether a file only holds what an open document without a file will take along when it is saved. */
export function isOpenDraft(path: string): boolean {
  return owners.get(path)?.file === "";
}

/** For a user who has just come: what a crash has left of her unsaved work, and whose files are gone, is not lost. */
export function keepLeftWork(): Promise<void> {
  return keepWorkOfGoneFiles(copy => owners.has(copy));
}

/**
 * The unsaved work of one open document, and the copy of it that outlives a crash. A host says what becomes of its
 * document, and with that the copy is made, follows it, or goes: as soon as its work is in any file, and no sooner. It
 * never touches the copy of another document, even where both have been at one path.
 */
export class UnsavedWork {
  readonly #copies: RecoveryCopies;
  #file: string;
  #draft: string | undefined;
  #isRestored: boolean;
  /** Who has done the work: her session may end before her document does. */
  #user = "";

  /** Of a document that opens, with or without a file; `isRestored`: it shows the copy in the place of that. */
  constructor(copies: RecoveryCopies, file = "", { isRestored = false } = {}) {
    this.#copies = copies;
    this.#file = file;
    this.#isRestored = isRestored;
    if (!isRestored) return;
    this.#user = markOfUser();
    owners.set(this.#copyOf(file), this);
  }

  #copyOf(file: string): string {
    return this.#copies.pathFor(file, this.#user || markOfUser());
  }

  /** Where the document lies; empty while it has no file. */
  get file(): string {
    return this.#file;
  }

  /**
   * There is work that no file holds: `write` makes a copy of the document as it is. Fails when that does. `guard` knows
   * what the user has seen of the file.
   */
  changed(write: (copy: string) => Promise<unknown>, guard?: FileGuard): Promise<void> {
    this.#user ||= markOfUser();
    return this.#inTurn(async file => {
      const copy = file ? this.#copyOf(file) : (this.#draft ?? (await this.#copies.drafts?.name()));
      if (!copy) throw new Error("A document without a file keeps no copy.");
      if (file) {
        // One that she has never been asked about, since it could not be read or the document opened before she came.
        if (owners.get(copy) !== this) await keepAside(copy, file).catch(passOverMissing);
        await noteOrigin(copy, file, guard?.stampOf(file));
        owners.set(copy, this);
      }
      await write(copy);
      if (file || this.#draft) return;
      owners.set(copy, this);
      this.#draft = copy;
      this.#copies.drafts?.made(copy);
    });
  }

  /** All work is in this file, which is the document's from now on. */
  saved(file: string): Promise<void> {
    const removing = this.givenUp();
    this.#file = file;
    return removing;
  }

  /** The document's file goes by another name, and holds no more than before. */
  renamed(to: string): Promise<void> {
    const moving = this.#inTurn(async file => {
      const before = this.#copyOf(file);
      if (owners.get(before) !== this) return;
      const copy = this.#copyOf(to);
      await moveCopy(before, copy);
      await noteOrigin(copy, to, (await originOf(copy))?.stamp);
      owners.delete(before);
      owners.set(copy, this);
    });
    this.#file = to;
    return moving.catch(() => {});
  }

  /**
   * The document closes, and its page has nothing unsaved: what was undone must not be offered again. But a page that
   * has not read a restored copy yet knows nothing of the work in there.
   */
  async closed(): Promise<void> {
    if (!this.#isRestored) await this.givenUp();
  }

  /** The user wants none of the unsaved work. What she does from now on is kept again. Never fails. */
  givenUp(): Promise<void> {
    this.#isRestored = false;
    return this.#inTurn(async file => {
      const copy = file ? this.#copyOf(file) : this.#draft;
      if (!copy || owners.get(copy) !== this) return;
      owners.delete(copy);
      this.#draft = undefined;
      await removeCopy(copy);
    }).catch(() => {});
  }

  /** Nothing shows the document any more. A copy that there still is has all that is left of the work. */
  left(): void {
    if (this.#draft) owners.delete(this.#draft);
  }

  /** Drafts share a queue, so that no two get the same name. */
  #inTurn<T>(work: (file: string) => Promise<T>): Promise<T> {
    const file = this.#file;
    return inTurnOfCopy(file && this.#copyOf(file), () => work(file));
  }
}
