import { useSyncExternalStore } from "react";
import { recordOf } from "../../../main/common/loose-values.ts";
import { tavri } from "../../bridge.ts";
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

/**
 * Gives each signed-in user a map of their own, which outlives the window. `revive`: an entry as it goes on after a
 * start; nothing for one that is not needed any more.
 */
export function keptFor<K, V, M extends KeptMap<K, V>>(
  name: string,
  make: () => M & KeptMap<K, V>,
  revive: (value: V) => V | undefined = value => value,
): (store: AppStore) => M {
  const known = new WeakMap<AppStore, { owner: string | undefined; kept: M }>();
  return store => {
    const owner = store.state().account;
    const found = known.get(store);
    if (found && found.owner === owner) return found.kept;
    const kept = make();
    known.set(store, { owner, kept });
    if (owner) void keepOnComputer(store, `${name} ${owner}`, kept, revive);
    return kept;
  };
}

/** A debounce: typing goes on, and the file is written when it rests. */
const WRITE_AFTER_MS = 300;
const files = new WeakMap<AppStore, Promise<Record<string, unknown>>>();

async function keepOnComputer<K, V>(
  store: AppStore,
  name: string,
  kept: KeptMap<K, V>,
  revive: (value: V) => V | undefined,
): Promise<void> {
  const disk = tavri()?.unsent;
  const reading = files.get(store) ?? Promise.resolve(disk?.read()).then(recordOf);
  files.set(store, reading);
  const file = await reading.catch(() => undefined);
  // What could not be read must not be written over.
  if (!disk || !file) return;
  const entries = Array.isArray(file[name]) ? (file[name] as [K, V][]) : [];
  for (const [key, value] of entries) {
    const revived = revive(value);
    if (revived !== undefined && !kept.all().has(key)) kept.set(key, revived);
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  const write = () => {
    file[name] = [...kept.all()];
    clearTimeout(timer);
    timer = setTimeout(() => disk.write(file).catch(() => {}), WRITE_AFTER_MS);
  };
  kept.subscribe(write);
  if (kept.all().size || entries.length) write();
}

/** All that a map holds now. */
export function useKept<K, V>({ subscribe, all }: KeptMap<K, V>): ReadonlyMap<K, V> {
  return useSyncExternalStore(subscribe, all);
}
