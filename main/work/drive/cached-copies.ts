import { readdir, stat } from "node:fs/promises";
import { basename, dirname, join, relative, sep } from "node:path";
import { z } from "zod";
import { Emitter } from "../../../platform/signal.ts";
import { baseName } from "../../common/base-name.ts";
import { type FileSource, sha256Of, withFileSource } from "../../common/byte-source.ts";
import { readJsonOrNull, writeJsonAtomic } from "../../common/json-file.ts";
import { driveCacheFolder } from "../../common/save-locations.ts";
import { currentAccount } from "../../common/session.ts";
import { DriveError } from "./client/errors.ts";
import type { DriveOpenReply } from "./client/records.ts";
import { inStepName } from "./in-step.ts";

/**
 * The copy of a Drive file on this computer, as it was when it was last in step with the site. Its record lies
 * beside it, so that edits find their way to Drive also after a crash or from the list of recent files.
 */
export interface CachedCopy {
  readonly entity: string;
  /** The copy's file name in the entity's folder. */
  readonly name: string;
  /** The Drive user who opened it, and the account of that user: Drive itself may be away. */
  readonly user: string;
  readonly account?: string | undefined;
  readonly version: number;
  readonly fileModified: string | null;
  readonly sha256: string | null;
  readonly size: number;
  readonly mtimeMs: number;
  /** Contents that were sent as versions and for which no answer came. */
  readonly unconfirmed: readonly string[];
  /** Drive has another version, and the user has left it at that until she next saves the file. */
  readonly isLeft?: boolean | undefined;
  /** Its user may not change the file on Drive, as far as that was last told. */
  readonly isReadOnly?: boolean | undefined;
}

const storedCopy = z.object({
  entity: z.string(),
  name: z.string(),
  user: z.string(),
  account: z.string().optional(),
  version: z.number(),
  fileModified: z.string().nullable(),
  sha256: z.string().nullable(),
  size: z.number(),
  mtimeMs: z.number(),
  unconfirmed: z.array(z.string()),
  isLeft: z.boolean().optional(),
  isReadOnly: z.boolean().optional(),
});

/** What the pages of open copies tell of them may have changed. */
export const copiesChanged = new Emitter();

const recordName = ".tavri-drive.json";
/** Beside the record: the hash of what the last save wrote. */
export const lastSaveName = ".tavri-drive.saved";
/** And what led to it. */
export const stepsName = ".tavri-drive.steps";

/** Names that Windows keeps for devices, and those of the records beside a copy. */
const reservedName =
  /^((con|prn|aux|nul|com\d|lpt\d)(\.|$)|\.tavri-drive\.(json|saved|steps|known)$)/i;

/**
 * The name of a Drive file or folder as one path component on any system; fails for a name that is none, so
 * that nothing is written outside its folder.
 */
export function localName(name: string): string {
  const last = baseName(name).trim();
  if (last === "" || last === "." || last === "..") {
    throw new DriveError(`Drive gửi một tên tệp không dùng được: "${name}"`, 403);
  }
  const allowed = last
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them in names
    .replace(/[\x00-\x1f:*?"<>|]/g, "_")
    .replace(/\.$/, "_");
  return reservedName.test(allowed) ? `_${allowed}` : allowed;
}

/** Where the copy of an entity lies, or will lie. */
export function copyPath(entity: string, name: string): string {
  return join(driveCacheFolder(), localName(entity), localName(name));
}

/** Records that a full disk did not take. */
const unstored = new Map<string, CachedCopy>();

/** The record of an entity's copy, if there is one. */
export async function readCopy(entity: string): Promise<CachedCopy | undefined> {
  const path = join(driveCacheFolder(), localName(entity), recordName);
  return unstored.get(path) ?? storedCopy.safeParse(await readJsonOrNull(path)).data;
}

/**
 * Whether the record is on the disk now. Never fails: what Drive holds does not depend on whether this computer can
 * note it.
 */
export async function writeCopy(copy: CachedCopy): Promise<boolean> {
  const path = join(driveCacheFolder(), localName(copy.entity), recordName);
  try {
    await writeJsonAtomic(path, copy);
    unstored.delete(path);
    return true;
  } catch {
    unstored.set(path, copy);
    return false;
  }
}

/** The entity in whose folder a path lies; undefined for every file that did not come from Drive. */
export function entityAt(path: string): string | undefined {
  const [entity, name, ...deeper] = relative(driveCacheFolder(), path).split(sep);
  return entity && entity !== ".." && name && !deeper.length ? entity : undefined;
}

/** The record of the copy at this path, if it is one. */
export async function copyAt(path: string): Promise<CachedCopy | undefined> {
  const entity = entityAt(path);
  const copy = entity ? await readCopy(entity) : undefined;
  return copy && isPathOf(copy, path) ? copy : undefined;
}

/** Whether a path is that of the copy itself, and not of another file in its folder. */
export function isPathOf({ entity, name }: CachedCopy, path: string): boolean {
  // Some systems give a name back in another Unicode form than it was written in.
  return entityAt(path) === localName(entity) && name.normalize() === basename(path).normalize();
}

/** The records of all copies, read one at a time: there may be thousands while the application starts. */
export async function* allCopies(): AsyncGenerator<CachedCopy> {
  for (const folder of await readdir(driveCacheFolder()).catch(() => [])) {
    const copy = await readCopy(folder);
    if (copy) yield copy;
  }
}

/** A time that no version has: a copy that is based on it is behind whatever the site holds. */
export const noVersion = "-";

/** Notes that the file at this path is what the site holds, or was when it was sent. */
export async function rememberInStep(
  path: string,
  site: Pick<CachedCopy, "entity" | "user" | "account" | "version" | "fileModified" | "sha256">,
  file?: Pick<FileSource, "size" | "mtimeMs">,
): Promise<CachedCopy> {
  const { size, mtimeMs } = file ?? (await stat(path));
  const { entity, user, account = currentAccount(), version, fileModified, sha256 } = site;
  toldOf.add(entity);
  const name = basename(path);
  const copy = {
    entity,
    name,
    user,
    account,
    version,
    fileModified,
    sha256,
    size,
    mtimeMs,
    unconfirmed: [],
  };
  await writeCopy(copy);
  return copy;
}

/** Files of which Drive has told since they were last opened. */
export const toldOf = new Set<string>();

/** Notes that Drive has told of a copy's file, and whether its user may change that. */
export async function noteReply({ entity, access }: DriveOpenReply): Promise<void> {
  toldOf.add(entity);
  const copy = await readCopy(entity);
  const isReadOnly = !access.write;
  if (copy && Boolean(copy.isReadOnly) !== isReadOnly) await writeCopy({ ...copy, isReadOnly });
  copiesChanged.emit();
}

/** Whether a copy waits for somebody else than who is there now, and who need not know of it. */
export function isAnothers({ account }: CachedCopy): boolean {
  return account !== undefined && account !== currentAccount();
}

/** Whether the copy was changed since it was last in step. */
export async function hasUnsentChanges(copy: CachedCopy): Promise<boolean> {
  const path = copyPath(copy.entity, copy.name);
  const file = await stat(path).catch(() => undefined);
  if (!file || (file.size === copy.size && file.mtimeMs === copy.mtimeMs)) return false;
  return (await withFileSource(path, sha256Of)) !== copy.sha256;
}

/** Whether the site holds another content than the one that the copy was made from. */
export function isBehind(copy: CachedCopy, site: DriveOpenReply): boolean {
  if (copy.sha256 && site.sha256) return copy.sha256 !== site.sha256;
  return copy.fileModified !== site.file_modified;
}

/** What lies beside the copy: a document's pictures. */
export async function companionsOf(copy: CachedCopy): Promise<string[]> {
  const folder = dirname(copyPath(copy.entity, copy.name));
  const names = await readdir(folder);
  const known = [copy.name, recordName, lastSaveName, stepsName, inStepName];
  return names
    .filter(name => !known.includes(name) && !name.endsWith(".tmp"))
    .map(name => join(folder, name));
}
