import { useSyncExternalStore } from "react";
import type { DocTabInfo } from "../../bridge/records/index.ts";
import { screenOf } from "../../main/common/file-types.ts";
import { tavri } from "../bridge.ts";

let tabs: DocTabInfo[] = [];
const listeners = new Set<() => void>();
let stopWatching: (() => void) | undefined;

function set(list: DocTabInfo[]): void {
  tabs = list;
  for (const listener of listeners) listener();
}

function watch(): (() => void) | undefined {
  const docTabs = tavri()?.docTabs;
  if (!docTabs) return undefined;
  // A change that is told while the first answer is under way is the newer one.
  let current = false;
  const unsubscribe = docTabs.onChanged(list => {
    current = true;
    set(list);
  });
  docTabs.list().then(
    list => {
      if (!current) set(list);
    },
    () => {},
  );
  return () => {
    current = true;
    unsubscribe();
  };
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  stopWatching ??= watch();
  return () => {
    listeners.delete(listener);
    if (listeners.size) return;
    stopWatching?.();
    stopWatching = undefined;
    tabs = [];
  };
}

/** The tabs of the window's documents, as they are now. */
export function useDocTabs(): DocTabInfo[] {
  return useSyncExternalStore(subscribe, () => tabs);
}

/** Turns to a document. Its place is made at once, or the first keys would come before it shows. */
export function turnToTab(id: string): void {
  void tavri()?.docTabs.activate(id);
  set(tabs.map(tab => ({ ...tab, active: tab.id === id })));
}

/** The tabs that the open-files rail shows: neither the home tab nor documents with a screen of their own. */
export function visibleDocTabs(tabs: DocTabInfo[]): DocTabInfo[] {
  return tabs.filter(
    ({ id, kind }) => id !== "home" && kind !== "home" && screenOf(kind) === "telvo",
  );
}
