/** Saving to a place that the user chose in a page: a usual folder of this computer, or a folder on Drive. */

import { randomUUID } from "node:crypto";
import { mkdir, readFile, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { platform } from "../../../platform/current.ts";
import type { DriveBridge, SaveTarget } from "../drive-bridge.ts";
import { errorOf, Failure } from "../failures.ts";
import { uniquePath } from "../save-locations.ts";
import { saveToDriveOrLocal } from "../save-to-drive.ts";
import type { DocumentView } from "./views.ts";

export type DrivePlace = Extract<SaveTarget, { loai: "drive" }>;

/** What a host answers when `safeFileName` or `isSaveTarget` refuses what its page sent. */
export const badPlaceText = "Tên hoặc vị trí không hợp lệ";

/**
 * A free path for a new file of this name. One that is on its way to Drive is staged in a folder of its own, where
 * it keeps its name and its companions meet no others.
 */
export async function pathInPlace(
  place: SaveTarget,
  name: string,
  saving?: DisposableStack,
): Promise<string> {
  const folder =
    place.loai === "may" ? platform.app.folder(place.may) : join(stagingFolder(), randomUUID());
  await mkdir(folder, { recursive: true });
  return uniquePath(folder, name, saving);
}

/**
 * Uploads a file as a new one and gives the path of its local copy, whose later saves go to Drive as versions.
 * `bringAlong` moves what belongs beside that copy. A staged file is gone afterwards, whatever happens.
 */
export async function moveToDrive(
  drive: DriveBridge | undefined,
  staged: string,
  { thuMucId, dacBiet }: DrivePlace,
  bringAlong?: (copy: string) => Promise<void>,
): Promise<string> {
  try {
    if (!drive) throw new Failure("DRIVE_AWAY", "Drive chưa sẵn");
    const saved = await drive.luuBytes({
      ten: basename(staged),
      bytes: await readFile(staged),
      chaId: thuMucId,
      ...(dacBiet ? { dacBiet } : {}),
    });
    if (!saved.ok) throw errorOf(saved);
    await bringAlong?.(saved.path);
    drive.dangKyMo(saved.path, saved.entity, saved.fileModified);
    return saved.path;
  } finally {
    await removeStaged(staged);
  }
}

/**
 * Moves a document that was just saved for the first time to the user's Drive, when that takes it before the page's
 * next save has to wait. Gives the path where the document is now.
 */
export async function offerToDrive(
  bridge: DriveBridge | undefined,
  { drivePatience }: DocumentView,
  path: string,
): Promise<string> {
  const saved = await saveToDriveOrLocal({
    bridge,
    ten: basename(path),
    bytes: await readFile(path),
    ghiMay: async () => path,
    signal: drivePatience.signal,
  });
  if (!saved.entity) return path;
  await rm(path).catch(() => {});
  bridge?.dangKyMo(saved.path, saved.entity, saved.fileModified);
  return saved.path;
}

/** Lets `write` make a new file in a place, and gives the path where the document is from now on. */
export async function saveToPlace(
  drive: DriveBridge | undefined,
  place: SaveTarget,
  name: string,
  write: (path: string) => Promise<void>,
): Promise<string> {
  using saving = new DisposableStack();
  const path = await pathInPlace(place, name, saving);
  await write(path).catch(async error => {
    await removeStaged(path);
    throw error;
  });
  return place.loai === "drive" ? moveToDrive(drive, path, place) : path;
}

function stagingFolder(): string {
  return join(platform.app.folder("userData"), "drive-staging");
}

async function removeStaged(path: string): Promise<void> {
  const folder = dirname(path);
  if (dirname(folder) === stagingFolder()) await rm(folder, { recursive: true, force: true });
}
