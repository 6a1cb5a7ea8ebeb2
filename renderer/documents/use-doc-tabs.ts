import { useEffect, useState } from "react";
import type { DocTabInfo } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";

/** The tabs of the window's documents, as they are now. */
export function useDocTabs(): DocTabInfo[] {
  const [tabs, setTabs] = useState<DocTabInfo[]>([]);
  useEffect(() => {
    const docTabs = tavri()?.docTabs;
    if (!docTabs) return;
    // A change that is told while the first answer is under way is the newer one.
    let current = false;
    const unsubscribe = docTabs.onChanged(list => {
      current = true;
      setTabs(list);
    });
    docTabs.list().then(
      list => {
        if (!current) setTabs(list);
      },
      () => {},
    );
    return () => {
      current = true;
      unsubscribe();
    };
  }, []);
  return tabs;
}

/** The tabs that the open-files rail shows: neither the home tab nor 3D models, which have a pane of their own. */
export function visibleDocTabs(tabs: DocTabInfo[]): DocTabInfo[] {
  return tabs.filter(({ id, kind }) => id !== "home" && kind !== "home" && kind !== "threed");
}
