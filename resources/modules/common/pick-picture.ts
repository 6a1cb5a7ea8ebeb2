import { bytesOf } from "../../../main/common/base64.ts";
import { host } from "./host.ts";

/**
 * Asks the user for a picture of this computer. Nothing when they cancel. Not by a file field: on Linux the browser's
 * own dialog takes a double click, and Enter, for a refusal.
 */
export async function pickPictureFile(): Promise<File | undefined> {
  const picked = await host.pickPicture();
  return picked
    ? new File([bytesOf(picked.base64)], picked.name, { type: picked.mime })
    : undefined;
}
