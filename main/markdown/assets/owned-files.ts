import { join } from "node:path";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { withFewFiles } from "../../common/few-files.ts";
import { type FileStatus, isUnchanged, statusOf } from "../../common/file-status.ts";
import { type AssetManifest, type OwnedAsset, sortedNames } from "./manifest.ts";
import { removePicture } from "./removed-pictures.ts";

/** What was done with the files of an assets folder. */
export interface AssetCleanupReport {
  readonly deleted: string[];
  /** Candidates that stay on the disk. */
  readonly preserved: string[];
  readonly errors: string[];
}

export type OwnedState = "ours" | "changed" | "missing";

/** Hashes by path, with the file's status when it was read: an unchanged picture is not read at every save. */
const hashes = new Map<string, { status: FileStatus; sha256: string }>();

/** Whether an owned file is still the one that the application made. */
export async function ownedState(
  folder: string,
  { name, sha256 }: OwnedAsset,
): Promise<OwnedState> {
  const path = join(folder, name);
  const found = await statusOf(path);
  if (!found) return "missing";
  if (!found.isFile()) return "changed";
  let known = hashes.get(path);
  if (!known || !isUnchanged(known.status, found)) {
    known = { status: found, sha256: await withFewFiles(() => withFileSource(path, sha256Of)) };
    hashes.set(path, known);
  }
  return known.sha256 === sha256 ? "ours" : "changed";
}

/** Deletes an owned file that nobody has changed. */
export async function deleteOwned(folder: string, asset: OwnedAsset): Promise<OwnedState> {
  hashes.delete(join(folder, asset.name));
  const state = await ownedState(folder, asset);
  if (state === "ours") {
    await removePicture(folder, asset);
    hashes.delete(join(folder, asset.name));
  }
  return state;
}

/** The manifest without some names, in its files and in every list. */
export function disown(manifest: AssetManifest, gone: ReadonlySet<string>): AssetManifest {
  if (!gone.size) return manifest;
  const rest = (references: AssetManifest["documents"]) =>
    new Map(
      [...references]
        .map(([key, names]) => [key, names.filter(name => !gone.has(name))] as const)
        .filter(([, names]) => names.length),
    );
  return {
    files: manifest.files.filter(({ name }) => !gone.has(name)),
    documents: rest(manifest.documents),
    pending: rest(manifest.pending),
  };
}

/** Every name that a document of the folder needs or has just added. */
export function listedNames({ documents, pending }: AssetManifest): Set<string> {
  return new Set([...documents.values(), ...pending.values()].flat());
}

/** Replaces a document's list; an empty one goes altogether. */
export function setNames(
  references: AssetManifest["documents"],
  key: string,
  names: Iterable<string>,
): void {
  const sorted = sortedNames(names);
  if (sorted.length) references.set(key, sorted);
  else references.delete(key);
}
