import type { ChatMessage } from "../../bridge/records/index.ts";

/** How many messages are drawn at first, and how many more each time the reader comes near the first drawn one. */
const page = 30;
/** So many stay drawn while the thread is followed at its end. */
export const mostAtEnd = 4 * page;

/** Which messages of a thread are drawn: those from `from` on. */
export interface ShownRows {
  /** Changes when another thread is shown. */
  thread: number;
  /** The thread's first message, by which older ones before it are noticed. */
  head?: string;
  from: number;
}

export const noRows: ShownRows = { thread: 0, from: 0 };

/**
 * The rows after the thread has changed: older messages come in front of them, another thread starts at its end,
 * and of a thread that is followed at its end only the end stays.
 */
export function followRows(
  shown: ShownRows,
  messages: readonly ChatMessage[],
  atEnd: boolean,
): ShownRows {
  const { thread } = shown;
  const head = messages[0]?.id;
  const lastPage = Math.max(0, messages.length - page);
  if (head !== shown.head || shown.from > lastPage) {
    const added = shown.head ? messages.findIndex(({ id }) => id === shown.head) : -1;
    return added <= 0
      ? { thread: thread + 1, head, from: lastPage }
      : { thread, head, from: Math.max(0, shown.from + added - page) };
  }
  return atEnd && messages.length - shown.from > mostAtEnd
    ? { thread, head, from: lastPage }
    : shown;
}

/** With more rows before the first one. */
export const moreRows = (shown: ShownRows): ShownRows => ({
  ...shown,
  from: Math.max(0, shown.from - page),
});

/**
 * A name for each drawn row that lasts as long as the row: an answer changes its id when it ends, and answers that
 * broke off share one, so each is named by its place after the question.
 */
export function rowKeys(messages: readonly ChatMessage[], from: number): string[] {
  let question = from;
  while (question > 0 && messages[question]?.role !== "user") question--;
  const keys: string[] = [];
  for (let index = from; index < messages.length; index++) {
    if (messages[index]?.role === "user") question = index;
    keys.push(`${messages[question]?.id}+${index - question}`);
  }
  return keys;
}
