/**
 * A thread beside a worker's own, which may be too busy to notice anything. It ends the worker when that holds too
 * much (the engine's limit counts neither bytes nor WebAssembly) or has outlived the application.
 */
import { writeSync } from "node:fs";
import { workerData } from "node:worker_threads";

/** What an idle worker holds. */
const baseMb = 128;
const limit = (workerData + baseMb) * 1024 ** 2;
const application = process.ppid;

setInterval(() => {
  const isTooLarge = process.memoryUsage.rss() > limit;
  if (isTooLarge) writeSync(2, "[worker] out of memory\n");
  if (isTooLarge || process.ppid !== application) process.kill(process.pid, "SIGKILL");
}, 50);
