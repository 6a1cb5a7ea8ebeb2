import { cp, readFile, rm, unlink } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { SaveTarget } from "../common/drive-bridge.ts";
import { saveToDriveOrLocal } from "../common/save-to-drive.ts";
import { runtime } from "./views.ts";

/** Moves a new document to the user's Drive when it takes it. Gives the path where the document is now. */
export async function offerToDrive(path: string): Promise<string> {
  const bridge = runtime.drive;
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

/**
 * Uploads a staged document with its pictures left beside the local copy, whose path it gives. The staging folder
 * is gone afterwards, whatever happens.
 */
export async function moveToDrive(
  staged: string,
  { thuMucId, dacBiet }: SaveTarget & { loai: "drive" },
): Promise<string> {
  const folder = dirname(staged);
  try {
    const bridge = runtime.drive;
    if (!bridge) throw new Error("Drive chưa sẵn");
    const saved = await bridge.luuBytes({
      ten: basename(staged),
      bytes: await readFile(staged),
      chaId: thuMucId,
      ...(dacBiet ? { dacBiet } : {}),
    });
    if (!saved.ok) throw new Error(saved.error);
    const pictures = join(dirname(saved.path), "assets");
    await cp(join(folder, "assets"), pictures, { recursive: true }).catch(error => {
      if (error.code !== "ENOENT") throw error;
    });
    bridge.dangKyMo(saved.path, saved.entity, saved.fileModified);
    return saved.path;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
