/**
 * Working folders for documents that are converted and opened without asking for a place: one for each run of the
 * application, removed after a week unless somebody has worked on a document in it.
 */
import { randomUUID } from "node:crypto";
import { mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { basename, extname, join, resolve } from "node:path";
import { bytesSource, sha256Of, withFileSource } from "../common/byte-source.ts";
import { isInsideFolder } from "../common/inside-folder.ts";
import { readJsonOrNull, writeJsonAtomic } from "../common/json-file.ts";

const markerName = ".dunmo-markdown-conversion.json";
/** SHA-256 by file name, as the application wrote them. */
const outputsName = ".dunmo-markdown-outputs.json";
const timeToLive = 7 * 24 * 60 * 60_000;

export interface SessionOptions {
  readonly now?: number;
  readonly timeToLive?: number;
  readonly identifier?: string;
}

/** Makes a new session folder below the root and removes those whose time is over. */
export async function createConversionSession(
  root: string,
  { now = Date.now(), timeToLive: limit = timeToLive, identifier }: SessionOptions = {},
): Promise<string> {
  await sweepConversionSessions(root, now, limit);
  const folder = join(resolve(root), `session-${now}-${cleaned(identifier)}`);
  if (!isInsideFolder(resolve(root), folder)) {
    throw new Error("invalid Markdown conversion session path");
  }
  await mkdir(folder);
  const marker = JSON.stringify({ version: 1, createdAt: now });
  await writeFile(join(folder, markerName), `${marker}\n`, { flag: "wx" });
  return folder;
}

/** Removes sessions that are old enough and hold only what the application wrote. Gives their folders. */
export async function sweepConversionSessions(
  root: string,
  now: number,
  limit: number,
): Promise<string[]> {
  await mkdir(root, { recursive: true });
  const removed: string[] = [];
  for (const entry of await readdir(root, { withFileTypes: true })) {
    if (!entry.isDirectory() || !entry.name.startsWith("session-")) continue;
    const folder = join(resolve(root), entry.name);
    const marker = await readConversionMarker(folder);
    if (!marker || now - marker.createdAt < limit || !(await isUntouched(folder))) continue;
    await rm(folder, { recursive: true, force: true });
    removed.push(folder);
  }
  return removed;
}

async function readConversionMarker(
  folder: string,
): Promise<{ version: 1; createdAt: number } | undefined> {
  const marker = (await readJsonOrNull(join(folder, markerName))) as Record<string, unknown> | null;
  const createdAt = marker?.createdAt;
  const isTime = typeof createdAt === "number" && Number.isFinite(createdAt) && createdAt >= 0;
  if (marker?.version !== 1 || !isTime) return undefined;
  return { version: 1, createdAt };
}

async function readOutputs(folder: string): Promise<Record<string, string>> {
  return ((await readJsonOrNull(join(folder, outputsName))) as Record<string, string> | null) ?? {};
}

async function isUntouched(folder: string): Promise<boolean> {
  const outputs = await readOutputs(folder);
  for (const name of await readdir(folder)) {
    if (name === markerName || name === outputsName) continue;
    const sha256 = await withFileSource(join(folder, name), sha256Of).catch(() => undefined);
    if (!sha256 || outputs[name] !== sha256) return false;
  }
  return true;
}

/** Writes a converted document into a session under a name of its own and gives the path. */
export async function writeConversionOutput(
  folder: string,
  suggestedName: string,
  bytes: Uint8Array,
  identifier?: string,
): Promise<string> {
  if (!(await readConversionMarker(folder))) throw new Error("invalid Markdown conversion session");
  const stem = `${conversionOutputBase(suggestedName)}-${cleaned(identifier)}`;
  for (let n = 0; n < 100_000; n++) {
    const name = `${stem}${n ? `-${n}` : ""}.docx`;
    const path = join(folder, name);
    if (!isInsideFolder(folder, path)) throw new Error("invalid Markdown conversion output path");
    try {
      await writeFile(path, bytes, { flag: "wx" });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") continue;
      throw error;
    }
    const sha256 = await sha256Of(bytesSource(bytes));
    await writeJsonAtomic(join(folder, outputsName), {
      ...(await readOutputs(folder)),
      [name]: sha256,
    });
    return path;
  }
  throw new Error("Markdown conversion name space exhausted");
}

/** A suggested name as the beginning of a file name. */
function conversionOutputBase(suggestedName: string): string {
  const name = basename(suggestedName);
  const base = basename(name, extname(name))
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them in names
    .replace(/[\x00-\x1f]/g, "_")
    .replace(/[/\\:*?<>|"]+/g, "_")
    .replace(/\s+/g, "_")
    .replace(/^\.+/, "")
    .slice(0, 100)
    .replace(/[. ]+$/, "");
  return base || "Untitled";
}

function cleaned(identifier = ""): string {
  return identifier.replace(/[^\w-]/g, "").slice(0, 80) || randomUUID();
}
