/** The one line under a document's bar, where the page tells what went wrong, what is done, or what is under way. */
import { reasonOf, words } from "./failures.ts";
import { filled } from "./language.ts";
import { Store, useStore } from "./store.ts";

export interface PageNotice {
  readonly kind: "problem" | "note" | "work";
  readonly text: string;
  /** What can be done about it. */
  readonly action?: { readonly label: string; run(): void } | undefined;
}

const line = new Store<{ notice?: PageNotice | undefined }>({});

function show(notice: PageNotice | undefined): void {
  if (notice !== line.now.notice) line.set({ notice });
}

export const notices = {
  /** Stays until the user closes it or something else is told. */
  problem: (text: string) => show({ kind: "problem", text }),
  note: (text: string, action?: PageNotice["action"]) => show({ kind: "note", text, action }),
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

/** A text about a failure with its reason filled in. */
export function failed(text: string, failure: unknown): string {
  return filled(text, reasonOf(failure));
}

/** The same for a file that does not open: a reader that fails for no known reason was given a bad file. */
export function failedToRead(text: string, failure: unknown): string {
  return filled(text, reasonOf(failure, words.DAMAGED));
}
