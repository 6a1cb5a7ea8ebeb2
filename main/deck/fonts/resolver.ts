import { basename, sep } from "node:path";
import { type FontIndex, foldFontName, fontFiles } from "../../common/fonts/index.ts";
import type { FontStyle } from "../render/index.ts";
import { type Face, listFontFaces, rankFaces } from "./faces.ts";
import { type ParsedFont, parseFace } from "./parsed-font.ts";
import { entriesOf, type FontPlaces } from "./places.ts";
import { scriptFallbackFamilies, withAliases } from "./stand-ins.ts";

export type FontRequest = Pick<FontStyle, "fontFamily" | "substScript" | "bold" | "italic">;

export interface ResolvedFont {
  font: ParsedFont;
  /** The name to draw with. */
  family: string;
  path: string;
  offset: number;
  /** It only stands in for the family that was asked for. */
  substituted?: true;
}

/** What the names of font files end in, for each style. */
function styleSuffixes({ fontFamily, bold, italic }: FontRequest): string[] {
  const upright = bold ? ["bold", "bd", "b", "w7", "w6"] : ["", "regular", "w4", "w3"];
  const slanted = bold ? ["bolditalic", "bi", "w7", "w6"] : ["italic", "it", "i", "oblique"];
  return [...(/w\d$/.exec(foldFontName(fontFamily)) ?? []), ...(italic ? slanted : upright)];
}

/** Finds the face for a request among the font files that were there when it was made. Never fails. */
export class FontResolver {
  readonly #places: FontPlaces;
  readonly #installed: FontIndex | undefined;
  /** Paths by folded file name, and by folded name of a cloud family. */
  readonly #files = new Map<string, string>();
  readonly #cloud = new Map<string, string[]>();
  readonly #faces = new Map<string, Face[]>();
  readonly #parsed = new Map<Face, ParsedFont | undefined>();

  /** With `installed` it also finds families whose files are named otherwise, as "times.ttf" is. */
  constructor(places: FontPlaces, installed?: FontIndex) {
    this.#places = places;
    this.#installed = installed;
    // Of two versions in folders side by side, such as "liberation" and "liberation2", the last is the newest.
    for (const { path: folder, depth } of places.folders)
      for (const path of [...fontFiles(folder, depth)].sort().reverse())
        this.#files.getOrInsert(foldFontName(basename(path).replace(/(\[.*\])?\.\w+$/, "")), path);
    for (const family of places.cloudRoots.flatMap(entriesOf))
      for (const path of fontFiles(family, 0))
        this.#cloud.getOrInsert(foldFontName(basename(family)), []).push(path);
  }

  /** A page cannot find the fonts of this file by their names. */
  isPrivate(path: string): boolean {
    const { folders, cloudRoots } = this.#places;
    const hidden = [
      ...folders.filter(folder => folder.isPrivate).map(folder => folder.path),
      ...cloudRoots,
    ];
    return hidden.some(folder => path.startsWith(folder + sep));
  }

  resolve(request: FontRequest): ResolvedFont | undefined {
    const { fontFamily, substScript } = request;
    const own = this.#firstOf(withAliases(fontFamily), request) ?? this.#insideCloudFamily(request);
    if (own) return own;
    const fallbacks = scriptFallbackFamilies(fontFamily, substScript, this.#places.system);
    const other = this.#firstOf(fallbacks.flatMap(withAliases), request);
    return other && { ...other, substituted: true };
  }

  #firstOf(names: readonly string[], request: FontRequest): ResolvedFont | undefined {
    for (const name of names) {
      const key = foldFontName(name);
      if (!key) continue;
      const file = (suffix: string) => this.#facesOf([this.#files.get(key + suffix) ?? []].flat());
      const places = [
        ...styleSuffixes(request).map(suffix => () => file(suffix)),
        () => this.#installedFamily(key),
        () => file(""),
        () => file("regular"),
        () => this.#facesOf(this.#cloud.get(key) ?? []),
      ];
      for (const faces of places) {
        const found = this.#best(faces(), name, request);
        if (found) return found;
      }
    }
    return undefined;
  }

  #installedFamily(key: string): Face[] {
    const paths = new Set(this.#installed?.byFamily.get(key)?.map(({ path }) => path));
    return this.#facesOf([...paths]).filter(({ famKeys }) => famKeys.includes(key));
  }

  /** The cloud keeps "Segoe UI Semibold" in the family "Segoe UI". */
  #insideCloudFamily(request: FontRequest): ResolvedFont | undefined {
    const key = foldFontName(request.fontFamily);
    const [longest = ""] = [...this.#cloud.keys()]
      .filter(name => key.startsWith(name))
      .sort((a, b) => b.length - a.length);
    const faces = this.#facesOf(this.#cloud.get(longest) ?? []);
    return faces.some(({ famKeys }) => famKeys.includes(key))
      ? this.#best(faces, request.fontFamily, request)
      : undefined;
  }

  #facesOf(paths: readonly string[]): Face[] {
    return paths.flatMap(path => this.#faces.getOrInsertComputed(path, listFontFaces));
  }

  #best(faces: readonly Face[], name: string, request: FontRequest): ResolvedFont | undefined {
    for (const face of rankFaces(
      faces,
      foldFontName(name),
      request,
      foldFontName(request.fontFamily),
    )) {
      const font = this.#parsed.getOrInsertComputed(face, parseFace);
      if (font) return { font, family: face.display || name, path: face.path, offset: face.offset };
    }
    return undefined;
  }
}
