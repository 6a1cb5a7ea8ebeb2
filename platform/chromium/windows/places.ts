/*
 * Gathers the folders and drives that a file dialog offers at its side. Candidates come from the
 * application's folders, the root above the home folder except on Windows, and the drives. All of
 * them are then looked at together, and the answers are matched to the candidates by position.
 */
import { readdir, stat } from "node:fs/promises";
import { userInfo } from "node:os";
import { basename, join, parse } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Application } from "../../index.ts";
import type { FilePlace, Language } from "../page/contract.ts";
import { text } from "../page/texts.ts";

const userFolders = [
  ["home", "home"],
  ["desktop", "folder"],
  ["documents", "file"],
  ["downloads", "download"],
] as const;

/** A share that is out of reach takes its time to say so. */
const patience = 300;

/** The places beside a file dialog: the user's folders, then the drives. */
export async function placesOf(app: Application, language: Language): Promise<FilePlace[]> {
  const folders = userFolders.map(([key, icon]) => ({
    name: text(language, key),
    path: app.folder(key),
    icon,
  }));
  const root = parse(app.folder("home")).root;
  const computer = { name: text(language, "computer"), path: root, icon: "drive" as const };
  const places = [
    ...folders,
    ...(process.platform === "win32" ? [] : [computer]),
    ...(await drives()),
  ];
  // A place that has not answered after 300 ms counts as existing, so a slow share stays in the
  // list and does not hold up the dialog.
  const exist = await Promise.all(
    places.map(({ path }) => Promise.race([isFolder(path), wait(patience, true)])),
  );
  return places.filter((_, index) => exist[index]);
}

/** Disks, sticks and shares, as the system mounts them. */
async function drives(): Promise<FilePlace[]> {
  if (process.platform === "win32") {
    // All letters are candidates; `placesOf` drops those that turn out not to be folders.
    const letters = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"].map(letter => `${letter}:\\`);
    return letters.map(path => ({ name: path, path, icon: "drive" }));
  }
  const { username } = userInfo();
  const above =
    process.platform === "darwin" ? ["/Volumes"] : [`/media/${username}`, `/run/media/${username}`];
  // A folder that cannot be read adds no drives, and the others still count.
  const mounted = above.map(async folder =>
    (await readdir(folder).catch(() => [])).map(name => join(folder, name)),
  );
  return (await Promise.all(mounted))
    .flat()
    .map(path => ({ name: basename(path), path, icon: "drive" }));
}

export async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => undefined))?.isDirectory() === true;
}
