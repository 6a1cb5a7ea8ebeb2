import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { statusOf } from "../../common/file-status.ts";
import { inTurn } from "../../common/turns.ts";
import { assetsDirOf, documentKeyOf, isSafeAssetName, manifestName } from "./places.ts";

export interface OwnedAsset {
  readonly name: string;
  readonly sha256: string;
}

/** Asset names by document. */
export type References = Map<string, string[]>;

/** Which files of an assets folder the application made, and which documents need them. */
export interface AssetManifest {
  readonly files: readonly OwnedAsset[];
  /** What each document's saved text refers to. */
  readonly documents: References;
  /** What each document has added and not yet saved. */
  readonly pending: References;
}

/** Reads a stored manifest. Fails rather than guess: files are deleted by what it says. */
function parseAssetManifest(value: unknown): AssetManifest {
  if (typeof value !== "object" || value === null)
    throw new Error("asset manifest is not an object");
  const { version, files, documents, pending } = value as Record<string, unknown>;
  if (version !== 1 || !Array.isArray(files)) {
    throw new Error("asset manifest has an unsupported format");
  }
  const seen = new Set<string>();
  const owned = files.map((entry): OwnedAsset => {
    if (typeof entry !== "object" || entry === null) {
      throw new Error("asset manifest has a bad file entry");
    }
    const { name, sha256 } = entry as Record<string, unknown>;
    if (!isSafeAssetName(name) || !isSha256(sha256) || seen.has(name)) {
      throw new Error("asset manifest has an unsafe file entry");
    }
    seen.add(name);
    return { name, sha256 };
  });
  return {
    files: owned.sort((a, b) => a.name.localeCompare(b.name)),
    documents: parseReferences(documents, "document"),
    pending: parseReferences(pending, "pending"),
  };
}

function isSha256(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{64}$/.test(value);
}

function parseReferences(value: unknown, what: string): References {
  if (value === undefined) return new Map();
  if (typeof value !== "object" || value === null || Array.isArray(value)) {
    throw new Error(`asset manifest has bad ${what} references`);
  }
  return new Map(
    Object.entries(value).map(([document, names]) => {
      const safe =
        isSafeAssetName(document) && Array.isArray(names) && names.every(isSafeAssetName);
      if (!safe) throw new Error(`asset manifest has unsafe ${what} references`);
      return [document, sortedNames(names)];
    }),
  );
}

export function sortedNames(names: Iterable<string>): string[] {
  return [...new Set(names)].sort();
}

function manifestText({ files, documents, pending }: AssetManifest): string {
  const stored = {
    version: 1,
    files: files.map(({ name, sha256 }) => ({ name, sha256 })),
    documents: Object.fromEntries(documents),
    pending: Object.fromEntries(pending),
  };
  return `${JSON.stringify(stored, null, 2)}\n`;
}

const emptyManifest = manifestText({ files: [], documents: new Map(), pending: new Map() });

/** The manifest beside a document; an empty one when there is none. */
export async function loadAssetManifest(document: string): Promise<AssetManifest> {
  const folder = await existingAssetsDir(document);
  const path = folder && join(folder, manifestName);
  if (!path || !(await isRealFile(path))) return parseAssetManifest({ version: 1, files: [] });
  let stored: unknown;
  try {
    stored = JSON.parse(await readFile(path, "utf8"));
  } catch (error) {
    if (error instanceof SyntaxError) throw new Error("asset manifest is invalid JSON");
    throw error;
  }
  return parseAssetManifest(stored);
}

/** Stores a manifest, when it says something new: a folder of the user's own gets none. */
export async function writeAssetManifest(document: string, manifest: AssetManifest): Promise<void> {
  const path = join(await ensureAssetsDir(document), manifestName);
  const text = manifestText(parseAssetManifest(JSON.parse(manifestText(manifest))));
  const stored = (await isRealFile(path)) ? await readFile(path, "utf8") : emptyManifest;
  if (stored === text) return;
  await writeFileAtomic(path, text);
}

/** Runs work that reads and changes the manifest after all earlier such work in the same folder. */
export function withManifestLock<T>(document: string, task: () => Promise<T>): Promise<T> {
  return inTurn(`assets of ${assetsDirOf(document)}`, task);
}

/** Notes a new file as the application's own, and as needed by a text that is not saved yet. */
export async function registerOwnedAsset(document: string, asset: OwnedAsset): Promise<void> {
  await withManifestLock(document, async () => {
    const { files, documents, pending } = await loadAssetManifest(document);
    const known = files.find(file => file.name === asset.name);
    if (known && known.sha256 !== asset.sha256) {
      throw new Error("asset manifest already owns a different file with this name");
    }
    const key = documentKeyOf(document);
    pending.set(key, sortedNames([...(pending.get(key) ?? []), asset.name]));
    await writeAssetManifest(document, {
      files: known ? files : [...files, asset],
      documents,
      pending,
    });
  });
}

/** The assets folder, or undefined when there is none. */
export async function existingAssetsDir(document: string): Promise<string | undefined> {
  const folder = assetsDirOf(document);
  const found = await statusOf(folder);
  if (found && !found.isDirectory()) {
    throw new Error("markdown assets path must be a real directory");
  }
  return found && folder;
}

/** Fails when the document's own folder is gone: made again, it would take the place of the one that the user has moved. */
export async function ensureAssetsDir(document: string): Promise<string> {
  const existing = await existingAssetsDir(document);
  if (existing) return existing;
  await mkdir(assetsDirOf(document)).catch(error => {
    if (error.code !== "EEXIST") throw error;
  });
  return (await existingAssetsDir(document)) ?? assetsDirOf(document);
}

async function isRealFile(path: string): Promise<boolean> {
  const found = await statusOf(path);
  if (found && !found.isFile()) throw new Error("asset manifest path must be a real file");
  return found !== undefined;
}
