import { readdirSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { attempt } from "../../common/attempt.ts";
import { BUNDLED_FONTS } from "../../common/fonts/bundled.ts";
import { fontFolders } from "../../common/fonts/index.ts";

/** A folder of font files. A page cannot find the fonts of a private one by their names. */
export interface FontFolder {
  path: string;
  isPrivate: boolean;
  /** How many levels of subfolders are searched. */
  depth: number;
}

/** Where fonts are looked for. Of two files with one name the first counts. */
export interface FontPlaces {
  system: string;
  folders: FontFolder[];
  /** Private too; each holds one folder for each family. */
  cloudRoots: string[];
}

const MAC_ASSETS = "/System/Library/AssetsV2";
const MAC_SUBSETS =
  "/System/Library/PrivateFrameworks/FontServices.framework/Versions/A/Resources/Fonts/Subsets";
const OFFICE_APPS = ["Microsoft PowerPoint", "Microsoft Word", "Microsoft Excel"];
const OFFICE_FONT_CACHES: Readonly<Record<string, string>> = {
  darwin: "Library/Group Containers/UBF8T346G9.Office/FontCache",
  win32: "AppData/Local/Microsoft/FontCache",
};

/** The paths of what a folder holds; none when it cannot be read. */
export const entriesOf = (folder: string): string[] =>
  (attempt(() => readdirSync(folder)) ?? []).map(name => join(folder, name));

export function fontPlaces(userFontDir: string | undefined): FontPlaces {
  const system = process.platform;
  const depth = system === "darwin" || system === "win32" ? 0 : 2;
  const shared = fontFolders().filter(folder => !folder.startsWith(MAC_ASSETS));
  const own = [...(userFontDir ? [userFontDir] : []), ...(system === "darwin" ? macFolders() : [])];
  const hidden = (path: string) => ({ path, isPrivate: true, depth: 0 });
  const cache = OFFICE_FONT_CACHES[system];
  return {
    system,
    folders: [
      hidden(BUNDLED_FONTS),
      ...shared.map(path => ({ path, isPrivate: false, depth })),
      ...own.map(hidden),
    ],
    cloudRoots: cache
      ? entriesOf(join(homedir(), cache)).map(version => join(version, "CloudFonts"))
      : [],
  };
}

function macFolders(): string[] {
  return [
    ...OFFICE_APPS.map(name => `/Applications/${name}.app/Contents/Resources/DFonts`),
    ...entriesOf(`${MAC_ASSETS}/com_apple_MobileAsset_Font7`).map(asset =>
      join(asset, "AssetData"),
    ),
    MAC_SUBSETS,
  ];
}
