/** Ignores calls while one is under way: whoever presses twice, out of habit, wants one document. */
export function oneAtATime<A extends unknown[]>(
  work: (...args: A) => Promise<unknown> | undefined,
): (...args: A) => Promise<void> {
  let busy = false;
  return async (...args) => {
    if (busy) return;
    busy = true;
    await work(...args)?.catch(() => {});
    busy = false;
  };
}
