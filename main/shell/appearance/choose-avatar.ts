/*
 * Takes a picked file through cheap checks first, by extension and then size, before its bytes are
 * read and a hidden page tries to decode them. Only a picture that passes all of this is stored; a
 * refused one brings a warning.
 */
import { readFile, stat } from "node:fs/promises";
import { extname } from "node:path";
import { platform } from "../../../platform/current.ts";
import type { MessageBox, Window } from "../../../platform/index.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { shellText } from "../messages.ts";
import { readablePicture } from "./readable-picture.ts";
import { storeAvatar } from "./store.ts";

/**
 * Keys are lowercase, as the lookup lowercases the extension. A missing one yields undefined,
 * which refuses the file even if the dialog let it through.
 */
const AVATAR_MIME: Readonly<Record<string, string>> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
};
/** No photo is larger. */
const MAX_BYTES = 60_000_000;

const notTaken = (): MessageBox => ({
  kind: "warning",
  message: shellText("badPicture"),
  detail: shellText("badPictureWhy"),
  buttons: [shellText("understood")],
});

/** Lets the user pick a picture for the account. Null when none was taken; the old one then stays. */
export async function chooseAvatar(parent: Window | undefined, user = ""): Promise<string | null> {
  if (!user.trim()) return null;
  const { filePaths } = await showOpenDialogRemembered(parent, {
    filters: [{ name: "image", extensions: ["png", "jpg", "jpeg", "webp"] }],
  });
  const [path] = filePaths;
  // A closed dialog is no failure, so no warning follows.
  if (!path) return null;
  const type = AVATAR_MIME[extname(path).toLowerCase()];
  // The size is asked before reading, so a huge file never fills the memory.
  const isPhoto = type && (await stat(path)).size <= MAX_BYTES;
  const picture = isPhoto ? await readablePicture(parent, type, await readFile(path)) : null;
  if (picture) storeAvatar(user, picture);
  else await platform.dialogs.message(parent, notTaken());
  return picture;
}
