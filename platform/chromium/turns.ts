/** Gives a function that runs the tasks it is handed one after the other, however each of them ends. */
export function takingTurns(): <T>(task: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return task => {
    const done = last.then(task);
    last = done.catch(() => {});
    return done;
  };
}
