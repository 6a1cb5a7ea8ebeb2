import { inWorker } from "../worker.ts";
import type { FontIndex } from "./build-index.ts";

const run = inWorker<typeof import("./index-worker.ts")>(
  new URL("./index-worker.ts", import.meta.url),
  { memoryMb: 1024, timeMs: 300_000 },
);
let index: Promise<FontIndex> | undefined;

/** The fonts of this computer as they were at the first call in this run. */
export function systemFontIndex(): Promise<FontIndex> {
  index ??= run("readSystemFonts").catch(error => {
    index = undefined;
    throw error;
  });
  return index;
}
