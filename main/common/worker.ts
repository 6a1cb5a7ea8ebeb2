/**
 * Runs a format's work away from the main loop, within limits of memory and time.
 *
 * The worker is a process. A thread would not do: one large allocation beyond a thread's limit, a growing map for
 * one, ends the whole application.
 */

import { takingTurns } from "./turns.ts";
import { WorkerProcess } from "./worker/process.ts";
import type { WorkerLimits } from "./worker/protocol.ts";

export { WorkerError } from "./worker/protocol.ts";

// biome-ignore lint/suspicious/noExplicitAny: any function fits
type Job<F> = F extends (...args: any[]) => any ? F : never;

/**
 * Calls a function that the worker's module exports. Arguments and results are copied, so a large file is better
 * named by its path than handed over. What the function throws arrives with its name, message and plain fields.
 * An argument that is a function stays here: the worker calls it from afar, and gets a promise of its result.
 */
export type RunInWorker<Module> = <Name extends keyof Module & string>(
  name: Name,
  ...args: Parameters<Job<Module[Name]>>
) => Promise<Awaited<ReturnType<Job<Module[Name]>>>>;

/** After this long without work a worker ends, and its memory is free again. */
const idleMs = 30_000;

/**
 * The way to a module's functions in a worker. The worker starts with the first call and takes one call after the
 * other. When it dies or passes a limit, that call fails with a `WorkerError` and the next one gets a new worker.
 *
 *     const read = inWorker<typeof import("./reader.ts")>(new URL("./reader.ts", import.meta.url), limits);
 *     const text = await read("textOf", path);
 */
export function inWorker<Module>(module: URL, limits: WorkerLimits): RunInWorker<Module> {
  let worker: WorkerProcess | undefined;
  const inTurn = takingTurns();
  let idle: NodeJS.Timeout | undefined;

  return (name, ...args) => {
    const call = inTurn(async () => {
      clearTimeout(idle);
      if (!worker?.isAlive) worker = new WorkerProcess(module, limits);
      try {
        return await worker.call(name, args);
      } finally {
        idle = setTimeout(() => worker?.end(), idleMs).unref();
      }
    });
    return call as never;
  };
}
