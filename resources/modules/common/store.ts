import { useSyncExternalStore } from "react";

/** A record that changes, for code outside React and for components alike. */
export class Store<State extends object> {
  #now: State;
  readonly #listeners = new Set<() => void>();

  constructor(first: State) {
    this.#now = first;
  }

  get now(): State {
    return this.#now;
  }

  set(changes: Partial<State>): void {
    this.#now = { ...this.#now, ...changes };
    for (const listener of this.#listeners) listener();
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };
}

/** The record as it is now; the component is drawn again when it changes. */
export function useStore<State extends object>(store: Store<State>): State {
  return useSyncExternalStore(store.subscribe, () => store.now);
}
