/**
 * A PDF as its objects: read, rearranged and written whole. This takes long on large files, so it belongs in a worker.
 * Pages are reached through `pagesOf` and `setPages` alone: the library's own list loses pages that are moved.
 */
export * from "@cantoo/pdf-lib";
export { copyPages, joinPdfs } from "./copy-pages.ts";
export { createPdf, loadPdf, ProtectedPdfError, savePdf } from "./document.ts";
export { fieldsOn } from "./fields.ts";
export { arrayAt, dictAt, entriesAt, nameOf, numbersAt, textAt } from "./lookup.ts";
export { pagesOf, setPages } from "./page-tree.ts";
export { contentOf, decodedStream, separateContent } from "./resources.ts";
