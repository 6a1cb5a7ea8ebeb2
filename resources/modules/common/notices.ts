/** The one line under a document's bar, where the page tells what went wrong, what is done, or what is under way. */
import { useSyncExternalStore } from "react";
import { filled } from "./language.ts";
import { texts } from "./texts.ts";

export interface PageNotice {
  readonly kind: "problem" | "note" | "work";
  readonly text: string;
}

let current: PageNotice | undefined;
const listeners = new Set<() => void>();

function show(notice: PageNotice | undefined): void {
  if (notice === current) return;
  current = notice;
  for (const listener of listeners) listener();
}

export const notices = {
  /** Stays until the user closes it or something else is told. */
  problem: (text: string) => show({ kind: "problem", text }),
  note: (text: string) => show({ kind: "note", text }),
  /** Takes away whatever is shown, or only a notice of the given kind. */
  clear(kind?: PageNotice["kind"]): void {
    if (!kind || current?.kind === kind) show(undefined);
  },
  /** Shows a text for as long as the work takes. */
  async during<T>(text: string, work: () => Promise<T>): Promise<T> {
    const notice = { kind: "work", text } as const;
    show(notice);
    try {
      return await work();
    } finally {
      if (current === notice) show(undefined);
    }
  },
};

export function useNotice(): PageNotice | undefined {
  return useSyncExternalStore(subscribe, () => current);
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

const reasons: Readonly<Record<string, string>> = {
  ENOENT: texts.gone,
  ENOSPC: texts.diskFull,
  EDQUOT: texts.diskFull,
  EACCES: texts.noRights,
  EPERM: texts.noRights,
  EROFS: texts.noRights,
};

/** A text about a failure with its reason filled in: the frequent ones of the system in the user's words. */
export function failed(text: string, failure: unknown): string {
  const reason = failure instanceof Error ? failure.message : String(failure);
  const plain = reason.replace(
    /(E[A-Z]+): [^,]*, \w+(?: '[^']*')?(?: -> '[^']*')?/,
    (whole, code: string) => reasons[code] ?? whole,
  );
  return filled(text, plain);
}
