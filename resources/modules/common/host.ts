import type { DocumentBridge } from "../../../bridge/document.ts";

/** What every document page reaches of the main process, whichever module it belongs to. */
export const { tavri: host } = globalThis as unknown as { tavri: DocumentBridge };
