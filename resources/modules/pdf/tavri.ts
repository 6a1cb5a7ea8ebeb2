import type { PdfBridge } from "../../../bridge/pdf.ts";

/** The main process as this page reaches it. */
export const { tavri } = globalThis as unknown as { tavri: PdfBridge };
