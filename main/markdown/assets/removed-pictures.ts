/**
 * Pictures that a document no longer needed when it was saved or closed. They are kept until the next start: undo, or a
 * paste of what was cut before the save, refers to them again.
 */
import { constants, copyFile, mkdir, rm, unlink } from "node:fs/promises";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { inTurn } from "../../common/turns.ts";
import { type OwnedAsset, registerOwnedAsset } from "./manifest.ts";
import { assetNameFromLink, assetsDirOf } from "./places.ts";

/** SHA-256 by the path where the picture was; its copy is called after it. */
const removed = new Map<string, string>();
let forgetting: Promise<void> = Promise.resolve();

const copiesFolder = () => join(platform.app.folder("userData"), "markdown-removed");

/** Drops what an earlier run has kept. */
export function forgetRemovedPictures(): void {
  forgetting = rm(copiesFolder(), { recursive: true, force: true }).catch(() => {});
}

/** Takes a picture out of an assets folder. */
export async function removePicture(folder: string, { name, sha256 }: OwnedAsset): Promise<void> {
  const path = join(folder, name);
  await forgetting;
  await mkdir(copiesFolder(), { recursive: true });
  await copyFile(path, join(copiesFolder(), sha256));
  await unlink(path);
  removed.set(path, sha256);
}

/** Whether the name must not go to another picture: an old reference may come back. */
export function isRemovedPicture(path: string): boolean {
  return removed.has(path);
}

/** Puts a picture back to which the document refers again. */
export async function bringPictureBack(document: string, source: string): Promise<void> {
  const name = removed.size ? assetNameFromLink(source) : undefined;
  if (!name) return;
  const path = join(assetsDirOf(document), name);
  await inTurn(`return of ${path}`, async () => {
    const sha256 = removed.get(path);
    if (!sha256) return;
    await copyFile(join(copiesFolder(), sha256), path, constants.COPYFILE_EXCL);
    await registerOwnedAsset(document, { name, sha256 });
    removed.delete(path);
  }).catch(error => console.error(`[markdown] ${path} does not come back:`, error));
}
