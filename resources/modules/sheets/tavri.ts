import type { SheetsBridge } from "../../../bridge/sheets.ts";

/** The main process as this page reaches it. */
export const { tavri } = globalThis as unknown as { tavri: SheetsBridge };
