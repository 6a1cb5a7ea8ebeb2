import type { Stats } from "node:fs";
import { mkdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { statusOf } from "../../common/file-status.ts";
import { tryParseJson } from "../../common/loose-values.ts";
import { digest } from "../catalog/records.ts";
import { assetMetadata, type VerifiedAssetEntry, VerifiedCacheError } from "./records.ts";

/** The three files of a hash: in which folder each lies, and how its name ends. */
export const layout = {
  data: ["data", ""],
  metadata: ["metadata", ".json"],
  partial: ["staging", ".part"],
} as const;

export type AssetPaths = Readonly<Record<keyof typeof layout, string>>;

const largestMetadata = 4096;

export function pathsFor(root: string, hash: string): AssetPaths {
  if (!digest.safeParse(hash).success) throw new VerifiedCacheError("INVALID_HASH");
  const path = ([folder, ending]: readonly [string, string]) => join(root, folder, hash + ending);
  return {
    data: path(layout.data),
    metadata: path(layout.metadata),
    partial: path(layout.partial),
  };
}

export async function makeFolders(root: string): Promise<void> {
  await Promise.all(
    Object.values(layout).map(([folder]) => mkdir(join(root, folder), { recursive: true })),
  );
}

/** The status of a regular file; nothing for a link, a folder, or what cannot be looked at. */
export async function regularFile(path: string): Promise<Stats | undefined> {
  const status = await statusOf(path).catch(() => undefined);
  return status?.isFile() ? status : undefined;
}

/** Never fails. */
export async function remove(...paths: string[]): Promise<void> {
  for (const path of paths) await rm(path, { force: true, recursive: true }).catch(() => {});
}

/** The entry of a hash when its two files are in step, with the bytes that both take. */
export async function readEntry(
  root: string,
  hash: string,
): Promise<{ entry: VerifiedAssetEntry; bytes: number } | undefined> {
  const { data, metadata } = pathsFor(root, hash);
  const [dataFile, metadataFile] = await Promise.all([regularFile(data), regularFile(metadata)]);
  if (!dataFile || !metadataFile || metadataFile.size > largestMetadata) return undefined;
  const text = await readFile(metadata, "utf8").catch(() => "");
  const stored = assetMetadata.safeParse(tryParseJson(text)).data;
  if (stored?.hash !== hash || stored.byteSize !== dataFile.size) return undefined;
  return { entry: { ...stored, path: data }, bytes: dataFile.size + metadataFile.size };
}
