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

/** Enough for a line that comes while she is writing. */
const SECONDS_TO_READ = 4;
/** What tells that something is done, for so long. */
const unread = new Set<PageNotice>();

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

/** Resolves when she has been in this page for so long: behind another one, as a file that it has made, nothing is read. */
async function beenHere(seconds: number): Promise<void> {
  for (let passed = 0; passed < seconds; passed++) {
    if (!document.hasFocus())
      await new Promise(resolve => addEventListener("focus", resolve, { once: true }));
    await new Promise(resolve => setTimeout(resolve, 1000));
  }
}

/** Anywhere in the page, also with an input method. */
function atNextLetter(work: () => void): void {
  const typed = new AbortController();
  const type = ({ inputType }: InputEvent) => {
    if (!/^insert(Composition)?Text$/.test(inputType)) return;
    typed.abort();
    work();
  };
  addEventListener("beforeinput", type, { capture: true, signal: typed.signal });
}

export const notices = {
  /** Stays until the user closes it or something else goes wrong. */
  problem: (text: string) => show({ kind: "problem", text }),
  /** Stays until something else is told. */
  note: (text: string, action?: PageNotice["action"]) => show({ kind: "note", text, action }),
  /** Tells only that something is done: it goes with the next letter that she types, once she could read it. */
  done(text: string): void {
    const notice = show({ kind: "note", text });
    unread.add(notice);
    void beenHere(SECONDS_TO_READ).then(() => {
      unread.delete(notice);
      atNextLetter(() => notices.clear(notice));
    });
  },
  /** Stays until the user closes it, whatever else is told. */
  lasting: (notice: Omit<PageNotice, "isLasting">) => show({ ...notice, isLasting: true }),
  /** Takes away a notice, or those of a kind that neither last nor are still to be read. False when there is none. */
  clear(which: PageNotice | PageNotice["kind"] | undefined): boolean {
    const left = line.now.notices.filter(
      notice =>
        notice !== which && (notice.isLasting || notice.kind !== which || unread.has(notice)),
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
