/** Packs and shrinks pictures beside the page, which draws the next slide meanwhile. */
import type { PixelJob } from "./pixel-worker.ts";

/** One core stays for the page. */
export const mostAtOnce = Math.max(1, Math.min(4, navigator.hardwareConcurrency - 1));
/** Longer than it takes to draw a sheet of slides. */
const REST_MS = 10_000;

const resting: Worker[] = [];
const waiting: ((worker: Worker | Promise<Worker>) => void)[] = [];
let workers = 0;
let ending: ReturnType<typeof setTimeout> | undefined;

/** Does a job in one of the workers. What it transfers is gone for the caller. */
export async function workOnPixels(job: PixelJob, transfer: Transferable[] = []): Promise<string> {
  const worker = await freeWorker();
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  worker.onmessage = ({ data }) => resolve(data);
  worker.onerror = ({ message }) => reject(new Error(message || "A picture could not be packed."));
  worker.postMessage(job, transfer);
  promise.then(
    () => rest(worker),
    () => leave(worker),
  );
  return promise;
}

async function freeWorker(): Promise<Worker> {
  clearTimeout(ending);
  const rested = resting.pop();
  if (rested) return rested;
  if (workers === mostAtOnce) return new Promise(resolve => waiting.push(resolve));
  workers++;
  return new Worker(new URL("./pixel-worker.ts", import.meta.url), { type: "module" });
}

function rest(worker: Worker): void {
  const next = waiting.shift();
  if (next) {
    next(worker);
    return;
  }
  resting.push(worker);
  clearTimeout(ending);
  ending = setTimeout(endResting, REST_MS);
}

/** One that has not even loaded would answer no other job. */
function leave(worker: Worker): void {
  worker.terminate();
  workers--;
  waiting.shift()?.(freeWorker());
}

function endResting(): void {
  workers -= resting.length;
  for (const worker of resting.splice(0)) worker.terminate();
}
