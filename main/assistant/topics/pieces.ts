import { setImmediate as nextTurn } from "node:timers/promises";
import type { TopicStore } from "./store.ts";

/** How long one piece may keep the main loop from everything else. */
const pieceMs = 20;

/** Makes many changes without holding up the application: piece by piece, each stored with one write. */
export async function storeInPieces<T>(
  store: TopicStore,
  items: readonly T[],
  change: (item: T) => void,
): Promise<void> {
  for (let next = 0; next < items.length; ) {
    const until = performance.now() + pieceMs;
    store.cungLuc(() => {
      while (next < items.length && performance.now() < until) change(items[next++] as T);
    });
    await nextTurn();
  }
}
