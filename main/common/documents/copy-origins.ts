/** Beside each copy of unsaved work stands where it comes from: the document's path, and what its file held then. */
import { rename, rm, stat } from "node:fs/promises";
import { dirname, parse } from "node:path";
import { z } from "zod";
import { platform } from "../../../platform/current.ts";
import { readJsonOrNull, writeJsonAtomic } from "../json-file.ts";
import { isChangedSince, type Stamp } from "./file-guard.ts";

const stored = z.object({
  document: z.string(),
  volume: z.string().optional(),
  stamp: z.object({ mtimeMs: z.number(), size: z.number(), hash: z.string() }).partial().optional(),
  /** The last save of the document since the copy was made. */
  saved: z.object({ size: z.number(), mtimeMs: z.number(), begunMs: z.number() }).optional(),
});
type Origin = z.infer<typeof stored>;

export const originEnding = ".origin.json";
const originPath = (copy: string) => copy + originEnding;

/** To be noted before the copy is written. `stamp`: the document's file as the user knows it. */
export async function noteOrigin(copy: string, document: string, stamp?: Stamp): Promise<void> {
  const [volume, known] = await Promise.all([volumeOf(dirname(document)), originOf(copy)]);
  // A save that is on its way may show before the user knows its file.
  const saved = known?.saved;
  await writeJsonAtomic(originPath(copy), { document, volume, stamp, saved } satisfies Origin);
}

/** To be noted before a save of the document shows in its file: a crash can follow before the copy goes. */
export async function noteSave(copy: string, written: string, begunMs: number): Promise<void> {
  const [origin, { size, mtimeMs }] = await Promise.all([originOf(copy), stat(written)]);
  const saved = { size, mtimeMs, begunMs };
  if (origin) await writeJsonAtomic(originPath(copy), { ...origin, saved } satisfies Origin);
}

/** Nothing for a copy of an earlier version. */
export async function originOf(copy: string): Promise<Origin | undefined> {
  return stored.safeParse(await readJsonOrNull(originPath(copy))).data;
}

/** Gives a copy another name, with its origin. */
export async function moveCopy(copy: string, to: string): Promise<void> {
  await rename(copy, to);
  await rename(originPath(copy), originPath(to)).catch(() => {});
}

/** The copy first: an origin alone means nothing. */
export async function removeCopy(copy: string): Promise<void> {
  for (const path of [copy, originPath(copy)]) await rm(path, { force: true });
}

/**
 * How the work in a copy stands to what the document's file holds now: it goes on from that, or is in there already, or
 * anything but our own save has written the file since.
 */
export async function standingOf(
  copy: string,
  document: string,
): Promise<"ahead" | "saved" | "apart"> {
  const { stamp, saved } = (await originOf(copy)) ?? {};
  const [made, file] = await Promise.all([stat(copy), stat(document)]);
  if (!stamp) return made.mtimeMs > file.mtimeMs ? "ahead" : "apart";
  if (!(await isChangedSince(stamp, document))) return "ahead";
  if (file.size !== saved?.size || file.mtimeMs !== saved.mtimeMs) return "apart";
  return made.mtimeMs < saved.begunMs ? "saved" : "ahead";
}

/** Whether a copy's document is gone. One on a stick or a share that is away is not: it comes back with that. */
export async function isGone({ document, volume }: Origin): Promise<boolean> {
  if (await exists(document)) return false;
  const folder = dirname(document);
  if (await exists(folder)) return (await volumeOf(folder)) === volume;
  // Its folder may have been the place of a stick, unless it lay where the user's own data does.
  const { root } = parse(folder);
  for (let above = dirname(folder); ; above = dirname(above)) {
    if (await exists(above)) return volume === "own" && (await volumeOf(above)) === volume;
    if (above === root) return false;
  }
}

/** Fails for what cannot be looked at: a share that does not answer may have it still. */
async function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    error => {
      if (error.code !== "ENOENT") throw error;
      return false;
    },
  );
}

/** Where a folder lies. The numbers that the system gives to volumes change from start to start. */
async function volumeOf(folder: string): Promise<"own" | "system" | "other" | undefined> {
  const folders = [folder, platform.app.folder("userData"), parse(folder).root];
  const found = folders.map(each => stat(each).catch(() => undefined));
  const [here, own, system] = (await Promise.all(found)).map(status => status?.dev);
  if (here === undefined) return undefined;
  if (here === own) return "own";
  return here === system ? "system" : "other";
}
