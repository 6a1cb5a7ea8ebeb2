/** What a worker runs: it loads the module that it is named, and calls its functions on request. */
import { enableCompileCache, flushCompileCache, setSourceMapsSupport } from "node:module";
import { Worker } from "node:worker_threads";
import {
  type Call,
  type Callback,
  type CallbackOutcome,
  type Outcome,
  outcomeOf,
  valueOrThrow,
} from "./protocol.ts";

const [address = "", memoryMb] = process.argv.slice(2);

enableCompileCache();
setSourceMapsSupport(true);
new Worker(new URL("./watch.ts", import.meta.url), { workerData: Number(memoryMb) }).unref();
// A terminal tells these to all its processes, and the application may want to save before it ends.
for (const signal of ["SIGINT", "SIGHUP"]) process.on(signal, () => {});
process.on("disconnect", () => process.exit());

const waiting = new Map<number, (outcome: Outcome) => void>();
let lastId = 0;

process.on("message", (message: Call | CallbackOutcome) => {
  if ("name" in message) return void perform(message);
  waiting.get(message.id)?.(message);
  waiting.delete(message.id);
});

async function perform({ name, args, callbacks }: Call): Promise<void> {
  const given = args.map((arg, place) => (callbacks.includes(place) ? callbackAt(place) : arg));
  const outcome = await outcomeOf(async () => (await import(address))[name](...given));
  try {
    process.send?.(outcome);
  } catch (error) {
    // The value cannot be copied.
    process.send?.(await outcomeOf(() => Promise.reject(error)));
  }
  // Node does so when a process ends by itself, which a worker hardly ever does.
  flushCompileCache();
}

function callbackAt(place: number) {
  return (...args: unknown[]) =>
    new Promise<Outcome>(resolve => {
      waiting.set(++lastId, resolve);
      process.send?.({ id: lastId, place, args } satisfies Callback);
    }).then(valueOrThrow);
}
