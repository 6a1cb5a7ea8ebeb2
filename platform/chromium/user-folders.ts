import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { KnownFolder } from "../index.ts";
import { windowsProgram } from "../windows-programs.ts";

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

/** Windows lets each be moved: to another disk, a share of the school, or into its cloud folder. */
const namesOnWindows = {
  documents: "Personal",
  desktop: "Desktop",
  downloads: "{374DE290-123F-4565-9164-39C4925E467B}",
} as const;
const shellFolders =
  "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders";

/** The user's own folders, as the system has them. */
export function userFolders(
  home: string,
  system = process.platform,
  registry = exportedKey,
): Record<UserFolder, string> {
  const folders = {
    documents: join(home, "Documents"),
    desktop: join(home, "Desktop"),
    downloads: join(home, "Downloads"),
    temporary: tmpdir(),
    home,
  };
  if (system === "win32") return { ...folders, ...movedFolders(registry(shellFolders)) };
  if (system !== "linux") return folders;
  const text = read(join(process.env.XDG_CONFIG_HOME || join(home, ".config"), "user-dirs.dirs"));
  for (const [folder, name] of Object.entries(namesOnLinux)) {
    const path = text.match(new RegExp(`^${name}="(.+)"`, "m"))?.[1];
    if (path) folders[folder as keyof typeof namesOnLinux] = path.replace(/^\$HOME/, home);
  }
  return folders;
}

function movedFolders(exported: string): Partial<Record<UserFolder, string>> {
  const lines = exported.replace(/\\\r?\n\s*/g, "");
  const moved: Partial<Record<UserFolder, string>> = {};
  for (const [folder, name] of Object.entries(namesOnWindows)) {
    const [, text, bytes] =
      lines.match(new RegExp(`^"${name}"=(?:"(.*)"|hex\\(2\\):(.*))`, "m")) ?? [];
    const path = bytes
      ? Buffer.from(bytes.replaceAll(",", ""), "hex").toString("utf16le").replace(/\0+$/, "")
      : text?.replaceAll("\\\\", "\\");
    if (path)
      moved[folder as keyof typeof namesOnWindows] = path.replace(
        /%(\w+)%/g,
        (whole, variable) => process.env[variable] ?? whole,
      );
  }
  return moved;
}

/** A key of the registry as a file that Windows exports: what it prints instead has lost the accents. */
function exportedKey(key: string): string {
  const folder = mkdtempSync(join(tmpdir(), "tavri-registry-"));
  const file = join(folder, "key.reg");
  try {
    execFileSync(windowsProgram("reg"), ["export", key, file, "/y"], {
      stdio: "ignore",
      windowsHide: true,
    });
    return readFileSync(file, "utf16le");
  } catch {
    return "";
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

function read(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}
