import { cp, readFile, unlink } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { saveToDriveOrLocal } from "../common/save-to-drive.ts";
import { views } from "./views.ts";

/** Moves a new document to the user's Drive when it takes it. Gives the path where the document is now. */
export async function offerToDrive(path: string): Promise<string> {
  const bridge = views.drive;
  const saved = await saveToDriveOrLocal({
    bridge,
    ten: basename(path),
    bytes: await readFile(path),
    ghiMay: async () => path,
  });
  if (!saved.entity) return path;
  await unlink(path).catch(() => {});
  bridge?.dangKyMo(saved.path, saved.entity, saved.fileModified);
  return saved.path;
}

/** Leaves the pictures of a staged document beside its local copy. */
export async function bringPicturesAlong(staged: string, copy: string): Promise<void> {
  const picturesOf = (document: string) => join(dirname(document), "assets");
  await cp(picturesOf(staged), picturesOf(copy), { recursive: true }).catch(error => {
    if (error.code !== "ENOENT") throw error;
  });
}
