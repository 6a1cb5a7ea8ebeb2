/** The fonts installed on this computer: found by name, compared by style, measured. */
export {
  type FontFaceEntry,
  type FontIndex,
  fontFiles,
  fontFolders,
  readFaces,
} from "./build-index.ts";
export { foldFontName, fontStyleTokens, scoreFontStyle } from "./names.ts";
export { readSfntDirectory, readSfntTable, SFNT_TTCF } from "./sfnt.ts";
export { systemFontIndex } from "./system-index.ts";
export { fontVerticalMetrics, setFontMetricsCachePath } from "./vertical-metrics.ts";
