// What the sheets page, its host and the sidecar say to each other. Each record is a closed schema
// with a type of the same name. Nothing here needs Node, so a page may import it.

export * from "./cell-edits.ts";
export * from "./object-edits.ts";
export * from "./open.ts";
export * from "./pivots.ts";
export * from "./reads.ts";
export * from "./save.ts";
export * from "./shape-names.ts";
export * from "./shared.ts";
export * from "./sheet-states.ts";
export * from "./visuals.ts";
