/**
 * Writes edits into an open deck and the deck back into its file. All of it patches the stored text, so that what the
 * model does not know is kept byte for byte. Writers trust their input: what comes from outside goes through `../ops`.
 */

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
export * from "./element/remove.ts";
export * from "./element/serialize.ts";
export * from "./element/transform.ts";
// The deck as a file, and as it was a moment ago.
export { BLANK_SLIDE_XML, createBlankPptx, EMPTY_SPTREE_XML } from "./file/blank-deck.ts";
export { saveDeckFile, serializeDeck } from "./file/save.ts";
export * from "./file/slide-xml.ts";
export * from "./file/snapshot.ts";
// The package: parts, relationships, content types, and the removal of what nothing uses.
export * from "./namespaces.ts";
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
export * from "./slide/prune-timing.ts";
export * from "./slide/transition.ts";
// Tables.
export * from "./table/cells.ts";
export * from "./table/grid.ts";
export * from "./table/merge.ts";
export * from "./table/new-table.ts";
export * from "./table/presets.ts";
export * from "./table/style.ts";
// Text.
export * from "./text/body-props.ts";
export * from "./text/format.ts";
export * from "./text/merge.ts";
export * from "./text/text-xml.ts";
export * from "./text/write-text.ts";
