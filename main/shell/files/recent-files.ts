import { existsSync } from "node:fs";
import { stat } from "node:fs/promises";
import { basename, join } from "node:path";
import type { DocumentKind, RecentFile } from "../../../bridge/records/documents.ts";
import { platform } from "../../../platform/current.ts";
import { isOpenDraft } from "../../common/documents/index.ts";
import { fileTypeOf } from "../../common/file-types.ts";
import { JsonRecord } from "../../common/json-file.ts";
import { isInDriveCache } from "../../common/save-locations.ts";
import { currentAccount } from "../../common/session.ts";

interface RememberedFile extends RecentFile {
  /** Who has opened the copy of a Drive file. Whatever is saved in it goes to Drive in that name. */
  readonly account?: string | undefined;
}

const MAX_RECENT = 200;
const inUserData = (name: string) => join(platform.app.folder("userData"), name);
const recentFile = new JsonRecord(() => inUserData("telvo-recent.json"), readList);
/** Earlier versions wrote this one. It is only read. */
const olderFile = new JsonRecord(() => inUserData("dunmo-recent.json"), readList);

let files: RememberedFile[] | undefined;

/** The remembered documents, most recently opened first: none that another user has opened from Drive, and no open draft. */
export function loadRecentFiles(): RecentFile[] {
  return remembered().filter(file => !isAnothers(file) && !isOpenDraft(file.path));
}

/** Whether the file at a path has last been opened from the Drive of somebody who is not signed in. */
export function isAnothersCopy(path: string): boolean {
  return remembered().some(file => file.path === path && isAnothers(file));
}

const isAnothers = ({ account }: RememberedFile) =>
  account !== undefined && account !== currentAccount();

/** The file is read once in a run. */
function remembered(): RememberedFile[] {
  files ??= (existsSync(inUserData("telvo-recent.json")) ? recentFile : olderFile).read();
  return files;
}

/** Puts a document that was opened or saved first. */
export function addRecentFile(kind: DocumentKind, path: string): void {
  const known = remembered().find(file => file.path === path);
  const others = remembered().filter(file => file.path !== path);
  // A document may still be saved after its session has ended.
  const account = isInDriveCache(path) ? (currentAccount() ?? known?.account) : undefined;
  const added = { path, kind, at: Date.now(), name: basename(path), ...(account && { account }) };
  store([added, ...others].slice(0, MAX_RECENT));
}

/** The remembered documents that still exist, with their modification times, newest first. */
export async function listRecentFiles(): Promise<RecentFile[]> {
  const found = await Promise.all(
    loadRecentFiles().map(async file => {
      const at = await stat(file.path).then(
        ({ mtimeMs }) => mtimeMs,
        () => undefined,
      );
      return { file, at };
    }),
  );
  const gone = new Set(found.filter(({ at }) => at === undefined).map(({ file }) => file));
  if (gone.size) store(remembered().filter(file => !gone.has(file)));
  return found
    .flatMap(({ file, at }) => (at === undefined ? [] : [{ ...file, at }]))
    .sort((a, b) => b.at - a.at);
}

function store(list: RememberedFile[]): void {
  files = list;
  try {
    recentFile.write(list);
  } catch {
    // The list still holds for this run.
  }
}

function readList(value: unknown): RememberedFile[] {
  if (!Array.isArray(value)) return [];
  return value.filter(entry => typeof entry?.path === "string" && fileTypeOf(entry.kind));
}
