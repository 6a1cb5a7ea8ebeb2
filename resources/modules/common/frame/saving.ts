import { useCallback, useEffect, useRef, useState } from "react";
import type { SaveTarget } from "../../../../bridge/records/document-page.ts";
import type { FailureCode } from "../../../../main/common/failures.ts";
import { typedIn } from "../early-typing.ts";
import { host } from "../host.ts";
import { failed, notices, type PageNotice } from "../notices.ts";
import { texts } from "../texts.ts";

/** Where it lies (or, for a new document, where the host puts it), wherever the system's dialog says, or in a place. */
export type SaveWay =
  | { readonly to: "same" }
  | { readonly to: "dialog" }
  | { readonly to: "place"; readonly place: SaveTarget; readonly fileName: string };

/** A way in the words of the hosts that take a whole file's content. */
export function saveRequestFor(way: SaveWay): {
  mode: "save" | "saveAs";
  dich?: SaveTarget;
  tenLuu?: string;
} {
  if (way.to === "place") return { mode: "saveAs", dich: way.place, tenLuu: way.fileName };
  return { mode: way.to === "dialog" ? "saveAs" : "save" };
}

export interface SavedDocument {
  /** Ends what is being typed, at once: what follows while the save waits for its turn is typed anew. */
  begin?(): void;
  /** Writes the document as it is now. False when the user has changed their mind; throws what went wrong. */
  write(way: SaveWay): Promise<boolean>;
  /** Asked after a save before closing: whoever typed meanwhile has unsaved work again. */
  isDirty(): boolean;
  /** Resolves when the host knows of all that was typed so far, for pages that do not tell it at each key. */
  settle?(): Promise<void>;
}

export interface Saving {
  readonly isSaving: boolean;
  /** How many saves have found that the document only shows its file, and needs another one. */
  readonly refusals: number;
  /** True when the document is saved. A failure is told to the user. */
  save(way?: SaveWay): Promise<boolean>;
}

const readOnly: FailureCode = "ONLY_TO_READ";

/** Changes that wait for something, such as a picture that is read before it is put in. */
const coming = new Set<Promise<unknown>>();

/** A change that ends later: whoever saves or closes the document meanwhile means to have it in there. */
export function comingChange<T>(change: Promise<T>): Promise<T> {
  coming.add(change);
  const forget = () => void coming.delete(change);
  change.then(forget, forget);
  return change;
}

/** Saves a page's document, one save after the other, also when its host asks before closing. */
export function useSaving(document: SavedDocument): Saving {
  const [isSaving, setSaving] = useState(false);
  const [refusals, setRefusals] = useState(0);
  const latest = useRef(document);
  latest.current = document;
  const queue = useRef(Promise.resolve(true));
  const unfinished = useRef(0);
  /** What the last save has told, unless all went well. */
  const told = useRef<PageNotice>(undefined);

  const save = useCallback((way: SaveWay = { to: "same" }) => {
    latest.current.begin?.();
    if (unfinished.current++) host.places.saveWaiting();
    queue.current = queue.current.then(async () => {
      setSaving(true);
      notices.clear(told.current);
      try {
        await Promise.allSettled(coming);
        return await latest.current.write(way);
      } catch (error) {
        told.current = notices.problem(failed(texts.notSaved, error));
        if (Object(error).code === readOnly) setRefusals(count => count + 1);
        return false;
      } finally {
        unfinished.current--;
        setSaving(false);
      }
    });
    return queue.current;
  }, []);

  useEffect(
    () =>
      host.closing.onSaveRequest(async () => {
        await typedIn();
        host.closing.saved((await save()) && !latest.current.isDirty());
      }),
    [save],
  );
  useEffect(() => {
    host.closing.settled();
    return host.closing.onSettleRequest(async () => {
      await typedIn();
      await Promise.allSettled(coming);
      await latest.current.settle?.();
      host.closing.settled();
    });
  }, []);

  return { isSaving, refusals, save };
}
