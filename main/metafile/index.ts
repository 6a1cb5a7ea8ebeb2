/**
 * Draws the old picture formats of documents, EMF (with EMF+), WMF and TIFF, as PNG. It needs a canvas, so it belongs
 * in a page: anywhere else every picture answers null.
 */
export type { CanvasHost } from "./canvas/contract.ts";
export { isMetafileMime, isTiffMime } from "./formats.ts";
export { shownMetafile } from "./shown.ts";
export { tiffToPngDataUrl } from "./tiff.ts";
