/** The page is drawn anew whenever the workbook, what has been read of its file, or the user's place in it changes. */
import { useSyncExternalStore } from "react";

let version = 0;
const listeners = new Set<() => void>();

export function announceChange(): void {
  version++;
  for (const listener of listeners) listener();
}

export function onChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function useChanges(): void {
  useSyncExternalStore(onChange, () => version);
}
