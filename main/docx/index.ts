/**
 * Reading DOCX, with nothing of Node: it runs in the main process, a worker or a page. The caller hands in what
 * opens an archive (`openZip` or `openZipInPage` of `common/archive`), and where there is
 * a canvas, what draws old pictures.
 */
export { readSectionProperties } from "./body/sections.ts";
export * from "./model/index.ts";
export { type ListItem, makeListLabels } from "./numbering/labels.ts";
export type { Rasteriser } from "./package/pictures.ts";
export { type DocxReadOptions, type OpenDocx, openDocx, readDocx } from "./read.ts";
export { joinRunTexts } from "./text/merge-runs.ts";
export { docxToText } from "./to-text.ts";
