/** Reads PPTX packages into the records of `../model`. */

export type { SlideReadContext } from "./context.ts";
export { parseXfrm } from "./element/transform.ts";
export { type OpenedDeck, openDeck, reparseDeck } from "./open-deck.ts";
export {
  imageRelsMap,
  PptxArchive,
  type RelEntry,
} from "./package/archive.ts";
export { relsPathOf, resolveRelTarget } from "./package/part-paths.ts";
export { groupChildSpans } from "./package/shape-tree.ts";
export {
  collectDecorations,
  decorationShapes,
} from "./slide/decorations.ts";
export { buildSlideModel, isSlideHidden, loadSlide, readElementOn } from "./slide/slide.ts";
export { tableGridOffsets } from "./table/table.ts";
export { ADDED_TABLE_STYLES } from "./table/table-style.ts";
export { parseMasterTextStyles } from "./text/list-style.ts";
export { oldFontsIn } from "./text/old-fonts.ts";
export { parsePlaceholders } from "./text/placeholders.ts";
export { DEFAULT_FONT_SIZE_PT, DEFAULT_TEXT_INSETS } from "./text/text-box.ts";
export { resolveSchemeColor } from "./theme/color.ts";
export { resolveColorMap } from "./theme/color-map.ts";
export { parseTheme, type Theme } from "./theme/theme.ts";
