import { useSyncExternalStore } from "react";
import type { AppStore } from "../../store/index.ts";

/** What a pane must not lose when another part of the window shows: a map whose readers follow its changes. */
export class KeptMap<K, V> {
  #all: ReadonlyMap<K, V> = new Map();
  readonly #listeners = new Set<() => void>();

  readonly all = (): ReadonlyMap<K, V> => this.#all;
  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  set(key: K, value: V): void {
    this.#replace(new Map(this.#all).set(key, value));
  }

  keepOnly(wanted: (value: V, key: K) => boolean): void {
    const left = [...this.#all].filter(([key, value]) => wanted(value, key));
    if (left.length < this.#all.size) this.#replace(new Map(left));
  }

  #replace(all: ReadonlyMap<K, V>): void {
    this.#all = all;
    for (const listener of this.#listeners) listener();
  }
}

/** Gives each signed-in user a value of their own, which lasts as long as the window. */
export function keptFor<T>(make: () => T): (store: AppStore) => T {
  const known = new WeakMap<AppStore, { owner: string | undefined; kept: T }>();
  return store => {
    const owner = store.state().auth?.user;
    const found = known.get(store);
    if (found && found.owner === owner) return found.kept;
    const kept = make();
    known.set(store, { owner, kept });
    return kept;
  };
}

/** All that a map holds now. */
export function useKept<K, V>({ subscribe, all }: KeptMap<K, V>): ReadonlyMap<K, V> {
  return useSyncExternalStore(subscribe, all);
}
