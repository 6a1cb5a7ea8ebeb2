/*
 * Carries a document's media into the assets folder beside its new path and can undo that when the
 * text is not written afterwards. The first function resolves the references, copies the files,
 * rewrites the text and enters the copies in the target's manifest as pending. Its result holds
 * the list of copies, which the caller hands to the second function if the save fails. Both change
 * the manifest under the target's lock, so that reading and writing it form one step.
 */
import { constants, copyFile, mkdir, unlink } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { linkedSourcesOf, rewriteLinks } from "../references/index.ts";
import {
  ensureAssetsDir,
  existingAssetsDir,
  loadAssetManifest,
  type OwnedAsset,
  withManifestLock,
  writeAssetManifest,
} from "./manifest.ts";
import { createUnder, safeAssetFileName } from "./new-assets.ts";
import { deleteOwned, disown, listedNames, setNames } from "./owned-files.ts";
import { documentKeyOf, resolveDocumentImage } from "./places.ts";

export interface SaveAsAssetCopy {
  /** The text and the sources with their new references. */
  readonly text: string;
  readonly imageSources: readonly string[];
  readonly rewrites: readonly { readonly from: string; readonly to: string }[];
  readonly created: readonly OwnedAsset[];
}

/** A stranger's text may name any file of the folder, to have it carried off: nothing else goes along. */
const media =
  /\.(apng|avif|bmp|gif|hei[cf]|ico|jfif|jpe?g|png|svg|tiff?|webp|m4v|mov|mp4|webm|m4a|mp3|ogg|wav)$/i;

/**
 * Takes a document's pictures along when it is saved into another folder: every picture that lies in or below the
 * old one is copied under a new name. Fails without leaving a copy when the text cannot be made to refer to them.
 */
export async function copyAssetsForSaveAs(
  source: string,
  target: string,
  text: string,
  imageSources: readonly string[],
): Promise<SaveAsAssetCopy> {
  const images = new Map<string, string>();
  // Within one folder, relative references still lead to the same files, so nothing is copied.
  if (dirname(resolve(source)) !== dirname(resolve(target))) {
    for (const imageSource of imageSources) {
      const image = await resolveDocumentImage(source, imageSource);
      // The extension tested is that of the real path: a link called x.png that leads to notes.txt
      // keeps its old reference.
      if (image && media.test(image)) images.set(imageSource, image);
    }
  }
  if (!images.size) return { text, imageSources, rewrites: [], created: [] };
  await mkdir(dirname(target), { recursive: true });
  const folder = await ensureAssetsDir(target);
  // Declared outside the lock's callback because the catch below needs the names to delete the
  // copies.
  const created: OwnedAsset[] = [];
  return withManifestLock(target, async () => {
    const manifest = await loadAssetManifest(target);
    // A name in the manifest stays taken even if its file is gone from the disk, which
    // COPYFILE_EXCL alone would not notice.
    const taken = new Set(manifest.files.map(({ name }) => name));
    const copies = new Map<string, string>();
    const references = new Map<string, string>();
    for (const [imageSource, image] of images) {
      // Keyed by real path: img/x.png and ./img/x.png give one copy and two references to it.
      if (!copies.has(image)) {
        const name = await createUnder(
          folder,
          safeAssetFileName(basename(image)),
          path => copyFile(image, path, constants.COPYFILE_EXCL),
          name => taken.has(name),
        );
        taken.add(name);
        // Entered before hashing, so that a copy whose hash fails is still deleted by the catch.
        created.push({ name, sha256: "" });
        const sha256 = await withFileSource(join(folder, name), sha256Of);
        created[created.length - 1] = { name, sha256 };
        copies.set(image, `assets/${name}`);
      }
      references.set(imageSource, copies.get(image) as string);
    }
    const rewritten = rewriteLinks(text, references);
    const found = new Set(linkedSourcesOf(rewritten));
    // Checked before the manifest is written: a reference that the rewritten text lacks leaves
    // only copies to delete.
    if (![...references.values()].every(reference => found.has(reference))) {
      throw new Error("could not safely rewrite a Markdown image during Save As");
    }
    const key = documentKeyOf(target);
    const added = created.map(({ name }) => name);
    // Joins names already pending for the target; the map is changed in place and written with the
    // next line.
    setNames(manifest.pending, key, [...(manifest.pending.get(key) ?? []), ...added]);
    await writeAssetManifest(target, { ...manifest, files: [...manifest.files, ...created] });
    return {
      text: rewritten,
      imageSources: imageSources.map(name => references.get(name) ?? name),
      rewrites: [...references].map(([from, to]) => ({ from, to })),
      created,
    };
  }).catch(async error => {
    for (const { name } of created) await unlink(join(folder, name)).catch(() => {});
    throw error;
  });
}

/** Takes back the copies of a Save As whose text could not be written. */
export async function discardCreatedAssets(
  target: string,
  created: readonly OwnedAsset[],
): Promise<void> {
  if (!created.length) return;
  await withManifestLock(target, async () => {
    const folder = await existingAssetsDir(target);
    if (!folder) return;
    const manifest = await loadAssetManifest(target);
    const key = documentKeyOf(target);
    const names = new Set(created.map(({ name }) => name));
    const added = manifest.pending.get(key) ?? [];
    setNames(
      manifest.pending,
      key,
      added.filter(name => !names.has(name)),
    );
    // Taken after the names left the target's pending list, so a copy counts as listed only if
    // something else holds it.
    const listed = listedNames(manifest);
    const gone = new Set<string>();
    for (const asset of created) {
      const owned = manifest.files.find(({ name }) => name === asset.name);
      if (owned?.sha256 !== asset.sha256 || listed.has(asset.name)) continue;
      // A missing file leaves the manifest too; a changed one keeps both its file and its entry.
      if ((await deleteOwned(folder, asset)) !== "changed") gone.add(asset.name);
    }
    await writeAssetManifest(target, disown(manifest, gone));
  });
}
