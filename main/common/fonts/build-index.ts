import { closeSync, openSync, readdirSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { attempt } from "../attempt.ts";
import { foldFontName } from "./names.ts";
import { type FaceNames, faceOffsets, readFaceNames } from "./sfnt.ts";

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
  for (const path of folders.flatMap(folder => [...fontFiles(folder)])) {
    for (const { face, names } of readFaces(path)) {
      const postScript = names.postScript.map(foldFontName);
      const families = new Set(names.families.map(foldFontName));
      for (const name of postScript) if (!byPs.has(name)) byPs.set(name, face);
      for (const name of families) byFamily.set(name, [...(byFamily.get(name) ?? []), face]);
    }
  }
  return { byPs, byFamily };
}

/** The font files in a folder and, `depth` levels down, in its subfolders. */
export function* fontFiles(folder: string, depth = FOLDER_DEPTH): Generator<string> {
  const entries = attempt(() => readdirSync(folder, { withFileTypes: true })) ?? [];
  for (const entry of entries) {
    const path = join(folder, entry.name);
    const found = entry.isSymbolicLink() ? attempt(() => statSync(path)) : entry;
    if (found?.isDirectory()) {
      if (depth > 0) yield* fontFiles(path, depth - 1);
    } else if (found?.isFile() && /\.(ttf|otf|ttc|otc)$/i.test(entry.name)) yield path;
  }
}

/** The faces of a font file with their names as written; none when it cannot be read. */
export function readFaces(path: string): { face: FontFaceEntry; names: FaceNames }[] {
  const file = attempt(() => openSync(path, "r"));
  if (file === undefined) return [];
  try {
    return (attempt(() => faceOffsets(file)) ?? []).flatMap(offset => {
      const names = attempt(() => readFaceNames(file, offset));
      if (!names) return [];
      const style = foldFontName([...names.families, ...names.subfamilies].join(" "));
      return { face: { path, offset, style }, names };
    });
  } finally {
    closeSync(file);
  }
}
