import { inWorker } from "../../common/worker.ts";

/** The host's work on whole parts and files, whose texts may take hundreds of megabytes. */
export const sheetsWorker = inWorker<typeof import("./jobs.ts")>(
  new URL("./jobs.ts", import.meta.url),
  {
    memoryMb: 6144,
    timeMs: 600_000,
  },
);

/** Starts what a save would wait for. */
export function prepareForSaving(): void {
  sheetsWorker("wake").catch(() => {});
}
