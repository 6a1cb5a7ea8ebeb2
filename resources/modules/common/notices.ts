/** The one line under a document's bar, where the page tells what went wrong, what is done, or what is under way. */
import { errorMessage } from "../../../main/common/loose-values.ts";
import { filled } from "./language.ts";
import { Store, useStore } from "./store.ts";
import { texts } from "./texts.ts";

export interface PageNotice {
  readonly kind: "problem" | "note" | "work";
  readonly text: string;
}

const line = new Store<{ notice?: PageNotice | undefined }>({});

function show(notice: PageNotice | undefined): void {
  if (notice !== line.now.notice) line.set({ notice });
}

export const notices = {
  /** Stays until the user closes it or something else is told. */
  problem: (text: string) => show({ kind: "problem", text }),
  note: (text: string) => show({ kind: "note", text }),
  /** Takes away whatever is shown, or only a notice of the given kind. */
  clear(kind?: PageNotice["kind"]): void {
    if (!kind || line.now.notice?.kind === kind) show(undefined);
  },
  /** Shows a text for as long as the work takes. */
  async during<T>(text: string, work: () => Promise<T>): Promise<T> {
    const notice = { kind: "work", text } as const;
    show(notice);
    try {
      return await work();
    } finally {
      if (line.now.notice === notice) show(undefined);
    }
  },
};

export function useNotice(): PageNotice | undefined {
  return useStore(line).notice;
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
  const reason = errorMessage(failure);
  const plain = reason.replace(
    /(E[A-Z]+): [^,]*, \w+(?: '[^']*')?(?: -> '[^']*')?/,
    (whole, code: string) => reasons[code] ?? whole,
  );
  return filled(text, plain);
}

/** The same for an Office file that does not open, where a reader's complaint is put into the user's words too. */
export function failedToRead(text: string, failure: unknown): string {
  const reason = errorMessage(failure);
  const isDamaged = /is damaged|not a zip|: malformed|(is|:) missing/.test(reason);
  return failed(text, isDamaged ? filled(texts.damaged, reason) : failure);
}
