import { readFile, stat } from "node:fs/promises";
import { extname } from "node:path";
import type { Window } from "../../../platform/index.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { storeAvatar } from "./store.ts";

const AVATAR_MIME: Readonly<Record<string, string>> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".webp": "image/webp",
};
const MAX_BYTES = 2_000_000;

/** Lets the user pick a picture for the account. Null when none was taken; the old one then stays. */
export async function chooseAvatar(parent: Window | undefined, user = ""): Promise<string | null> {
  if (!user.trim()) return null;
  const { filePaths } = await showOpenDialogRemembered(parent, {
    filters: [{ name: "image", extensions: ["png", "jpg", "jpeg", "webp"] }],
  });
  const [path] = filePaths;
  const type = path && AVATAR_MIME[extname(path).toLowerCase()];
  if (!type || (await stat(path)).size > MAX_BYTES) return null;
  const picture = `data:${type};base64,${await readFile(path, "base64")}`;
  storeAvatar(user, picture);
  return picture;
}
