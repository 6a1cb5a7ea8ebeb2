/**
 * Writes edits into an open deck and the deck back into its file. All of it patches the stored text, so that what the
 * model does not know is kept byte for byte. Writers trust their input: what comes from outside goes through `../ops`.
 */

// Animations, notes and comments.
export {
  ANIMATION_PRESETS,
  type AnimationEffect,
  type AnimationEntry,
  type AnimationTrigger,
  withUnseen,
} from "./animation/entries.ts";
export { readSlideAnimations } from "./animation/read-timing.ts";
export { writeSlideAnimations } from "./animation/write-timing.ts";
// Charts, diagrams, films and other things that are inserted.
export { type ChartEdit, type ChartEditData, readChartData } from "./chart/chart-edit.ts";
export * from "./chart/chart-spec.ts";
export * from "./chart/merged-data.ts";
export { insertNewChart } from "./chart/new-chart.ts";
export * from "./chart/rewrite-chart.ts";
// Elements and slides on their way between decks.
export * from "./clip/contents.ts";
export * from "./clip/element-clip.ts";
export { type Drawings, elementsForOthers } from "./clip/elements-html.ts";
export { exportSlideClip, pasteSlideClip, type SlideClip } from "./clip/slide-clip.ts";
export * from "./clip/slide-payload.ts";
// The deck as a whole: its size, its words, its footers, its theme.
export * from "./deck/find-replace.ts";
export { fitting } from "./deck/fit.ts";
export * from "./deck/header-footer.ts";
export * from "./deck/resize.ts";
// Elements: naming, making, changing and removing them.
export * from "./element/append.ts";
export * from "./element/arrange.ts";
export * from "./element/branches.ts";
export * from "./element/connectors.ts";
export * from "./element/group-child.ts";
export * from "./element/grouping.ts";
export * from "./element/keys.ts";
export * from "./element/links.ts";
export * from "./element/new-picture.ts";
export * from "./element/new-shape.ts";
export * from "./element/place.ts";
export * from "./element/read-texts.ts";
export * from "./element/remove.ts";
export * from "./element/serialize.ts";
export * from "./element/transform.ts";
// The deck as a file, and as it was a moment ago.
export { BLANK_SLIDE_XML, createBlankPptx, EMPTY_SPTREE_XML } from "./file/blank-deck.ts";
export { saveDeckFile, serializeDeck } from "./file/save.ts";
export * from "./file/slide-xml.ts";
export * from "./file/snapshot.ts";
export * from "./insert/diagram.ts";
export type { InsertedElement } from "./insert/insert-element.ts";
export * from "./insert/media.ts";
export * from "./insert/replace-picture.ts";
// The slides of a deck: their layouts, their order, their sections.
export * from "./layout/builtin-layouts.ts";
export { resetPlaceholderTransforms, switchSlideLayout } from "./layout/change-layout.ts";
export {
  type LayoutInfo,
  type LayoutPlaceholder,
  listLayouts,
  masterOfSlide,
} from "./layout/layouts.ts";
// The package: parts, relationships, content types, and the removal of what nothing uses.
export * from "./namespaces.ts";
export * from "./notes/comments.ts";
export * from "./notes/speaker-notes.ts";
export * from "./package/content-types.ts";
export * from "./package/parts.ts";
export * from "./package/relationships.ts";
export * from "./package/sweep.ts";
// How elements look.
export * from "./paint/appearance.ts";
export * from "./paint/effects.ts";
export * from "./paint/fill.ts";
export * from "./paint/geometry.ts";
export * from "./paint/line.ts";
export * from "./paint/picture.ts";
// A slide as a whole, and masters and layouts as slides.
export * from "./slide/background.ts";
export * from "./slide/master-view.ts";
export * from "./slide/properties.ts";
export * from "./slide/timing-targets.ts";
export * from "./slide/transition.ts";
export * from "./structure/add-slide.ts";
export { type KeptSlide, keptSlide, putSlideBack } from "./structure/put-back.ts";
export * from "./structure/remove-slide.ts";
export * from "./structure/sections.ts";
export * from "./structure/slide-order.ts";
// Tables.
export * from "./table/cells.ts";
export * from "./table/grid.ts";
export * from "./table/merge.ts";
export * from "./table/new-table.ts";
export * from "./table/presets.ts";
export * from "./table/style.ts";
export * from "./table/styles-part.ts";
// Text.
export * from "./text/body-props.ts";
export * from "./text/edits-from.ts";
export * from "./text/format.ts";
export * from "./text/merge.ts";
export { rebasedEdits } from "./text/rebase.ts";
export * from "./text/text-xml.ts";
export * from "./text/write-text.ts";
export { absorbBackgroundRects, isFullSlideElement } from "./theme/absorb-background.ts";
export * from "./theme/apply-theme.ts";
export type { ThemeChoices } from "./theme/choices.ts";
export type { ThemeEdit } from "./theme/theme-edit.ts";
