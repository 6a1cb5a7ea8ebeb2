/** Reads PPTX packages into the records of `../model`. */

export { customGeometryToPaths } from "../../common/geometry/custom-geometry.ts";
export type { SlideReadContext } from "./context.ts";
export { parseXfrm } from "./element/transform.ts";
export { type OpenedDeck, openDeck, readDeck, reparseDeck } from "./open-deck.ts";
export {
  imageRelsMap,
  PptxArchive,
  type PresentationInfo,
  type RelEntry,
  type SlideChain,
} from "./package/archive.ts";
export { relsPathOf, resolveRelTarget } from "./package/part-paths.ts";
export { groupChildSpans, groupChildXmls, splitSpTree } from "./package/shape-tree.ts";
export { parseSlideBackground } from "./slide/background.ts";
export {
  collectDecorations,
  decorationShapes,
  headerFooterFlag,
  setSlideNumberFieldText,
} from "./slide/decorations.ts";
export { buildSlideModel, loadSlide } from "./slide/slide.ts";
export {
  BUILTIN_TABLE_STYLES,
  builtinTableStyle,
} from "./table/builtin-styles.ts";
export { tableGridOffsets } from "./table/table.ts";
export { customTableStyle, type TableStyle } from "./table/table-style.ts";
export { parseMasterTextStyles } from "./text/list-style.ts";
export { parsePlaceholders } from "./text/placeholders.ts";
export { DEFAULT_TEXT_INSETS } from "./text/text-box.ts";
export { resolveColor, resolveContextColor, resolveSchemeColor } from "./theme/color.ts";
export { resolveColorMap } from "./theme/color-map.ts";
export { parseTheme, type Theme } from "./theme/theme.ts";
