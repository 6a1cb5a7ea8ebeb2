/** The lines over a document, where the page tells what went wrong, what is done, or what is under way. */
import { reasonOf, words } from "./failures.ts";
import { filled } from "./language.ts";
import { Store, useStore } from "./store.ts";

export interface PageNotice {
  readonly kind: "problem" | "note" | "work";
  readonly text: string;
  /** What can be done about it. */
  readonly action?: { readonly label: string; run(): void } | undefined;
  /** What she needs later, as the place of a copy with her words: nothing else that is told takes it away. */
  readonly isLasting?: true;
}

const line = new Store<{ notices: readonly PageNotice[] }>({ notices: [] });

function show(notice: PageNotice): PageNotice {
  const isNextProblem = notice.kind === "problem" && !notice.isLasting;
  const left = line.now.notices.filter(
    ({ kind, isLasting, text }) =>
      text !== notice.text && (isLasting || (kind === "problem" && !isNextProblem)),
  );
  line.set({ notices: [...left, notice] });
  return notice;
}

export const notices = {
  /** Stays until the user closes it or something else goes wrong. */
  problem: (text: string) => show({ kind: "problem", text }),
  /** Stays until something else is told. */
  note: (text: string, action?: PageNotice["action"]) => show({ kind: "note", text, action }),
  /** Stays until the user closes it, whatever else is told. */
  lasting: (notice: Omit<PageNotice, "isLasting">) => show({ ...notice, isLasting: true }),
  /** Takes away a notice, or those of a kind that do not last. False when there is none. */
  clear(which: PageNotice | PageNotice["kind"] | undefined): boolean {
    const left = line.now.notices.filter(
      notice => notice !== which && (notice.isLasting || notice.kind !== which),
    );
    const isThere = left.length < line.now.notices.length;
    if (isThere) line.set({ notices: left });
    return isThere;
  },
  /** Shows a text for as long as the work takes. */
  async during<T>(text: string, work: () => Promise<T>): Promise<T> {
    const notice = show({ kind: "work", text });
    try {
      return await work();
    } finally {
      notices.clear(notice);
    }
  },
};

/** In the order in which they were told. */
export const useNotices = (): readonly PageNotice[] => useStore(line).notices;

/** A text about a failure with its reason filled in. */
export function failed(text: string, failure: unknown): string {
  return filled(text, reasonOf(failure));
}

/** The same for a file that does not open: a reader that fails for no known reason was given a bad file. */
export function failedToRead(text: string, failure: unknown): string {
  return filled(text, reasonOf(failure, words.DAMAGED));
}
