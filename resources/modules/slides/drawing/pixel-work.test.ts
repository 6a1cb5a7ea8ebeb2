/*
 * Swaps the global Worker for a fake whose first instances fail, and checks that waiting jobs then
 * get fresh workers.
 */
import { expect, test, vi } from "vitest";
import { mostAtOnce, workOnPixels } from "./pixel-work.ts";

test("a worker that does not load fails its own job alone", async () => {
  let started = 0;
  class Worker {
    /**
     * False for the first `mostAtOnce` workers, which fill the pool; those started in their place
     * answer.
     */
    #loads = ++started > mostAtOnce;
    declare onmessage: (answer: { data: string }) => void;
    declare onerror: (failure: { message?: string }) => void;
    postMessage({ width }: { width: number }) {
      setTimeout(() => (this.#loads ? this.onmessage({ data: `${width}` }) : this.onerror({})));
    }
    terminate() {}
  }
  vi.stubGlobal("Worker", Worker);
  const jobs = Array.from({ length: mostAtOnce + 2 }, (_, width) =>
    workOnPixels({ picture: new Blob(), width, height: 1 }).catch(() => "failed"),
  );
  const failed = Array<string>(mostAtOnce).fill("failed");
  // Each width is the job's index, so the two that waited return theirs.
  expect(await Promise.all(jobs)).toEqual([...failed, `${mostAtOnce}`, `${mostAtOnce + 1}`]);
});
