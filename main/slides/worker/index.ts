/** The host's work on what strangers may have made, done where its failure stops nothing else. */
import { inWorker } from "../../common/worker.ts";

export const slidesWorker = inWorker<typeof import("./jobs.ts")>(
  new URL("./jobs.ts", import.meta.url),
  { memoryMb: 1536, timeMs: 60_000 },
);

/** Starts the worker ahead of its work. */
export function wakeWorker(): void {
  slidesWorker("wake").catch(() => {});
}
