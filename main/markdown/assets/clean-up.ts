/**
 * Removes pictures that nobody needs any more. A file goes only when the application made it, nobody changed it,
 * and no document of the folder refers to it.
 */
import {
  type AssetManifest,
  existingAssetsDir,
  loadAssetManifest,
  withManifestLock,
  writeAssetManifest,
} from "./manifest.ts";
import {
  type AssetCleanupReport,
  deleteOwned,
  disown,
  listedNames,
  ownedState,
  setNames,
} from "./owned-files.ts";
import { assetNameFromLink, documentKeyOf } from "./places.ts";
import { scanSiblingReferences } from "./siblings.ts";

/** What the document has added since its last save; nothing when that cannot be read. */
export async function pendingAssetNames(document: string): Promise<string[]> {
  return withManifestLock(document, async () => {
    const { pending } = await loadAssetManifest(document);
    return pending.get(documentKeyOf(document)) ?? [];
  }).catch(() => []);
}

/** Drops what the document has added and not saved: all of it, or only the given names. Never fails. */
export function discardPendingAssets(
  document: string,
  names?: readonly string[],
): Promise<AssetCleanupReport> {
  return cleanUp(document, async (folder, manifest, report) => {
    const key = documentKeyOf(document);
    const added = manifest.pending.get(key) ?? [];
    const candidates = names ? added.filter(name => names.includes(name)) : added;
    if (!candidates.length) return manifest;
    setNames(
      manifest.pending,
      key,
      added.filter(name => !candidates.includes(name)),
    );
    if (!folder) return manifest;
    const listed = listedNames(manifest);
    const free = new Set(candidates.filter(name => !listed.has(name)));
    const needed = await scanSiblingReferences(document, free);
    const gone = new Set<string>();
    for (const asset of manifest.files.filter(({ name }) => candidates.includes(name))) {
      const { name } = asset;
      try {
        const isNeeded = listed.has(name) || needed.has(name);
        const state = await (isNeeded ? ownedState : deleteOwned)(folder, asset);
        if (state !== "ours" || !isNeeded) gone.add(name);
        if (state === "missing") continue;
        if (state === "changed" || isNeeded) report.preserved.push(name);
        else report.deleted.push(name);
      } catch (error) {
        report.preserved.push(name);
        report.errors.push(`${name}: ${(error as Error).message}`);
      }
    }
    return disown(manifest, gone);
  });
}

/**
 * Brings the folder in line with a document that was just saved: notes what its text refers to, and deletes what
 * nobody refers to any more. `settled` are the names that the document had added before the save; all of them
 * when absent. Never fails.
 */
export function reconcileAssets(
  document: string,
  imageSources: readonly string[],
  settled?: readonly string[],
): Promise<AssetCleanupReport> {
  return cleanUp(document, async (folder, stored, report) => {
    if (!folder) return stored;
    const lost = new Set<string>();
    await Promise.all(
      stored.files.map(async asset => {
        const { name } = asset;
        try {
          const state = await ownedState(folder, asset);
          if (state !== "ours") lost.add(name);
          if (state === "changed") report.preserved.push(name);
        } catch (error) {
          lost.add(name);
          report.preserved.push(name);
          report.errors.push(`${name}: ${(error as Error).message}`);
        }
      }),
    );
    const manifest = disown(stored, lost);
    const owned = new Set(manifest.files.map(({ name }) => name));
    const key = documentKeyOf(document);
    const referred = imageSources.map(assetNameFromLink).filter(name => name !== undefined);
    setNames(
      manifest.documents,
      key,
      referred.filter(name => owned.has(name)),
    );
    const added = manifest.pending.get(key) ?? [];
    setNames(manifest.pending, key, settled ? added.filter(name => !settled.includes(name)) : []);

    const listed = listedNames(manifest);
    const free = new Set([...owned].filter(name => !listed.has(name)));
    const needed = await scanSiblingReferences(document, free);
    const gone = new Set<string>();
    for (const asset of manifest.files.filter(({ name }) => free.has(name) && !needed.has(name))) {
      const { name } = asset;
      try {
        const state = await deleteOwned(folder, asset);
        if (state === "changed") report.preserved.push(name);
        else gone.add(name);
        if (state === "ours") report.deleted.push(name);
      } catch (error) {
        report.errors.push(`${name}: ${(error as Error).message}`);
      }
    }
    return disown(manifest, gone);
  });
}

/** Runs a change of the manifest under its lock, with every failure in the report. */
async function cleanUp(
  document: string,
  change: (
    folder: string | undefined,
    manifest: AssetManifest,
    report: AssetCleanupReport,
  ) => Promise<AssetManifest>,
): Promise<AssetCleanupReport> {
  const report: AssetCleanupReport = { deleted: [], preserved: [], errors: [] };
  await withManifestLock(document, async () => {
    const folder = await existingAssetsDir(document);
    const manifest = await change(folder, await loadAssetManifest(document), report);
    if (folder) await writeAssetManifest(document, manifest);
  }).catch(error => void report.errors.push((error as Error).message));
  return report;
}
