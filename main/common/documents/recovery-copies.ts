/** Where the copies of unsaved work lie, and which of them is worth offering. `unsaved-work.ts` makes and removes them. */
import { createHash } from "node:crypto";
import { readdir, readFile, rename, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { openZip } from "../archive/zip.ts";
import { isCompoundFile } from "../office-crypto/index.ts";
import { leftoversOf } from "../temporary-files.ts";
import { inTurn } from "../turns.ts";

/** What the names of its copies begin with. */
const idOf = (document: string) => createHash("sha1").update(document).digest("hex").slice(0, 16);

/** All copies of a document's unsaved work, whichever module keeps them. None has to be loaded for this. */
export async function recoveryCopiesOf(document: string): Promise<string[]> {
  const userData = platform.app.folder("userData");
  const folders = (await readdir(userData)).filter(name => name.endsWith("-autosave"));
  const found = folders.map(async folder => {
    const names = await readdir(join(userData, folder));
    // One that a run had no time to name counts too.
    const own = names.filter(name => name.includes(idOf(document)));
    return own.map(name => join(userData, folder, name));
  });
  return (await Promise.all(found)).flat();
}

/** Whether a run that was cut short has left unsaved work of a document. */
export async function hasUnsavedWork(document: string): Promise<boolean> {
  const written = await stat(document).catch(() => undefined);
  const copies = (await recoveryCopiesOf(document)).map(path => stat(path).catch(() => undefined));
  return (await Promise.all(copies)).some(
    copy => copy && written && copy.mtimeMs > written.mtimeMs,
  );
}

/** Where the work of documents without a file is kept: in files of its own, among those of the user. */
export interface Drafts {
  /** A free path for a new one. */
  name(): Promise<string>;
  /** One has been made, which the user is to find once its document is no longer open. */
  made(path: string): void;
}

/** What one module keeps in the per-user folder: at most one copy for a document's path. */
export class RecoveryCopies {
  readonly #folder: string;
  readonly #extension: string;
  readonly drafts: Drafts | undefined;

  constructor(folder: string, extension: string, drafts?: Drafts) {
    this.#folder = folder;
    this.#extension = extension;
    this.drafts = drafts;
  }

  pathFor(document: string): string {
    const name = `${idOf(document)}.${this.#extension}`;
    return join(platform.app.folder("userData"), this.#folder, name);
  }

  /**
   * The copy that is worth offering: one that is newer than its document, or any when the document is damaged. An
   * older one is removed.
   */
  toOffer(document: string, isDamaged: boolean): Promise<string | undefined> {
    const copy = this.pathFor(document);
    return inTurnOfCopy(copy, async () => {
      await takeUnnamed(copy);
      const times = await Promise.all([stat(copy), stat(document)]).catch(() => undefined);
      if (!times) return undefined;
      if (isDamaged || times[0].mtimeMs > times[1].mtimeMs) return copy;
      await rm(copy, { force: true }).catch(() => {});
      return undefined;
    });
  }

  /** The user wants none of the work that she was offered. Never fails. */
  refuse(document: string): Promise<void> {
    const copy = this.pathFor(document);
    return inTurnOfCopy(copy, () => rm(copy, { force: true })).catch(() => {});
  }
}

/** What writes, moves or removes a copy happens in its order, so that a slow one never outlives a later save. */
export function inTurnOfCopy<T>(copy: string, work: () => Promise<T>): Promise<T> {
  return inTurn(`recovery ${copy}`, work);
}

/**
 * A run can end after it has written a copy and before that has its name, since a busy disk takes seconds to store
 * it. Such a copy is the newest.
 */
async function takeUnnamed(copy: string): Promise<void> {
  for (const unnamed of await leftoversOf(copy)) {
    const isNewest = await replaces(unnamed, copy).catch(() => false);
    await (isNewest ? rename(unnamed, copy) : rm(unnamed, { force: true })).catch(() => {});
  }
}

async function replaces(unnamed: string, copy: string): Promise<boolean> {
  const [written, named] = await Promise.all([stat(unnamed), stat(copy).catch(() => undefined)]);
  if (named && named.mtimeMs >= written.mtimeMs) return false;
  const bytes = await readFile(unnamed);
  // Only the password tells whether an encrypted one is whole.
  if (isCompoundFile(bytes)) return !named;
  await openZip(bytes);
  return true;
}
