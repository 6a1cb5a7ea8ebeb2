import type { MarkdownBridge } from "../../../bridge/markdown.ts";

/** The main process as this page reaches it. */
export const { tavri } = globalThis as unknown as { tavri: MarkdownBridge };
