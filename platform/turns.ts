/** Runs work when all that it was handed earlier has ended, however that ended. */
export type InTurn = <T>(work: () => T | Promise<T>) => Promise<T>;

/** A new serial queue, with nobody in it. */
export function takingTurns(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  return work => {
    // It gets no argument: a bridge's member would send along what the work before it gave.
    const done = last.then(() => work());
    last = done.catch(() => {});
    return done;
  };
}
