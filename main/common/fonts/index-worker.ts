import { buildFontIndex, type FontIndex, fontFolders } from "./build-index.ts";

/** Looks into every font file of this computer, which takes seconds. */
export function readSystemFonts(): FontIndex {
  return buildFontIndex(fontFolders());
}
