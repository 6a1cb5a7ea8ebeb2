import { readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { KnownFolder } from "../index.ts";

type UserFolder = Extract<
  KnownFolder,
  "documents" | "desktop" | "downloads" | "temporary" | "home"
>;

/** Linux desktops name these folders in the user's language, and say so in a file. */
const namesOnLinux = {
  documents: "XDG_DOCUMENTS_DIR",
  desktop: "XDG_DESKTOP_DIR",
  downloads: "XDG_DOWNLOAD_DIR",
} as const;

/** The user's own folders, as the system has them. */
export function userFolders(home: string, system = process.platform): Record<UserFolder, string> {
  const folders = {
    documents: join(home, "Documents"),
    desktop: join(home, "Desktop"),
    downloads: join(home, "Downloads"),
    temporary: tmpdir(),
    home,
  };
  if (system !== "linux") return folders;
  const text = read(join(process.env.XDG_CONFIG_HOME || join(home, ".config"), "user-dirs.dirs"));
  for (const [folder, name] of Object.entries(namesOnLinux)) {
    const path = text.match(new RegExp(`^${name}="(.+)"`, "m"))?.[1];
    if (path) folders[folder as keyof typeof namesOnLinux] = path.replace(/^\$HOME/, home);
  }
  return folders;
}

function read(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}
