import type { DocumentBridge } from "../../../bridge/document.ts";

/** What every document page reaches of the main process, whichever module it belongs to. */
export const { tavri: host } = globalThis as unknown as { tavri: DocumentBridge };

/** The name of the file that the tab was opened for. */
export const nameOfTabFile = () => new URLSearchParams(location.search).get("file") ?? undefined;

/** Whether there is one. When the host gives no document, a blank one would look like that file emptied. */
export const isForFile = () => nameOfTabFile() !== undefined;
