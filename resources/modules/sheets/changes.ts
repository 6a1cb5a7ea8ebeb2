/** The page is drawn anew whenever the workbook, what has been read of its file, or the user's place in it changes. */
import { Store, useStore } from "../common/store.ts";

const changes = new Store({});

export function announceChange(): void {
  changes.set({});
}

export function useChanges(): void {
  useStore(changes);
}
