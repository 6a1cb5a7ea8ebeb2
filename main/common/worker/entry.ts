/** What a worker runs: it loads the module that it is named, and calls its functions on request. */
import { enableCompileCache } from "node:module";
import { Worker } from "node:worker_threads";
import type { Call, Outcome } from "./protocol.ts";

const [address = "", memoryMb] = process.argv.slice(2);

enableCompileCache();
new Worker(new URL("./watch.ts", import.meta.url), { workerData: Number(memoryMb) }).unref();
// A terminal tells these to all its processes, and the application may want to save before it ends.
for (const signal of ["SIGINT", "SIGHUP"]) process.on(signal, () => {});
process.on("disconnect", () => process.exit());

process.on("message", async ({ name, args }: Call) => {
  const reply = (outcome: Outcome) => process.send?.(outcome);
  try {
    const module = await import(address);
    reply({ value: await module[name](...args) });
  } catch (error) {
    reply({ error: fieldsOf(error) });
  }
});

function fieldsOf(error: unknown): Record<string, unknown> {
  if (!(error instanceof Error)) return { message: String(error) };
  const plain = Object.entries(error).filter(([, value]) => Object(value) !== value);
  const { name, message, stack } = error;
  return { ...Object.fromEntries(plain), name, message, stack };
}
