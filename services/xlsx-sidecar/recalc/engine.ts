import { once } from "node:events";
import { Worker } from "node:worker_threads";
import { takingTurns } from "../../../main/common/taking-turns.ts";
import type { EngineCalls } from "./job.ts";

const timeLimitMs = 25_000;

let thread: Worker | undefined;
const inTurn = takingTurns();

function start(): Worker {
  const worker = new Worker(new URL("./engine-thread.ts", import.meta.url), { stdout: true });
  worker.on("error", () => {});
  worker.unref();
  return worker;
}

/** Asks the engine, one call at a time. A failure spoils it for good, so the next call gets a new thread. */
export function askEngine<Name extends keyof EngineCalls>(
  name: Name,
  argument: Parameters<EngineCalls[Name]>[0],
): Promise<ReturnType<EngineCalls[Name]>> {
  return inTurn(async () => {
    thread ??= start();
    try {
      thread.postMessage({ name, argument });
      const [result] = await once(thread, "message", { signal: AbortSignal.timeout(timeLimitMs) });
      return result;
    } catch (cause) {
      void thread.terminate();
      thread = undefined;
      throw new Error("The formulas are too many, or too deeply nested, to be recalculated.", {
        cause,
      });
    }
  });
}
