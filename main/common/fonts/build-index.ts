import { closeSync, openSync, readdirSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { foldFontName } from "./names.ts";
import { faceOffsets, readFaceNames } from "./sfnt.ts";

/** One face of an installed font. */
export interface FontFaceEntry {
  readonly path: string;
  /** Where the face's table directory begins in the file. */
  readonly offset: number;
  /** All its family and style names, folded into one text. */
  readonly style: string;
}

/** The installed faces by their folded names. */
export interface FontIndex {
  readonly byPs: ReadonlyMap<string, FontFaceEntry>;
  readonly byFamily: ReadonlyMap<string, readonly FontFaceEntry[]>;
}

const FOLDER_DEPTH = 2;

/** The folders in which this system keeps fonts. */
export function fontFolders(system: string = process.platform, home = homedir()): string[] {
  if (system === "darwin") {
    return [
      "/System/Library/Fonts",
      "/System/Library/Fonts/Supplemental",
      "/Library/Fonts",
      join(home, "Library/Fonts"),
      // Fonts that the system downloads when they are first used.
      "/System/Library/AssetsV2/com_apple_MobileAsset_Font7",
      "/System/Library/AssetsV2/com_apple_MobileAsset_Font6",
    ];
  }
  if (system === "win32") {
    return ["C:\\Windows\\Fonts", join(home, "AppData/Local/Microsoft/Windows/Fonts")];
  }
  return ["/usr/share/fonts", "/usr/local/share/fonts", join(home, ".fonts")];
}

/** Reads the names of all fonts in the folders. Takes long with many fonts: run it away from the main loop. */
export function buildFontIndex(folders: readonly string[]): FontIndex {
  const byPs = new Map<string, FontFaceEntry>();
  const byFamily = new Map<string, FontFaceEntry[]>();
  for (const path of folders.flatMap(folder => [...fontFiles(folder, 0)])) {
    for (const { face, postScript, families } of readFaces(path)) {
      for (const name of postScript) if (!byPs.has(name)) byPs.set(name, face);
      for (const name of families) byFamily.set(name, [...(byFamily.get(name) ?? []), face]);
    }
  }
  return { byPs, byFamily };
}

function* fontFiles(folder: string, depth: number): Generator<string> {
  const entries = attempt(() => readdirSync(folder, { withFileTypes: true })) ?? [];
  for (const entry of entries) {
    const path = join(folder, entry.name);
    const found = entry.isSymbolicLink() ? attempt(() => statSync(path)) : entry;
    if (found?.isDirectory()) {
      if (depth < FOLDER_DEPTH) yield* fontFiles(path, depth + 1);
    } else if (found?.isFile() && /\.(ttf|otf|ttc|otc)$/i.test(entry.name)) yield path;
  }
}

function readFaces(path: string) {
  const faces: { face: FontFaceEntry; postScript: Set<string>; families: Set<string> }[] = [];
  const file = attempt(() => openSync(path, "r"));
  if (file === undefined) return faces;
  try {
    for (const offset of attempt(() => faceOffsets(file)) ?? []) {
      const names = attempt(() => readFaceNames(file, offset));
      if (!names) continue;
      const style = foldFontName([...names.families, ...names.subfamilies].join(" "));
      faces.push({
        face: { path, offset, style },
        postScript: new Set(names.postScript.map(foldFontName)),
        families: new Set(names.families.map(foldFontName)),
      });
    }
  } finally {
    closeSync(file);
  }
  return faces;
}

/** Fonts and folders that cannot be read are as if they were not there. */
function attempt<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
