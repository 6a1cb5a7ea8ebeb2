import type { SlidesBridge } from "../../../bridge/slides.ts";

/** The main process as this page reaches it. */
export const { tavri } = globalThis as unknown as { tavri: SlidesBridge };
