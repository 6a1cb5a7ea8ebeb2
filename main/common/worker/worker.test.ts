/*
 * Runs real worker processes on a module of sample jobs, and checks what comes back to the caller
 * and whether the process is kept or replaced.
 */
import { expect, test, vi } from "vitest";
import { inWorker } from "../worker.ts";

const worker = (timeMs = 100_000) =>
  inWorker<typeof import("./testing.ts")>(new URL("./testing.ts", import.meta.url), {
    memoryMb: 64,
    timeMs,
  });

test("values and errors cross over, and one worker serves call after call", async () => {
  const run = worker();
  const first = await run("processId");
  expect(await run("measure", new Uint8Array(3))).toEqual(new Map([["length", 3]]));
  const thrown = { name: "RangeError", message: "too far", code: "EFAR" };
  await expect(run("refuse")).rejects.toMatchObject(thrown);
  // The same process id shows that a thrown error does not cost the worker.
  expect(await run("processId")).toBe(first);
});

test.each([
  ["die", "crash", undefined],
  ["spin", "time", 10_000],
  ["hoardKeys", "memory", undefined],
  ["hoardBytes", "memory", undefined],
] as const)(
  "%s fails with the reason %s, and the call behind it gets a new worker",
  async (job, reason, timeMs) => {
    vi.spyOn(process.stderr, "write").mockReturnValue(true);
    const run = worker(timeMs);
    // Both calls are made at once, so the second is already waiting when the first worker is lost.
    const [lost, next] = [run(job), run("processId")];
    await expect(lost).rejects.toMatchObject({ name: "WorkerError", reason });
    expect(await next).toBeGreaterThan(0);
  },
);
