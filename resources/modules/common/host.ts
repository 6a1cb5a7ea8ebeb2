import type { DocumentBridge } from "../../../bridge/document.ts";

/** What every document page reaches of the main process, whichever module it belongs to. */
export const { tavri: host } = globalThis as unknown as { tavri: DocumentBridge };

/** Whether the tab was opened for a file. When the host gives none, a blank document would look like that file emptied. */
export const isForFile = () => new URLSearchParams(location.search).get("for") === "file";
