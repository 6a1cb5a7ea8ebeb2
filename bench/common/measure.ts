/** What the benchmarks share: fair measuring, and one line for each result. */

/**
 * The shortest of several runs each, taken in turn: other work on the computer disturbs both alike. In
 * milliseconds; a run may give its own time, else it is measured from outside.
 */
export async function shortest(
  ours: () => Promise<unknown>,
  plain: () => Promise<unknown>,
  turns = 10,
): Promise<{ ours: number; plain: number }> {
  const best = { ours: Number.POSITIVE_INFINITY, plain: Number.POSITIVE_INFINITY };
  for (let turn = 0; turn < turns; turn++) {
    best.ours = Math.min(best.ours, await time(ours));
    best.plain = Math.min(best.plain, await time(plain));
  }
  return best;
}

async function time(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  const own = await run();
  return typeof own === "number" ? own : performance.now() - start;
}

/** Prints a result and lets the process fail when it is over its limit. */
export function report(what: string, value: number, limit: number, unit: "×" | " ms"): void {
  const held = value <= limit;
  if (!held) process.exitCode = 1;
  console.log(
    `${held ? "ok  " : "SLOW"} ${what}: ${value.toFixed(2)}${unit} (at most ${limit}${unit})`,
  );
}
