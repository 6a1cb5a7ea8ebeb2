/** Where the copies of unsaved work lie, and which of them is worth offering. `unsaved-work.ts` makes and removes them. */
import { createHash } from "node:crypto";
import { readdir, readFile, rename, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { openZip } from "../archive/zip.ts";
import { isCompoundFile } from "../office-crypto/index.ts";
import { currentAccount } from "../session.ts";
import { leftoversOf } from "../temporary-files.ts";
import { inTurn } from "../turns.ts";
import { keepAside } from "./copies-kept.ts";
import {
  isGone,
  moveCopy,
  originEnding,
  originOf,
  removeCopy,
  standingOf,
} from "./copy-origins.ts";

const hashOf = (text: string) => createHash("sha1").update(text).digest("hex");

/** What the names of its copies begin with. */
const idOf = (document: string) => hashOf(document).slice(0, 16);

/** Ends the names of a user's copies: what one has not saved is shown to nobody else. Empty while nobody is signed in. */
export function markOfUser(): string {
  const account = currentAccount();
  return account ? `-${hashOf(account).slice(0, 8)}` : "";
}

/** The name of a copy with the mark of its user, also while that is being stored under another one. */
const copyName = /^\.?([0-9a-f]{16}(-[0-9a-f]{8})?\.[a-z]+)(\.[0-9a-f]{12}\.tmp)?$/;

/** The path of a copy that the signed-in user may have; a version that knew of no users has left its own to anybody. */
function ownCopyAt(path: string): string | undefined {
  const [, name = "", mark = ""] = copyName.exec(basename(path)) ?? [];
  return name && (!mark || mark === markOfUser()) ? join(dirname(path), name) : undefined;
}

/** The folders in which modules keep their copies. None has to be loaded for this. */
async function foldersOfCopies(): Promise<string[]> {
  const userData = platform.app.folder("userData");
  const names = await readdir(userData).catch(() => []);
  return names.filter(name => name.endsWith("-autosave")).map(name => join(userData, name));
}

/** All copies of a document's unsaved work with what belongs to them, whoever and whichever module keeps them. */
export async function recoveryCopiesOf(document: string): Promise<string[]> {
  const found = (await foldersOfCopies()).map(async folder => {
    const names = await readdir(folder);
    // One that a run had no time to name counts too.
    return names.filter(name => name.includes(idOf(document))).map(name => join(folder, name));
  });
  return (await Promise.all(found)).flat();
}

/** Whether the signed-in user has unsaved work of a document that goes on from what its file holds. */
export async function hasUnsavedWork(document: string): Promise<boolean> {
  const copies = (await recoveryCopiesOf(document))
    .map(ownCopyAt)
    .filter(copy => copy !== undefined);
  const found = copies.map(copy => standingOf(copy, document).catch(() => undefined));
  return (await Promise.all(found)).includes("ahead");
}

/** Makes files of their own of the signed-in user's work whose documents are gone. `isOpen`: that is not left over. */
export async function keepWorkOfGoneFiles(isOpen: (copy: string) => boolean): Promise<void> {
  for (const folder of await foldersOfCopies()) {
    for (const name of await readdir(folder).catch(() => [])) {
      const copy =
        name.endsWith(originEnding) && ownCopyAt(join(folder, name.slice(0, -originEnding.length)));
      if (!copy) continue;
      await inTurnOfCopy(copy, async () => {
        const origin = isOpen(copy) ? undefined : await originOf(copy);
        if (!origin || !(await isGone(origin))) return;
        await takeUnnamed(copy);
        await keepAside(copy, origin.document);
      }).catch(() => {});
    }
  }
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

  /** That of the signed-in user, or of the one with this mark. */
  pathFor(document: string, mark = markOfUser()): string {
    const name = `${idOf(document)}${mark}.${this.#extension}`;
    return join(platform.app.folder("userData"), this.#folder, name);
  }

  /**
   * The copy that is worth offering: one whose work goes on from what its document holds, or any when the document is
   * damaged. Where anything but our own save has written the document since, the work becomes a file of its own, and so
   * replaces nothing.
   */
  toOffer(document: string, isDamaged: boolean): Promise<string | undefined> {
    const copy = this.pathFor(document);
    return inTurnOfCopy(copy, async () => {
      await this.#takeNobodys(document, copy);
      await takeUnnamed(copy);
      const standing = await standingOf(copy, document).catch(() => undefined);
      if (!standing) return undefined;
      if (isDamaged || standing === "ahead") return copy;
      if (standing === "saved") {
        await removeCopy(copy).catch(() => {});
        return undefined;
      }
      // On a full disk it stays where it is, and the document opens all the same.
      await keepAside(copy, document).catch(() => {});
      return undefined;
    });
  }

  async #takeNobodys(document: string, copy: string): Promise<void> {
    const nobodys = this.pathFor(document, "");
    if (nobodys !== copy && !(await stat(copy).catch(() => undefined)))
      await moveCopy(nobodys, copy).catch(() => {});
  }

  /** The user wants none of the work that she was offered. Never fails. */
  refuse(document: string): Promise<void> {
    const copy = this.pathFor(document);
    return inTurnOfCopy(copy, () => removeCopy(copy)).catch(() => {});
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
