import type { DocsBridge } from "../../../bridge/docs.ts";

/** The main process as this page reaches it. */
export const { tavri } = globalThis as unknown as { tavri: DocsBridge };
