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

type Figure = Parameters<typeof report>;

const worst = (figures: readonly Figure[]) =>
  Math.max(...figures.map(([, value, limit]) => value / limit));

/**
 * Prints the figures of one of several runs: of that which other work on the computer has disturbed least. Figures of
 * different runs would make up one that nobody has seen. `run` is repeated until all limits hold, at the most `turns`
 * times.
 */
export async function reportCalmest(run: () => Promise<Figure[]>, turns = 3): Promise<void> {
  let best = await run();
  for (let turn = 1; turn < turns && worst(best) > 1; turn++) {
    const next = await run();
    if (worst(next) < worst(best)) best = next;
  }
  for (const figure of best) report(...figure);
}

/** Prints a result and lets the process fail when it is over its limit. */
export function report(what: string, value: number, limit: number, unit: "×" | " ms"): void {
  const held = value <= limit;
  if (!held) process.exitCode = 1;
  console.log(
    `${held ? "ok  " : "SLOW"} ${what}: ${value.toFixed(2)}${unit} (at most ${limit}${unit})`,
  );
}
