import { once } from "node:events";
import { Worker } from "node:worker_threads";
import type { FontIndex } from "./build-index.ts";

let index: Promise<FontIndex> | undefined;

/** The fonts of this computer as they were at the first call in this run. */
export function systemFontIndex(): Promise<FontIndex> {
  index ??= readInWorker().catch(error => {
    index = undefined;
    throw error;
  });
  return index;
}

async function readInWorker(): Promise<FontIndex> {
  const worker = new Worker(new URL("./index-worker.ts", import.meta.url));
  const [found] = await once(worker, "message");
  return found;
}
