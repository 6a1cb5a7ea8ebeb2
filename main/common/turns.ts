/** Queues: one of one's own, and one for each name that the whole process shares. */
export { type InTurn, takingTurns } from "../../platform/turns.ts";

const queues = new Map<string, Promise<unknown>>();

/** Runs work after all earlier work of the same name: the path of a file, or what else it is about. */
export function inTurn<T>(name: string, work: () => Promise<T>): Promise<T> {
  const turn = (queues.get(name) ?? Promise.resolve()).then(work, work);
  const settled = turn
    .catch(() => {})
    .then(() => {
      if (queues.get(name) === settled) queues.delete(name);
    });
  queues.set(name, settled);
  return turn;
}
